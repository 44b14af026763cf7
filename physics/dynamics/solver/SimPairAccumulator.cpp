/*
 * Collects one record per impulse, then sorts them so that those of the same two atoms lie side by
 * side and can be summed in one sweep. Flushing empties the records for the next batch.
 */
#include "physics/dynamics/solver/SimPairAccumulator.h"

#include <algorithm>
#include <tuple>

#include "physics/dynamics/bodies/SimBodyAtom.h"

namespace ph {

void SimPairAccumulator::add(const SimSolverPair& pair, float impulse) {
    if (impulse == 0) return;
    const auto handleOf = [](const SimSolverSide& side) { return side.atom ? side.atom->getHandle() : kDynNoHandle; };
    const auto [lower, higher] = std::minmax({handleOf(pair.side0), handleOf(pair.side1)});
    records.push_back({{lower, higher}, static_cast<uint32_t>(records.size()), impulse, pair.reportThreshold});
}

void SimPairAccumulator::flushInto(LowArray<DynAtomPair>& pairs) {
    // The sequence number fixes the order of the additions, and with it their rounding.
    std::ranges::sort(records, {}, [](const Record& r) { return std::tuple(r.atoms, r.sequence); });
    float sum = 0;
    for (size_t i = 0; i < records.size(); ++i) {
        sum += records[i].impulse;
        // The sum is judged only at the last record of a pair: impulses of 3 and 4 pass a
        // threshold of 6 together, though neither does alone.
        if (i + 1 < records.size() && records[i + 1].atoms == records[i].atoms) continue;
        if (sum > records[i].threshold) pairs.push_back(records[i].atoms);
        sum = 0;
    }
    records.clear();
}

}  // namespace ph
