/*
 * Sends one query to several core scenes in turn and merges the answers. The constructor settles
 * which scenes are asked, and the query methods then walk that list. Relays stand between the
 * scenes and the user's report, so that a request to stop in one scene also keeps the following
 * ones from being asked.
 */
#include "physics/api/impl/compartments/QueryFanOut.h"

#include "physics/api/impl/compartments/CompartmentThread.h"

namespace ph {
namespace {

// These two remember that the user has heard enough.

struct HitRelay final : PhUserRaycastReport {
    explicit HitRelay(PhUserRaycastReport& report) : user(report) {}
    // The assignment both remembers the answer and passes it on, which lets the current scene stop
    // as well.
    bool reportHit(const PhRaycastHit& hit) override { return goesOn = user.reportHit(hit); }

    PhUserRaycastReport& user;
    bool goesOn = true;
};

struct ShapeRelay final : PhUserEntityReport<PhShape*> {
    // The report may be null; allShapes then doesn't hand the relay out.
    explicit ShapeRelay(PhUserEntityReport<PhShape*>* report) : user(report) {}
    bool reportBatch(std::span<PhShape* const> shapes) override { return goesOn = user->reportBatch(shapes); }

    PhUserEntityReport<PhShape*>* user;
    bool goesOn = true;
};

}  // namespace

// Needs at least one scene. A lone scene is used as it is, without a report scope. On a
// compartment's thread the list shrinks to that thread's own scene; elsewhere the main scene's
// scope is held for as long as this object lives.
QueryFanOut::QueryFanOut(std::span<Scene* const> coreScenes) : scenes(coreScenes) {
    if (scenes.size() == 1) return;
    if (CompartmentThread::mustAvoid(*scenes.front())) {
        scenes = {&CompartmentThread::current->scene, 1};
    } else {
        mainScope.emplace(scenes.front()->getQueries());
    }
}

uint32_t QueryFanOut::allHits(PhUserRaycastReport& report,
                              FunctionRef<uint32_t(Scene&, PhUserRaycastReport&)> query) const {
    HitRelay relay(report);
    uint32_t total = 0;
    for (Scene* scene : scenes) {
        if (relay.goesOn) total += query(*scene, relay);
    }
    return total;
}

// With a report, each scene gets the whole buffer, as the report empties it. Without one, the
// results are laid end to end: if the first scene puts 4 shapes into a buffer of 10, the next gets
// the 6 places left. The total is thus also the offset of the next free place.
uint32_t QueryFanOut::allShapes(const PhShapeResults& results,
                                FunctionRef<uint32_t(SceneQueries&, const PhShapeResults&)> query) const {
    ShapeRelay relay(results.report);
    uint32_t total = 0;
    for (Scene* scene : scenes) {
        // Without a report to empty it, the buffer fills up.
        const bool accumulates = results.report == nullptr && !results.buffer.empty();
        // A full buffer ends the walk, so later scenes are neither asked nor counted.
        if (!relay.goesOn || (accumulates && total == results.buffer.size())) break;
        total += query(scene->getQueries(),
                       {results.buffer.subspan(accumulates ? total : 0), results.report ? &relay : nullptr});
    }
    return total;
}

bool QueryFanOut::checkOverlap(const SceneQueries::Volume& volume, const PhQueryFilter& filter) const {
    // Stops at the first scene that reports an overlap.
    return any([&](Scene& scene) { return scene.getQueries().checkOverlap(volume, filter); });
}

uint32_t QueryFanOut::overlapShapes(const SceneQueries::Volume& volume, const PhQueryFilter& filter,
                                    const PhShapeResults& results, bool accurate) const {
    // The part passed on is this scene's share of the buffer, not the caller's whole results.
    return allShapes(results, [&](SceneQueries& queries, const PhShapeResults& part) {
        return queries.overlapShapes(volume, filter, part, accurate);
    });
}

uint32_t QueryFanOut::cullShapes(std::span<const PhPlane> planes, const PhQueryFilter& filter,
                                 const PhShapeResults& results) const {
    return allShapes(results, [&](SceneQueries& queries, const PhShapeResults& part) {
        return queries.cullShapes(planes, filter, part);
    });
}

}  // namespace ph
