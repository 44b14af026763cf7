#pragma once

#include "physics/foundation/threads/Mutex.h"
#include "physics/scene/queries/QueryTypes.h"
#include "physics/scene/sweeps/SceneSweeps.h"
#include "physics/spatial/pruning/PruningEngine.h"

namespace ph {

class PairFilter;
class Shape;
struct SceneDesc;

/// Answers a scene's rays and overlap queries: the pruners find candidates by their bounds, the shapes do the exact
/// tests. Every function takes the scene's lock.
///
/// A ray's direction must have length 1; any other is reported and hits nothing. Rays skip shapes with
/// `kDisableRaycasting`; overlap queries skip actors with `kDisableCollision`.
class SceneQueries {
public:
    /// A sphere, an axis-aligned box, an oriented box or a capsule, in world space.
    using Volume = Spatial::PruningEngine::Volume;

    SceneQueries(const SceneDesc& desc, const PairFilter& filter, PhRecursiveMutex& sceneMutex);

    // The "Bounds" forms test the shapes' world bounds instead of the shapes; a ray that starts inside hits at once.
    // `cache` is a living shape to try first, usually the one that a similar ray hit last.

    bool raycastAnyBounds(const PhRay& ray, float maxDistance, const PhQueryFilter& filter);
    bool raycastAnyShape(const PhRay& ray, float maxDistance, const PhQueryFilter& filter, Shape* cache = nullptr);

    /// Return the number of hits reported.
    uint32_t raycastAllBounds(const PhRay& ray, float maxDistance, const PhQueryFilter& filter,
                              PhUserRaycastReport& report);
    uint32_t raycastAllShapes(const PhRay& ray, float maxDistance, const PhQueryFilter& filter, PhRaycastFlags hints,
                              PhUserRaycastReport& report);

    /// Return the shape that was hit, or null.
    Shape* raycastClosestBounds(const PhRay& ray, float maxDistance, const PhQueryFilter& filter, PhRaycastHit& hit);
    Shape* raycastClosestShape(const PhRay& ray, float maxDistance, const PhQueryFilter& filter, PhRaycastFlags hints,
                               PhRaycastHit& hit, Shape* cache = nullptr);

    /// Returns the number of shapes found. Without `accurate`, touching a shape's bounds is enough.
    uint32_t overlapShapes(const Volume& volume, const PhQueryFilter& filter, const PhShapeResults& results,
                           bool accurate);
    bool checkOverlap(const Volume& volume, const PhQueryFilter& filter);

    /// Finds the shapes whose bounds are not wholly in front of one of the planes, of which the first 32 count.
    uint32_t cullShapes(std::span<const PhPlane> planes, const PhQueryFilter& filter, const PhShapeResults& results);

    SceneSweeps& getSweeps() { return sweeps; }
    uint32_t getStaticShapeStamp() const;

    /// Whether the caller is inside a query's report. It does not wait for the queries of other threads.
    bool isReportingOnThisThread() const;

    /// Has an effect only on a `kDynamicTree` of the dynamic shapes, also on that of `kAutomatic`.
    void setDynamicTreeRebuildRateHint(uint32_t steps);

    // For the scene's own objects.

    /// Holds the scene's lock for a query that calls the user.
    class ReportScope {
    public:
        explicit ReportScope(SceneQueries& queries) : lock(queries.mutex), depth(queries.reportDepth) { ++depth; }
        ~ReportScope() { --depth; }

    private:
        std::lock_guard<PhRecursiveMutex> lock;
        uint32_t& depth;
    };

    /// Stops when `visit`, which must not change the scene, returns false.
    void forEachOverlap(const Volume& volume, const PhQueryFilter& filter, bool accurate,
                        FunctionRef<bool(Shape&)> visit);

    void setShapeListed(Shape& shape, bool listed);
    /// The shape moved or changed its size.
    void updateShape(Shape& shape);
    /// Lets a shape collect features, and only then hands them to the report, which may release that shape.
    /// Returns whether there were any.
    bool reportFeatures(PhUserEntityReport<uint32_t>& report, size_t batchSize,
                        FunctionRef<void(PhArray<uint32_t>&)> collect);
    /// Rebuilds the pruners now rather than at the next query.
    void commit();

private:
    struct RayQuery;

    bool passesGroupsMask(const Shape& shape, const PhQueryFilter& filter) const;
    bool isRayCandidate(const Shape& shape, const PhQueryFilter& filter) const;

    void forEachRayHit(const RayQuery& query, FunctionRef<bool(Shape&, const PhRaycastHit&, float& maxDistance)> visit);
    bool raycastAny(const RayQuery& query);
    uint32_t raycastAll(const RayQuery& query, PhUserRaycastReport& report);
    Shape* raycastClosest(const RayQuery& query, PhRaycastHit& closest);

    const PairFilter& pairFilter;
    PhRecursiveMutex& mutex;
    Spatial::PruningEngine pruners;
    SceneSweeps sweeps{pruners, pairFilter, mutex};
    uint32_t reportDepth = 0;

    // Found and not yet reported. A search ends before its first report, so that the report may change the scene; a
    // shape that it takes out of the scene becomes null here.
    PhArray<PhShape*> pendingShapes;
    PhArray<PhRaycastHit> pendingHits;

    PhArray<uint32_t> featureScratch;
};

}  // namespace ph
