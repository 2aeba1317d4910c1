#pragma once

#include <QStringList>
#include <cstdint>
#include <vector>

struct CBank {
    QString BankName;
    int32_t Msb = 0;
    int32_t Lsb = 0;
    bool Deleted = false;  // not written to the file, nor are its patches
    int32_t BankNr = -1;   // Msb * 128 + Lsb; -1 without a number
};

struct CPatch {
    QString PatchName;
    int32_t BankNr = 0;  // that of its bank
    int32_t PatchNr = 0;
    bool Deleted = false;
    int32_t BankIndex = 0;  // in InsBank
};

struct NamedVoice {
    QString name;
    int32_t number = 0;

    /// The user marks free ones by their names.
    bool IsInUse() const { return !name.startsWith("ZZZ", Qt::CaseInsensitive); }
};

namespace GlobalStuff {

// The names of the user's instruments. Entries are marked as deleted, never taken out.
inline std::vector<CBank> InsBank;
inline std::vector<CPatch> InsPatches;
inline constexpr size_t maximumBanks = 1001, maximumPatches = 10001;
inline constexpr int32_t GmBank = 0;  // whose names stand in for those that a bank doesn't have

/// Replaces the lists with those of an instrument definition file. When it can't be read or has no usable bank, they
/// stay as they are; the user is told why.
bool LoadIns(const QString& file);

/// Writes the lists, also empty ones. When that fails, the old file stays and the user is told why.
bool SaveIns(const QString& file);

/// "C5" for 60.
QString NoteName(int32_t note);

/// Those of all notes, for a pop-up.
QStringList NoteNames();

/// The name of an instrument, empty when there is none. A bank of -1 is any.
QString InstrumentName(int32_t msb, int32_t lsb, int32_t program);

/// "Acoustic Grand Piano" for 0; empty for a program that General MIDI doesn't have.
QString GmPatchName(int32_t program);

/// "36 Bass Drum 1".
QString PercussionName(int32_t note);

inline constexpr int32_t multiVoiceCount = 500;

/// The name of a multi-voice, from 0; "none" for -1.
QString MultiVoiceName(int32_t multiVoice);

/// The first multi-voices, sorted by name.
std::vector<NamedVoice> MultiVoicesByName(int32_t count);

}  // namespace GlobalStuff
