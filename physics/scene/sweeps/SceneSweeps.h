#pragma once

#include <memory>

#include "physics/scene/queries/PendingResults.h"
#include "physics/scene/sweeps/ObjectCache.h"
#include "physics/scene/sweeps/ShapeSweeps.h"

namespace ph {

class PairFilter;
class RbActor;

/// What is asked of every sweep.
struct SweepRequest {
    PhVec3 motion;  ///< Finite; zero hits nothing.
    PhSweepFlags flags;
    PhSweepResults results;
    void* userData = nullptr;
};

/// Answers a scene's linear sweeps. They skip triggers, and actors with `kDisableCollision`. Each returns the number
/// of hits that it delivered. The caller holds a `SceneQueries::ReportScope`.
class SceneSweeps {
public:
    SceneSweeps(Spatial::PruningEngine& scenePruners, const PairFilter& filter, PhRecursiveMutex& sceneMutex)
        : pruners(scenePruners), pairFilter(filter), mutex(sceneMutex) {}

    uint32_t sweepVolume(const SDK_SweptVolume& volume, const SweepRequest& request, uint32_t groups,
                         const PhGroupsMask* groupsMask);

    /// Sweeps the actor's spheres, boxes and capsules, each against the shapes of other actors that its group and its
    /// mask collide with.
    uint32_t sweepActor(const RbActor& actor, const SweepRequest& request, ObjectCache* cache);

    // These take the scene's lock themselves.
    ObjectCache& createSweepCache();
    /// Looks only at the address; null for a cache that is not one of this scene's.
    ObjectCache* findSweepCache(const PhSweepCache* cache) const;
    void releaseSweepCache(ObjectCache& cache);

    /// The shape leaves the scene's queries.
    void forget(const Shape& shape);

private:
    /// One moving volume, and what it may hit.
    struct Sweep {
        SDK_SweptVolume volume;
        uint32_t groups;
        const PhGroupsMask* groupsMask;
        const Shape* ownShape = nullptr;
        const ObjectCache* cache = nullptr;
    };

    using Hits = PendingResults<PhSweepQueryHit>;

    void gatherCandidates(const Sweep& sweep, const SweepPath& path, PhSweepFlags flags);
    bool mayHit(const Sweep& sweep, const Shape& shape, PhSweepFlags flags) const;
    void findHits(const Sweep& sweep, const SweepRequest& request, Hits& hits);

    Spatial::PruningEngine& pruners;
    const PairFilter& pairFilter;
    PhRecursiveMutex& mutex;

    ShapeSweeper sweeper;
    PhArray<Shape*> candidates;
    PhArray<PhSweepQueryHit> pendingHits;
    PhArray<std::unique_ptr<ObjectCache>> caches;
};

}  // namespace ph
