// A scene's rays and overlap queries.

#include "physics/api/impl/scene/ApiScene.h"
#include "physics/api/impl/shapes/ApiShape.h"
#include "physics/foundation/Report.h"
#include "physics/scene/meshes/StaticTriangles.h"

namespace ph {
namespace {

bool requireDistance(Operation operation, float maxDistance) {
    if (!(maxDistance > 0)) reportRefusal("Scene", operation, "The maximum distance must be greater than zero!");
    return maxDistance > 0;
}

PhShape* publicShapeOf(const Shape* shape) {
    return shape ? shape->getPublicShape() : nullptr;
}

}  // namespace

/// Null for no shape, and for one of another scene.
Shape* ApiScene::ownCoreShape(PhShape* shape) const {
    Shape* coreShape = shape ? &ApiShape::of(*shape).getCoreShape() : nullptr;
    return coreShape && &coreShape->getScene() == core.get() ? coreShape : nullptr;
}

bool ApiScene::raycastAnyBounds(const PhRay& ray, float maxDistance, const PhQueryFilter& filter) const {
    return requireDistance("raycastAnyBounds", maxDistance) &&
           core->getQueries().raycastAnyBounds(ray, maxDistance, filter);
}

bool ApiScene::raycastAnyShape(const PhRay& ray, float maxDistance, const PhQueryFilter& filter, PhShape* cache) const {
    return requireDistance("raycastAnyShape", maxDistance) &&
           core->getQueries().raycastAnyShape(ray, maxDistance, filter, ownCoreShape(cache));
}

uint32_t ApiScene::raycastAllBounds(const PhRay& ray, PhUserRaycastReport& report, float maxDistance,
                                    const PhQueryFilter& filter) const {
    return requireDistance("raycastAllBounds", maxDistance)
               ? core->getQueries().raycastAllBounds(ray, maxDistance, filter, report)
               : 0;
}

uint32_t ApiScene::raycastAllShapes(const PhRay& ray, PhUserRaycastReport& report, float maxDistance,
                                    const PhQueryFilter& filter, PhRaycastFlags hints) const {
    if (!requireDistance("raycastAllShapes", maxDistance)) return 0;
    return core->getQueries().raycastAllShapes(ray, maxDistance, filter, hints, report);
}

PhShape* ApiScene::raycastClosestBounds(const PhRay& ray, PhRaycastHit& hit, float maxDistance,
                                        const PhQueryFilter& filter) const {
    if (!requireDistance("raycastClosestBounds", maxDistance)) return nullptr;
    return publicShapeOf(core->getQueries().raycastClosestBounds(ray, maxDistance, filter, hit));
}

PhShape* ApiScene::raycastClosestShape(const PhRay& ray, PhRaycastHit& hit, float maxDistance,
                                       const PhQueryFilter& filter, PhRaycastFlags hints, PhShape* cache) const {
    if (!requireDistance("raycastClosestShape", maxDistance)) return nullptr;
    hints |= PhRaycastBit::kDistance;
    return publicShapeOf(
        core->getQueries().raycastClosestShape(ray, maxDistance, filter, hints, hit, ownCoreShape(cache)));
}

uint32_t ApiScene::overlapSphereShapes(const PhSphere& sphere, const PhShapeResults& results,
                                       const PhQueryFilter& filter, bool accurate) const {
    return core->getQueries().overlapShapes(sphere, filter, results, accurate);
}

uint32_t ApiScene::overlapAABBShapes(const PhBounds3& bounds, const PhShapeResults& results,
                                     const PhQueryFilter& filter, bool accurate) const {
    return core->getQueries().overlapShapes(bounds, filter, results, accurate);
}

uint32_t ApiScene::overlapOBBShapes(const PhBox& box, const PhShapeResults& results, const PhQueryFilter& filter,
                                    bool accurate) const {
    return core->getQueries().overlapShapes(box, filter, results, accurate);
}

uint32_t ApiScene::overlapCapsuleShapes(const PhCapsule& capsule, const PhShapeResults& results,
                                        const PhQueryFilter& filter, bool accurate) const {
    return core->getQueries().overlapShapes(capsule, filter, results, accurate);
}

uint32_t ApiScene::cullShapes(std::span<const PhPlane> planes, const PhShapeResults& results,
                              const PhQueryFilter& filter) const {
    constexpr size_t kMaxPlanes = 32;
    if (planes.size() > kMaxPlanes)
        PhFoundationReport(PhErrorCode::kWarning,
                           "PhScene::cullShapes: Results are undefined for more than 32 planes.");
    return core->getQueries().cullShapes(planes, filter, results);
}

uint32_t ApiScene::overlapAABBTriangles(const PhBounds3& bounds, std::vector<PhTriangle>& triangles) const {
    appendStaticTriangles(*core, bounds, triangles);
    return static_cast<uint32_t>(triangles.size());
}

bool ApiScene::checkOverlapSphere(const PhSphere& sphere, const PhQueryFilter& filter) const {
    return core->getQueries().checkOverlap(sphere, filter);
}

bool ApiScene::checkOverlapAABB(const PhBounds3& bounds, const PhQueryFilter& filter) const {
    return core->getQueries().checkOverlap(bounds, filter);
}

bool ApiScene::checkOverlapOBB(const PhBox& box, const PhQueryFilter& filter) const {
    return core->getQueries().checkOverlap(box, filter);
}

bool ApiScene::checkOverlapCapsule(const PhCapsule& capsule, const PhQueryFilter& filter) const {
    return core->getQueries().checkOverlap(capsule, filter);
}

void ApiScene::lockQueries() {
    core->lock();
}

void ApiScene::unlockQueries() {
    core->unlock();
}

void ApiScene::forceBroadPhaseUpdate() {
    const WriteLockGuard guard(writeMutex, "forceBroadPhaseUpdate");
    if (!guard || refusesReentry()) return;
    // New pairs go to the user's filter, as in a step.
    isStepping = true;
    core->flushBroadPhase();
    isStepping = false;
}

}  // namespace ph
