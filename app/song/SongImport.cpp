#include "song/SongImport.h"

#include <algorithm>
#include <vector>

#include "shared/engine/Engine.h"
#include "song/sheet/SheetImport.h"
#include "views/lyrics/LyricsLayout.h"

namespace {

BarAndBeat NearestBeat(int32_t slot, int32_t ticks, int32_t quarter) {
    const int32_t bar = Engine(SmfTicksToBars)(slot, ticks);
    const int32_t start = Engine(SmfBarBeatTickToTicks)(slot, bar, 1, 0);
    const int32_t end = Engine(SmfBarBeatTickToTicks)(slot, bar + 1, 1, 0);
    const int32_t beat = NearestQuarter(ticks - start, quarter);
    return int64_t{beat} * quarter < end - start ? BarAndBeat{bar - 1, beat} : BarAndBeat{bar, 0};
}

}  // namespace

QString SheetOfSong(int32_t slot) {
    const LyricsLayout layout = LayOutLyrics({.slot = slot, .mode = LyricsMode::ChordsAndLyrics, .joinMarks = false});
    std::vector<ImportItem> items;
    for (const CKaraokeText& text : layout.KaraokeText) {
        const int32_t ticks = std::max(0, text.Chord.isEmpty() ? text.Ticks : text.ChordTicks);
        items.push_back({text.Text, text.Chord, text.LineFeed, NearestBeat(slot, ticks, layout.TicksPerQuarter)});
    }
    BarsAndBeats(items);
    return Extract(items);
}
