/*
 * Keeps the boxes of the low-level broad phase in step with their volumes, and turns its lists of
 * overlaps into calls on them. Each update is framed by `prepare`, which sends the queued bounds
 * and ends the pairs lost last time, and `finish`, which reads the new losses and announces the
 * new pairs. A lost pair waits in `lostOverlaps` from one `finish` to the next `prepare`. Both its
 * volumes count it meanwhile, so that a volume destroyed in between can find and blank its
 * entries.
 */
#include "physics/scene/pairs/BroadPhaseBridge.h"

#include "physics/foundation/Report.h"
#include "physics/scene/actors/Body.h"
#include "physics/scene/ccd/SweptMotion.h"
#include "physics/scene/fields/RawBoundsVolume.h"
#include "physics/scene/pairs/NPhaseCore.h"

namespace ph {
namespace {

/// Empty bounds become a point at the origin.
DynVolumeDesc describeBox(const PhBounds3& bounds) {
    if (bounds.isEmpty()) return {};
    return {.center = bounds.center(), .extents = bounds.extents()};
}

// Null for a static shape as well as for a body without swept motion.
const SweptMotion* sweptMotionOf(const Shape& shape) {
    return shape.getBody() != nullptr ? shape.getBody()->getSweptMotion() : nullptr;
}

}  // namespace

uint32_t BroadPhaseBridge::groupOf(const RbActor& actor) {
    // The offset keeps actors clear of the two shared groups: the actor with id 5 gets group 7.
    return kFirstActorGroup + actor.getActorId();
}

bool BroadPhaseBridge::createVolume(FwVolume& volume, DynVolumeDesc desc) {
    // This is the way back from a pair record to its volume. `readOverlaps` casts the pointer to
    // FwVolume, so it must be stored as exactly that type.
    desc.userData = &volume;
    volume.volume = DynVolumeCreate(context, desc);
    if (!volume.isInBroadPhase())
        PhFoundationReport(PhErrorCode::kInternalError, "Unable to create broadphase entity.");
    return volume.isInBroadPhase();
}

bool BroadPhaseBridge::createVolume(FwVolume& volume, uint32_t group, const PhBounds3& bounds) {
    DynVolumeDesc desc = describeBox(bounds);
    desc.group = group;
    return createVolume(volume, desc);
}

void BroadPhaseBridge::setBounds(FwVolume& volume, const PhBounds3& bounds) {
    if (!volume.isInBroadPhase()) return;
    const DynVolumeDesc box = describeBox(bounds);
    DynVolumeSetVec(volume.volume, DynVolumeProperty::kCenter, box.center);
    DynVolumeSetVec(volume.volume, DynVolumeProperty::kExtents, box.extents);
}

void BroadPhaseBridge::destroyVolume(FwVolume& volume) {
    // The handle is reset in the same step, so a second call finds nothing to destroy.
    if (volume.isInBroadPhase()) DynVolumeDestroy(std::exchange(volume.volume, kDynNoHandle));

    // Blanked, not erased: `prepare` may be walking the list.
    for (auto lost = lostOverlaps.begin(); volume.lostOverlapCount != 0; ++lost) {
        if (lost->first != &volume && lost->second != &volume) continue;
        const auto [first, second] = std::exchange(*lost, {});
        --first->lostOverlapCount;
        --second->lostOverlapCount;
    }
}

bool BroadPhaseBridge::registerShape(Shape& shape) {
    // Triggers, too: nothing static sets off a static one, and a large level has too many such pairs to keep.
    const uint32_t group = shape.getBody() == nullptr ? kStaticShapeGroup : groupOf(shape.getActor());
    shape.onEnterBroadPhase();
    if (shape.triggerVolume) shape.triggerVolume->enterBroadPhase();
    // Has to be set before `queueShape`, which reads it.
    shape.hasExplicitBounds = shape.needsExplicitBounds() || sweptMotionOf(shape) != nullptr;
    const DynVolumeDesc follower{.kind = DynVolumeKind::kBodyShape, .group = group, .bodyShape = shape.getBodyShape()};
    const bool isMade =
        shape.hasExplicitBounds ? createVolume(shape, group, shape.getWorldBounds()) : createVolume(shape, follower);
    // The volume starts with the plain world bounds. Queued here, the shape gets its wider ones in
    // the next `prepare`.
    queueShape(shape);
    return isMade;
}

void BroadPhaseBridge::removeShape(Shape& shape) {
    shapesToReregister.remove(shape);
    nphaseCore.releaseInteractions(shape);
    RawBoundsVolume::endOverlapsOf(shape);
    destroyVolume(shape);
    // Only now: the end of a pair wakes its bodies, which queue their shapes.
    queuedShapes.remove(shape);
    shape.onLeaveBroadPhase();
    if (shape.triggerVolume) shape.triggerVolume->leaveBroadPhase();
}

void BroadPhaseBridge::queueShape(Shape& shape) {
    if ((shape.hasExplicitBounds || shape.triggerVolume) && shape.isInBroadPhase()) queuedShapes.add(shape);
}

void BroadPhaseBridge::prepare() {
    // `removeShape` takes the shape off this list, and that is what ends the loop.
    while (!shapesToReregister.empty()) {
        Shape& shape = shapesToReregister.back();
        removeShape(shape);
        registerShape(shape);
    }
    // Comes after the loop, which may have queued shapes with new volumes.
    pushQueuedBounds();

    for (Overlap& lost : lostOverlaps) {
        // Blanked and counted down before the call, so that a volume destroyed during it does not
        // meet this entry again.
        const auto [first, second] = std::exchange(lost, {});
        if (first == nullptr) continue;
        --first->lostOverlapCount;
        --second->lostOverlapCount;
        first->onOverlapRemoved(*second);
    }
    lostOverlaps.clear();
}

void BroadPhaseBridge::pushQueuedBounds() {
    // Backwards, so that removing the entry at `i` leaves those still to come in their places.
    for (size_t i = queuedShapes.size(); i-- > 0;) {
        Shape& shape = *queuedShapes.all()[i];
        if (shape.triggerVolume) shape.triggerVolume->refreshBounds();
        if (shape.hasExplicitBounds) {
            PhBounds3 bounds = shape.getVolumeBounds();
            // The box must cover the whole path of a swept body, not just its end.
            if (const SweptMotion* motion = sweptMotionOf(shape)) bounds.include(motion->ccdSweptBounds());
            setBounds(shape, bounds);
        }
        // The shape of an inactive actor is sent this once and then dropped. An active one stays
        // for the next update.
        if (!shape.getActor().isActive()) queuedShapes.remove(shape);
    }
}

void BroadPhaseBridge::finish() {
    // Relies on `prepare` having emptied the list: it is overwritten here, and entries still in it
    // would leave their volumes' counts too high.
    readOverlaps(DynOverlapList::kDeleted, lostOverlaps);
    for (const auto& [first, second] : lostOverlaps) {
        ++first->lostOverlapCount;
        ++second->lostOverlapCount;
    }

    readOverlaps(DynOverlapList::kCreated, createdOverlaps);
    for (const auto& [first, second] : createdOverlaps) first->onOverlapCreated(*second);
    nphaseCore.processUserActorPairFiltering();
}

void BroadPhaseBridge::readOverlaps(DynOverlapList list, PhArray<Overlap>& overlaps) {
    records.resize(DynBroadPhaseGetOverlapCount(context, list));
    DynBroadPhaseGetOverlaps(context, list, records.data());

    // In order of the volumes, every kind of broad phase gives the same simulation. And as bodies are solved in that
    // order too, the step then finds their contacts in consecutive memory.
    std::ranges::sort(records, {}, [](const DynPairRecord& record) {
        // The higher handle is compared first: the pairs (7, 2), (3, 5) and (2, 5) end up as (2,
        // 5), (3, 5), (7, 2).
        return std::pair(std::max(record.volume0, record.volume1), std::min(record.volume0, record.volume1));
    });

    // The higher kind comes first, and of one kind the lower handle, whichever way the broad phase found the two.
    overlaps.clear();
    for (const DynPairRecord& record : records) {
        auto* a = static_cast<FwVolume*>(record.userData0);
        auto* b = static_cast<FwVolume*>(record.userData1);
        const bool inOrder = a->volumeKind != b->volumeKind ? a->volumeKind > b->volumeKind : a->volume < b->volume;
        overlaps.push_back(inOrder ? Overlap(a, b) : Overlap(b, a));
    }
}

}  // namespace ph
