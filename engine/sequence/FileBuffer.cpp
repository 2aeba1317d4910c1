#include "sequence/FileBuffer.h"

#include <algorithm>

std::span<const uint8_t> CFileBuffer::Bytes(size_t count) {
    ok_ = ok_ && count <= Left();
    if (!ok_) return {};
    const auto bytes = bytes_.subspan(offset_, count);
    offset_ += count;
    return bytes;
}

uint8_t CFileBuffer::Byte() {
    const auto bytes = Bytes(1);
    return bytes.empty() ? 0 : bytes[0];
}

int32_t CFileBuffer::Number() {
    const auto bytes = Bytes(2);
    return bytes.empty() ? 0 : int16_t(bytes[0] << 8 | bytes[1]);
}

CFileBuffer::FileChunk CFileBuffer::Chunk() {
    const auto name = Bytes(4);
    const uint32_t high = uint16_t(Number()), low = uint16_t(Number());
    const auto bytes = Bytes(std::min<size_t>(high << 16 | low, Left()));
    return {{reinterpret_cast<const char*>(name.data()), name.size()}, bytes, bytes.size() < (high << 16 | low)};
}

std::span<const uint8_t> CFileBuffer::Block() { return Bytes(uint16_t(Number())); }

std::string_view CFileBuffer::Text() {
    const auto bytes = Block();
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

void CFileWriter::Number(int32_t value) {
    bytes_.push_back(uint8_t(value >> 8));
    bytes_.push_back(uint8_t(value));
}

void CFileWriter::HeldNumber(int32_t value) { Number(std::clamp<int32_t>(value, INT16_MIN, INT16_MAX)); }

void CFileWriter::Block(std::span<const uint8_t> bytes) {
    bytes = bytes.first(std::min<size_t>(bytes.size(), 65535));
    Number(int32_t(bytes.size()));
    Bytes(bytes);
}

void CFileWriter::Text(std::string_view text) { Block({reinterpret_cast<const uint8_t*>(text.data()), text.size()}); }
