/*
 * Keeps objects in linked lists, one per cell, with the links stored in the objects themselves.
 * Parents and children are found by arithmetic on the index, and centres and sizes are derived on
 * the way down from the root. Every link or unlink updates the counts up to the root, which lets a
 * walk skip empty branches. `Init` must come before the first insertion.
 */
#include "physics/spatial/pruning/LinearLooseTree.h"

#include <utility>

#include "physics/foundation/Report.h"

namespace ph::Spatial {

void LinearLooseTree::Init(const PhBounds3& box) {
    worldBox = box;
    everFiled = {};
    root = {.index = 0, .center = box.center(), .side = 0};
    for (const int axis : axes) root.side = std::max(root.side, 2 * box.extents()[axis]);
    // One cell for each node of all levels: an octree of depth 2 has (8^3 - 1) / 7 = 73, that is 1
    // + 8 + 64. Existing cells keep their contents, so the tree must be empty.
    cells.resize(((size_t{1} << axes.size() * (depth + 1)) - 1) / (GetChildCount() - 1));
}

void LinearLooseTree::Insert(Prunable& object, const PhBounds3& bounds) {
    if (object.cell == Prunable::kNoCell || !encloses(cellAt(object.cell), bounds)) {
        Remove(object);
        if (!checkFitsWorld(bounds)) return;
        link(object, smallestCellAround(bounds).index);
    }
    // Done even if the object stays in its cell, because `encloses` ignores the undivided axis and
    // the loose boxes must still cover it there.
    everFiled.include(bounds);
}

void LinearLooseTree::Remove(Prunable& object) {
    if (object.cell == Prunable::kNoCell) return;
    (object.previousInCell ? object.previousInCell->nextInCell : cells[object.cell].first) = object.nextInCell;
    if (object.nextInCell) object.nextInCell->previousInCell = object.previousInCell;
    countAlongPath(std::exchange(object.cell, Prunable::kNoCell), -1);
}

void LinearLooseTree::link(Prunable& object, uint32_t index) {
    object.cell = index;
    object.previousInCell = nullptr;
    object.nextInCell = std::exchange(cells[index].first, &object);
    if (object.nextInCell) object.nextInCell->previousInCell = &object;
    countAlongPath(index, 1);
}

void LinearLooseTree::countAlongPath(uint32_t index, int change) {
    // The root is counted apart, since `parentOf(0)` would wrap around.
    for (; index != 0; index = parentOf(index)) cells[index].objectsWithin += change;
    cells[0].objectsWithin += change;
}

LinearLooseTree::Cell LinearLooseTree::GetChild(const Cell& parent, uint32_t child) const {
    Cell cell{indexOfChild(parent, child), parent.center, parent.side / 2};
    for (size_t bit = 0; bit < axes.size(); ++bit) {
        cell.center[axes[bit]] += (child >> bit & 1) != 0 ? cell.side / 2 : -cell.side / 2;
    }
    return cell;
}

LinearLooseTree::Cell LinearLooseTree::cellAt(uint32_t index) const {
    // In an octree, cell 12 is child 11 & 7 = 3 of cell 11 >> 3 = 1, whose children are 9 to 16.
    return index == 0 ? root : GetChild(cellAt(parentOf(index)), (index - 1) & (GetChildCount() - 1));
}

PhBounds3 LinearLooseTree::GetLooseBox(const Cell& cell) const {
    PhBounds3 box = everFiled;
    for (const int axis : axes) {
        box.min[axis] = cell.center[axis] - cell.side;
        box.max[axis] = cell.center[axis] + cell.side;
    }
    return box;
}

bool LinearLooseTree::encloses(const Cell& cell, const PhBounds3& bounds) const {
    const PhBounds3 box = GetLooseBox(cell);
    return std::ranges::all_of(
        axes, [&](int axis) { return box.min[axis] <= bounds.min[axis] && bounds.max[axis] <= box.max[axis]; });
}

bool LinearLooseTree::checkFitsWorld(const PhBounds3& bounds) const {
    const PhVec3 center = bounds.center();
    // Half the cube is the limit because a centre at the cube's edge then still leaves the object
    // within the root's loose box, so the search below can start from the root untested.
    const auto isTooLong = [&](int axis) { return bounds.extents()[axis] > root.side / 2; };
    const auto isInside = [&](int axis) {
        return worldBox.min[axis] <= center[axis] && center[axis] <= worldBox.max[axis];
    };
    if (std::ranges::any_of(axes, isTooLong)) {
        PhReportAssertFailure("!\"LinearLooseOctree::Insert: object is too big for the octree!\"");
        return false;
    }
    if (!std::ranges::all_of(axes, isInside)) {
        PhReportAssertFailure("!\"LinearLooseOctree::Insert: object is out of the world!\"");
        return false;
    }
    return true;
}

/// If any child encloses the bounds, then so does the one that holds their centre.
LinearLooseTree::Cell LinearLooseTree::smallestCellAround(const PhBounds3& bounds) const {
    const PhVec3 center = bounds.center();
    Cell cell = root;
    for (uint32_t level = 0; level < depth; ++level) {
        uint32_t toward = 0;
        for (size_t bit = 0; bit < axes.size(); ++bit) {
            if (center[axes[bit]] >= cell.center[axes[bit]]) toward |= 1u << bit;
        }
        const Cell child = GetChild(cell, toward);
        // With a root of side 100 around 0, an object from -9 to 11 along each axis fits the loose
        // boxes -25 to 75 and -12.5 to 37.5, but not -6.25 to 18.75, so it stays at level 2.
        if (!encloses(child, bounds)) break;
        cell = child;
    }
    return cell;
}

}  // namespace ph::Spatial
