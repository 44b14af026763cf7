#pragma once

#include "physics/scene/Scene.h"

namespace ph {

/// Puts one query to a scene and its compartments, and makes one answer of theirs.
///
/// Locks are always taken in the order of the scenes. A compartment's thread holds its own while it calls the user, so
/// from there only that compartment is asked.
class QueryFanOut {
public:
    /// The main scene comes first.
    explicit QueryFanOut(std::span<Scene* const> coreScenes);

    /// `query(scene)` says whether it found something.
    template <class Query>
    bool any(Query query) const {
        return std::ranges::any_of(scenes, [&](Scene* scene) { return query(*scene); });
    }

    /// `query(scene, hit)` leaves the hit without a shape if there is none.
    template <class Query>
    PhShape* closestHit(PhRaycastHit& closest, Query query) const {
        query(*scenes.front(), closest);
        for (Scene* scene : scenes.subspan(1)) {
            PhRaycastHit hit;
            query(*scene, hit);
            if (hit.shape && (!closest.shape || hit.distance < closest.distance)) closest = hit;
        }
        return closest.shape;
    }

    /// `query(scene, report)` returns the number of hits that it reported.
    uint32_t allHits(PhUserRaycastReport& report, FunctionRef<uint32_t(Scene&, PhUserRaycastReport&)> query) const;

    // See `SceneQueries`.
    bool checkOverlap(const SceneQueries::Volume& volume, const PhQueryFilter& filter) const;
    uint32_t overlapShapes(const SceneQueries::Volume& volume, const PhQueryFilter& filter,
                           const PhShapeResults& results, bool accurate) const;
    uint32_t cullShapes(std::span<const PhPlane> planes, const PhQueryFilter& filter,
                        const PhShapeResults& results) const;

private:
    uint32_t allShapes(const PhShapeResults& results,
                       FunctionRef<uint32_t(SceneQueries&, const PhShapeResults&)> query) const;

    std::span<Scene* const> scenes;
    /// On the main scene, while compartments are asked: their reports may start further queries.
    std::optional<SceneQueries::ReportScope> mainScope;
};

}  // namespace ph
