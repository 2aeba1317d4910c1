#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "chords/Chord.h"
#include "tools/NoteGenerator.h"

/// A chord sequence as musicians write it: "|C, F | G7 ||". Bars lie between "|", the chords of a bar between ",". A
/// bar or chord left empty goes on with the chord before; "!" is a mark without sound.
class ChordSheet {
public:
    static constexpr size_t longest = 2047;  // bytes

    ChordSheet();

    const std::string& Text() const { return text_; }
    void SetText(std::string_view text);  ///< a longer one is cut

    /// A song of 32 bars in any key, in the form A A B A. Allocates nothing.
    void Compose(zeph::Random& random);

    struct Field {
        int32_t end;   // place in the text behind it
        CChord chord;  // without root: the one before goes on
    };
    struct Bar {
        size_t first, count;  // fields, at least one
    };
    const std::vector<Field>& Fields() const { return fields_; }
    const std::vector<Bar>& Bars() const { return bars_; }  ///< none without text

private:
    void Parse();

    std::string text_;
    std::vector<Field> fields_;
    std::vector<Bar> bars_;
};

/// Reads a chord sequence bar by bar, again and again.
class SheetReader {
public:
    explicit SheetReader(const ChordSheet& sheet) : sheet_(sheet) {}

    void Restart();

    /// Whether the next bar is the first one again.
    bool IsAtEnd() const { return begun_ && next_ >= sheet_.Bars().size(); }
    void BeginBar();

    /// Takes the chords up to a place in the bar and returns the last one, none when there is no new one. A bar's
    /// chords share its beats, or its steps when there are more chords than beats.
    std::optional<CChord> Take(int32_t step, int32_t beats, int32_t stepsPerBeat);

    /// Behind the last chord that was taken, in the text.
    int32_t Position() const { return position_; }

private:
    const ChordSheet& sheet_;
    bool begun_ = false;
    size_t next_ = 0;  // bar
    ChordSheet::Bar bar_{};
    size_t field_ = 0;  // of the bar, the next one
    int32_t position_ = 0;
};
