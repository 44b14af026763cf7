#pragma once

#include "physics/geo/GeoContainer.h"
#include "physics/geo/GeoStream.h"

namespace ph {

/// A stream in memory that grows as it is written, by bytes or by single bits, and is read from the front.
class GeoBlockArray final : public GeoStream {
public:
    GeoBlockArray() = default;
    explicit GeoBlockArray(std::span<const std::byte> source) : bytes(source.begin(), source.end()) {}

    bool ReadBuffer(std::span<std::byte> destination) override;
    size_t GetRemainingBytes() const override { return bytes.size() - readPosition; }

    /// Starts at a whole byte: what is left of a byte of bits stays 0.
    void StoreBuffer(std::span<const std::byte> source) override;

    /// Bits fill a byte from its top.
    void PushBit(bool bit);

    /// Moves the read position. A place past the end is ignored.
    void Seek(size_t position);

    /// Everything written so far.
    std::span<const std::byte> GetBytes() const { return bytes; }

    /// Replaces the contents by those of a file; false, with nothing changed, when it cannot be read.
    bool Import(const char* path);
    bool Export(const char* path) const;

private:
    GeoContainer<std::byte> bytes;
    size_t readPosition = 0;
    int freeBits = 0;  ///< In the last byte.
};

}  // namespace ph
