#pragma once

#include "physics/dynamics/DynBroadPhase.h"
#include "physics/scene/MemoryTags.h"
#include "physics/scene/shapes/Shape.h"

namespace ph {

class NPhaseCore;

/// Gives shapes and other volumes a box in the low-level broad phase, and tells them whose boxes meet and part.
class BroadPhaseBridge : public PhAllocateable<memoryTag::kBroadPhaseBridge> {
public:
    /// Volumes of one group never pair. Each actor has a group of its own, after these.
    enum Group : uint32_t { kStaticShapeGroup, kRawBoundsGroup, kFirstActorGroup };
    static uint32_t groupOf(const RbActor& actor);

    BroadPhaseBridge(DynHandle lowLevelContext, NPhaseCore& narrowPhase)
        : context(lowLevelContext), nphaseCore(narrowPhase) {}

    // Volumes whose owner sets their bounds. Creating one fails, with a report, when the broad phase is full.

    bool createVolume(FwVolume& volume, uint32_t group, const PhBounds3& bounds);
    void setBounds(FwVolume& volume, const PhBounds3& bounds);
    /// Its owner ends its overlaps, and is then free to go.
    void destroyVolume(FwVolume& volume);

    // Shapes. Their volumes follow them in the low-level layer, unless they need explicit bounds.

    bool registerShape(Shape& shape);
    void removeShape(Shape& shape);
    /// Gives the shape a new volume before the next update, for when it needs one of another sort. Its pairs start
    /// anew.
    void reregisterShape(Shape& shape) { shapesToReregister.add(shape); }
    /// Explicit bounds are sent before the next update; those of an awake body's shape, before every one.
    void queueShape(Shape& shape);

    /// Before a broad-phase update: sends the bounds, and ends the pairs that the previous update lost. They lived on
    /// for that substep, so that their contact managers could still report the end of their touch.
    void prepare();

    /// After it: creates the new pairs and keeps the lost ones.
    void finish();

private:
    /// The first of the two is the one that is told.
    using Overlap = std::pair<FwVolume*, FwVolume*>;

    bool createVolume(FwVolume& volume, DynVolumeDesc desc);
    void pushQueuedBounds();
    void readOverlaps(DynOverlapList list, PhArray<Overlap>& overlaps);

    DynHandle context;
    NPhaseCore& nphaseCore;
    IndexedList<Shape, &Shape::boundsQueueSlot> queuedShapes;
    IndexedList<Shape, &Shape::reregisterSlot> shapesToReregister;
    PhArray<DynPairRecord> records;
    PhArray<Overlap> createdOverlaps;
    PhArray<Overlap> lostOverlaps;
};

}  // namespace ph
