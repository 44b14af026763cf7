#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace ph {

/// Where cooked data is written to and read from.
class GeoStream {
public:
    virtual ~GeoStream() = default;

    /// Fills `bytes`; false when the stream ends first.
    virtual bool ReadBuffer(std::span<std::byte> bytes) = 0;
    virtual void StoreBuffer(std::span<const std::byte> bytes) = 0;

    /// How much is left to read, if the stream can tell.
    virtual size_t GetRemainingBytes() const { return SIZE_MAX; }
};

}  // namespace ph
