#include "views/lyrics/Karaoke.h"

#include <QGlyphRun>
#include <QPainter>
#include <QTextLayout>
#include <algorithm>
#include <utility>
#include <vector>

#include "platform/Forms.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/program/Drawing.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

void DrawOutlined(QPainter& painter, QPoint baseline, const QString& text, const QColor& colour) {
    if (text.isEmpty()) return;
    QTextOption option(Qt::AlignLeft | Qt::AlignAbsolute);
    option.setTextDirection(painter.layoutDirection());
    option.setFlags(QTextOption::IncludeTrailingSpaces);
    QTextLayout shaped(text, painter.font());  // once for all five times, since shaping takes longer than drawing
    shaped.setTextOption(option);
    shaped.setCacheEnabled(true);
    shaped.beginLayout();
    const QTextLine line = shaped.createLine();
    shaped.endLayout();
    const QList<QGlyphRun> runs = line.glyphRuns();
    const auto draw = [&](QPoint shift, const QColor& pen) {
        painter.setPen(pen);
        for (const QGlyphRun& run : runs) painter.drawGlyphRun(baseline + shift - QPointF(0, line.ascent()), run);
    };
    if (const int by = KaraokeOutlineThickness; by > 0)
        for (const QPoint shift : {QPoint(by, 0), QPoint(0, by), QPoint(-by, 0), QPoint(0, -by)})
            draw(shift, Qt::black);
    draw({}, colour);
}

/// The picture covers all, from the top left corner and in its own proportions.
QImage Ground(const QImage& picture, QSize size, qreal pixelRatio) {
    QImage ground(size * pixelRatio, QImage::Format_RGB32);
    ground.setDevicePixelRatio(pixelRatio);
    QPainter painter(&ground);
    if (picture.isNull()) {
        DrawKaraokeBackground(painter, {{}, size});
        return ground;
    }
    ground.fill(KaraokeColorBackground);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(QRect({}, picture.size().scaled(size, Qt::KeepAspectRatioByExpanding)), picture);
    return ground;
}

}  // namespace

Karaoke::Karaoke(QWidget* parent, KaraokeHost* host) : Canvas(parent), host_(host) {
    On(loader_, &PictureLoader::Loaded, "Karaoke.Paint", [this] {
        if (UpdatePicture()) Refresh();
    });
}

void Karaoke::InitKaraokeText(bool bResetOffset, bool bCompactChords) {
    compactChords_ = bCompactChords;
    if (bResetOffset) offset_ = 0;
    LayOut();
    Refresh();
}

void Karaoke::resizeEvent(QResizeEvent* event) {
    if (isVisible()) LayOut();
    Canvas::resizeEvent(event);
}

void Karaoke::LayOut() {
    Guarded("Karaoke.InitKaraokeText", [this] {
        const int line = offset_ / layout_.TextHeight;
        layout_ = LayOutLyrics({.slot = CurrentSeqId,
                                .mode = KaraokeMode,
                                .width = width(),
                                .compactChords = compactChords_,
                                .songFile = OpenedMidiFile});
        offset_ = TextCount() == 0 ? 0 : std::min(line * layout_.TextHeight, layout_.KaraokeText.back().Top);
        currentText_ = currentPicture_ = -1;
        if (currentTicks_ > 0) PassTexts(currentTicks_);
        FindPage();
        if (currentText_ >= 0 && !OnScreen(currentText_)) offset_ = TextAt(currentText_).Top;
        PassPictures(currentTicks_);
        UpdatePicture();
        ground_ = {};
    });
}

// Pictures

void Karaoke::ChoosePicture(const QString& file) {
    chosenPicture_ = file;
    if (UpdatePicture()) Refresh();
}

bool Karaoke::PassPictures(int32_t before) {
    const auto& pictures = layout_.KaraokePictures;
    const int shown = currentPicture_;
    while (currentPicture_ + 1 < std::ssize(pictures) && pictures[currentPicture_ + 1].Ticks < before)
        ++currentPicture_;
    return currentPicture_ != shown;
}

