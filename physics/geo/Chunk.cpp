/*
 * Moves numbers between memory and a stream in the byte order that a chunk's tag names. The writer
 * keeps one order throughout, while the reader takes its order from the last tag it read, so a tag
 * must come before the numbers that depend on it. Bytes are swapped only when that order differs
 * from the machine's. A failed read sets a flag that never recovers.
 */
#include "physics/geo/Chunk.h"

#include <cmath>
#include <cstring>

namespace ph {
namespace {

constexpr std::string_view kOuterTag = "NXS";
constexpr std::string_view kInnerTag = "ICE";
constexpr uint8_t kLittleEndianBit = 1;

}  // namespace

void ChunkWriter::WriteChunkTag(std::string_view letters) {
    WriteArray<char>(letters);
    Write<uint8_t>(order == std::endian::little ? kLittleEndianBit : 0);
}

void ChunkWriter::WriteOuterHeader(std::string_view id, uint32_t version) {
    writeHeader(kOuterTag, id, version);
}

void ChunkWriter::WriteInnerHeader(std::string_view id, uint32_t version) {
    writeHeader(kInnerTag, id, version);
}

void ChunkWriter::writeHeader(std::string_view tag, std::string_view id, uint32_t version) {
    WriteChunkTag(tag);
    WriteArray<char>(id);
    Write(version);
}

void ChunkWriter::writeNumbers(std::span<const std::byte> bytes, size_t width) {
    if (bytes.empty()) return;
    if (order == std::endian::native || width == 1) return stream.StoreBuffer(bytes);

    std::array<std::byte, sizeof(double)> swapped;
    for (size_t start = 0; start < bytes.size(); start += width) {
        // The input is const, so each number is reversed in a copy: at width 4, bytes 1 2 3 4 go
        // out as 4 3 2 1.
        std::ranges::reverse_copy(bytes.subspan(start, width), swapped.begin());
        stream.StoreBuffer({swapped.data(), width});
    }
}

bool ChunkReader::ReadChunkTag(std::string_view letters) {
    const bool matches = readLetters(letters);
    // Read even when the letters differ, so the stream moves past the whole tag either way.
    order = (Read<uint8_t>() & kLittleEndianBit) != 0 ? std::endian::little : std::endian::big;
    return matches && good;
}

std::optional<uint32_t> ChunkReader::ReadOuterHeader(std::string_view id) {
    return readHeader(kOuterTag, id);
}

std::optional<uint32_t> ChunkReader::ReadInnerHeader(std::string_view id) {
    return readHeader(kInnerTag, id);
}

std::optional<uint32_t> ChunkReader::readHeader(std::string_view tag, std::string_view id) {
    if (!ReadChunkTag(tag) || !readLetters(id)) return std::nullopt;
    const auto version = Read<uint32_t>();
    return good ? std::optional(version) : std::nullopt;
}

bool ChunkReader::readLetters(std::string_view expected) {
    bool matches = true;
    // There is no early exit: the remaining letters are consumed even after a mismatch.
    for (const char letter : expected) matches &= Read<char>() == letter;
    return matches;
}

void ChunkReader::readNumbers(std::span<std::byte> bytes, size_t width) {
    if (bytes.empty()) return;
    good = good && stream.ReadBuffer(bytes);
    // The buffer may be uninitialised, as in Read, so a failure clears all of it. Later calls no
    // longer touch the stream.
    if (!good) std::ranges::fill(bytes, std::byte{});
    if (order == std::endian::native) return;
    for (size_t start = 0; start < bytes.size(); start += width) std::ranges::reverse(bytes.subspan(start, width));
}

void ChunkReader::readFiniteFloats(std::span<std::byte> bytes) {
    readNumbers(bytes, sizeof(float));
    for (size_t start = 0; start < bytes.size(); start += sizeof(float)) {
        float value;
        std::memcpy(&value, &bytes[start], sizeof value);
        // The value itself stays in the buffer; only later reads give 0.
        good &= std::isfinite(value);
    }
}

}  // namespace ph
