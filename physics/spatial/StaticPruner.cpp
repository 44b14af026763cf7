/*
 * Answers queries from a tree over the pool's boxes. Each query commits first, and a commit
 * rebuilds the whole tree only if the signature's change count has moved since the last build.
 */
#include "physics/spatial/StaticPruner.h"

namespace ph::Spatial {

void StaticPruner::Commit() {
    if (changesInTree == signature.GetChangeCount()) return;
    tree.Build(AABBTreeOfAABBsBuilder(pool.GetQueryableBoxes()));
    changesInTree = signature.GetChangeCount();
}

bool StaticPruner::Overlap(BoundsTest touches, Visitor visit) {
    Commit();
    return tree.WalkTouched(touches, [&](AABBTree::Primitives leaf) { return visit(objectAt(leaf[0])); });
}

bool StaticPruner::Raycast(const PhRay& ray, const float& maxDistance, Visitor visit) {
    Commit();
    return tree.WalkRay(ray, maxDistance, [&](AABBTree::Primitives leaf) { return visit(objectAt(leaf[0])); });
}

void StaticPruner::Cull(const PlaneSet& planes, CullVisitor visit) {
    Commit();
    // One call may bring several primitives, which share the same `cut`.
    tree.CullPlanes(planes, [&](AABBTree::Primitives primitives, bool cut) {
        for (const uint32_t primitive : primitives) visit(objectAt(primitive), cut);
    });
}

}  // namespace ph::Spatial
