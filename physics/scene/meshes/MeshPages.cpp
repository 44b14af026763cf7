/*
 * Keeps the low-level instances of a mesh's pages in step with their use by pairs and by the user.
 * With automatic paging, beginPageUse() loads a page, and a page that loses its last holder is
 * marked and its mesh queued. unloadPendingPages() later destroys what is still marked, so a page
 * that is needed again in between keeps its instance. Pairs that overlap a page are told when it
 * is loaded or unloaded.
 */
#include "physics/scene/meshes/MeshPages.h"

#include "physics/dynamics/DynShape.h"
#include "physics/mesh/triangle/TriangleMesh.h"
#include "physics/scene/Scene.h"
#include "physics/scene/meshes/PageBoundsInteraction.h"

namespace ph {

template <typename Visit>
void MeshPages::forEachPairUsing(uint32_t page, Visit visit) const {
    for (ElementInteraction* interaction : owner.getInteractions()) {
        // The shape's other interactions are of other classes, so the type has to be checked
        // before the cast.
        if (interaction->getType() != InteractionType::kPagePair) continue;
        auto& pair = static_cast<PageBoundsInteraction&>(*interaction);
        if (pair.overlapsPage(page)) visit(pair);
    }
}

void MeshPages::createPageInstances(std::span<const MeshPage> source, DynHandle lowLevelGeometry) {
    geometry = lowLevelGeometry;
    pages.resize(source.size());
    // A trigger gets entries without elements or instances, which is why followShape() checks for
    // both.
    if (owner.isTrigger()) return;
    for (uint32_t page = 0; page < size(); ++page) {
        pages[page].element = std::make_unique<PageBoundsElement>(owner, page, source[page].bounds);
        loadPage(page);
    }
}

void MeshPages::releasePageInstances() {
    for (uint32_t page = 0; page < size(); ++page) unloadPage(page);
    pages.clear();
    // Without this the scene's queue would keep a pointer to pages that are gone.
    leaveUnloadQueue();
}

void MeshPages::followShape() {
    for (const PageEntry& entry : pages) {
        if (entry.element) entry.element->refreshBounds();
        if (entry.instance != kDynNoHandle) DynBodyShapeSetPose(entry.instance, owner.getLocalPose());
    }
}

bool MeshPages::loadPage(uint32_t page) {
    PageEntry& entry = pages[page];
    // Comes before the early return so that a page still loaded but marked for unloading is
    // rescued.
    entry.pendingUnload = false;
    if (entry.instance != kDynNoHandle) return true;

    entry.instance = DynShapeCreate(owner.getScene().getFwScene().getContext(),
                                    DynBodyShapeDesc{.shape = geometry, .localPose = owner.getLocalPose()});
    if (entry.instance == kDynNoHandle) return false;
    // The pairs read the new instance from the entry, so it must be stored by now.
    forEachPairUsing(page, [](PageBoundsInteraction& pair) { pair.updatePages(); });
    return true;
}

void MeshPages::unloadPage(uint32_t page) {
    const DynHandle instance = std::exchange(pages[page].instance, kDynNoHandle);
    if (instance == kDynNoHandle) return;
    // The handle is already cleared, so the pairs see the page as missing and unmap it. The
    // instance is destroyed only afterwards, because their managers may hold it until then.
    forEachPairUsing(page, [](PageBoundsInteraction& pair) { pair.updatePages(); });
    DynShapeDestroy(instance);
}

bool MeshPages::mapPageInstance(uint32_t page) {
    if (page >= size() || !loadPage(page)) return false;
    pages[page].heldByUser = isAutomatic();
    return true;
}

void MeshPages::unmapPageInstance(uint32_t page) {
    if (page >= size()) return;
    const bool wasHeld = std::exchange(pages[page].heldByUser, false);
    if (!isAutomatic()) {
        unloadPage(page);
    } else if (wasHeld) {
        unloadLaterIfUnused(page);
    }
}

void MeshPages::beginPageUse(uint32_t page) {
    // Counted in manual mode too, so the number is right if the mode changes later.
    ++pages[page].uses;
    if (isAutomatic()) loadPage(page);
}

void MeshPages::endPageUse(uint32_t page) {
    --pages[page].uses;
    if (isAutomatic()) unloadLaterIfUnused(page);
}

void MeshPages::unloadLaterIfUnused(uint32_t page) {
    if (pages[page].uses != 0 || pages[page].heldByUser) return;
    pages[page].pendingUnload = true;
    // Several pages may be marked, but the mesh enters the queue once.
    if (!std::exchange(queuedForUnload, true)) owner.getScene().getPageUpdates().queueUnload(*this);
}

void MeshPages::unloadPendingPages() {
    // PageUpdates::afterSubstep() loops until its queue is empty, and would not end if the mesh
    // stayed in it.
    leaveUnloadQueue();
    for (uint32_t page = 0; page < size(); ++page) {
        if (std::exchange(pages[page].pendingUnload, false)) unloadPage(page);
    }
}

void MeshPages::leaveUnloadQueue() {
    if (std::exchange(queuedForUnload, false)) owner.getScene().getPageUpdates().unqueueUnload(*this);
}

}  // namespace ph
