#pragma once

#include <optional>
#include <variant>

#include "physics/api/queries/PhSceneQuery.h"
#include "physics/scene/queries/SceneQueries.h"

namespace ph {

class ApiScene;

/// Recorded queries, in order. It keeps its memory from one batch to the next.
class QueryBatch {
public:
    struct AnyRay {
        PhRay ray;
        float maxDistance;
        PhShape* cache;
    };
    struct ClosestRay {
        PhRay ray;
        float maxDistance;
        PhRaycastFlags hints;
        PhShape* cache;
    };
    struct AllRay {
        PhRay ray;
        float maxDistance;
        PhRaycastFlags hints;
    };
    struct Check {
        SceneQueries::Volume volume;
    };
    struct Overlap {
        SceneQueries::Volume volume;
    };
    struct Cull {
        size_t firstPlane;
        size_t planeCount;
    };
    struct Sweep {
        SDK_SweptVolume volume;
        PhVec3 motion;
        PhSweepFlags flags;
    };
    using Query = std::variant<AnyRay, ClosestRay, AllRay, Check, Overlap, Cull, Sweep>;

    void add(const Query& query, const PhQueryFilter& filter, void* userData);
    void addCull(std::span<const PhPlane> cullPlanes, const PhQueryFilter& filter, void* userData);

    /// Runs the queries until the report aborts them all, and forgets every one.
    void run(ApiScene& scene, PhQueryReport& report);

private:
    struct Command {
        Query query;
        void* userData;
        PhShapesType shapesType;
        uint32_t groups;
        std::optional<PhGroupsMask> groupsMask;
    };

    class Runner;

    PhArray<Command> commands;
    PhArray<PhPlane> planes;
};

}  // namespace ph
