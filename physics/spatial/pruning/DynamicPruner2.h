#pragma once

#include "physics/spatial/pruning/StaticPruner.h"

namespace ph::Spatial {

/// Keeps its tree usable while objects change, at a bounded cost for each commit. A moved object has its leaf and the
/// ancestors refitted, a removed one leaves a dead leaf, and an added one waits in a list that every query searches.
/// All this wears the tree down, so a successor is built on the side from a snapshot of the boxes, a slice per commit.
class DynamicPruner2 : public StaticPruner {
public:
    bool InsertObject(Prunable& object) override;
    void RemoveObject(Prunable& object) override;
    void UpdateObject(Prunable& object) override;
    void Commit() override;
    void SetRebuildRateHint(uint32_t commits) override;

    bool Overlap(const Volume& volume, Visitor visit) override;
    bool Raycast(const RaySlabs& ray, const float& maxDistance, Visitor visit) override;
    void Cull(const PlaneSet& planes, CullVisitor visit) override;

    /// The objects that no tree has taken in yet.
    size_t GetAddedCount() const { return addedObjects.size(); }

protected:
    bool HasTree() const { return hasTree; }
    /// After moves of which it was not told.
    void RefitTree();
    /// Drops the tree; the next query or commit builds a new one at once.
    void Reset();

private:
    static constexpr uint32_t kNone = AABBTree::kNoPrimitive;

    enum class BuildState { kIdle, kSnapshotTaken, kBuilding, kBuilt };

    /// Where an object of the pool is kept. A queryable one has either a leaf or a place among the added objects.
    struct Whereabouts {
        uint32_t leaf = kNone;
        uint32_t addedSlot = kNone;
        uint32_t snapshotSlot = kNone;  ///< Its primitive in the successor.
    };

    bool RefreshTree() override;

    Whereabouts& whereaboutsOf(const Prunable& object) { return whereabouts[pool.GetIndex(object)]; }
    void OnIndexChanged(uint32_t from, uint32_t to);
    void removeFromAdded(Whereabouts& entry);
    void BuildNodeMap();

    void takeSnapshot();
    void beginSuccessor();
    void buildSlice();
    void adoptSuccessor();

    bool hasTree = false;                   ///< Until then nothing is tracked; the first tree is built in one go.
    GeoContainer<Whereabouts> whereabouts;  ///< By pool index.
    GeoContainer<Prunable*> addedObjects;

    BuildState buildState = BuildState::kIdle;
    AABBTree successor;
    GeoContainer<PhBounds3> snapshotBoxes;
    GeoContainer<uint32_t> snapshotIndices;  ///< The pool index that each box's object has now, or `kNone`.

    uint32_t targetSlices = 100;
    uint32_t slices = 0;         ///< Of the build under way.
    uint32_t workBudget = 0;     ///< Expected of that build, in primitives handled.
    int32_t workCorrection = 0;  ///< Per object; learned from builds that took too many or too few slices.
};

}  // namespace ph::Spatial
