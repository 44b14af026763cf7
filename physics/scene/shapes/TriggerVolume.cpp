/*
 * Keeps a second, resized box for a shape in the broad phase and forwards its overlaps only when
 * the other volume is a trigger shape. A new size reaches the broad phase with the next
 * `refreshBounds`, since `setSize` merely stores it.
 */
#include "physics/scene/shapes/TriggerVolume.h"

#include "physics/scene/Scene.h"
#include "physics/scene/pairs/BroadPhaseBridge.h"
#include "physics/scene/pairs/NPhaseCore.h"

namespace ph {

void TriggerVolume::enterBroadPhase() {
    owner.getScene().getBroadPhase().createVolume(*this, BroadPhaseBridge::kRawBoundsGroup, getWorldBounds());
}

void TriggerVolume::leaveBroadPhase() {
    owner.getScene().getBroadPhase().destroyVolume(*this);
}

void TriggerVolume::refreshBounds() {
    owner.getScene().getBroadPhase().setBounds(*this, getWorldBounds());
}

PhBounds3 TriggerVolume::getWorldBounds() const {
    const PhBounds3 bounds = owner.getWorldBounds();
    // The margins follow the shape's axes but these bounds the world's, so the largest serves
    // every side. Extents (1, 2, 1), scale 1.5 and largest margin 0.3 give (1.8, 3.3, 1.8).
    const float margin = std::max({size.margin.x, size.margin.y, size.margin.z});
    return PhBounds3::fromCenterExtents(bounds.center(), bounds.extents() * size.scale).fattened(margin);
}

void TriggerVolume::onOverlapCreated(FwVolume& other) {
    if (other.getVolumeKind() != VolumeKind::kShape) return;
    auto& shape = static_cast<Shape&>(other);
    if (shape.isTrigger()) owner.getScene().getNPhaseCore().onOverlapCreated(owner, shape);
}

void TriggerVolume::onOverlapRemoved(FwVolume& other) {
    if (other.getVolumeKind() != VolumeKind::kShape) return;
    auto& shape = static_cast<Shape&>(other);
    if (shape.isTrigger()) owner.getScene().getNPhaseCore().onOverlapRemoved(owner, shape);
}

}  // namespace ph
