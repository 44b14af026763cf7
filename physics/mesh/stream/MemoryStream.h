#pragma once

#include <span>
#include <vector>

#include "physics/mesh/stream/PhStream.h"

namespace ph {

/// A stream in memory: stores append, reads advance from the start. It belongs to the user, so its bytes come from the
/// ordinary heap and may outlive the library's allocator.
class MemoryStream final : public PhStream {
public:
    MemoryStream() = default;
    explicit MemoryStream(std::span<const std::byte> initial) : bytes(initial.begin(), initial.end()) {}

    /// Does nothing unless `size` bytes are left.
    void readBuffer(void* destination, size_t size) override;
    PhStream& storeBuffer(const void* source, size_t size) override;
    size_t getRemainingBytes() const override { return bytes.size() - readPosition; }

    void rewind() { readPosition = 0; }
    std::span<const std::byte> getBytes() const { return bytes; }

private:
    std::vector<std::byte> bytes;
    size_t readPosition = 0;
};

}  // namespace ph
