#pragma once

#include "physics/scene/pairs/ShapeInstancePairLL.h"

namespace ph {

class MeshPages;

/// The pair of a paged mesh and another shape. It offers its contact manager the loaded pages that the other shape is
/// near. While one of those is missing it works in notification mode instead, unless the mesh is paged manually.
class PageBoundsInteraction final : public ShapeInstancePairLL {
public:
    PageBoundsInteraction(Shape& shape0, Shape& shape1, ActorPair& pair);
    ~PageBoundsInteraction();

    Shape& getMeshShape() const;

    bool overlapsPage(uint32_t page) const { return states[page].overlapped; }

    /// These two map what they can at once, and leave the rest to the end of the substep.
    void addPage(uint32_t page);
    void removePage(uint32_t page);

    /// Brings the mode and the mapped pages in line with the overlaps and with what is loaded.
    void updatePages();

private:
    struct PageState {
        bool overlapped = false;
        DynHandle mappedInstance = kDynNoHandle;  ///< What the manager holds of the page.
    };

    void destroy(InteractionPools& pools) override;
    void beforeManagerRelease() override { unmapAllPages(); }
    void afterManagerCreation() override { mapWantedPages(); }

    bool needsFallback() const;
    bool isWanted(uint32_t page) const;
    void mapWantedPages();
    void unmapPage(uint32_t page);
    void unmapAllPages();
    void updateAfterOverlapChange();
    void setQueued(bool on);

    MeshPages& pages;
    PhArray<PageState> states;
    bool queued = false;
};

}  // namespace ph
