// A template file has the length of the song's path, the path, and the rows. All numbers have 16 bits, high byte first.

#include "style/wizard/Template.h"

#include <QDataStream>
#include <QIODevice>
#include <algorithm>
#include <optional>
#include <vector>

#include "shared/files/Files.h"
#include "zephnumbers.h"

namespace {

constexpr char fileKind[] = "template";

/// In the order of the file.
std::vector<int32_t*> NumbersOf(TemplateParts& parts) {
    std::vector<int32_t*> numbers;
    for (CTemplatePart& part : parts) {
        numbers.insert(numbers.end(),
                       {&part.From, &part.Length, &part.Transposition, &part.Effect, &part.Velocity, &part.Repeats});
        for (int32_t& channel : part.DestChan) numbers.push_back(&channel);
    }
    return numbers;
}

int32_t UpToOrNothing(int32_t number, int32_t highest) { return number >= 0 && number <= highest ? number : 0; }

}  // namespace

CTemplatePart CTemplatePart::Corrected() const {
    CTemplatePart part{.From = std::clamp<int32_t>(From, 0, INT16_MAX),
                       .Length = std::clamp(Length, 0, mostBars),
                       .Transposition = UpToOrNothing(Transposition, 1),
                       .Effect = UpToOrNothing(Effect, WizardEffect::FadeIn),
                       .Velocity = std::clamp(Velocity, 0, mostVelocity),
                       .Repeats = std::clamp(Repeats, 0, mostRepeats),
                       .DestChan = DestChan};
    for (int32_t& channel : part.DestChan) channel = UpToOrNothing(channel, 16);
    if (int32_t& drums = part.DestChan[MidiChannel::Drums]) drums = MidiChannel::Drums + 1;
    return part;
}

bool GlobalStuff::LoadTemplate(const QString& file) {
    const std::optional<QByteArray> data = ReadFile(fileKind, file);
    if (!data) return false;
    QDataStream stream(*data);
    const auto read = [&stream] {
        int16_t number = 0;
        stream >> number;
        return int32_t{number};
    };
    QByteArray song(std::max(read(), 0), '\0');
    stream.readRawData(song.data(), static_cast<int>(song.size()));
    TemplateParts parts;
    for (int32_t* number : NumbersOf(parts)) *number = read();
    if (stream.status() != QDataStream::Ok) {
        TellNotLoaded(fileKind, file, "It is damaged or not a template.");
        return false;
    }
    for (CTemplatePart& part : parts) part = part.Corrected();
    TemplateMidiFile = QString::fromUtf8(song);
    TemplatePart = parts;
    return true;
}

bool GlobalStuff::SaveTemplate(const QString& file) {
    const QByteArray song = TemplateMidiFile.toUtf8();
    QByteArray data;
    QDataStream stream(&data, QIODevice::WriteOnly);
    stream << static_cast<int16_t>(song.size());
    stream.writeRawData(song.constData(), static_cast<int>(song.size()));
    for (const int32_t* number : NumbersOf(TemplatePart)) stream << static_cast<int16_t>(*number);
    return WriteFile(fileKind, file, data);
}
