/*
 * Records scene queries and replays them in order, passing the results to one user report. `add`
 * and `addCull` store a query with its own copy of the filter; `run` gives each command it reaches
 * a fresh `Runner`, whose overload is picked by the type of the query. Yes-or-no and closest-hit
 * queries report once from the runner itself, while the others get their results through the
 * scene's callbacks. The answer of the user's report decides whether a query, or the whole batch,
 * goes on.
 */
#include "physics/api/impl/queries/QueryBatch.h"

#include "physics/api/impl/scene/ApiScene.h"

namespace ph {

/// Puts one command to the scene, and passes what the scene reports on to the user.
class QueryBatch::Runner final : PhUserRaycastReport,
                                 PhUserEntityReport<PhShape*>,
                                 PhUserEntityReport<PhSweepQueryHit> {
public:
    // `filter` points at the mask inside `command`, so the command must outlive the runner.
    Runner(ApiScene& scene, PhQueryReport& report, const Command& command, std::span<const PhPlane> planes)
        : scene(scene),
          report(report),
          planes(planes),
          userData(command.userData),
          filter{command.shapesType, command.groups, command.groupsMask ? &*command.groupsMask : nullptr} {}

    PhQueryReportResult getStatus() const { return status; }

    void operator()(const AnyRay& query) {
        status =
            report.reportBoolean(userData, scene.raycastAnyShape(query.ray, query.maxDistance, filter, query.cache));
    }

    void operator()(const ClosestRay& query) {
        PhRaycastHit hit;
        const bool found =
            scene.raycastClosestShape(query.ray, hit, query.maxDistance, filter, query.hints, query.cache);
        // A miss is reported too, as an empty span, so the user gets an answer to each closest-ray
        // query that runs.
        status = report.reportRaycastHits(userData, found ? std::span(&hit, 1) : std::span<PhRaycastHit>());
    }

    void operator()(const AllRay& query) {
        scene.raycastAllShapes(query.ray, *this, query.maxDistance, filter, query.hints);
    }
    void operator()(const Check& query) {
        status = report.reportBoolean(userData,
                                      std::visit([this](const auto& solid) { return check(solid); }, query.volume));
    }
    void operator()(const Overlap& query) {
        std::visit([this](const auto& solid) { list(solid); }, query.volume);
    }
    // `planes` is the batch's shared array, and the command holds only its range in it.
    void operator()(const Cull& query) {
        scene.cullShapes(planes.subspan(query.firstPlane, query.planeCount), {.report = this}, filter);
    }

    void operator()(const Sweep& query) {
        scene.linearSweep(query.volume, {query.motion, query.flags, {.report = this}, userData}, filter.groups,
                          filter.groupsMask);
    }

private:
    bool check(const PhSphere& sphere) const { return scene.checkOverlapSphere(sphere, filter); }
    bool check(const PhBounds3& bounds) const { return scene.checkOverlapAABB(bounds, filter); }
    bool check(const PhBox& box) const { return scene.checkOverlapOBB(box, filter); }
    bool check(const PhCapsule& capsule) const { return scene.checkOverlapCapsule(capsule, filter); }

    void list(const PhSphere& sphere) { scene.overlapSphereShapes(sphere, {.report = this}, filter, true); }
    void list(const PhBounds3& bounds) { scene.overlapAABBShapes(bounds, {.report = this}, filter, true); }
    void list(const PhBox& box) { scene.overlapOBBShapes(box, {.report = this}, filter, true); }
    void list(const PhCapsule& capsule) { scene.overlapCapsuleShapes(capsule, {.report = this}, filter, true); }

    // False tells the scene to stop this query. The answer stays in `status`, where `run` looks
    // for `kAbortAllQueries`; after other answers the next command still starts.
    bool goesOn(PhQueryReportResult answer) {
        status = answer;
        return status == PhQueryReportResult::kContinue;
    }

    bool reportHit(const PhRaycastHit& hit) override { return goesOn(report.reportRaycastHits(userData, {&hit, 1})); }
    bool reportBatch(std::span<PhShape* const> shapes) override {
        return goesOn(report.reportShapes(userData, shapes));
    }
    bool reportBatch(std::span<const PhSweepQueryHit> hits) override {
        return goesOn(report.reportSweepHits(userData, hits));
    }

    ApiScene& scene;
    PhQueryReport& report;
    std::span<const PhPlane> planes;
    void* userData;
    PhQueryFilter filter;
    PhQueryReportResult status = PhQueryReportResult::kContinue;
};

// The mask is copied because the caller's pointer may be gone when the batch runs.
void QueryBatch::add(const Query& query, const PhQueryFilter& filter, void* userData) {
    commands.push_back({query, userData, filter.shapesType, filter.groups,
                        filter.groupsMask ? std::optional(*filter.groupsMask) : std::nullopt});
}

void QueryBatch::addCull(std::span<const PhPlane> cullPlanes, const PhQueryFilter& filter, void* userData) {
    // Must come before the insert, as the current size is the index of the first new plane: with 6
    // planes stored, a cull of 4 records {6, 4} and the next one starts at 10. Unlike pointers,
    // indices stay valid when the array grows and moves.
    add(Cull{planes.size(), cullPlanes.size()}, filter, userData);
    planes.insert(planes.end(), cullPlanes.begin(), cullPlanes.end());
}

void QueryBatch::run(ApiScene& scene, PhQueryReport& report) {
    // A report must not add to this batch, since growing `commands` would invalidate the loop;
    // `SceneQuery` records into a second batch for that reason.
    for (const Command& command : commands) {
        // Held until the report has returned, so that no other thread releases a shape that it names.
        const SceneQueries::ReportScope scope(scene.getCoreScene().getQueries());
        Runner runner(scene, report, command, planes);
        std::visit(runner, command.query);
        if (runner.getStatus() == PhQueryReportResult::kAbortAllQueries) break;
    }
    // Both are emptied together, because recorded culls index into `planes` from its start.
    commands.clear();
    planes.clear();
}

}  // namespace ph
