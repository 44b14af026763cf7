#include "physics/dynamics/solver/SimSchedule.h"

#include <algorithm>
#include <numeric>

namespace ph {

void SimSchedule::add(const SimRun& run, size_t offset, uint32_t iterationCount, uint32_t settlingPasses, bool isArm,
                      bool isSqueezed) {
    SimSolverBody& body0 = *run.pair.side0.body;
    SimSolverBody& body1 = *run.pair.side1.body;
    const uint32_t level = 1 + std::max(body0.level, body1.level);
    if (body0.isMovable) body0.level = level;
    if (body1.isMovable) body1.level = level;
    entries.emplace_back() = {offset, level, iterationCount, run.rowCount, run.kind, settlingPasses, isArm, isSqueezed};
}

/// A counting sort, which keeps the order of equal keys.
template <class Key>
void SimSchedule::sortBy(Key keyOf) {
    if (std::ranges::is_sorted(entries, {}, keyOf)) return;
    places.clear();
    for (const Entry& entry : entries) {
        const uint32_t next = keyOf(entry) + 1;
        if (next >= places.size()) places.resize(next + 1);
        ++places[next];
    }
    std::partial_sum(places.begin(), places.end(), places.begin());
    sorted.resize(entries.size());
    for (const Entry& entry : entries) sorted[places[keyOf(entry)]++] = entry;
    entries.swap(sorted);
}

// Only the order of the levels is needed. The rest brings like runs together, to fill the lanes and to spare padding.
void SimSchedule::sort() {
    static constexpr uint32_t kLargestKey = 255;
    sortBy([](const Entry& entry) { return std::min(entry.rowCount, kLargestKey); });
    sortBy([](const Entry& entry) {
        return 4 * entry.settlingPasses + 2 * uint32_t{entry.isArm} + uint32_t{entry.isSqueezed};
    });
    sortBy([](const Entry& entry) { return std::min(entry.iterationCount, kLargestKey); });
    sortBy([](const Entry& entry) { return static_cast<uint32_t>(entry.kind); });
    sortBy([](const Entry& entry) { return entry.level; });
}

}  // namespace ph
