#pragma once

#include <array>
#include <initializer_list>

#include "physics/scene/PublicTypes.h"

namespace ph {

/// A routine for each pair of shape types that has one. The lower type comes first, in the table and in the call.
template <typename Routine>
class ShapePairTable {
public:
    struct Entry {
        PhShapeType first;
        PhShapeType second;
        Routine* routine;
    };

    constexpr ShapePairTable(std::initializer_list<Entry> entries) {
        for (const Entry& entry : entries) cells[indexOf(entry.first, entry.second)] = entry.routine;
    }

    /// Null where there is none.
    constexpr Routine* find(PhShapeType first, PhShapeType second) const { return cells[indexOf(first, second)]; }

private:
    static constexpr uint32_t indexOf(PhShapeType first, PhShapeType second) {
        return static_cast<uint32_t>(first) * kShapeTypeCount + static_cast<uint32_t>(second);
    }

    std::array<Routine*, kShapeTypeCount * kShapeTypeCount> cells{};
};

}  // namespace ph
