// A scene's linear sweeps, their caches, and its batches of queries.

#include "physics/api/impl/compartments/CompartmentThread.h"
#include "physics/api/impl/queries/SceneQuery.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/foundation/Report.h"

namespace ph {
namespace {

/// Whether there is anything to sweep.
bool acceptsSweep(const Scene& scene, const char* classWord, Operation operation, const SweepRequest& request) {
    // The refusal test comes first, so a refused call is not warned about its flags and its motion
    // is not looked at. Both `linearSweep` methods turn false into a count of 0.
    if (CompartmentThread::refuses(scene, operation)) return false;
    if (request.flags.has(PhSweepFlag::kAsync)) {
        PhFoundationReport(PhErrorCode::kWarning, "%s: PH_SF_ASYNC not supported! Sweep will be synchronous.",
                           operation.name);
    }
    const float lengthSquared = request.motion.lengthSquared();
    // NaN would fail the comparison with 0 anyway, but infinity would pass it, so finiteness needs
    // a test of its own. A motion of zero length is turned down without a report: (0, 0, 0) gives
    // 0, while (3, 0, 4) gives 25 and is swept.
    if (!std::isfinite(lengthSquared)) reportRefusal(classWord, operation, "The motion must be finite!");
    return std::isfinite(lengthSquared) && lengthSquared > 0;
}

}  // namespace

uint32_t ApiScene::linearOBBSweep(const PhBox& box, const PhVec3& motion, PhSweepFlags flags,
                                  const PhSweepResults& results, uint32_t groups, const PhGroupsMask* groupsMask,
                                  void* hitData) const {
    return linearSweep(box, {motion, flags, results, hitData}, groups, groupsMask);
}

uint32_t ApiScene::linearCapsuleSweep(const PhCapsule& capsule, const PhVec3& motion, PhSweepFlags flags,
                                      const PhSweepResults& results, uint32_t groups, const PhGroupsMask* groupsMask,
                                      void* hitData) const {
    return linearSweep(capsule, {motion, flags, results, hitData}, groups, groupsMask);
}

// Serves both public volume sweeps. Whatever is not a box goes by the capsule's name in reports,
// so a further kind of volume would need its own case here.
uint32_t ApiScene::linearSweep(const SDK_SweptVolume& volume, const SweepRequest& request, uint32_t groups,
                               const PhGroupsMask* groupsMask) const {
    if (!acceptsSweep(*core, "Scene", std::holds_alternative<PhBox>(volume) ? "linearOBBSweep" : "linearCapsuleSweep",
                      request))
        return 0;
    // Must be a named local: it then lasts until the sweep has returned, where a temporary would
    // be gone before the sweep began.
    const SceneQueries::ReportScope scope(core->getQueries());
    return core->getQueries().getSweeps().sweepVolume(volume, request, groups, groupsMask);
}

// Works in the scene the actor belongs to instead of `core`: the refusal test, the report scope
// and the cache lookup must all concern the scene that is swept.
uint32_t ApiScene::linearSweep(const RbActor& actor, const SweepRequest& request, const PhSweepCache* cache) const {
    if (!acceptsSweep(actor.getScene(), "Actor", "linearSweep", request)) return 0;
    SceneQueries& queries = actor.getScene().getQueries();
    const SceneQueries::ReportScope scope(queries);
    // A cache only saves time, so the sweep can do without one that knows another scene.
    return queries.getSweeps().sweepActor(actor, request, queries.getSweeps().findSweepCache(cache));
}

// A refusal also gives 0, which a caller cannot tell from stamps that add up to 0.
uint32_t ApiScene::getStaticShapeStamp() const {
    if (CompartmentThread::refuses(*core, "getStaticShapeStamp")) return 0;
    return sumOverCoreScenes([](Scene& coreScene) { return coreScene.getQueries().getStaticShapeStamp(); });
}

PhSweepCache* ApiScene::createSweepCache() {
    const WriteLockGuard guard(writeMutex, "createSweepCache");
    // The caller gets the address of a cache that the scene's sweeps hand out, or null without the
    // lock, and gives it back through `releaseSweepCache`.
    return guard ? &core->getQueries().getSweeps().createSweepCache() : nullptr;
}

void ApiScene::releaseSweepCache(PhSweepCache& cache) {
    const WriteLockGuard guard(writeMutex, "releaseSweepCache");
    if (!guard) return;
    SceneSweeps& sweeps = core->getQueries().getSweeps();
    // Only what this lookup finds is released, so a cache that belongs elsewhere is reported and
    // left alone.
    ObjectCache* found = sweeps.findSweepCache(&cache);
    if (!found) return reportRefusal("Scene", "releaseSweepCache", "The cache is not one of this scene!");
    sweeps.releaseSweepCache(*found);
}

PhSceneQuery* ApiScene::createSceneQuery(const PhSceneQueryDesc& desc) {
    const WriteLockGuard guard(writeMutex, "createSceneQuery");
    if (!guard) return nullptr;
    if (const char* fault = desc.findFault()) {
        reportInvalidDesc("Scene", "createSceneQuery", "desc.isValid() fails!", fault);
        return nullptr;
    }
    // The list takes ownership; the caller's pointer ends with `releaseSceneQuery`, which looks
    // the query up in this same list.
    return &sceneQueries.add(std::make_unique<SceneQuery>(*this, desc));
}

void ApiScene::releaseSceneQuery(PhSceneQuery& query) {
    // Destroyed after the guard has let go: it waits for its batch, whose report may want to change the scene.
    std::unique_ptr<SceneQuery> released;
    const WriteLockGuard guard(writeMutex, "releaseSceneQuery");
    if (!guard) return;
    SceneQuery* found = sceneQueries.find(&query);
    if (!found) return reportRefusal("Scene", "releaseSceneQuery", "The query is not one of this scene!");
    // Destroying a query waits for its batch, so a report that released its own query would be
    // waiting for itself.
    if (found->isReportingOnThisThread())
        return reportRefusal("Scene", "releaseSceneQuery", "A query cannot be released by its own report!");
    released = sceneQueries.remove(*found);
}

// A custom scheduler wins whatever the thread count. The scene's own one serves only with
// background threads and before its shutdown; otherwise callers get null.
PhUserScheduler* ApiScene::getBackgroundScheduler() {
    if (settings.customScheduler) return settings.customScheduler;
    return settings.backgroundThreadCount != 0 && !scheduler.isShutDown() ? &scheduler : nullptr;
}

}  // namespace ph
