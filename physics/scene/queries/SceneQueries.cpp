/*
 * Answers ray, overlap and culling queries on the scene's shapes. The pruners propose candidates,
 * which are then filtered and, where asked, tested exactly. Queries for any or the closest hit
 * work inside the search and can stop or shorten it. Those that report several results first
 * collect them in a shared pending list and call the user only after the search has ended, so a
 * report may start further queries or remove shapes. Removing a shape blanks its pending entries,
 * which delivery then skips.
 */
#include "physics/scene/queries/SceneQueries.h"

#include "physics/foundation/Report.h"
#include "physics/geo/RayTests.h"
#include "physics/scene/SceneDesc.h"
#include "physics/scene/actors/RbActor.h"
#include "physics/scene/pairs/PairFilter.h"
#include "physics/scene/shapes/Shape.h"

namespace ph {
namespace {

Spatial::PrunerType prunerTypeOf(PhPruningStructure structure) {
    switch (structure) {
        case PhPruningStructure::kNone: return Spatial::PrunerType::kFree;
        case PhPruningStructure::kOctree: return Spatial::PrunerType::kOctree;
        case PhPruningStructure::kQuadtree: return Spatial::PrunerType::kQuadtree;
        case PhPruningStructure::kDynamicTree: return Spatial::PrunerType::kDynamicTree;
        case PhPruningStructure::kStaticTree: return Spatial::PrunerType::kStaticTree;
        case PhPruningStructure::kAutomatic: return Spatial::PrunerType::kAutomatic;
    }
    // Reached only by a value outside the cases above.
    return Spatial::PrunerType::kNone;
}

Spatial::PruningEngineDesc describePruners(const SceneDesc& desc) {
    // Equal corners count as no bounds given, and the pruners then get a default PhBounds3 in
    // place of a box without volume.
    const bool boundsAreAPoint = desc.maxBounds.min == desc.maxBounds.max;
    return {.staticType = prunerTypeOf(desc.staticStructure),
            .dynamicType = prunerTypeOf(desc.dynamicStructure),
            .staticCapacity = desc.limits.staticShapes,
            .dynamicCapacity = desc.limits.dynamicShapes,
            .worldBox = boundsAreAPoint ? PhBounds3{} : desc.maxBounds,
            .upAxis = desc.upAxis,
            .subdivisionLevel = desc.prunerDepth};
}

// The bits of PhShapesType are taken over unchanged as pruner slots, so the two enumerations must
// keep matching values.
Spatial::PruningFilter pruningFilterOf(const PhQueryFilter& filter) {
    return {PhFlags<Spatial::PrunerSlot>::fromBits(static_cast<uint32_t>(filter.shapesType)), filter.groups};
}

bool checkRay(const PhRay& ray) {
    constexpr double kTolerance = 0.0001;
    // The tolerance applies to the squared length: 1.00004 squares to about 1.00008 and passes,
    // 1.0001 squares to about 1.0002 and fails. A NaN fails as well, because the comparison is
    // then false.
    const bool hasDirection = std::fabs(static_cast<double>(ray.dir.lengthSquared()) - 1) < kTolerance;
    if (hasDirection && ray.orig.isFinite()) return true;
    PhFoundationReport(PhErrorCode::kInvalidParameter, hasDirection
                                                           ? "PhRay origin not valid: must be finite."
                                                           : "PhRay direction not valid: must be unit vector.");
    return false;
}

// Writes the hit even when it lies beyond maxDistance and false is returned, so the hit may be
// used only after true.
bool raycastBounds(const Shape& shape, const PhRay& ray, float maxDistance, PhRaycastHit& hit) {
    const std::optional<PhVec3> point = PhRayAABBHitPoint(ray, shape.getWorldBounds());
    if (!point) return false;
    hit = {.shape = shape.getPublicShape(),
           .point = *point,
           .distance = distance(ray.orig, *point),
           .flags = {PhRaycastBit::kShape, PhRaycastBit::kPoint, PhRaycastBit::kDistance}};
    return hit.distance <= maxDistance;
}

// Applied through std::visit, so each kind of volume that a query can carry needs an overload
// here.
struct ExactOverlapTest {
    const Shape& shape;

