#include "views/ChannelEditors.h"

#include <QMenu>

#include "platform/Guarded.h"
#include "platform/Messages.h"
#include "shared/play/Edits.h"
#include "shared/program/MainWindows.h"

namespace {

const char* CaptionOf(int32_t window) {
    if (window == WindowId::EventList) return "Event List";
    return window == WindowId::PianoRoll ? "Piano Roll" : "Staff";
}

}  // namespace

void OpenChannelEditor(int32_t window, int32_t channel, int32_t bar) {
    if (MainWindow* editor = GlobalStuff::OpenWindow(window)) editor->ShowChannel(channel, bar);
}

void OpenTrackEditor(int32_t window, int32_t part, int32_t track) {
    const int32_t channel = GlobalStuff::EventEditInit(part, track, CaptionOf(window));
    if (channel < 0) return Tell("Unable to edit this track");
    MainWindow* const editor = GlobalStuff::OpenWindow(window);
    if (!editor) return GlobalStuff::EventEditFinish();
    editor->ShowStyleTrack(channel);
}

void AddEditors(QMenu& menu, std::initializer_list<int32_t> windows, const std::function<void(int32_t window)>& open) {
    for (const int32_t window : windows)
        menu.addAction(CaptionOf(window), &menu, [=] { Guarded("ChannelEditor.open", [&] { open(window); }); });
}
