#include "style/editor/StyleNames.h"

#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/StyleTracks.h"
#include "shared/music/Texts.h"

QByteArray PartName(int32_t style, int32_t part) { return TextOf(Engine(StyleGetPartName), style, &part); }

QStringList PartNames(int32_t style) {
    QStringList names;
    for (int32_t part = 1;; ++part) {
        const QByteArray name = PartName(style, part);
        if (name.isEmpty()) return names;
        names << GlobalStuff::Decode(name);
    }
}

QString EditedPartName() {
    return GlobalStuff::Decode(PartName(GlobalStuff::CurrentStyleId, GlobalStuff::EditedPart.PartNr));
}

QString EditedTrackName() {
    return "variation " + EditedPartName() + ", track " + QString::number(GlobalStuff::EditedPart.TrackNr + 1);
}

QStringList ScopeNames(const QString& variation) {
    const bool isFill = variation.contains("Fill");
    const bool hasTwoLetters = isFill || variation.startsWith("Break");
    const QString letter = variation.right(hasTwoLetters ? 2 : 1).left(1);
    const QString kind = isFill ? "Fill In" : variation.section(' ', 0, 0);
    return {"Variation " + variation, "All variations at level " + letter, "All " + kind + " variations",
            "All variations"};
}

QStringList RootNames() {
    QStringList names;
    for (int32_t root = 0; root < CTrack::roots; ++root) names << TextOf(Engine(ChordNoteA), root);
    return names;
}

QStringList ChordTypeNames(const QString& major) {
    QStringList names{major};
    for (int32_t type = 1; type < CTrack::chordTypes; ++type) names << TextOf(Engine(ChordTypeA), type);
    return names;
}
