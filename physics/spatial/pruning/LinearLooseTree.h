#pragma once

#include <span>

#include "physics/geo/GeoContainer.h"
#include "physics/spatial/pruning/Prunable.h"

namespace ph::Spatial {

/// A complete tree of fixed depth in one array, which halves a cube along three axes (an octree) or two (a quadtree).
/// Cells are loose: each holds objects that fit into twice its size. So an object is in exactly one cell, chosen by its
/// size and its centre, and has room to move before it must change to another.
class LinearLooseTree {
public:
    /// Bit k of a child's number selects the upper half along the k-th of the divided axes.
    struct Cell {
        uint32_t index;  ///< The children of cell c are numbered from c × their count + 1.
        PhVec3 center;
        float side;
    };

    /// `dividedAxes` must outlive the tree.
    LinearLooseTree(std::span<const int> dividedAxes, uint32_t maxDepth) : axes(dividedAxes), depth(maxDepth) {}

    /// Lays the cells of an empty tree over the cube around `box`.
    void Init(const PhBounds3& box);
    bool IsEmpty() const { return cells.empty() || cells[0].objectsWithin == 0; }

    /// Files an object anew unless its cell still encloses `bounds`. One that is larger than the world, or whose
    /// centre lies outside, is reported and left in no cell.
    void Insert(Prunable& object, const PhBounds3& bounds);
    void Remove(Prunable& object);

    std::span<const int> GetDividedAxes() const { return axes; }
    uint32_t GetChildCount() const { return 1u << axes.size(); }

    Cell GetRoot() const { return root; }
    Cell GetChild(const Cell& parent, uint32_t child) const;
    bool IsChildOccupied(const Cell& parent, uint32_t child) const {
        const size_t index = indexOfChild(parent, child);
        return index < cells.size() && cells[index].objectsWithin != 0;
    }

    /// Encloses the objects of a cell and of all below it.
    PhBounds3 GetLooseBox(const Cell& cell) const;

    /// Visits the objects of the cell itself until `visit` returns false. Returns whether it came to the end.
    template <typename Visit>
    bool VisitObjects(const Cell& cell, const Visit& visit) const {
        for (Prunable* object = cells[cell.index].first; object != nullptr; object = object->nextInCell) {
            if (!visit(*object)) return false;
        }
        return true;
    }

private:
    struct Contents {
        Prunable* first = nullptr;
        uint32_t objectsWithin = 0;  ///< In the cell and all below it.
    };

    uint32_t indexOfChild(const Cell& parent, uint32_t child) const {
        return parent.index * GetChildCount() + 1 + child;
    }

    uint32_t parentOf(uint32_t index) const { return (index - 1) >> axes.size(); }
    Cell cellAt(uint32_t index) const;
    bool encloses(const Cell& cell, const PhBounds3& bounds) const;
    bool checkFitsWorld(const PhBounds3& bounds) const;
    Cell smallestCellAround(const PhBounds3& bounds) const;
    void link(Prunable& object, uint32_t index);
    void countAlongPath(uint32_t index, int change);

    std::span<const int> axes;
    uint32_t depth;
    PhBounds3 worldBox;
    Cell root{};
    PhBounds3 everFiled;  ///< Bounds the cells along an axis that is not divided.
    GeoContainer<Contents> cells;
};

}  // namespace ph::Spatial
