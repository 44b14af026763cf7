/*
 * Keeps the pages that a pair's contact manager holds in line with the overlaps and with what is
 * loaded. addPage() and removePage() record an overlap, queue the pair, and map pages at once if
 * none is missing. updatePages() settles the rest: it sets the notification mode, then unmaps what
 * is no longer wanted and maps what is.
 */
#include "physics/scene/meshes/PageBoundsInteraction.h"

#include "physics/scene/Scene.h"
#include "physics/scene/meshes/TriangleMeshShape.h"
#include "physics/scene/pairs/InteractionPools.h"

namespace ph {

// There is one state for each page and their number is not adjusted later, so the mesh's page
// count must not change while the pair exists.
PageBoundsInteraction::PageBoundsInteraction(Shape& shape0, Shape& shape1, ActorPair& pair)
    : ShapeInstancePairLL(shape0, shape1, pair, InteractionType::kPagePair),
      pages(static_cast<TriangleMeshShape&>(getMeshShape()).getPages()),
      states(pages.size()) {}

PageBoundsInteraction::~PageBoundsInteraction() {
    unmapAllPages();
    setQueued(false);
    for (uint32_t page = 0; page < states.size(); ++page) {
        // Balances the beginPageUse() of addPage(); a missed call would keep the page in use for
        // good.
        if (overlapsPage(page)) pages.endPageUse(page);
    }
}

void PageBoundsInteraction::destroy(InteractionPools& pools) {
    pools.pagePairs.destroy(this);
}

Shape& PageBoundsInteraction::getMeshShape() const {
    return getShape(getShape(0).getType() == PhShapeType::kTriangleMesh ? 0 : 1);
}

void PageBoundsInteraction::addPage(uint32_t page) {
    // A repeated overlap must not count as a second use.
    if (overlapsPage(page)) return;
    // May load the page, which updates the pairs that overlap it. This pair is not yet marked as
    // one of them, and is brought up to date below.
    pages.beginPageUse(page);
    states[page].overlapped = true;
    updateAfterOverlapChange();
}

void PageBoundsInteraction::removePage(uint32_t page) {
    if (!std::exchange(states[page].overlapped, false)) return;
    pages.endPageUse(page);
    updateAfterOverlapChange();
}

void PageBoundsInteraction::updateAfterOverlapChange() {
    setQueued(true);
    if (needsFallback()) return;
    setNotificationMode(false);
    mapWantedPages();
}

void PageBoundsInteraction::updatePages() {
    setQueued(false);
    // Must precede the loop, because isWanted() depends on the mode.
    setNotificationMode(needsFallback());
    for (uint32_t page = 0; page < states.size(); ++page) {
        if (!isWanted(page)) unmapPage(page);
    }
    mapWantedPages();
}

bool PageBoundsInteraction::needsFallback() const {
    if (pages.getMeshPagingMode() == PhMeshPagingMode::kManual) return false;
    for (uint32_t page = 0; page < states.size(); ++page) {
        // One missing page is enough: with pages 0 and 2 overlapped and 2 not loaded, the pair
        // falls back and page 0 is unmapped as well.
        if (overlapsPage(page) && !pages.isPageInstanceMapped(page)) return true;
    }
    return false;
}

bool PageBoundsInteraction::isWanted(uint32_t page) const {
    return !isInNotificationMode() && overlapsPage(page) && pages.isPageInstanceMapped(page);
}

// A page that the manager refuses is offered again at the next update.
void PageBoundsInteraction::mapWantedPages() {
    // Overlaps may come before there is a manager; afterManagerCreation() then maps their pages.
    if (getManager() == kDynNoHandle) return;
    for (uint32_t page = 0; page < states.size(); ++page) {
        if (!isWanted(page) || states[page].mappedInstance != kDynNoHandle) continue;
        if (DynManagerMapPage(getManager(), pages.getInstance(page)))
            states[page].mappedInstance = pages.getInstance(page);
    }
}

void PageBoundsInteraction::unmapPage(uint32_t page) {
    // Uses the handle kept here, since MeshPages has already cleared its own when it unloads a
    // page.
    const DynHandle instance = std::exchange(states[page].mappedInstance, kDynNoHandle);
    if (instance != kDynNoHandle) DynManagerUnmapPage(getManager(), instance);
}

void PageBoundsInteraction::unmapAllPages() {
    for (uint32_t page = 0; page < states.size(); ++page) unmapPage(page);
}

void PageBoundsInteraction::setQueued(bool on) {
    // Acting on changes alone keeps the pair from being queued twice.
    if (std::exchange(queued, on) == on) return;
    if (on) {
        getScene().getPageUpdates().queueUpdate(*this);
    } else {
        getScene().getPageUpdates().unqueueUpdate(*this);
    }
}

}  // namespace ph
