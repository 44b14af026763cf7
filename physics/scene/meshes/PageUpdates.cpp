#include "physics/scene/meshes/PageUpdates.h"

#include "physics/scene/meshes/MeshPages.h"
#include "physics/scene/meshes/PageBoundsInteraction.h"

namespace ph {

void PageUpdates::afterBroadPhase() {
    for (const auto& [page, shape] : newOverlaps) page->addToPairWith(*shape);
    newOverlaps.clear();
}

// Each call takes its object out of the queue.
void PageUpdates::afterSubstep() {
    while (!pairsToUpdate.empty()) pairsToUpdate.back()->updatePages();
    while (!meshesToUnload.empty()) meshesToUnload.back()->unloadPendingPages();
}

}  // namespace ph
