#pragma once

#include "physics/foundation/Allocator.h"
#include "physics/foundation/math/Bounds3.h"
#include "physics/foundation/math/Vec3.h"
#include "physics/scene/graph/FwVolume.h"

namespace ph {

class Shape;

/// How much larger a box or capsule is for triggers than for bodies.
struct TriggerSize {
    float scale = 1;
    PhVec3 margin;  ///< After scaling, along the axes of the shape. A capsule is round, and takes x for z.
};

/// The box in the broad phase with which a shape that has a `TriggerSize` finds its triggers. Its own box finds all
/// others, so bodies notice nothing of that size.
class TriggerVolume final : public FwVolume, public PhAllocateable<> {
public:
    explicit TriggerVolume(Shape& shape) : FwVolume(VolumeKind::kTriggerBounds), owner(shape) {}

    const TriggerSize& getSize() const { return size; }
    void setSize(const TriggerSize& value) { size = value; }

    void enterBroadPhase();
    void leaveBroadPhase();
    void refreshBounds();

private:
    void onOverlapCreated(FwVolume& other) override;
    void onOverlapRemoved(FwVolume& other) override;

    PhBounds3 getWorldBounds() const;

    Shape& owner;
    TriggerSize size;
};

}  // namespace ph
