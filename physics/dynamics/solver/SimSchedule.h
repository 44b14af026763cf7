#pragma once

#include <cstdint>
#include <span>

#include "physics/dynamics/solver/rows/SimRowContext.h"

namespace ph {

/// Finds the runs of a batch of islands that can be solved side by side.
///
/// A run's level is one more than that of the latest run before it on either of its movable bodies. So the runs of a
/// level share no such body, and solving level after level shows every body its runs in the order in which they were
/// added. The result is that of solving them one by one, whichever islands make up the batch.
class SimSchedule {
public:
    struct Entry {
        size_t offset;  ///< Of the run in its stream.
        uint32_t level;
        uint32_t iterationCount;
        uint32_t rowCount;
        SimRowKind kind;
        uint32_t settlingPasses;
        bool isArm;       ///< Whether its island has an arm; see `SimRowContext`.
        bool isSqueezed;  ///< See `SimBlock`.
    };

    void clear() { entries.clear(); }
    void add(const SimRun& run, size_t offset, uint32_t iterationCount, uint32_t settlingPasses, bool isArm,
             bool isSqueezed);

    /// Calls `visit` with the runs of each block, in the order in which the blocks are to be solved.
    template <class Visitor>
    void forEachBlock(Visitor visit) {
        sort();
        for (std::span<const Entry> rest = entries; !rest.empty();) {
            size_t count = 1;
            while (count < kLaneCount && count < rest.size() && fitTogether(rest[0], rest[count])) ++count;
            visit(rest.first(count));
            rest = rest.subspan(count);
        }
    }

private:
    static bool fitTogether(const Entry& a, const Entry& b) {
        return a.level == b.level && a.kind == b.kind && a.iterationCount == b.iterationCount &&
               a.settlingPasses == b.settlingPasses && a.isArm == b.isArm && a.isSqueezed == b.isSqueezed;
    }

    void sort();

    template <class Key>
    void sortBy(Key keyOf);

    LowArray<Entry> entries;
    LowArray<Entry> sorted;  ///< These two are scratch of `sortBy`.
    LowArray<uint32_t> places;
};

}  // namespace ph
