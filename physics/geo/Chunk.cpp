#include "physics/geo/Chunk.h"

namespace ph {
namespace {

constexpr std::string_view kInnerTag = "ICE";
constexpr uint8_t kLittleEndianBit = 1;

}  // namespace

void ChunkWriter::WriteChunkTag(std::string_view letters) {
    WriteArray<char>(letters);
    Write<uint8_t>(order == std::endian::little ? kLittleEndianBit : 0);
}

void ChunkWriter::WriteInnerHeader(std::string_view id, uint32_t version) {
    WriteChunkTag(kInnerTag);
    WriteArray<char>(id);
    Write(version);
}

void ChunkWriter::writeIndex(uint32_t index, uint32_t largest) {
    if (largest <= UINT8_MAX) {
        Write(static_cast<uint8_t>(index));
    } else if (largest <= UINT16_MAX) {
        Write(static_cast<uint16_t>(index));
    } else {
        Write(index);
    }
}

bool ChunkReader::ReadChunkTag(std::string_view letters) {
    const bool matches = readLetters(letters);
    order = (Read<uint8_t>() & kLittleEndianBit) != 0 ? std::endian::little : std::endian::big;
    return matches && good;
}

std::optional<uint32_t> ChunkReader::ReadInnerHeader(std::string_view id) {
    if (!ReadChunkTag(kInnerTag) || !readLetters(id)) return std::nullopt;
    const auto version = Read<uint32_t>();
    return good ? std::optional(version) : std::nullopt;
}

bool ChunkReader::readLetters(std::string_view expected) {
    bool matches = true;
    for (const char letter : expected) matches &= Read<char>() == letter;
    return matches;
}

uint32_t ChunkReader::readIndex(uint32_t largest) {
    if (largest <= UINT8_MAX) return Read<uint8_t>();
    return largest <= UINT16_MAX ? Read<uint16_t>() : Read<uint32_t>();
}

}  // namespace ph
