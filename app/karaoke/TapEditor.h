#pragma once

#include <cstdint>
#include <vector>

#include "platform/Controls.h"

/// The lyrics to be timed. While the song plays, each key takes the next syllable, line or chord, as KaraokeMode says.
class TapEditor final : public CTextField {
    Q_OBJECT
public:
    using CTextField::CTextField;

    void BeginRecording();
    bool HasTaps() const { return !taps_.empty(); }

    /// Writes the taps into the current song as one undo step. False when there were none.
    bool CommitRecording();

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    struct Tap {
        int32_t ticks = 0;
        QString text, chord;  // with the blanks and line ends behind them
    };

    void TakeUnit(int32_t ticks);
    int StartOfUnit(const QString& text, int position);

    std::vector<Tap> taps_;
    bool skipLine_ = false;  // the next line holds chords
};
