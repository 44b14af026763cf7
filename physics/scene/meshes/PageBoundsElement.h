#pragma once

#include "physics/foundation/math/Bounds3.h"
#include "physics/scene/MemoryTags.h"
#include "physics/scene/graph/FwVolume.h"

namespace ph {

class PageBoundsInteraction;
class Shape;

/// The box of one page of a mesh in the broad phase. It tells the mesh's pairs when their other shape comes and goes.
class PageBoundsElement final : public FwVolume, public PhAllocateable<memoryTag::kPageBoundsElement> {
public:
    /// `bounds` are in the mesh's frame.
    PageBoundsElement(Shape& meshShape, uint32_t pageIndex, const PhBounds3& bounds);
    ~PageBoundsElement();

    /// Follows the mesh.
    void refreshBounds();

    /// Nothing happens when the two shapes are filtered out, or collide in another way.
    void addToPairWith(const Shape& other);

private:
    void onOverlapCreated(FwVolume& other) override;
    void onOverlapRemoved(FwVolume& other) override;

    PhBounds3 getWorldBounds() const;
    PageBoundsInteraction* findPairWith(const Shape& other) const;

    Shape& owner;
    uint32_t page;
    PhBounds3 localBounds;
};

}  // namespace ph
