#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <concepts>
#include <cstdint>
#include <optional>
#include <string_view>

#include "physics/geo/GeoStream.h"

// Cooked data is a sequence of chunks. Each opens with a tag: three letters and a byte that is 1 when the chunk's
// numbers are little-endian and 0 when they are big-endian. Most chunks have the tag "ICE" and go on with a
// four-letter id and a 32-bit version.

namespace ph {

template <typename T>
concept ChunkNumber = std::is_arithmetic_v<T>;

/// Writes the numbers of a chunk in one byte order.
class ChunkWriter {
public:
    ChunkWriter(GeoStream& output, std::endian byteOrder) : stream(output), order(byteOrder) {}

    void WriteChunkTag(std::string_view letters);

    /// The "ICE" tag, the id and the version.
    void WriteInnerHeader(std::string_view id, uint32_t version);

    template <ChunkNumber T>
    void Write(T value) {
        auto bytes = std::bit_cast<std::array<std::byte, sizeof(T)>>(value);
        if (order != std::endian::native) std::ranges::reverse(bytes);
        stream.StoreBuffer(bytes);
    }

    template <ChunkNumber T>
    void WriteArray(std::span<const T> values) {
        for (const T value : values) Write(value);
    }

    /// The largest index as 32 bits, then all of them in 1, 2 or 4 bytes each, whichever holds the largest.
    template <std::unsigned_integral Index>
    void WriteIndicesCompact(std::span<const Index> indices) {
        const uint32_t largest = indices.empty() ? 0 : std::ranges::max(indices);
        Write(largest);
        for (const Index index : indices) writeIndex(index, largest);
    }

private:
    void writeIndex(uint32_t index, uint32_t largest);

    GeoStream& stream;
    std::endian order;
};

/// Reads the numbers of a chunk in the byte order that its tag names. Once the stream has ended, every read gives 0
/// and `IsGood` turns false, so a loader need check only before it trusts what it has read.
class ChunkReader {
public:
    explicit ChunkReader(GeoStream& input) : stream(input) {}

    /// False when the tag has other letters.
    bool ReadChunkTag(std::string_view letters);

    /// The version of an "ICE" chunk; nothing when the tag or the id is another.
    std::optional<uint32_t> ReadInnerHeader(std::string_view id);

    template <ChunkNumber T>
    T Read() {
        std::array<std::byte, sizeof(T)> bytes{};
        good = good && stream.ReadBuffer(bytes);
        if (order != std::endian::native) std::ranges::reverse(bytes);
        return good ? std::bit_cast<T>(bytes) : T{};
    }

    template <ChunkNumber T>
    void ReadArray(std::span<T> values) {
        for (T& value : values) value = Read<T>();
    }

    template <std::unsigned_integral Index>
    void ReadIndicesCompact(std::span<Index> indices) {
        const auto largest = static_cast<Index>(Read<uint32_t>());
        for (Index& index : indices) index = static_cast<Index>(readIndex(largest));
    }

    bool IsGood() const { return good; }

private:
    bool readLetters(std::string_view expected);
    uint32_t readIndex(uint32_t largest);

    GeoStream& stream;
    std::endian order = std::endian::native;
    bool good = true;
};

}  // namespace ph
