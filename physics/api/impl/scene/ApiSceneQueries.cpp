// A scene's rays and overlap queries.

#include "physics/api/impl/compartments/CompartmentThread.h"
#include "physics/api/impl/compartments/QueryFanOut.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/api/impl/shapes/ApiShape.h"
#include "physics/foundation/Report.h"
#include "physics/scene/meshes/StaticTriangles.h"

namespace ph {
namespace {

// Answers rays, overlaps and culls by fanning each query out over the main scene and its
// compartments and combining what they find. Ray queries first turn away a distance that is not
// positive, while `overlapAABBTriangles` asks the main scene alone. `lockQueries` and
// `unlockQueries` must be called in pairs; they share a depth counter and a list of locked
// compartments. `forceBroadPhaseUpdate` is the exception here: it changes the scene, and so takes
// the write lock.
bool requireDistance(Operation operation, float maxDistance) {
    // Written as a negated comparison so that NaN is refused too: `NaN > 0` is false, as is `0 >
    // 0`. Infinity passes.
    if (!(maxDistance > 0)) reportRefusal("Scene", operation, "The maximum distance must be greater than zero!");
    return maxDistance > 0;
}

/// Null for no shape, and for one that is simulated elsewhere.
Shape* coreShapeIn(const Scene& scene, PhShape* shape) {
    Shape* coreShape = shape ? &ApiShape::of(*shape).getCoreShape() : nullptr;
    // The user gives one cached shape for a query that visits several scenes. Only the scene that
    // simulates the shape receives it; the others get null and search without a cache.
    return coreShape && &coreShape->getScene() == &scene ? coreShape : nullptr;
}

}  // namespace

bool ApiScene::raycastAnyBounds(const PhRay& ray, float maxDistance, const PhQueryFilter& filter) const {
    // A refused distance skips the fan-out and gives false, the same answer as a ray that hits
    // nothing.
    return requireDistance("raycastAnyBounds", maxDistance) && QueryFanOut(getCoreScenes()).any([&](Scene& scene) {
        return scene.getQueries().raycastAnyBounds(ray, maxDistance, filter);
    });
}

bool ApiScene::raycastAnyShape(const PhRay& ray, float maxDistance, const PhQueryFilter& filter, PhShape* cache) const {
    return requireDistance("raycastAnyShape", maxDistance) && QueryFanOut(getCoreScenes()).any([&](Scene& scene) {
        return scene.getQueries().raycastAnyShape(ray, maxDistance, filter, coreShapeIn(scene, cache));
    });
}

uint32_t ApiScene::raycastAllBounds(const PhRay& ray, PhUserRaycastReport& report, float maxDistance,
                                    const PhQueryFilter& filter) const {
    if (!requireDistance("raycastAllBounds", maxDistance)) return 0;
    // Each scene reports to the `receiver` that the fan-out hands it, not to `report` directly.
    // With a refused distance the user's report is not called at all.
    return QueryFanOut(getCoreScenes()).allHits(report, [&](Scene& scene, PhUserRaycastReport& receiver) {
        return scene.getQueries().raycastAllBounds(ray, maxDistance, filter, receiver);
    });
}

uint32_t ApiScene::raycastAllShapes(const PhRay& ray, PhUserRaycastReport& report, float maxDistance,
                                    const PhQueryFilter& filter, PhRaycastFlags hints) const {
    if (!requireDistance("raycastAllShapes", maxDistance)) return 0;
    return QueryFanOut(getCoreScenes()).allHits(report, [&](Scene& scene, PhUserRaycastReport& receiver) {
        return scene.getQueries().raycastAllShapes(ray, maxDistance, filter, hints, receiver);
    });
}

PhShape* ApiScene::raycastClosestBounds(const PhRay& ray, PhRaycastHit& hit, float maxDistance,
                                        const PhQueryFilter& filter) const {
    // Returns before `hit` is written, so the caller's struct keeps its old contents.
    if (!requireDistance("raycastClosestBounds", maxDistance)) return nullptr;
    return QueryFanOut(getCoreScenes()).closestHit(hit, [&](Scene& scene, PhRaycastHit& found) {
        scene.getQueries().raycastClosestBounds(ray, maxDistance, filter, found);
    });
}

PhShape* ApiScene::raycastClosestShape(const PhRay& ray, PhRaycastHit& hit, float maxDistance,
                                       const PhQueryFilter& filter, PhRaycastFlags hints, PhShape* cache) const {
    if (!requireDistance("raycastClosestShape", maxDistance)) return nullptr;
    // Forced on whatever the caller's hints, because the hits of different scenes are compared by
    // distance: a hit at 4 in a compartment must win over one at 7 in the main scene.
    hints |= PhRaycastBit::kDistance;
    return QueryFanOut(getCoreScenes()).closestHit(hit, [&](Scene& scene, PhRaycastHit& found) {
        scene.getQueries().raycastClosestShape(ray, maxDistance, filter, hints, found, coreShapeIn(scene, cache));
    });
}

uint32_t ApiScene::overlapSphereShapes(const PhSphere& sphere, const PhShapeResults& results,
                                       const PhQueryFilter& filter, bool accurate) const {
    // The volume goes to the fan-out as it is; the other overlap calls differ from this one only
    // in its type.
    return QueryFanOut(getCoreScenes()).overlapShapes(sphere, filter, results, accurate);
}

uint32_t ApiScene::overlapAABBShapes(const PhBounds3& bounds, const PhShapeResults& results,
                                     const PhQueryFilter& filter, bool accurate) const {
    return QueryFanOut(getCoreScenes()).overlapShapes(bounds, filter, results, accurate);
}

uint32_t ApiScene::overlapOBBShapes(const PhBox& box, const PhShapeResults& results, const PhQueryFilter& filter,
                                    bool accurate) const {
    return QueryFanOut(getCoreScenes()).overlapShapes(box, filter, results, accurate);
}

uint32_t ApiScene::overlapCapsuleShapes(const PhCapsule& capsule, const PhShapeResults& results,
                                        const PhQueryFilter& filter, bool accurate) const {
    return QueryFanOut(getCoreScenes()).overlapShapes(capsule, filter, results, accurate);
}

uint32_t ApiScene::cullShapes(std::span<const PhPlane> planes, const PhShapeResults& results,
                              const PhQueryFilter& filter) const {
    constexpr size_t kMaxPlanes = 32;
    // Only warns, from 33 planes on; the query still runs with all the planes given.
    if (planes.size() > kMaxPlanes)
        PhFoundationReport(PhErrorCode::kWarning,
                           "PhScene::cullShapes: Results are undefined for more than 32 planes.");
    return QueryFanOut(getCoreScenes()).cullShapes(planes, filter, results);
}

uint32_t ApiScene::overlapAABBTriangles(const PhBounds3& bounds, std::vector<PhTriangle>& triangles) const {
    // On a refusal `triangles` stays as it was. The count returned is the size of the whole
    // vector, so 4 entries left in it by the caller and a refusal give 4.
    if (!CompartmentThread::refuses(*core, "overlapAABBTriangles")) appendStaticTriangles(*core, bounds, triangles);
    return static_cast<uint32_t>(triangles.size());
}

bool ApiScene::checkOverlapSphere(const PhSphere& sphere, const PhQueryFilter& filter) const {
    return QueryFanOut(getCoreScenes()).checkOverlap(sphere, filter);
}

bool ApiScene::checkOverlapAABB(const PhBounds3& bounds, const PhQueryFilter& filter) const {
    return QueryFanOut(getCoreScenes()).checkOverlap(bounds, filter);
}

bool ApiScene::checkOverlapOBB(const PhBox& box, const PhQueryFilter& filter) const {
    return QueryFanOut(getCoreScenes()).checkOverlap(box, filter);
}

bool ApiScene::checkOverlapCapsule(const PhCapsule& capsule, const PhQueryFilter& filter) const {
    return QueryFanOut(getCoreScenes()).checkOverlap(capsule, filter);
}

void ApiScene::lockQueries() {
    // There, queries see only the one scene, whose lock the thread has already.
    if (CompartmentThread::mustAvoid(*core)) return;
    // Taken on every call, nested ones included, and before the counter is touched: this lock
    // guards `queryLockDepth` and `lockedCompartments`.
    core->lock();
    // Only the outermost call goes on to lock the compartments; a nested one just raises the
    // depth, say from 1 to 2.
    if (queryLockDepth++ != 0) return;
    // Element 0 is the main scene, locked above. The rest is kept so that the last `unlockQueries`
    // goes over the list used here instead of asking for it again.
    lockedCompartments = getCoreScenes().subspan(1);
    for (Scene* coreScene : lockedCompartments) coreScene->lock();
}

void ApiScene::unlockQueries() {
    // Must be the same test as in `lockQueries`, or the counter and the locks would get out of
    // step.
    if (CompartmentThread::mustAvoid(*core)) return;
    // The compartments are let go only when the outermost pair closes.
    if (--queryLockDepth == 0) {
        for (Scene* coreScene : lockedCompartments) coreScene->unlock();
    }
    // Comes last because the main scene's lock guards the counter and the list used above.
    core->unlock();
}

void ApiScene::forceBroadPhaseUpdate() {
    const WriteLockGuard guard(writeMutex, "forceBroadPhaseUpdate");
    if (!guard || refusesReentry()) return;
    // New pairs go to the user's filter, as in a step.
    isStepping = true;
    // The flag around this call makes `refusesReentry` and `refusesDuringStep` turn away a filter
    // callback that tries to change the scene. It is cleared before the guard gives up the lock.
    core->flushBroadPhase();
    isStepping = false;
}

}  // namespace ph
