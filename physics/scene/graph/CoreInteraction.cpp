/*
 * Queues changed interactions with the narrow phase, and takes leaving ones out of both that queue
 * and the scene.
 */
#include "physics/scene/graph/CoreInteraction.h"

#include "physics/scene/Scene.h"
#include "physics/scene/pairs/NPhaseCore.h"

namespace ph {

RbActor& CoreInteraction::getRbActor(int side) const {
    return static_cast<RbActor&>(getActor(side));
}

Scene& CoreInteraction::getScene() const {
    return getRbActor(0).getScene();
}

void CoreInteraction::setDirty(DirtyFlags flags) {
    // Flags add up, so a later change does not hide one that still waits.
    dirtyFlags |= flags;
    getScene().getNPhaseCore().queueDirtyInteraction(*this);
}

void CoreInteraction::leaveScene() {
    getScene().getNPhaseCore().unqueueDirtyInteraction(*this);
    getScene().getFwScene().removeInteraction(*this);
}

}  // namespace ph
