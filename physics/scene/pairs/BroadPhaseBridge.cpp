#include "physics/scene/pairs/BroadPhaseBridge.h"

#include "physics/foundation/Report.h"
#include "physics/scene/actors/RbActor.h"
#include "physics/scene/pairs/NPhaseCore.h"
#include "physics/scene/shapes/Shape.h"

namespace ph {
namespace {

/// Volumes of one group never pair. Solid static shapes share one; all others have the group of their actor.
uint32_t volumeGroup(const Shape& shape) {
    constexpr uint32_t kStaticGroup = 0;
    return shape.getBody() == nullptr && !shape.isTrigger() ? kStaticGroup : shape.getActor().getActorId() + 1;
}

/// The lower volume comes first, whichever way the broad phase found the two.
std::pair<Shape&, Shape&> shapesOf(const DynPairRecord& record) {
    Shape& a = *static_cast<Shape*>(record.userData0);
    Shape& b = *static_cast<Shape*>(record.userData1);
    if (record.volume0 < record.volume1) return {a, b};
    return {b, a};
}

}  // namespace

bool BroadPhaseBridge::registerShape(Shape& shape) {
    shape.volume = DynVolumeCreate(context, {.kind = DynVolumeKind::kBodyShape,
                                             .group = volumeGroup(shape),
                                             .userData = &shape,
                                             .bodyShape = shape.getBodyShape()});
    if (shape.volume != kDynNoHandle) return true;
    PhFoundationReport(PhErrorCode::kInternalError, "Unable to create broadphase entity.");
    return false;
}

void BroadPhaseBridge::removeShape(Shape& shape) {
    nphaseCore.onShapeRemoved(shape);
    DynVolumeDestroy(std::exchange(shape.volume, kDynNoHandle));
}

void BroadPhaseBridge::prepare() {
    for (const DynPairRecord& record : lostOverlaps) {
        const auto [a, b] = shapesOf(record);
        nphaseCore.onOverlapRemoved(a, b);
    }
    lostOverlaps.clear();
}

void BroadPhaseBridge::finish() {
    readOverlaps(DynOverlapList::kCreated, createdOverlaps);
    for (const DynPairRecord& record : createdOverlaps) {
        const auto [a, b] = shapesOf(record);
        nphaseCore.onOverlapCreated(a, b);
    }
    nphaseCore.processUserActorPairFiltering();
    readOverlaps(DynOverlapList::kDeleted, lostOverlaps);
}

void BroadPhaseBridge::dropOverlapsOfReleasedShapes() {
    std::erase_if(lostOverlaps, [](const DynPairRecord& record) {
        const auto [a, b] = shapesOf(record);
        return a.isReleased() || b.isReleased();
    });
}

void BroadPhaseBridge::readOverlaps(DynOverlapList list, PhArray<DynPairRecord>& records) const {
    records.resize(DynBroadPhaseGetOverlapCount(context, list));
    DynBroadPhaseGetOverlaps(context, list, records.data());
}

}  // namespace ph
