/*
 * Moves a volume, or the supported shapes of an actor, along a straight motion and delivers what
 * they meet. Each sweep collects candidates from a cache or the pruners, filters them with
 * `mayHit`, tests them one by one, and stores hits in `pendingHits` until `deliverHits` hands them
 * over. The candidate list, the pending hits and the sweeper's buffers are shared between calls,
 * so sweeps of one scene must not run at the same time.
 */
#include "physics/scene/sweeps/SceneSweeps.h"

#include "physics/foundation/Report.h"
#include "physics/geo/Overlap.h"
#include "physics/scene/actors/Body.h"
#include "physics/scene/actors/RbActor.h"
#include "physics/scene/pairs/PairFilter.h"
#include "physics/scene/shapes/BoxShape.h"
#include "physics/scene/shapes/CapsuleShape.h"
#include "physics/scene/shapes/SphereShape.h"

namespace ph {
namespace {

std::optional<SDK_SweptVolume> volumeOf(const Shape& shape) {
    switch (shape.getType()) {
        case PhShapeType::kBox: return static_cast<const BoxShape&>(shape).getWorldOBB();
        case PhShapeType::kCapsule: return static_cast<const CapsuleShape&>(shape).getWorldCapsule();
        case PhShapeType::kSphere: {
            const auto [center, radius] = static_cast<const SphereShape&>(shape).getWorldSphere();
            // A capsule whose two ends coincide is a ball, which spares the sweeper a third kind
            // of volume.
            return PhCapsule{{center, center}, radius};
        }
        default: return std::nullopt;
    }
}

bool boundsTouch(const Shape& shape, const PhBox& box) {
    // The bounds of a plane are too large to calculate with.
    return shape.getType() == PhShapeType::kPlane ||
           PhBoxBoxOverlapTest(box, PhBox::fromBounds(shape.getWorldBounds()));
}

bool overlaps(const Shape& shape, const SDK_SweptVolume& volume) {
    const PhBox* box = std::get_if<PhBox>(&volume);
    return box ? shape.checkOverlapOBB(*box) : shape.checkOverlapCapsule(std::get<PhCapsule>(volume));
}

/// How deep a shape may lie in the one that bears it.
float depthAtRest(const Shape& shape, const Shape& ground) {
    constexpr float kGive = 1.2f;  // Under a load.
    const Body* body = shape.getBody();
    // Two skins of 0.025 allow a depth of 1.2 * 0.05 = 0.06. Shapes without a body, and those of
    // kinematic ones, get no allowance.
    return body && !body->isKinematic() ? kGive * (shape.getSkinWidth() + ground.getSkinWidth()) : 0;
}

uint32_t deliverHits(PendingResults<PhSweepQueryHit>& hits, const PhSweepResults& results) {
    // `forget` clears `hitShape` in hits that still wait, and this test keeps those from being
    // delivered.
    return hits.deliver(results, [](const PhSweepQueryHit& hit) { return hit.hitShape != nullptr; });
}

}  // namespace

uint32_t SceneSweeps::sweepVolume(const SDK_SweptVolume& volume, const SweepRequest& request, uint32_t groups,
                                  const PhGroupsMask* groupsMask) {
    Hits hits(pendingHits);
    findHits({volume, groups, groupsMask}, request, hits);
    return deliverHits(hits, request.results);
}

uint32_t SceneSweeps::sweepActor(const RbActor& actor, const SweepRequest& request, ObjectCache* cache) {
    if (actor.getShapes().empty()) return 0;
    // The box encloses the whole actor along its full motion, so one update serves the sweeps of
    // all its shapes below.
    if (cache)
        cache->updateSweepCache(
            ComputeSweptBoxOBB(PhBox::fromBounds(actor.getWorldBounds()), SweepPath::fromMotion(request.motion)));

    Hits hits(pendingHits);
    for (const std::unique_ptr<Shape>& shape : actor.getShapes()) {
        if (shape->isTrigger() || shape->getSceneQueryFlags().any()) continue;
        if (const auto volume = volumeOf(*shape)) {
            findHits({*volume, pairFilter.getGroupCollisionRow(shape->getGroup()), &shape->getGroupsMask(), shape.get(),
                      cache},
                     request, hits);
        } else if (request.flags.has(PhSweepFlag::kEveryHit)) {
            PhFoundationReport(
                PhErrorCode::kWarning,
                "PhActor::linearSweep: only spheres, boxes and capsules are supported for actor sweeps!");
        }
    }
    return deliverHits(hits, request.results);
}

void SceneSweeps::findHits(const Sweep& sweep, const SweepRequest& request, Hits& hits) {
    const SweepPath whole = SweepPath::fromMotion(request.motion);
    const bool everyHit = request.flags.has(PhSweepFlag::kEveryHit);
    gatherCandidates(sweep, whole, request.flags);
    // A body in flight rests in no shape, and meets every one that it touches.
    const bool rests = sweep.ownShape && std::ranges::any_of(candidates, [&](const Shape* shape) {
                           return overlaps(*shape, sweep.volume);
                       });

    // `path` shrinks with the hits while `whole` stays, as the fractions refer to the full motion.
    SweepPath path = whole;
    for (const Shape* shape : candidates) {
        if (request.flags.has(PhSweepFlag::kCheckBounds) &&
            !boundsTouch(*shape, ComputeSweptBoxOBB(sweep.volume, path)))
            continue;
        const std::optional<ShapeSweepHit> found =
            sweeper.sweep(sweep.volume, *shape, path, rests ? depthAtRest(*sweep.ownShape, *shape) : 0);
        if (!found) continue;

        // Dividing by `path.length` would go wrong after a first hit: in a motion of 10 cut to 5,
        // a hit at 2 must give 0.2, not 0.4.
        const PhSweepQueryHit hit{std::min(found->distance / whole.length, 1.0f),
                                  shape->getPublicShape(),
                                  sweep.ownShape ? sweep.ownShape->getPublicShape() : nullptr,
                                  request.userData,
                                  found->internalFaceIndex,
                                  found->faceIndex,
                                  found->point,
                                  found->normal};
        if (everyHit || hits.empty()) {
            // Every shape of an actor starts again with the full path, so a later one can find a
            // farther hit than the one stored. After 0.3, a hit at 0.5 is dropped; on a tie the
            // earlier one stays.
            hits.add(hit);
        } else if (hit.fraction < hits.last().fraction) {
            hits.last() = hit;
        }
        // Later candidates need only be tested up to this contact. With `kEveryHit` the path keeps
        // its length, or farther shapes would be lost.
        if (!everyHit) path.length = found->distance;
    }
}

void SceneSweeps::gatherCandidates(const Sweep& sweep, const SweepPath& path, PhSweepFlags flags) {
    candidates.clear();
    const auto consider = [&](Spatial::Prunable& object) {
        auto& shape = static_cast<Shape&>(object);
        if (mayHit(sweep, shape, flags)) candidates.push_back(&shape);
        return true;
    };
    if (sweep.cache) {
        for (Shape* shape : sweep.cache->getShapes()) consider(*shape);
    } else {
        // The flag bits are passed on as pruner slots, so `kStatic` and `kDynamic` must keep the
        // same values in both enums. Flags 0xA leave 0x2, the dynamic slot alone.
        const auto slots = PhFlags<Spatial::PrunerSlot>::fromBits((flags & PhSweepFlag::kAllShapes).bits());
        pruners.OverlapQuery(ComputeSweptBoxOBB(sweep.volume, path), {slots, sweep.groups}, consider);
    }

    if (flags.has(PhSweepFlag::kNearestFirst) && !flags.has(PhSweepFlag::kEveryHit)) {
        // Sorts by how far each pose's origin lies along the motion, and by shape id on a tie,
        // which keeps the order repeatable. An origin says little about where a large shape is
        // met, so the first hit need not be the closest and the loop in `findHits` goes on.
        std::ranges::sort(candidates, {}, [&](const Shape* shape) {
            return std::pair(dot(shape->getGlobalPose().t, path.direction), shape->getShapeId());
        });
    }
}

bool SceneSweeps::mayHit(const Sweep& sweep, const Shape& shape, PhSweepFlags flags) const {
    // A cache holds static and dynamic shapes of any group, so slot and groups are tested here
    // even though the pruner query has already applied them. An actor never hits its own shapes,
    // and a null mask skips the mask test.
    return flags.has(shape.getBody() ? PhSweepFlag::kDynamic : PhSweepFlag::kStatic) &&
           shape.MatchesGroups(sweep.groups) && !shape.isTrigger() &&
           !shape.getActor().getActorFlags().has(PhActorFlag::kDisableCollision) &&
           !(sweep.ownShape && &sweep.ownShape->getActor() == &shape.getActor()) &&
           (!sweep.groupsMask || pairFilter.filterGroupsMasks(*sweep.groupsMask, shape.getGroupsMask()));
}

ObjectCache& SceneSweeps::createSweepCache() {
    const std::lock_guard lock(mutex);
    // The caches are held by pointer, so the returned reference survives growth of the array,
    // until `releaseSweepCache` destroys the cache.
    return *caches.emplace_back(std::make_unique<ObjectCache>(pruners, mutex));
}

ObjectCache* SceneSweeps::findSweepCache(const PhSweepCache* cache) const {
    const std::lock_guard lock(mutex);
    const auto found = std::ranges::find_if(caches, [&](const auto& own) { return own.get() == cache; });
    return found != caches.end() ? found->get() : nullptr;
}

void SceneSweeps::releaseSweepCache(ObjectCache& cache) {
    const std::lock_guard lock(mutex);
    std::erase_if(caches, [&](const auto& own) { return own.get() == &cache; });
}

void SceneSweeps::forget(const Shape& shape) {
    for (const std::unique_ptr<ObjectCache>& cache : caches) cache->forget(shape);
    // The entry is only marked, not erased, so the places of other waiting hits stay as they are.
    // Losing either the hit shape or the swept one voids the hit.
    for (PhSweepQueryHit& hit : pendingHits) {
        if (hit.hitShape == shape.getPublicShape() || hit.sweepShape == shape.getPublicShape()) hit.hitShape = nullptr;
    }
}

}  // namespace ph
