#pragma once

#include "physics/spatial/AABBTree.h"
#include "physics/spatial/pruning/Pruner.h"

namespace ph::Spatial {

/// Keeps a tree with one object to a leaf, for objects that hardly ever move. A change puts it out of date, and it is
/// built anew once many queries have come without another change, or at the first if it was so the last time. Until
/// then they test every object. So changes with only a few queries between them cost no build each time.
class StaticPruner : public Pruner {
public:
    bool Overlap(const Volume& volume, Visitor visit) override;
    bool Raycast(const RaySlabs& ray, const float& maxDistance, Visitor visit) override;
    void Cull(const PlaneSet& planes, CullVisitor visit) override;

    /// Whether the tree holds every object where it is now.
    bool IsTreeCurrent() const { return changesInTree == signature.GetChangeCount(); }

protected:
    /// Makes the tree fit for a query. False if that should rather test every object.
    virtual bool RefreshTree();
    void BuildTree();

    AABBTree tree;               ///< Its primitives are indices into the pool.
    uint32_t changesInTree = 0;  ///< The signature's change count when the boxes for the last build were taken.

private:
    uint32_t changesAtLastQuery = 0;
    uint32_t queriesSinceChange = 0;
    bool expectsMany = false;  ///< As after the change before.

    Prunable& objectAt(uint32_t primitive) const { return *pool.GetQueryableObjects()[primitive]; }
    bool visitLeaf(AABBTree::Primitives leaf, Visitor visit) const { return leaf.empty() || visit(objectAt(leaf[0])); }
};

}  // namespace ph::Spatial
