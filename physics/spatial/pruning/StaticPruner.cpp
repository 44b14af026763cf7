#include "physics/spatial/pruning/StaticPruner.h"

#include "physics/spatial/pruning/BoundsTest.h"

namespace ph::Spatial {

void StaticPruner::RefreshTree() {
    if (changesInTree != signature.GetChangeCount()) BuildTree();
}

void StaticPruner::BuildTree() {
    tree.Build(AABBTreeOfAABBsBuilder(pool.GetQueryableBoxes()));
    changesInTree = signature.GetChangeCount();
}

bool StaticPruner::Overlap(const Volume& volume, Visitor visit) {
    RefreshTree();
    return searchWithBoundsTest(volume, [&](const auto& touches) {
        return tree.WalkTouched(touches, [&](AABBTree::Primitives leaf) { return visitLeaf(leaf, visit); });
    });
}

bool StaticPruner::Raycast(const RaySlabs& ray, const float& maxDistance, Visitor visit) {
    RefreshTree();
    return tree.WalkRay(ray, maxDistance, [&](AABBTree::Primitives leaf) { return visitLeaf(leaf, visit); });
}

void StaticPruner::Cull(const PlaneSet& planes, CullVisitor visit) {
    RefreshTree();
    tree.CullPlanes(planes, [&](AABBTree::Primitives primitives, bool cut) {
        for (const uint32_t primitive : primitives) {
            if (primitive != AABBTree::kNoPrimitive) visit(objectAt(primitive), cut);
        }
    });
}

}  // namespace ph::Spatial
