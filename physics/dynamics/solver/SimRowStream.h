#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <span>
#include <type_traits>

#include "physics/foundation/LowMemory.h"

namespace ph {

/// Every block of a row stream begins with its kind.
enum class SimRowKind : uint8_t {
    kContact = 2,             ///< `SimContactRow` with a friction cone.
    kAnisotropicContact = 3,  ///< `SimContactRow` with separate friction for each tangent.
    kSoft = 4,                ///< `SimSoftRow`.
    kLock = 5,                ///< `SimLockBlock`.
    kPatch = 7,               ///< `SimPatchBlock` and the rows that follow it.
};

/// The rows of a batch of islands, stored by value and back to back in the order in which they are solved.
class SimRowStream {
public:
    static constexpr size_t kAlignment = 16;

    void clear() { used = 0; }
    std::span<std::byte> bytes() { return {storage.data(), used}; }

    /// Adds a row for the caller to fill in. The reference holds until the next call.
    template <class Row>
    Row& append() {
        static_assert(std::is_trivially_copyable_v<Row>);
        static_assert(alignof(Row) == kAlignment);
        if (used + sizeof(Row) > storage.size()) storage.resize(2 * storage.size() + 3 * sizeof(Row));
        Row* row = new (storage.data() + used) Row;
        used += sizeof(Row);
        return *row;
    }

private:
    LowArray<std::byte> storage;
    size_t used = 0;
};

/// The passes over a row stream, in order.
enum class SimSolverPass : uint8_t {
    kEarly,     ///< All velocity passes but the last.
    kFinal,     ///< The last one, whose result moves the bodies.
    kConclude,  ///< Takes the position corrections out of the velocities again, and hands out the impulses.
};

}  // namespace ph
