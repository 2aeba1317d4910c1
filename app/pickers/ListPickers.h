// Dialogs with one list, in which a click chooses. Each marks what is present, and gives nothing after a Cancel.

#pragma once

#include <QStringList>
#include <cstdint>
#include <optional>

class QWidget;

/// A multi-voice that is in use, 0 to 499, or -1 for none.
std::optional<int32_t> PickMultiVoice(int32_t present, QWidget* window);

/// The sixteen from "Main A" to "Fill In BA".
QStringList StandardVariations();

/// "none", the standard variations, and the breaks.
QStringList VariationNames();

/// One of those names.
std::optional<QString> PickVariation(const QString& present, QWidget* window);
