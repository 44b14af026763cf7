/*
 * Derives an interaction's activity from its two actors, and keeps their counts of island-forming
 * links up to date.
 */
#include "physics/scene/graph/FwInteraction.h"

#include "physics/scene/graph/FwScene.h"

namespace ph {

bool FwInteraction::isActive() const {
    return actors[0]->isActive() || actors[1]->isActive();
}

void FwInteraction::setCounted(bool on) {
    if (on == counted) return;
    counted = on;
    for (FwActor* actor : actors) actor->countedInteractions += on ? 1 : -1;
    // Islands grow only through links between two bodies, so one with a static actor leaves them
    // valid.
    if (!actors[0]->isStatic() && !actors[1]->isStatic()) actors[0]->fwScene.invalidateIslands();
}

}  // namespace ph
