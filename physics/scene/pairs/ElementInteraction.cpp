/*
 * Enters an interaction between two shapes in their lists and takes it out again in constant time,
 * by means of the position it remembers for each list. Releasing and refiltering are passed on to
 * the narrow phase.
 */
#include "physics/scene/pairs/ElementInteraction.h"

#include "physics/foundation/containers/SwapRemove.h"
#include "physics/scene/Scene.h"
#include "physics/scene/pairs/NPhaseCore.h"

namespace ph {

ElementInteraction::ElementInteraction(Shape& shape0, Shape& shape1, InteractionType kind)
    : CoreInteraction(shape0.getActor(), shape1.getActor(), kind), shapes{&shape0, &shape1} {}

void ElementInteraction::registerInteraction() {
    for (const int side : {0, 1}) {
        shapeIndices[side] = static_cast<uint32_t>(shapes[side]->interactions.size());
        shapes[side]->interactions.push_back(this);
    }
    getScene().getFwScene().addInteraction(*this);
}

void ElementInteraction::unregisterInteraction() {
    for (const int side : {0, 1}) {
        Shape& shape = *shapes[side];
        ElementInteraction& last = *shape.interactions.back();
        // The last entry is about to fill the gap, so it learns its new place first: with four
        // entries and this one at 1, the entry at 3 gets 1. The shape may be on its other side,
        // hence `sideOf`.
        last.shapeIndices[last.sideOf(shape)] = shapeIndices[side];
        swapRemoveAt(shape.interactions, shapeIndices[side]);
    }
    leaveScene();
}

void ElementInteraction::release() {
    getScene().getNPhaseCore().releaseInteraction(*this);
}

void ElementInteraction::refresh(DirtyFlags flags) {
    getScene().getNPhaseCore().refilter(*this, flags);
}

void ElementInteractionMarker::destroy(InteractionPools& pools) {
    pools.markers.destroy(this);
}

}  // namespace ph
