#pragma once

#include <QString>
#include <cstdint>
#include <functional>

#include "shared/files/FileTypes.h"

// Conversion tables and schemes on their way between a file of the user's choice and the engine. title is the file
// dialog's; kind says what a message calls the file, such as "note conversion table".
namespace GlobalStuff {

/// load takes the file's bytes, or refuses them with 0. False: nothing has changed, and unless the user has cancelled,
/// a message has named the file.
bool ImportTable(const QString& title, const QString& kind, const FileType& type,
                 const std::function<int32_t(const uint8_t* data, int32_t size)>& load);

/// prepare builds the bytes for GetBuffer and gives their number.
void ExportTable(const QString& title, const QString& kind, const FileType& type,
                 const std::function<int32_t()>& prepare);

}  // namespace GlobalStuff
