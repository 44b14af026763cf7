#pragma once

#include <optional>
#include <span>
#include <vector>

#include "base/math/AABB.h"

namespace vexil {

/// A potentially visible set: space cut into cells, and for each cell the static objects and the regions of space that
/// can be seen from it. A cell that the data does not know sees everything.
class PVSData {
public:
    static constexpr int kNoCell = -1;

    /// Absent for a stream of another version, and for one that is cut short or contradicts itself.
    static std::optional<PVSData> Decode(std::span<const uint8_t> stream);

    int FindCell(const Vector3f& point) const;
    /// `entry` numbers an object or a region.
    bool IsVisible(uint32_t entry, int cell) const;
    /// Whether any region that the box touches is visible. A box that leaves the partitioned space always is.
    bool IsAABBVisible(int cell, const AABB& box) const;

    /// Calls `visit` with the ID of each static object that may be seen from a cell.
    void ForEachVisibleObject(int cell, auto visit) const {
        for (uint32_t object = 0; object < m_ObjectIDs.size(); ++object) {
            if (!IsKnownCell(cell) || IsVisible(object, cell)) visit(m_ObjectIDs[object]);
        }
    }

private:
    friend class PVSDecoder;

    /// A node of a tree that splits space along the axes. Node 0 is the root.
    struct TreeNode {
        bool isLeaf = false;
        uint32_t value = 0;  ///< Of a leaf: a cell, or the entry of a region.
        uint32_t first = 0;  ///< The side where position[axis] + split <= 0. In the region tree 0 means none.
        uint32_t second = 0;
        int axis = 0;
        float split = 0;
    };

    bool IsKnownCell(int cell) const { return static_cast<size_t>(cell) < m_RowOfCell.size(); }
    bool Contains(const Vector3f& point) const;
    bool IsRegionVisible(const TreeNode& node, const AABB& box, int cell) const;

    // Equal rows and equal columns of the bitmap are stored once, so cells and entries reach it through maps.
    uint32_t m_Width = 0;
    uint32_t m_Height = 0;
    std::vector<bool> m_Bitmap;
    std::vector<int32_t> m_RowOfCell;      ///< -1: sees nothing.
    std::vector<int32_t> m_ColumnOfEntry;  ///< -1: never seen.
    std::vector<uint32_t> m_ObjectIDs;
    MinMaxBox m_Bounds;
    std::vector<TreeNode> m_CellTree;
    std::vector<TreeNode> m_RegionTree;
};

}  // namespace vexil
