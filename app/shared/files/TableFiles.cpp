#include "shared/files/TableFiles.h"

#include "shared/engine/Engine.h"
#include "shared/files/Files.h"

bool GlobalStuff::ImportTable(const QString& title, const QString& kind, const FileType& type,
                              const std::function<int32_t(const uint8_t* data, int32_t size)>& load) {
    const QString file = AskFileToOpen(title, type, {});
    if (file.isEmpty()) return false;
    const std::optional<QByteArray> data = ReadFile(kind, file);
    if (!data) return false;
    if (load(BytesOf(*data), static_cast<int32_t>(data->size()))) return true;
    TellNotLoaded(kind, file, "It is damaged or not a " + kind + '.');
    return false;
}

void GlobalStuff::ExportTable(const QString& title, const QString& kind, const FileType& type,
                              const std::function<int32_t()>& prepare) {
    const QString file = AskFileToSave(title, type, {}, {});
    if (file.isEmpty()) return;
    QByteArray data(prepare(), '\0');
    if (data.isEmpty()) return TellNotSaved(kind, file, "It could not be built.");
    Engine(GetBuffer)(RoomIn(data), static_cast<int32_t>(data.size()));
    WriteFile(kind, file, data);
}
