#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <span>
#include <type_traits>

#include "physics/foundation/LowMemory.h"

namespace ph {

enum class SimRowKind : uint8_t {
    kContact,  ///< A `SimContactRow` or a `SimContactBlock`.
    kSoft,     ///< A `SimSoftRow` or a `SimSoftBlock`.
    kLock,     ///< A `SimLock` or a `SimLockBlock`.
    kPatch,    ///< A `SimPatch` or a `SimPatchBlock`.
};

/// The beginning of everything in a `SimRowStream`. Where the number of its rows varies, they follow it directly.
struct alignas(16) SimRowHeader {
    SimRowKind kind;
    uint32_t rowCount;
    size_t size;  ///< In bytes, with the rows.
};

/// The rows that follow a header of a derived type.
template <class Header>
auto SimRowsOf(Header& header) {
    using Row = std::conditional_t<std::is_const_v<Header>, const typename Header::Row, typename Header::Row>;
    return std::span(reinterpret_cast<Row*>(&header + 1), header.rowCount);
}

/// Headers and their rows, stored by value and back to back. What is appended is for the caller to fill in, and the
/// reference to it holds until the next call.
class SimRowStream {
public:
    void clear() { used = 0; }

    /// The offset that the next header will have.
    size_t size() const { return used; }

    template <class Header>
    Header& at(size_t offset) {
        return *reinterpret_cast<Header*>(storage.data() + offset);
    }

    template <class Header>
    Header& appendHeader(uint32_t rowCount = 0, size_t rowBytes = 0) {
        lastHeader = used;
        Header& header = allocate<Header>(sizeof(Header) + rowBytes);
        header.kind = Header::kKind;
        header.rowCount = rowCount;
        header.size = used - lastHeader;
        return header;
    }

    /// Gives the last header one more row.
    template <class Row>
    Row& appendRow() {
        Row& row = allocate<Row>(sizeof(Row));
        auto& header = at<SimRowHeader>(lastHeader);
        ++header.rowCount;
        header.size += sizeof(Row);
        return row;
    }

private:
    template <class T>
    T& allocate(size_t bytes) {
        static_assert(std::is_trivially_copyable_v<T> && alignof(T) == alignof(SimRowHeader));
        const size_t offset = used;
        used += bytes;
        if (used > storage.size()) grow();
        return *new (storage.data() + offset) T;
    }

    [[gnu::cold, gnu::noinline]] void grow() { storage.resize(2 * used); }

    LowArray<std::byte> storage;
    size_t used = 0;
    size_t lastHeader = 0;
};

}  // namespace ph
