/*
 * Files queryable objects in a loose tree and answers queries by walking down from its root,
 * passing over cells that are empty or out of reach. The tree is laid out by the first commit or
 * query that finds queryable objects; until then changes reach only the pool. Once the last filed
 * object is gone, it counts as unbuilt, and the next commit sizes it anew and files everything
 * again. Cells are chosen by the room an object needs, but queries test its box.
 */
#include "physics/spatial/pruning/LooseTreePruner.h"

#include "physics/spatial/pruning/BoundsTest.h"

namespace ph::Spatial {
namespace {

// The cells are allocated in full: at depth 8 an octree already has 19,173,961 of them, and each
// further level would multiply that by about eight.
constexpr uint32_t kMaxDepth = 8;

/// What a walk asks of each box.
template <typename Touches>
struct CellQuery {
    const Touches& touches;
    const Pruner::Volume* volume = nullptr;  ///< None for a ray.
    uint32_t firstChild = 0;                 ///< The others follow in the order of their difference from it.

    /// Answered only for the volumes for which it is cheap.
    bool encloses(const PhBounds3& box) const {
        // For a ray the pointer is null, `get_if` finds nothing, and the answer is false.
        if (const auto* bounds = std::get_if<PhBounds3>(volume)) return bounds->contains(box);
        const auto* sphere = std::get_if<PhSphere>(volume);
        if (sphere == nullptr) return false;
        // Takes the larger distance along each axis. For a sphere of radius 5 around 0 and a box
        // from (1, 1, 1) to (2, 3, 4) that is (2, 3, 4), whose square 29 exceeds 25, so the box is
        // not enclosed.
        const PhVec3 toFarthestCorner = maximum(absolute(box.min - sphere->center), absolute(box.max - sphere->center));
        return toFarthestCorner.lengthSquared() < square(sphere->radius);
    }
};

}  // namespace

LooseTreePruner::LooseTreePruner(const PruningEngineDesc& desc, std::span<const int> dividedAxes)
    : worldBox(desc.worldBox), tree(dividedAxes, std::min(desc.subdivisionLevel, kMaxDepth)) {}

bool LooseTreePruner::InsertObject(Prunable& object) {
    if (!Pruner::InsertObject(object)) return false;
    file(object);
    return true;
}

void LooseTreePruner::RemoveObject(Prunable& object) {
    tree.Remove(object);
    // `Init` needs an empty tree, and this is the only place that asks for a new layout.
    if (tree.IsEmpty()) isBuilt = false;
    Pruner::RemoveObject(object);
}

void LooseTreePruner::UpdateObject(Prunable& object) {
    Pruner::UpdateObject(object);
    file(object);
}

void LooseTreePruner::Commit() {
    if (isBuilt || pool.GetQueryableObjects().empty()) return;
    PhBounds3 world = worldBox;
    if (worldBox.isEmpty()) {
        world = {};
        for (Prunable* object : pool.GetQueryableObjects()) world.include(roomFor(*object));
    }
    tree.Init(world);
    // Set before the loop, because `file` does nothing while the tree is unbuilt.
    isBuilt = true;
    for (Prunable* object : pool.GetQueryableObjects()) file(*object);
}

/// The box of a turned object may stick out of its sphere, and queries go by the box.
PhBounds3 LooseTreePruner::roomFor(Prunable& object) {
    PhBounds3 room = object.ComputeWorldSphere().bounds();
    room.include(pool.GetObjectBox(object));
    return room;
}

void LooseTreePruner::file(Prunable& object) {
    if (isBuilt && object.IsQueryable()) tree.Insert(object, roomFor(object));
}

template <typename Query>
bool LooseTreePruner::walk(const Cell& cell, const Query& query, Visitor visit) {
    const PhBounds3 box = tree.GetLooseBox(cell);
    if (!query.touches(box)) return true;
    // The loose box holds everything filed in the cell and below, so no further box needs testing.
    if (query.encloses(box)) return visitAllWithin(cell, visit);

    const auto visitIfTouched = [&](Prunable& object) {
        return !query.touches(pool.GetObjectBox(object)) || visit(object);
    };
    if (!tree.VisitObjects(cell, visitIfTouched)) return false;
    for (uint32_t difference = 0; difference < tree.GetChildCount(); ++difference) {
        // With a first child of 5 the order is 5, 4, 7, 6, 1, 0, 3, 2. A child that differs along
        // more axes comes after those that differ along only some of the same ones, which keeps
        // the order front to back.
        const uint32_t child = query.firstChild ^ difference;
        // Children below the deepest level count as unoccupied, which ends the recursion.
        if (tree.IsChildOccupied(cell, child) && !walk(tree.GetChild(cell, child), query, visit)) return false;
    }
    return true;
}

bool LooseTreePruner::visitAllWithin(const Cell& cell, Visitor visit) const {
    if (!tree.VisitObjects(cell, visit)) return false;
    for (uint32_t child = 0; child < tree.GetChildCount(); ++child) {
        if (tree.IsChildOccupied(cell, child) && !visitAllWithin(tree.GetChild(cell, child), visit)) return false;
    }
    return true;
}

bool LooseTreePruner::Overlap(const Volume& volume, Visitor visit) {
    Commit();
    // A tree that was never laid out has no cells, so the walk must not touch its root.
    if (tree.IsEmpty()) return true;
    return searchWithBoundsTest(volume, [&]<typename Touches>(const Touches& touches) {
        return walk(tree.GetRoot(), CellQuery<Touches>{touches, &volume}, visit);
    });
}

bool LooseTreePruner::Raycast(const RaySlabs& ray, const float& maxDistance, Visitor visit) {
    Commit();
    if (tree.IsEmpty()) return true;

    // Front to back, so that a hit shortens the ray before the far cells come up.
    uint32_t nearestChild = 0;
    const std::span<const int> axes = tree.GetDividedAxes();
    for (size_t bit = 0; bit < axes.size(); ++bit) {
        // A ray heading down an axis meets the upper half first, which is the half that a set bit
        // selects.
        if (ray.headsDown(axes[bit])) nearestChild |= 1u << bit;
    }
    const auto touches = [&](const PhBounds3& box) { return ray.touches(box, maxDistance); };
    return walk(tree.GetRoot(), CellQuery<decltype(touches)>{.touches = touches, .firstChild = nearestChild}, visit);
}

void LooseTreePruner::Cull(const PlaneSet& planes, CullVisitor visit) {
    Commit();
    if (!tree.IsEmpty()) cullCell(tree.GetRoot(), planes, planes.allPlanes(), visit);
}

/// `mask` holds the planes that cut the parent. Where none is left, nothing more is tested.
void LooseTreePruner::cullCell(const Cell& cell, const PlaneSet& planes, PlaneSet::Mask mask, CullVisitor visit) {
    // A child's loose box lies within its parent's, so planes that do not cut the parent need no
    // test further down.
    const std::optional<PlaneSet::Mask> cutting = planes.cull(tree.GetLooseBox(cell), mask);
    if (!cutting) return;
    tree.VisitObjects(cell, [&](Prunable& object) {
        if (const auto cuttingObject = planes.cull(pool.GetObjectBox(object), *cutting)) {
            visit(object, *cuttingObject != 0);
        }
        // A cull has no early end, so the list is always walked through.
        return true;
    });
    for (uint32_t child = 0; child < tree.GetChildCount(); ++child) {
        if (tree.IsChildOccupied(cell, child)) cullCell(tree.GetChild(cell, child), planes, *cutting, visit);
    }
}

}  // namespace ph::Spatial
