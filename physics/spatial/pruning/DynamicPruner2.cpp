/*
 * Answers queries from a tree plus a list of objects added since it was built, and replaces that
 * tree with one built on the side over many commits. An object's whereabouts entry ties its pool
 * index to its leaf, its place in the added list and its place in the snapshot, so every change
 * must keep these in step. Each commit advances the rebuild by one step: snapshot, start, slices,
 * adoption. Until there is a tree, insertion and removal fall back on `StaticPruner` and nothing
 * is tracked.
 */
#include "physics/spatial/pruning/DynamicPruner2.h"

#include <bit>
#include <utility>

#include "physics/foundation/Report.h"
#include "physics/foundation/containers/SwapRemove.h"
#include "physics/spatial/pruning/FreePruner.h"

namespace ph::Spatial {

bool DynamicPruner2::InsertObject(Prunable& object) {
    if (!hasTree) return StaticPruner::InsertObject(object);
    signature.NoteChange();
    // Grown before the pool takes the object, because `OnIndexChanged` writes into this array
    // during the call. If the pool refuses, the spare entry stays blank and the next insertion
    // sizes the array again.
    whereabouts.resize(pool.GetObjectCount() + 1);
    if (!pool.AddObject(object, [this](uint32_t from, uint32_t to) { OnIndexChanged(from, to); })) return false;

    if (object.IsQueryable()) {
        whereaboutsOf(object).addedSlot = static_cast<uint32_t>(addedObjects.size());
        addedObjects.push_back(&object);
    }
    return true;
}

void DynamicPruner2::RemoveObject(Prunable& object) {
    if (!hasTree) return StaticPruner::RemoveObject(object);
    signature.NoteChange();
    Whereabouts& entry = whereaboutsOf(object);
    if (entry.leaf != kNone) {
        tree.SetLeafPrimitive(entry.leaf, kNone);
        tree.MarkForRefit(entry.leaf);
    }
    if (entry.addedSlot != kNone) removeFromAdded(entry);
    // A successor being built still contains this box; the voided slot turns its leaf into a dead
    // one on adoption.
    if (entry.snapshotSlot != kNone) snapshotIndices[entry.snapshotSlot] = kNone;
    // Cleared before the pool closes the gap, since that can move another object's entry to this
    // index.
    entry = {};

    pool.RemoveObject(object, [this](uint32_t from, uint32_t to) { OnIndexChanged(from, to); });
    if (pool.GetQueryableObjects().empty()) Reset();
}

void DynamicPruner2::UpdateObject(Prunable& object) {
    StaticPruner::UpdateObject(object);
    if (!hasTree || whereaboutsOf(object).leaf == kNone) return;
    // Computed now, so that a refit need not look for the boxes that are out of date.
    pool.GetObjectBox(object);
    tree.MarkForRefit(whereaboutsOf(object).leaf);
}

void DynamicPruner2::OnIndexChanged(uint32_t from, uint32_t to) {
    // The added list needs no correction, as it holds pointers and the slot number travels with
    // the entry.
    const Whereabouts& entry = whereabouts[to] = std::exchange(whereabouts[from], {});
    if (entry.leaf != kNone) tree.SetLeafPrimitive(entry.leaf, to);
    if (entry.snapshotSlot != kNone) snapshotIndices[entry.snapshotSlot] = to;
}

void DynamicPruner2::removeFromAdded(Whereabouts& entry) {
    // The last object takes over the freed slot: with A, B, C in the list, removing A gives C slot
    // 0. If the entry is itself the last, this assigns its own slot to it, and the next line still
    // clears it.
    whereaboutsOf(*addedObjects.back()).addedSlot = entry.addedSlot;
    swapRemoveAt(addedObjects, std::exchange(entry.addedSlot, kNone));
}

void DynamicPruner2::Reset() {
    hasTree = false;
    addedObjects.clear();
    buildState = BuildState::kIdle;
}

void DynamicPruner2::RefitTree() {
    tree.Refit(AABBTreeOfAABBsBuilder(pool.GetQueryableBoxes()));
}

bool DynamicPruner2::RefreshTree() {
    if (hasTree) {
        tree.RefitMarked(AABBTreeOfAABBsBuilder(pool.GetCachedBoxes()));
        return true;
    }
    BuildTree();
    hasTree = !tree.GetNodes().empty();
    // No added slot is lost here, because the added list is empty as long as there is no tree.
    whereabouts.assign(pool.GetObjectCount(), {});
    BuildNodeMap();
    return true;
}

void DynamicPruner2::BuildNodeMap() {
    const std::span<const AABBTree::Node> nodes = tree.GetNodes();
    for (uint32_t node = 0; node < nodes.size(); ++node) {
        if (!nodes[node].IsLeaf() || nodes[node].primitiveCount == 0) continue;
        Whereabouts& entry = whereabouts[tree.GetPrimitives(nodes[node])[0]];
        // The object now has a leaf; left in the list as well, it would be visited twice by a
        // query.
        if (entry.addedSlot != kNone) removeFromAdded(entry);
        entry = {.leaf = node};
    }
}

// A rebuild takes the target number of slices plus three commits: one for the snapshot, one to
// begin and one to adopt. Adoption skips the refresh because it refits the whole new tree itself.
void DynamicPruner2::Commit() {
    if (buildState == BuildState::kBuilt) return adoptSuccessor();
    RefreshTree();
    if (buildState == BuildState::kBuilding) return buildSlice();
    if (buildState == BuildState::kSnapshotTaken) return beginSuccessor();
    if (changesInTree != signature.GetChangeCount()) takeSnapshot();
}

void DynamicPruner2::SetRebuildRateHint(uint32_t commits) {
    constexpr uint32_t kCommitsWithoutSlice = 3;
    if (commits <= kCommitsWithoutSlice) return PhReportAssertFailure("nbStepsForRebuild > 3");
    targetSlices = commits - kCommitsWithoutSlice;
}

void DynamicPruner2::takeSnapshot() {
    const std::span<const PhBounds3> boxes = pool.GetQueryableBoxes();
    snapshotBoxes.assign(boxes.begin(), boxes.end());
    snapshotIndices.resize(boxes.size());
    for (uint32_t index = 0; index < boxes.size(); ++index) {
        // A box's place among the queryable boxes is also its object's pool index, so slot and
        // index start out equal and drift apart as the pool moves objects.
        snapshotIndices[index] = index;
        whereabouts[index].snapshotSlot = index;
    }
    changesInTree = signature.GetChangeCount();
    buildState = BuildState::kSnapshotTaken;
}

void DynamicPruner2::beginSuccessor() {
    successor.BeginBuild(AABBTreeOfAABBsBuilder(snapshotBoxes));
    slices = 0;
    buildState = BuildState::kBuilding;

    // The work of the last build is the better guess, unless the population has changed a great deal.
    const auto count = static_cast<int64_t>(snapshotBoxes.size());
    // About n log2 n: 1000 boxes give 1000 × 9 = 9000. The last build's total is kept if it lies
    // within a factor of two of that.
    const int64_t estimate = count * (std::bit_width(snapshotBoxes.size()) - 1);
    int64_t expected = tree.GetPrimitiveTotal();
    if (estimate > 2 * expected || estimate < expected / 2) {
        expected = estimate;
        workCorrection = 0;
    }
    workBudget = static_cast<uint32_t>(std::max<int64_t>(expected + count * workCorrection, 0));
}

void DynamicPruner2::buildSlice() {
    ++slices;
    // With a budget of 9000 and 100 slices, each handles 91 primitives. The added one keeps a
    // slice from being zero when the budget is small.
    if (!successor.ContinueBuild(AABBTreeOfAABBsBuilder(snapshotBoxes), workBudget / targetSlices + 1)) {
        buildState = BuildState::kBuilt;
    }
}

void DynamicPruner2::adoptSuccessor() {
    // Too many slices raise the next budget by one primitive per object, too few lower it.
    if (slices != targetSlices) workCorrection += slices > targetSlices ? 1 : -1;
    buildState = BuildState::kIdle;

    std::swap(tree, successor);
    const std::span<const AABBTree::Node> nodes = tree.GetNodes();
    for (uint32_t node = 0; node < nodes.size(); ++node) {
        // The leaves still hold snapshot slots. They must become current pool indices, or `kNone`
        // for removed objects, before `BuildNodeMap` reads them.
        if (nodes[node].IsLeaf()) tree.SetLeafPrimitive(node, snapshotIndices[tree.GetPrimitives(nodes[node])[0]]);
    }
    BuildNodeMap();
    // The boxes in the new tree date from the snapshot, and objects may have moved since.
    RefitTree();
}

bool DynamicPruner2::Overlap(const Volume& volume, Visitor visit) {
    return StaticPruner::Overlap(volume, visit) && FreeOverlap(pool, addedObjects, volume, visit);
}

bool DynamicPruner2::Raycast(const RaySlabs& ray, const float& maxDistance, Visitor visit) {
    return StaticPruner::Raycast(ray, maxDistance, visit) && FreeRaycast(pool, addedObjects, ray, maxDistance, visit);
}

void DynamicPruner2::Cull(const PlaneSet& planes, CullVisitor visit) {
    StaticPruner::Cull(planes, visit);
    FreeCull(pool, addedObjects, planes, visit);
}

}  // namespace ph::Spatial
