#include "chords/Chord.h"
#include "interface/Export.h"

int32_t GetNoteName(int32_t note, char* text, int32_t textSize) {
    return Guarded("GetNoteName", [&] { return CopyText(NoteName(note), text, textSize); });
}

int32_t GetPatchName(int32_t program, char* text, int32_t textSize) {
    return Guarded("GetPatchName", [&] {
        return program < 0 || program > 127 ? 0 : CopyText(NumberedProgramName(program), text, textSize);
    });
}

int32_t ChordNoteA(int32_t root, char* text, int32_t textSize) {
    return Guarded("ChordNoteA", [&] { return CopyText(RootName(root), text, textSize); });
}

int32_t ChordTypeA(int32_t type, char* text, int32_t textSize) {
    return Guarded("ChordTypeA", [&] { return CopyText(CChord::TypeName(type), text, textSize); });
}

void ChordTextToNumbers(const char* text, int32_t* root, int32_t* type, int32_t* bass) {
    Guarded("ChordTextToNumbers", [&] {
        const CChord chord = CChord::Read(View(text));
        Put(root, chord.root);
        Put(type, chord.type);
        Put(bass, chord.bass);
    });
}
