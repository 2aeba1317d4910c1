#pragma once

#include <QString>

#include "live/keys/KeyLayout.h"

class QPainter;

/// The display of the live window: what the band does at the moment.
struct Dashboard {
    QString StyleName1 = "Style:";  // "Mid:" or "Kar:" while a song is played
    QString StyleName;
    QString VoiceName;
    QString PartName;
    QString ChordName;
    QString TempoValue;
    QString Transposition;
    QString Drums;
    QString Bass;
    QString Other;
    QString Accomp;
    QString LeftHand;
    QString RightHand;
    QString Variety;
    bool TempoBlocked = false;

    bool operator==(const Dashboard&) const = default;

    static QRect Area(const LiveScale& scale);
    void Draw(QPainter& painter, const LiveScale& scale) const;
};
