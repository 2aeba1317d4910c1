#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

/// Reads a file image: 16-bit numbers high byte first, texts and byte blocks with their length in front. Every read
/// checks what is left; after a failed one Ok() stays false and all further reads give 0 or nothing.
class CFileBuffer {
public:
    /// A named part of a file.
    struct FileChunk {
        std::string_view name;  // four characters
        std::span<const uint8_t> bytes;
        bool cut = false;  // the file ends before it does
    };

    explicit CFileBuffer(std::span<const uint8_t> bytes) : bytes_(bytes) {}

    int32_t Number();                  ///< signed, 16 bits
    std::string_view Text();           ///< a view of the image
    std::span<const uint8_t> Block();  ///< bytes with their length in front
    uint8_t Byte();
    std::span<const uint8_t> Bytes(size_t count);
    FileChunk Chunk();  ///< a length past the end is cut

    bool Ok() const { return ok_; }
    size_t Offset() const { return offset_; }
    size_t Left() const { return bytes_.size() - offset_; }

private:
    std::span<const uint8_t> bytes_;
    size_t offset_ = 0;
    bool ok_ = true;
};

/// Writes what CFileBuffer reads. Numbers keep their low 16 bits; texts and blocks are cut at 65535 bytes.
class CFileWriter {
public:
    void Number(int32_t value);
    void HeldNumber(int32_t value);  ///< the nearest that has 16 bits
    void Text(std::string_view text);
    void Block(std::span<const uint8_t> bytes);
    void Byte(uint8_t value) { bytes_.push_back(value); }
    void Bytes(std::span<const uint8_t> bytes) { bytes_.insert(bytes_.end(), bytes.begin(), bytes.end()); }

    std::vector<uint8_t> Take() { return std::move(bytes_); }

private:
    std::vector<uint8_t> bytes_;
};