    bool operator()(const PhSphere& sphere) const { return shape.checkOverlapSphere(sphere); }
    bool operator()(const PhBounds3& bounds) const { return shape.checkOverlapAABB(bounds); }
    bool operator()(const PhBox& box) const { return shape.checkOverlapOBB(box); }
    bool operator()(const PhCapsule& capsule) const { return shape.checkOverlapCapsule(capsule); }
};

// Null entries belong to shapes removed while they were pending. With 10 valid shapes and a buffer
// of 4, the report gets batches of 4, 4 and 2. Without a report, the first 4 fill the buffer and
// the rest are dropped.
uint32_t deliverShapes(PendingResults<PhShape*>& found, const PhShapeResults& results) {
    return found.deliver(results, [](const PhShape* shape) { return shape != nullptr; });
}

}  // namespace

// Holds references to the caller's ray and filter, so it must not outlive the call it is built
// for. With boundsOnly set, hints and firstHit have no effect.
struct SceneQueries::RayQuery {
    const PhRay& ray;
    float maxDistance;
    const PhQueryFilter& filter;
    bool boundsOnly = false;
    PhRaycastFlags hints{};
    Shape* cache = nullptr;
    bool firstHit = false;
};

SceneQueries::SceneQueries(const SceneDesc& desc, const PairFilter& filter, PhRecursiveMutex& sceneMutex)
    : pairFilter(filter), mutex(sceneMutex), pruners(describePruners(desc)) {
    pruners.SetRebuildRateHint(desc.rebuildRateHint);
}

void SceneQueries::setDynamicTreeRebuildRateHint(uint32_t steps) {
    const std::lock_guard lock(mutex);
    pruners.SetRebuildRateHint(steps);
}

bool SceneQueries::isReportingOnThisThread() const {
    // The mutex is recursive, so trying it succeeds on a thread that already holds it. While
    // another thread holds it the attempt fails without waiting, and the answer is false.
    const std::unique_lock lock(mutex, std::try_to_lock);
    return lock && reportDepth != 0;
}

void SceneQueries::setShapeListed(Shape& shape, bool listed) {
    const std::lock_guard lock(mutex);
    if (listed) {
        pruners.InsertObject(shape);
        return;
    }
    pruners.RemoveObject(shape);
    sweeps.forget(shape);
    // Entries are blanked rather than erased, because running queries keep indices into these
    // lists and erasing would shift the results they have yet to take.
    for (PhShape*& pending : pendingShapes) {
        if (pending == shape.getPublicShape()) pending = nullptr;
    }
    for (PhRaycastHit& pending : pendingHits) {
        if (pending.shape == shape.getPublicShape()) pending.shape = nullptr;
    }
}

void SceneQueries::updateShape(Shape& shape) {
    const std::lock_guard lock(mutex);
    pruners.UpdateObject(shape);
}

// Collects everything before the first report. With 10 features and a batch size of 4, the batches
// hold 4, 4 and 2. The batch size must not be zero, since each round shortens the rest by it.
bool SceneQueries::reportFeatures(PhUserEntityReport<uint32_t>& report, size_t batchSize,
                                  FunctionRef<void(PhArray<uint32_t>&)> collect) {
    // Borrowed, since the report may ask again.
    PhArray<uint32_t> features = std::move(featureScratch);
    features.clear();
    collect(features);

    for (std::span<const uint32_t> rest = features; !rest.empty();) {
        const size_t count = std::min(rest.size(), batchSize);
        if (!report.reportBatch(rest.first(count))) break;
        rest = rest.subspan(count);
    }
    featureScratch = std::move(features);
    // Tells whether anything was collected, even if the report stopped early. The member is asked
    // because the local array has just been moved from.
    return !featureScratch.empty();
}

uint32_t SceneQueries::getStaticShapeStamp() const {
    const std::lock_guard lock(mutex);
    return pruners.GetChangeCount(Spatial::PrunerSlot::kStatic);
}

void SceneQueries::commit() {
    const std::lock_guard lock(mutex);
    pruners.Commit();
}

bool SceneQueries::passesGroupsMask(const Shape& shape, const PhQueryFilter& filter) const {
    return filter.groupsMask == nullptr || pairFilter.filterGroupsMasks(*filter.groupsMask, shape.getGroupsMask());
}

bool SceneQueries::isRayCandidate(const Shape& shape, const PhQueryFilter& filter) const {
    return !shape.getFlags().has(PhShapeFlag::kDisableRaycasting) && passesGroupsMask(shape, filter);
}

// Calls visit for each hit until it returns false. Visit may also lower the distance it is given,
// which shortens the rest of the search. An invalid ray yields no hits, so callers see it as a
// miss.
void SceneQueries::forEachRayHit(const RayQuery& query, FunctionRef<bool(Shape&, const PhRaycastHit&, float&)> visit) {
    if (!checkRay(query.ray)) return;
    const std::lock_guard lock(mutex);

    const auto test = [&](Shape& shape, float& maxDistance) {
        // True means go on: a shape that is filtered out must not end the search.
        if (!isRayCandidate(shape, query.filter)) return true;
        PhRaycastHit hit;
        const bool found = query.boundsOnly ? raycastBounds(shape, query.ray, maxDistance, hit)
                                            : shape.raycast(query.ray, maxDistance, query.hints, hit, query.firstHit);
        return !found || visit(shape, hit, maxDistance);
    };

    // The cache only saves time, so it must pass what the pruners would have asked of it.
    const Spatial::PruningFilter filter = pruningFilterOf(query.filter);
    float maxDistance = query.maxDistance;
    if (Shape* cache = query.cache; cache != nullptr && cache->IsInPool() && cache->MatchesGroups(filter.groupMask)) {
        const auto slot = cache->IsDynamic() ? Spatial::PrunerSlot::kDynamic : Spatial::PrunerSlot::kStatic;
        // Testing the cached shape first can spare much of the search. If a closest query of
        // length 100 hits it at 3, the pruners only have to look as far as 3.
        if (filter.pruners.has(slot) && !test(*cache, maxDistance)) return;
    }
    pruners.RayQuery(query.ray, maxDistance, filter, [&](Spatial::Prunable& object, float& remaining) {
        // The cached shape is passed over here, or it would be visited twice. The cast relies on
        // setShapeListed inserting nothing but shapes.
        return &object == query.cache || test(static_cast<Shape&>(object), remaining);
    });
}

bool SceneQueries::raycastAny(const RayQuery& query) {
    bool found = false;
    forEachRayHit(query, [&](Shape&, const PhRaycastHit&, float&) {
        found = true;
        return false;
    });
    return found;
}

uint32_t SceneQueries::raycastAll(const RayQuery& query, PhUserRaycastReport& report) {
    // Declared before the pending list, so that the scope ends only after the list has been cut
    // back to its former length.
    const ReportScope scope(*this);
    PendingResults hits(pendingHits);
    forEachRayHit(query, [&](Shape&, const PhRaycastHit& hit, float&) {
        hits.add(hit);
        return true;
    });

    uint32_t count = 0;
    while (!hits.empty()) {
        // Copied out of the list, since a query started by the report may add to it and move its
        // storage.
        const PhRaycastHit hit = hits.take();
        if (hit.shape == nullptr) continue;
        // The hit at which the report stops the query is counted too.
        ++count;
        if (!report.reportHit(hit)) break;
    }
    return count;
}

Shape* SceneQueries::raycastClosest(const RayQuery& query, PhRaycastHit& closest) {
    Shape* closestShape = nullptr;
    closest = {.distance = query.maxDistance, .flags = PhRaycastBit::kShape};
    forEachRayHit(query, [&](Shape& shape, const PhRaycastHit& hit, float& maxDistance) {
        // The null test lets in a first hit at exactly the maximum distance, which the comparison
        // alone would refuse. Of later hits at equal distance, the earlier one stays. If nothing
        // is hit, the result is null and the hit keeps the full query distance.
        if (closestShape == nullptr || hit.distance < closest.distance) {
            closestShape = &shape;
            closest = hit;
            maxDistance = hit.distance;
        }
        return true;
    });
    return closestShape;
}

bool SceneQueries::raycastAnyBounds(const PhRay& ray, float maxDistance, const PhQueryFilter& filter) {
    return raycastAny({.ray = ray, .maxDistance = maxDistance, .filter = filter, .boundsOnly = true});
}

bool SceneQueries::raycastAnyShape(const PhRay& ray, float maxDistance, const PhQueryFilter& filter, Shape* cache) {
    return raycastAny({.ray = ray, .maxDistance = maxDistance, .filter = filter, .cache = cache, .firstHit = true});
}

uint32_t SceneQueries::raycastAllBounds(const PhRay& ray, float maxDistance, const PhQueryFilter& filter,
                                        PhUserRaycastReport& report) {
    return raycastAll({.ray = ray, .maxDistance = maxDistance, .filter = filter, .boundsOnly = true}, report);
}

uint32_t SceneQueries::raycastAllShapes(const PhRay& ray, float maxDistance, const PhQueryFilter& filter,
                                        PhRaycastFlags hints, PhUserRaycastReport& report) {
    return raycastAll({.ray = ray, .maxDistance = maxDistance, .filter = filter, .hints = hints}, report);
}

Shape* SceneQueries::raycastClosestBounds(const PhRay& ray, float maxDistance, const PhQueryFilter& filter,
                                          PhRaycastHit& hit) {
    return raycastClosest({.ray = ray, .maxDistance = maxDistance, .filter = filter, .boundsOnly = true}, hit);
}

Shape* SceneQueries::raycastClosestShape(const PhRay& ray, float maxDistance, const PhQueryFilter& filter,
                                         PhRaycastFlags hints, PhRaycastHit& hit, Shape* cache) {
    return raycastClosest({.ray = ray, .maxDistance = maxDistance, .filter = filter, .hints = hints, .cache = cache},
                          hit);
}

void SceneQueries::forEachOverlap(const Volume& volume, const PhQueryFilter& filter, bool accurate,
                                  FunctionRef<bool(Shape&)> visit) {
    const std::lock_guard lock(mutex);
    pruners.OverlapQuery(volume, pruningFilterOf(filter), [&](Spatial::Prunable& object) {
        auto& shape = static_cast<Shape&>(object);
        // The cheap filters come first, so that the exact test runs only for shapes that pass
        // them. Without accurate, whatever the pruners propose and the filters pass counts as
        // overlapping.
        const bool found = !shape.getActor().getActorFlags().has(PhActorFlag::kDisableCollision) &&
                           passesGroupsMask(shape, filter) &&
                           (!accurate || std::visit(ExactOverlapTest{shape}, volume));
        return !found || visit(shape);
    });
}

uint32_t SceneQueries::overlapShapes(const Volume& volume, const PhQueryFilter& filter, const PhShapeResults& results,
                                     bool accurate) {
    const ReportScope scope(*this);
    PendingResults found(pendingShapes);
    forEachOverlap(volume, filter, accurate, [&](Shape& shape) {
        found.add(shape.getPublicShape());
        return true;
    });
    return deliverShapes(found, results);
}

bool SceneQueries::checkOverlap(const Volume& volume, const PhQueryFilter& filter) {
    bool found = false;
    // Always uses the exact test, and stops at the first shape that passes it.
    forEachOverlap(volume, filter, true, [&](Shape&) {
        found = true;
        return false;
    });
    return found;
}

uint32_t SceneQueries::cullShapes(std::span<const PhPlane> planes, const PhQueryFilter& filter,
                                  const PhShapeResults& results) {
    // Without planes nothing is bounded, and the answer is no shapes rather than all of them.
    if (planes.empty()) return 0;
    const ReportScope scope(*this);
    PendingResults found(pendingShapes);
    pruners.CullQuery(PlaneSet(planes), pruningFilterOf(filter), true, [&](Spatial::Prunable& object, bool) {
        const auto& shape = static_cast<const Shape&>(object);
        // The groups mask is the only test added here. There is no exact test against the planes,
        // so the result is as precise as the pruners' own culling.
        if (passesGroupsMask(shape, filter)) found.add(shape.getPublicShape());
    });
    return deliverShapes(found, results);
}

}  // namespace ph
