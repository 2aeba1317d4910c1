#pragma once

#include <QImage>
#include <cstdint>
#include <optional>

#include "platform/Canvas.h"
#include "views/lyrics/LyricsLayout.h"
#include "views/lyrics/PictureLoader.h"

/// What a window with a scroll bar hears from its karaoke display.
class KaraokeHost {
public:
    /// All in lines: the one at the top, the last one, and how many a page holds.
    virtual void ShowScrollPosition(int line, int lastLine, int pageLines) = 0;

protected:
    ~KaraokeHost() = default;
};

/// The lyrics and chords of the current song, page by page: it colours what has been sung and shows the song's
/// pictures.
class Karaoke final : public Canvas {
    Q_OBJECT
public:
    explicit Karaoke(QWidget* parent, KaraokeHost* host = nullptr);

    /// Lays the song out anew and shows it; a new size does so by itself. A song that plays is followed on.
    void InitKaraokeText(bool bResetOffset, bool bCompactChords);

    const LyricsLayout& Layout() const { return layout_; }

    /// The picture behind the lyrics while the song has none of its own. Empty: that of the settings.
    void ChoosePicture(const QString& file);

    // Playing

    /// Back to the first page, with nothing sung.
    void Rewind();

    /// Turns to the bar from which the song is about to play.
    void ShowOffset(int32_t bar);

    void LiveDisplay(int32_t ticks);

    // The user

    /// A step stops at the first verse on its way to the line, a jump at the last.
    void ScrollbarChanged(int line, bool bJump);

    struct Pointed {
        CKaraokeText text;
        bool InChordArea = false;
    };

    /// What is shown at a point of the canvas.
    std::optional<Pointed> FindKaraoke(QPoint point) const;

    /// Where an entry stands on the canvas.
    QRect BoxOf(const CKaraokeText& text) const;

    bool OnScreen(int index) const { return index >= pageBegin_ && index < pageEnd_; }

protected:
    void Draw(QPainter& painter) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    int TextCount() const { return static_cast<int>(layout_.KaraokeText.size()); }
    const CKaraokeText& TextAt(int index) const { return layout_.KaraokeText.at(index); }
    int SubtitleVoid() const;

    void LayOut();
    void FindPage();
    void TurnTo(int offset);
    void LiveDisplayEarlyScroll();
    void PassTexts(int32_t ticks);
    bool PassPictures(int32_t before);
    bool UpdatePicture();

    void DrawArea(QPainter& painter, const QRect& area);
    void DrawText(QPainter& painter, int index) const;
    void Recolour(int index);
    QRect InkOf(int index) const;

    KaraokeHost* host_;
    LyricsLayout layout_;
    bool compactChords_ = true;
    int offset_ = 0;                   // the layout's y at the top of the page
    int pageBegin_ = 0, pageEnd_ = 0;  // the entries on it
    int currentText_ = -1;
    int currentPicture_ = -1;
    int32_t currentTicks_ = 0;

    PictureLoader loader_{this};
    QString chosenPicture_;
    QImage picture_;  // null: the wallpaper
    QImage ground_;   // it or the wallpaper, at the canvas's size; null when it is out of date
};
