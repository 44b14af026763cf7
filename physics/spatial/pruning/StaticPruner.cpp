/*
 * Answers queries from a tree over the pool's queryable boxes, or by testing every queryable
 * object while a build would not pay. Each query calls `RefreshTree` first, which weighs the
 * number of queries against the signature's change count and so picks the path.
 */
#include "physics/spatial/pruning/StaticPruner.h"

#include <utility>

#include "physics/spatial/pruning/BoundsTest.h"
#include "physics/spatial/pruning/FreePruner.h"

namespace ph::Spatial {

bool StaticPruner::RefreshTree() {
    constexpr uint32_t kQueriesPerBuild = 32;  // Without a tree, these take about as long as a build.
    const uint32_t changes = signature.GetChangeCount();
    // After 40 queries without a change, the first query after the next change builds at once.
    // After only 10, the next 32 queries test every object and the 33rd builds.
    if (std::exchange(changesAtLastQuery, changes) != changes) {
        expectsMany = std::exchange(queriesSinceChange, 0) > kQueriesPerBuild;
    }
    ++queriesSinceChange;
    if (IsTreeCurrent()) return true;
    if (!expectsMany && queriesSinceChange <= kQueriesPerBuild) return false;
    BuildTree();
    return true;
}

void StaticPruner::BuildTree() {
    tree.Build(AABBTreeOfAABBsBuilder(pool.GetQueryableBoxes()));
    // Any later change raises the signature's count, so indices that may have shifted in the pool
    // are not used again.
    changesInTree = signature.GetChangeCount();
}

bool StaticPruner::Overlap(const Volume& volume, Visitor visit) {
    if (!RefreshTree()) return FreeOverlap(pool, pool.GetQueryableObjects(), volume, visit);
    return searchWithBoundsTest(volume, [&](const auto& touches) {
        return tree.WalkTouched(touches, [&](AABBTree::Primitives leaf) { return visitLeaf(leaf, visit); });
    });
}

bool StaticPruner::Raycast(const RaySlabs& ray, const float& maxDistance, Visitor visit) {
    if (!RefreshTree()) return FreeRaycast(pool, pool.GetQueryableObjects(), ray, maxDistance, visit);
    return tree.WalkRay(ray, maxDistance, [&](AABBTree::Primitives leaf) { return visitLeaf(leaf, visit); });
}

void StaticPruner::Cull(const PlaneSet& planes, CullVisitor visit) {
    if (!RefreshTree()) return FreeCull(pool, pool.GetQueryableObjects(), planes, visit);
    tree.CullPlanes(planes, [&](AABBTree::Primitives primitives, bool cut) {
        for (const uint32_t primitive : primitives) {
            if (primitive != AABBTree::kNoPrimitive) visit(objectAt(primitive), cut);
        }
    });
}

}  // namespace ph::Spatial
