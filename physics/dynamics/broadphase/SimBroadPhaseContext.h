#pragma once

#include "physics/dynamics/broadphase/SimBroadPhase.h"

namespace ph {

/// One sweep and prune over all volumes.
class SimBroadPhaseContext final : public SimBroadPhase {
public:
    SimBroadPhaseContext(SimChangeLog& changes, bool dropPairsByChain)
        : SimBroadPhase(changes), sweepAndPrune(pairs, dropPairsByChain) {}

private:
    void takeOutVolumes(const LowBitMap& removed) override;
    void placeVolumes(const LowBitMap& changed) override;

    SimSweepAndPrune sweepAndPrune;
    LowArray<SimBoxIndex> boxes;  ///< By volume; none until its first update.
};

}  // namespace ph
