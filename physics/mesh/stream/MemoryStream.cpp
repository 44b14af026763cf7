/*
 * Appends stored bytes to a vector and copies them out again from a separate read position.
 */
#include "physics/mesh/stream/MemoryStream.h"

#include <algorithm>

namespace ph {

void MemoryStream::readBuffer(void* destination, size_t size) {
    // The position stays put too, and `PhStream::read` then returns its initial zero.
    if (size > getRemainingBytes()) return;
    std::copy_n(bytes.data() + readPosition, size, static_cast<std::byte*>(destination));
    readPosition += size;
}

PhStream& MemoryStream::storeBuffer(const void* source, size_t size) {
    const auto* first = static_cast<const std::byte*>(source);
    bytes.insert(bytes.end(), first, first + size);
    return *this;
}

}  // namespace ph
