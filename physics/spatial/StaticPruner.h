#pragma once

#include "physics/spatial/AABBTree.h"
#include "physics/spatial/Pruner.h"

namespace ph::Spatial {

/// Keeps a tree with one object to a leaf and builds it anew after any change: for objects that hardly ever move.
class StaticPruner final : public Pruner {
public:
    void Commit() override;

    bool Overlap(BoundsTest touches, Visitor visit) override;
    bool Raycast(const PhRay& ray, const float& maxDistance, Visitor visit) override;
    void Cull(const PlaneSet& planes, CullVisitor visit) override;

private:
    Prunable& objectAt(uint32_t primitive) const { return *pool.GetQueryableObjects()[primitive]; }

    AABBTree tree;               ///< Its primitives are indices into the pool.
    uint32_t changesInTree = 0;  ///< The signature's change count when the tree was built.
};

}  // namespace ph::Spatial
