#pragma once

#include "physics/dynamics/DynBroadPhase.h"
#include "physics/scene/MemoryTags.h"

namespace ph {

class NPhaseCore;
class Shape;

/// Gives every shape a volume in the low-level broad phase and tells the narrow phase whose bounds meet and part.
class BroadPhaseBridge : public PhAllocateable<memoryTag::kBroadPhaseBridge> {
public:
    BroadPhaseBridge(DynHandle lowLevelContext, NPhaseCore& narrowPhase)
        : context(lowLevelContext), nphaseCore(narrowPhase) {}

    /// False, after a report, when the broad phase is full.
    bool registerShape(Shape& shape);
    void removeShape(Shape& shape);

    /// Before a broad-phase update: ends the pairs that the previous one lost. They lived on for that substep, so
    /// that their contact managers could still report the end of their touch.
    void prepare();

    /// After it: creates the new pairs and keeps the lost ones.
    void finish();

    /// Must be called before released shapes are destroyed.
    void dropOverlapsOfReleasedShapes();

private:
    void readOverlaps(DynOverlapList list, PhArray<DynPairRecord>& records) const;

    DynHandle context;
    NPhaseCore& nphaseCore;
    PhArray<DynPairRecord> createdOverlaps;
    PhArray<DynPairRecord> lostOverlaps;
};

}  // namespace ph
