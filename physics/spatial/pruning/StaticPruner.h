#pragma once

#include "physics/spatial/AABBTree.h"
#include "physics/spatial/pruning/Pruner.h"

namespace ph::Spatial {

/// Keeps a tree with one object to a leaf and builds it anew after any change: for objects that hardly ever move.
class StaticPruner : public Pruner {
public:
    void Commit() override { RefreshTree(); }

    bool Overlap(const Volume& volume, Visitor visit) override;
    bool Raycast(const RaySlabs& ray, const float& maxDistance, Visitor visit) override;
    void Cull(const PlaneSet& planes, CullVisitor visit) override;

protected:
    /// Makes the tree fit for a query.
    virtual void RefreshTree();
    void BuildTree();

    AABBTree tree;               ///< Its primitives are indices into the pool.
    uint32_t changesInTree = 0;  ///< The signature's change count when the boxes for the last build were taken.

private:
    Prunable& objectAt(uint32_t primitive) const { return *pool.GetQueryableObjects()[primitive]; }
    bool visitLeaf(AABBTree::Primitives leaf, Visitor visit) const { return leaf.empty() || visit(objectAt(leaf[0])); }
};

}  // namespace ph::Spatial
