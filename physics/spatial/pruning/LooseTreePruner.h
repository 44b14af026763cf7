#pragma once

#include "physics/spatial/pruning/LinearLooseTree.h"
#include "physics/spatial/pruning/Pruner.h"
#include "physics/spatial/pruning/PruningEngineDesc.h"

namespace ph::Spatial {

/// Files every object in a cell of a loose tree over a world of fixed size. A change touches a few cells and nothing
/// is ever rebuilt, but no query finds an object that the tree has refused.
class LooseTreePruner : public Pruner {
public:
    bool InsertObject(Prunable& object) override;
    void RemoveObject(Prunable& object) override;
    void UpdateObject(Prunable& object) override;
    void Commit() override;

    bool Overlap(const Volume& volume, Visitor visit) override;
    bool Raycast(const RaySlabs& ray, const float& maxDistance, Visitor visit) override;
    void Cull(const PlaneSet& planes, CullVisitor visit) override;

protected:
    LooseTreePruner(const PruningEngineDesc& desc, std::span<const int> dividedAxes);

private:
    using Cell = LinearLooseTree::Cell;

    PhBounds3 roomFor(Prunable& object);
    void file(Prunable& object);

    template <typename Query>
    bool walk(const Cell& cell, const Query& query, Visitor visit);
    bool visitAllWithin(const Cell& cell, Visitor visit) const;
    void cullCell(const Cell& cell, const PlaneSet& planes, PlaneSet::Mask mask, CullVisitor visit);

    PhBounds3 worldBox;  ///< If empty, the world is sized to the objects whenever the tree starts anew.
    LinearLooseTree tree;
    bool isBuilt = false;
};

class OctreePruner final : public LooseTreePruner {
public:
    explicit OctreePruner(const PruningEngineDesc& desc) : LooseTreePruner(desc, kAxes) {}

private:
    static constexpr int kAxes[] = {2, 1, 0};
};

/// For a flat world: its cells are columns, and there is no limit along the up axis.
class QuadtreePruner final : public LooseTreePruner {
public:
    explicit QuadtreePruner(const PruningEngineDesc& desc)
        : LooseTreePruner(desc, desc.upAxis == 2 ? kAxesBelowZ : kAxesBelowY) {}

private:
    static constexpr int kAxesBelowY[] = {2, 0};
    static constexpr int kAxesBelowZ[] = {1, 0};
};

}  // namespace ph::Spatial
