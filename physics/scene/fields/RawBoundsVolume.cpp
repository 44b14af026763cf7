/*
 * Turns the overlap callbacks of the broad phase into one record per shape, linked both into the
 * shape's chain and into the volume's list, and tells the report of each beginning and end. The
 * bounds decide whether the volume enters the broad phase, moves in it or leaves it. All endings
 * pass through `endOverlap`, which unlinks a record from both sides before freeing it.
 */
#include "physics/scene/fields/RawBoundsVolume.h"

#include "physics/scene/Scene.h"
#include "physics/scene/pairs/BroadPhaseBridge.h"

namespace ph {

void RawBoundsVolume::setBounds(const PhBounds3& value) {
    // The old bounds are compared with the new ones, so setting the same bounds again does
    // nothing.
    if (std::exchange(bounds, value) == value) return;
    BroadPhaseBridge& broadPhase = scene.getBroadPhase();
    if (bounds.isEmpty()) {
        while (!overlaps.empty()) endOverlap(overlaps.back().shape);
        broadPhase.destroyVolume(*this);
    } else if (isInBroadPhase()) {
        broadPhase.setBounds(*this, bounds);
    } else {
        // Sharing the group of the static shapes spares the broad phase the pairs with them.
        const bool wantsStatics = interest == Interest::kAllShapes;
        broadPhase.createVolume(
            *this, wantsStatics ? BroadPhaseBridge::kRawBoundsGroup : BroadPhaseBridge::kStaticShapeGroup, bounds);
    }
}

// Each call unlinks the head of the shape's chain, which is why the loop ends.
void RawBoundsVolume::endOverlapsOf(Shape& shape) {
    while (shape.rawBoundsOverlaps != nullptr) shape.rawBoundsOverlaps->volume.endOverlap(shape);
}

void RawBoundsVolume::onOverlapCreated(FwVolume& other) {
    if (other.getVolumeKind() != VolumeKind::kShape) return;
    auto& shape = static_cast<Shape&>(other);
    if (interest == Interest::kShapesOfBodies && shape.getBody() == nullptr) return;

    shape.rawBoundsOverlaps = pool.construct(*this, shape, shape.rawBoundsOverlaps);
    overlaps.add(*shape.rawBoundsOverlaps);
    if (report) report->onElementOverlapBegin(*this, shape);
}

void RawBoundsVolume::onOverlapRemoved(FwVolume& other) {
    if (other.getVolumeKind() == VolumeKind::kShape) endOverlap(static_cast<Shape&>(other));
}

// Walks pointers to links, so that the head of the chain needs no special case. A shape without a
// record here, such as one that `interest` turned away, is ignored.
void RawBoundsVolume::endOverlap(Shape& shape) {
    RawBoundsElementOverlap** link = &shape.rawBoundsOverlaps;
    while (*link != nullptr && &(*link)->volume != this) link = &(*link)->nextOfShape;
    if (*link == nullptr) return;

    RawBoundsElementOverlap* overlap = std::exchange(*link, (*link)->nextOfShape);
    overlaps.remove(*overlap);
    pool.destroy(overlap);
    // Reported last, when `getShapes` no longer includes the shape.
    if (report) report->onElementOverlapEnd(*this, shape);
}

}  // namespace ph
