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
// numbers are little-endian and 0 when they are big-endian. A whole mesh has the tag "NXS" and most chunks inside it
// have "ICE"; both go on with a four-letter id and a 32-bit version.

namespace ph {

template <typename T>
concept ChunkNumber = std::is_arithmetic_v<T>;

/// A record that consists of floats alone: a vector, a sphere, a matrix.
template <typename T>
concept FloatRecord = std::is_trivially_copyable_v<T> && alignof(T) == alignof(float);

/// The largest of the indices; 0 when there are none.
template <std::unsigned_integral Index>
uint32_t ComputeMaxIndex(std::span<const Index> indices) {
    return indices.empty() ? 0 : std::ranges::max(indices);
}

/// Writes the numbers of a chunk in one byte order.
class ChunkWriter {
public:
    ChunkWriter(GeoStream& output, std::endian byteOrder) : stream(output), order(byteOrder) {}

    void WriteChunkTag(std::string_view letters);

    // The tag, the id and the version.
    void WriteOuterHeader(std::string_view id, uint32_t version);
    void WriteInnerHeader(std::string_view id, uint32_t version);

    template <ChunkNumber T>
    void Write(T value) {
        WriteArray<T>({&value, 1});
    }

    template <ChunkNumber T>
    void WriteArray(std::span<const T> values) {
        writeNumbers(std::as_bytes(values), sizeof(T));
    }

    template <FloatRecord T>
    void WriteFloats(const T& record) {
        WriteFloatArray<T>({&record, 1});
    }

    template <FloatRecord T>
    void WriteFloatArray(std::span<const T> records) {
        writeNumbers(std::as_bytes(records), sizeof(float));
    }

    /// The indices in 1, 2 or 4 bytes each, whichever holds `largest`.
    template <std::unsigned_integral Index>
    void StoreIndices(uint32_t largest, std::span<const Index> indices) {
        if (largest <= UINT8_MAX) return writeAs<uint8_t>(indices);
        if (largest <= UINT16_MAX) return writeAs<uint16_t>(indices);
        writeAs<uint32_t>(indices);
    }

    /// The largest index as 32 bits, then `StoreIndices`.
    template <std::unsigned_integral Index>
    void WriteIndicesCompact(std::span<const Index> indices) {
        const uint32_t largest = ComputeMaxIndex(indices);
        Write(largest);
        StoreIndices(largest, indices);
    }

    void WriteBytes(std::span<const std::byte> bytes) { writeNumbers(bytes, 1); }
    std::endian GetByteOrder() const { return order; }

private:
    void writeHeader(std::string_view tag, std::string_view id, uint32_t version);
    void writeNumbers(std::span<const std::byte> bytes, size_t width);

    template <typename Stored, typename Index>
    void writeAs(std::span<const Index> indices) {
        std::array<Stored, 256> block;
        for (size_t done = 0; done < indices.size(); done += block.size()) {
            const size_t count = std::min(block.size(), indices.size() - done);
            for (size_t i = 0; i < count; ++i) block[i] = static_cast<Stored>(indices[done + i]);
            WriteArray<Stored>({block.data(), count});
        }
    }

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

    // The chunk's version; nothing when the tag or the id is another.
    std::optional<uint32_t> ReadOuterHeader(std::string_view id);
    std::optional<uint32_t> ReadInnerHeader(std::string_view id);

    template <ChunkNumber T>
    T Read() {
        T value;
        ReadArray<T>({&value, 1});
        return value;
    }

    template <ChunkNumber T>
    void ReadArray(std::span<T> values) {
        readNumbers(std::as_writable_bytes(values), sizeof(T));
    }

    template <FloatRecord T>
    T ReadFloats() {
        T record;
        ReadFloatArray<T>({&record, 1});
        return record;
    }

    /// A float that is not finite ends the chunk as a cut stream does.
    template <FloatRecord T>
    void ReadFloatArray(std::span<T> records) {
        readFiniteFloats(std::as_writable_bytes(records));
    }

    template <std::unsigned_integral Index>
    void ReadIndices(uint32_t largest, std::span<Index> indices) {
        const auto reachable = static_cast<Index>(largest);
        if (reachable <= UINT8_MAX) return readAs<uint8_t>(indices);
        if (reachable <= UINT16_MAX) return readAs<uint16_t>(indices);
        readAs<uint32_t>(indices);
    }

    template <std::unsigned_integral Index>
    void ReadIndicesCompact(std::span<Index> indices) {
        ReadIndices(Read<uint32_t>(), indices);
    }

    bool IsGood() const { return good; }

    /// Whether so many bytes may still come. Ask before allocating for a count that was read.
    bool MayHold(uint64_t bytes) const { return good && bytes <= stream.GetRemainingBytes(); }

    /// For a chunk inside this one, which names its own byte order and so needs its own reader.
    GeoStream& GetStream() const { return stream; }

private:
    std::optional<uint32_t> readHeader(std::string_view tag, std::string_view id);
    bool readLetters(std::string_view expected);
    void readNumbers(std::span<std::byte> bytes, size_t width);
    void readFiniteFloats(std::span<std::byte> bytes);

    template <typename Stored, typename Index>
    void readAs(std::span<Index> indices) {
        std::array<Stored, 256> block;
        for (size_t done = 0; done < indices.size(); done += block.size()) {
            const size_t count = std::min(block.size(), indices.size() - done);
            ReadArray<Stored>({block.data(), count});
            for (size_t i = 0; i < count; ++i) indices[done + i] = static_cast<Index>(block[i]);
        }
    }

    GeoStream& stream;
    std::endian order = std::endian::native;
    bool good = true;
};

}  // namespace ph
