/*
 * Answers visibility queries on decoded data. A point leads down the cell tree to a cell; a cell
 * and an entry lead through the index maps to one bit. A box is tested against the regions it
 * touches.
 */
#include "engine/render/culling/PVSData.h"

namespace vexil {

bool PVSData::Contains(const Vector3f& point) const {
    return Max(point, m_Bounds.m_Min) == point && Min(point, m_Bounds.m_Max) == point;
}

int PVSData::FindCell(const Vector3f& point) const {
    if (m_CellTree.empty() || !Contains(point)) return kNoCell;
    const TreeNode* node = &m_CellTree.front();
    while (!node->isLeaf) node = &m_CellTree[point[node->axis] + node->split <= 0 ? node->first : node->second];
    return static_cast<int>(node->value);
}

bool PVSData::IsVisible(uint32_t entry, int cell) const {
    // An unknown cell gives false here, so callers for whom it sees everything check that first.
    if (entry >= m_ColumnOfEntry.size() || !IsKnownCell(cell)) return false;
    const int32_t column = m_ColumnOfEntry[entry];
    const int32_t row = m_RowOfCell[cell];
    // With a width of 10, column 3 of row 2 is bit 23.
    return column >= 0 && row >= 0 && m_Bitmap[column + static_cast<size_t>(row) * m_Width];
}

bool PVSData::IsAABBVisible(int cell, const AABB& box) const {
    if (!IsKnownCell(cell) || m_CellTree.empty() || m_RegionTree.empty()) return true;
    const MinMaxBox corners = box.ToMinMax();
    return !Contains(corners.m_Min) || !Contains(corners.m_Max) || IsRegionVisible(m_RegionTree.front(), box, cell);
}

bool PVSData::IsRegionVisible(const TreeNode& node, const AABB& box, int cell) const {
    if (node.isLeaf) return IsVisible(node.value, cell);
    // With side 2, a reach of 3 straddles the split and tries both children; a reach of 1 tries
    // the second alone.
    const float side = box.m_Center[node.axis] + node.split;
    const float reach = box.m_Extent[node.axis];
    return (side < reach && node.first != 0 && IsRegionVisible(m_RegionTree[node.first], box, cell)) ||
           (side > -reach && node.second != 0 && IsRegionVisible(m_RegionTree[node.second], box, cell));
}

}  // namespace vexil