/// Whether another picture is to be shown. The old one stays while the new one is being read, and in place of one that
/// the song names in vain.
bool Karaoke::UpdatePicture() {
    const auto& pictures = layout_.KaraokePictures;
    const QString chosen = chosenPicture_.isEmpty() ? KaraokePictureFileName : chosenPicture_;
    const QString due = currentPicture_ < 0 ? chosen : pictures[currentPicture_].File;
    const QString next = currentPicture_ + 1 < std::ssize(pictures) ? pictures[currentPicture_ + 1].File : QString();
    loader_.Keep({due, next, chosen});
    const std::optional<QImage> picture = loader_.Find(due);
    if (!picture || picture->cacheKey() == picture_.cacheKey()) return false;
    if (picture->isNull() && currentPicture_ >= 0) return false;
    picture_ = *picture;
    ground_ = {};
    return true;
}

// Playing

void Karaoke::Rewind() {
    currentText_ = currentPicture_ = -1;
    currentTicks_ = 0;
    UpdatePicture();
    TurnTo(0);
}

void Karaoke::ShowOffset(int32_t bar) {
    for (int i = 0; i < TextCount(); ++i) {
        if (Engine(SmfTicksToBars)(CurrentSeqId, std::max(0, TextAt(i).Ticks)) < bar) continue;
        currentText_ = i - 1;
        return TurnTo(TextAt(i).Top);
    }
}

void Karaoke::TurnTo(int offset) {
    offset_ = offset;
    Refresh();
}

void Karaoke::PassTexts(int32_t ticks) {
    while (currentText_ + 1 < TextCount() && TextAt(currentText_ + 1).Ticks <= ticks) ++currentText_;
}

void Karaoke::LiveDisplay(int32_t ticks) {
    Guarded("Karaoke.LiveDisplay", [&] {
        currentTicks_ = ticks;
        const int first = currentText_ + 1;
        PassTexts(ticks);
        if (first <= currentText_ && !OnScreen(currentText_))
            TurnTo(TextAt(currentText_).Top);
        else
            for (int index = std::max(first, pageBegin_); index <= currentText_; ++index) Recolour(index);
        if (PassPictures(ticks) && UpdatePicture()) Refresh();
        LiveDisplayEarlyScroll();
    });
}

void Karaoke::LiveDisplayEarlyScroll() {
    if (currentText_ + 1 >= TextCount() || OnScreen(currentText_ + 1)) return;
    const CKaraokeText& next = TextAt(currentText_ + 1);
    const int64_t current = currentText_ < 0 ? 0 : TextAt(currentText_).Ticks;
    if (next.Ticks - 2 * layout_.TicksPerQuarter >= currentTicks_) return;
    if (2 * int64_t{currentTicks_} <= current + next.Ticks) return;
    const int shown = pageEnd_;
    const bool samePage = std::exchange(offset_, next.Top) == next.Top;
    const bool newPicture = PassPictures(next.Ticks + 1) && UpdatePicture();
    FindPage();
    if (!samePage || newPicture || pageEnd_ != shown) Refresh();  // a line that is too high never gets on a page
}

// The user

void Karaoke::ScrollbarChanged(int line, bool bJump) {
    if (TextCount() == 0) return;
    if (!bKaraokeBarscrolling && TextCount() >= 2 && TextAt(0).NewVerse) {
        bKaraokeBarscrolling = true;  // uncovers the first verse
        return Refresh();
    }
    const int asked = std::max(0, line * layout_.TextHeight);
    const bool down = asked > offset_;
    if (down ? asked >= layout_.KaraokeText.back().Top : asked == 0) return TurnTo(asked);
    std::vector<int> verses;  // that begin on the way, from the top
    for (int i = 1; i < TextCount(); ++i) {
        const int top = TextAt(i).Top;
        if (TextAt(i - 1).NewVerse && (down ? top > offset_ && top <= asked : top < offset_ && top >= asked))
            verses.push_back(top);
    }
    TurnTo(verses.empty() ? asked : down == bJump ? verses.back() : verses.front());
}

