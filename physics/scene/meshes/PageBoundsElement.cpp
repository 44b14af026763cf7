/*
 * Puts the box of one mesh page into the broad phase and turns its overlaps with other shapes into
 * pages added to or removed from the pair of the two shapes. The element is registered from
 * construction to destruction. A new overlap waits in the scene's PageUpdates before it reaches
 * the pair, while a lost one is passed on at once.
 */
#include "physics/scene/meshes/PageBoundsElement.h"

#include "physics/scene/Scene.h"
#include "physics/scene/meshes/PageBoundsInteraction.h"
#include "physics/scene/pairs/BroadPhaseBridge.h"

namespace ph {

PageBoundsElement::PageBoundsElement(Shape& meshShape, uint32_t pageIndex, const PhBounds3& bounds)
    : FwVolume(VolumeKind::kMeshPage), owner(meshShape), page(pageIndex), localBounds(bounds) {
    owner.getScene().getBroadPhase().createVolume(*this, BroadPhaseBridge::groupOf(owner.getActor()), getWorldBounds());
}

PageBoundsElement::~PageBoundsElement() {
    owner.getScene().getBroadPhase().destroyVolume(*this);
}

PhBounds3 PageBoundsElement::getWorldBounds() const {
    return localBounds.transformed(owner.getGlobalPose());
}

void PageBoundsElement::refreshBounds() {
    owner.getScene().getBroadPhase().setBounds(*this, getWorldBounds());
}

PageBoundsInteraction* PageBoundsElement::findPairWith(const Shape& other) const {
    // The mesh's own shape can overlap its pages' boxes, but has no pair with itself.
    if (&other == &owner) return nullptr;
    for (ElementInteraction* interaction : other.getInteractions()) {
        // The other shape may have page pairs with several meshes, so the partner has to match as
        // well as the type.
        if (interaction->getType() == InteractionType::kPagePair && &interaction->getOtherShape(other) == &owner) {
            return static_cast<PageBoundsInteraction*>(interaction);
        }
    }
    return nullptr;
}

void PageBoundsElement::onOverlapCreated(FwVolume& other) {
    // Boxes of other pages are volumes too, and must not be cast to Shape.
    if (other.getVolumeKind() != VolumeKind::kShape) return;
    owner.getScene().getPageUpdates().queueOverlap(*this, static_cast<Shape&>(other));
}

void PageBoundsElement::addToPairWith(const Shape& other) {
    if (PageBoundsInteraction* pair = findPairWith(other)) pair->addPage(page);
}

void PageBoundsElement::onOverlapRemoved(FwVolume& other) {
    if (other.getVolumeKind() != VolumeKind::kShape) return;
    // If the pair is already gone there is nothing to do, as its destructor has ended its page
    // uses.
    if (PageBoundsInteraction* pair = findPairWith(static_cast<Shape&>(other))) pair->removePage(page);
}

}  // namespace ph
