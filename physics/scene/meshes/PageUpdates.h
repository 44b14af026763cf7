#pragma once

#include "physics/foundation/Allocator.h"

namespace ph {

class MeshPages;
class PageBoundsElement;
class PageBoundsInteraction;
class Shape;

/// The work on a scene's paged meshes that has to wait for a later point of the substep.
class PageUpdates {
public:
    /// The pair of the two shapes may be among those that the same broad-phase update has yet to create.
    void queueOverlap(PageBoundsElement& page, Shape& shape) { newOverlaps.push_back({&page, &shape}); }

    // Each is queued at most once, and leaves the queue before it goes.
    void queueUpdate(PageBoundsInteraction& pair) { pairsToUpdate.push_back(&pair); }
    void unqueueUpdate(PageBoundsInteraction& pair) { std::erase(pairsToUpdate, &pair); }
    void queueUnload(MeshPages& pages) { meshesToUnload.push_back(&pages); }
    void unqueueUnload(MeshPages& pages) { std::erase(meshesToUnload, &pages); }

    void afterBroadPhase();
    void afterSubstep();

private:
    PhArray<std::pair<PageBoundsElement*, Shape*>> newOverlaps;
    PhArray<PageBoundsInteraction*> pairsToUpdate;
    PhArray<MeshPages*> meshesToUnload;
};

}  // namespace ph
