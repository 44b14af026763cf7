#pragma once

#include <memory>
#include <span>

#include "physics/scene/PublicTypes.h"
#include "physics/scene/meshes/PageBoundsElement.h"

namespace ph {

struct MeshPage;

/// The pages of one mesh shape. A page is loaded while it has an instance in the low-level layer; all are when the
/// shape enters the broad phase, unless it is a trigger.
class MeshPages {
public:
    MeshPages(Shape& meshShape, PhMeshPagingMode pagingMode) : owner(meshShape), mode(pagingMode) {}

    bool empty() const { return pages.empty(); }
    uint32_t size() const { return static_cast<uint32_t>(pages.size()); }
    PhMeshPagingMode getMeshPagingMode() const { return mode; }
    void setMeshPagingMode(PhMeshPagingMode value) { mode = value; }

    // The user's side. A page that does not exist is never mapped.

    /// Returns whether the page is loaded now.
    bool mapPageInstance(uint32_t page);
    /// With automatic paging the page goes at the end of a substep, and only when no shape is near it.
    void unmapPageInstance(uint32_t page);
    bool isPageInstanceMapped(uint32_t page) const { return page < size() && getInstance(page) != kDynNoHandle; }

    // The shape's side. It has no pairs when it calls the first two.

    void createPageInstances(std::span<const MeshPage> source, DynHandle lowLevelGeometry);
    void releasePageInstances();
    void followShape();

    // The pairs' side.

    DynHandle getInstance(uint32_t page) const { return pages[page].instance; }
    void beginPageUse(uint32_t page);
    void endPageUse(uint32_t page);

    /// Unloads the pages that have lost their last use and found no new one.
    void unloadPendingPages();

private:
    struct PageEntry {
        DynHandle instance = kDynNoHandle;
        std::unique_ptr<PageBoundsElement> element;  ///< Null while the shape is a trigger.
        uint32_t uses = 0;                           ///< By pairs.
        bool heldByUser = false;
        bool pendingUnload = false;
    };

    bool isAutomatic() const { return mode == PhMeshPagingMode::kAutomatic; }
    bool loadPage(uint32_t page);
    void unloadPage(uint32_t page);
    void unloadLaterIfUnused(uint32_t page);
    void leaveUnloadQueue();

    /// Visits the pairs whose other shape is near the page.
    template <typename Visit>
    void forEachPairUsing(uint32_t page, Visit visit) const;

    Shape& owner;
    PhMeshPagingMode mode;
    DynHandle geometry = kDynNoHandle;
    PhArray<PageEntry> pages;
    bool queuedForUnload = false;
};

}  // namespace ph
