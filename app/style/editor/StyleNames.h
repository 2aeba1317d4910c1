#pragma once

#include <QByteArray>
#include <QStringList>
#include <cstdint>

// The texts of the lists in the style editor and its dialogs.

/// The name of a style's variation, counted from 1.
QByteArray PartName(int32_t style, int32_t part);

/// Those of all its variations: row r is part r + 1.
QStringList PartNames(int32_t style);

/// What the style editor shows: "Main A", and "variation Main A, track 10".
QString EditedPartName();
QString EditedTrackName();

/// What a change of this variation can be applied to, by UpdateScope, up to Variations.
QStringList ScopeNames(const QString& variation);

/// "C" to "B".
QStringList RootNames();

/// The chord types by their number. Major has no text of its own.
QStringList ChordTypeNames(const QString& major);