std::optional<Karaoke::Pointed> Karaoke::FindKaraoke(QPoint point) const {
    for (int i = pageBegin_; i < pageEnd_; ++i) {
        const QRect box = BoxOf(TextAt(i));
        if (!box.adjusted(0, 0, 1, 1).contains(point)) continue;
        const bool upperHalf = 2 * (point.y() - box.top()) < box.height();
        return Pointed{TextAt(i), layout_.Mode == LyricsMode::Chords || (HasChords(layout_.Mode) && upperHalf)};
    }
    return std::nullopt;
}

// Drawing

int Karaoke::SubtitleVoid() const { return layout_.bSubtitles ? height() - layout_.TextHeight - 20 : 0; }

QRect Karaoke::BoxOf(const CKaraokeText& text) const {
    return {layout_.bRightToLeft ? width() - text.Left - text.Width : text.Left, text.Top - offset_ + SubtitleVoid(),
            text.Width, layout_.TextHeight};
}

void Karaoke::FindPage() {
    constexpr int roomBelow = 10;
    const auto& texts = layout_.KaraokeText;
    const auto isAbove = [this](const CKaraokeText& text) { return text.Top < offset_; };
    pageBegin_ = pageEnd_ = static_cast<int>(std::ranges::partition_point(texts, isAbove) - texts.begin());
    const bool firstVerseShows =
        currentTicks_ > 0 || (bKaraokeBarscrolling && !texts.empty() && texts[0].Text.isEmpty());
    while (pageEnd_ < TextCount() && BoxOf(TextAt(pageEnd_)).top() + layout_.TextHeight + roomBelow <= height()) {
        const int index = pageEnd_++;
        if (TextAt(index).NewVerse && !(index == 0 && firstVerseShows)) break;
    }
}

void Karaoke::Draw(QPainter& painter) {
    FindPage();
    DrawArea(painter, rect());
    if (!host_) return;
    const int line = layout_.TextHeight;
    host_->ShowScrollPosition(offset_ / line, TextCount() == 0 ? 0 : layout_.KaraokeText.back().Top / line,
                              height() / line);
}

/// Drawn over its old colour, a text would keep a rim of it.
void Karaoke::Recolour(int index) {
    if (DrawingImage().isNull()) return;
    const QRect area = InkOf(index);
    QPainter painter(&DrawingImage());
    painter.setClipRect(area);
    DrawArea(painter, area);
    update(area);
}

/// Letters hang below the box; slanted ones and the "-" at a line's end stand out of it.
QRect Karaoke::InkOf(int index) const {
    const int reach = layout_.Font.pixelSize() / 2 + KaraokeOutlineThickness;
    return BoxOf(TextAt(index)).adjusted(-reach, 0, reach, reach);
}

void Karaoke::DrawArea(QPainter& painter, const QRect& area) {
    if (ground_.size() != size() * devicePixelRatioF()) ground_ = Ground(picture_, size(), devicePixelRatioF());
    painter.drawImage(0, 0, ground_);
    painter.setFont(layout_.Font);
    painter.setLayoutDirection(layout_.bRightToLeft ? Qt::RightToLeft : Qt::LeftToRight);
    for (int i = pageBegin_; i < pageEnd_; ++i)
        if (InkOf(i).intersects(area)) DrawText(painter, i);
}

void Karaoke::DrawText(QPainter& painter, int index) const {
    const CKaraokeText& text = TextAt(index);
    const QRect box = BoxOf(text);
    const bool sung = index <= currentText_ || (currentTicks_ > 0 && text.Ticks < currentTicks_);
    const QColor unsung = layout_.bSubtitles ? QColor(Qt::white) : KaraokeColorLyrics;
    DrawOutlined(painter, {box.left(), box.top() + box.height()}, text.Text, sung ? KaraokeColorSung : unsung);
    DrawOutlined(painter, {box.left(), box.top() + painter.fontMetrics().height()}, text.Chord,
                 sung ? KaraokeColorSung : KaraokeColorChords);
}
