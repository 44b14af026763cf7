#pragma once

#include <cstdint>

#include "physics/dynamics/DynContext.h"
#include "physics/dynamics/solver/SimSolverBody.h"

namespace ph {

/// Sums the contact impulses of a batch of islands by pair of atoms, to find the pairs that pass their report
/// threshold.
class SimPairAccumulator {
public:
    void add(const SimSolverPair& pair, float impulse);

    /// Appends the pairs whose sum is above their threshold, and starts afresh.
    void flushInto(LowArray<DynAtomPair>& pairs);

private:
    struct Record {
        DynAtomPair atoms;  ///< The lower handle first.
        uint32_t sequence;
        float impulse;
        float threshold;
    };

    LowArray<Record> records;
};

}  // namespace ph
