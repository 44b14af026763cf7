#pragma once

#include <cstring>

#include "physics/foundation/containers/FixedList.h"
#include "physics/foundation/math/Primitives.h"
#include "physics/mesh/heightfield/HeightFieldDesc.h"

namespace ph {

/// A place on a grid: a cell, and how far into it.
struct GridPoint {
    uint32_t cell;
    float fx;  ///< From 0 to 1, toward the next row.
    float fz;  ///< From 0 to 1, toward the next column.
};

/// A rectangle of a grid by its first and last vertices. Its cells end one row and one column earlier.
struct GridRange {
    uint32_t firstRow;
    uint32_t lastRow;
    uint32_t firstColumn;
    uint32_t lastColumn;

    /// These call `test(row, column)`, row by row, until it returns true, and tell whether it did.
    template <typename Test>
    bool anyVertex(const Test& test) const {
        return GridRange{firstRow, lastRow + 1, firstColumn, lastColumn + 1}.anyCell(test);
    }

    template <typename Test>
    bool anyCell(const Test& test) const {
        for (uint32_t row = firstRow; row < lastRow; ++row) {
            for (uint32_t column = firstColumn; column < lastColumn; ++column) {
                if (test(row, column)) return true;
            }
        }
        return false;
    }

    template <typename Visit>
    void forEachVertex(const Visit& visit) const {
        anyVertex([&](uint32_t row, uint32_t column) { return visit(row, column), false; });
    }

    template <typename Visit>
    void forEachCell(const Visit& visit) const {
        anyCell([&](uint32_t row, uint32_t column) { return visit(row, column), false; });
    }
};

/// In the units of the samples. The default is empty.
struct HeightRange {
    float min = kMaxFloat;
    float max = -kMaxFloat;

    constexpr void include(float height) { *this = {std::min(min, height), std::max(max, height)}; }
};

/// The vertices, edges and triangles that a grid of samples stands for. It does not own the samples, and knows nothing
/// of scales or holes: a coordinate `sx` counts rows, `sz` counts columns, and heights are as they are stored.
///
/// Vertex v = row * columns + column is also the number of the cell whose first corner it is. The cell has the
/// triangles 2v and 2v + 1, and owns the edges 3v + `EdgeKind`.
///
///         tessellated          not tessellated
///       v ------ v+1          v ------ v+1         +--> z
///       | \    1  |           | 0    /  |          |
///       | 0  \    |           |   /   1 |          v
///      v+C ----- v+C+1       v+C ----- v+C+1       x
class HeightGrid {
public:
    enum EdgeKind : uint32_t {
        kColumnEdge = 0,  ///< To the next column.
        kDiagonal = 1,
        kRowEdge = 2,  ///< To the next row.
    };

    static constexpr uint32_t edgeOf(uint32_t vertex, EdgeKind kind) { return 3 * vertex + kind; }

    const PhHeightFieldDesc& getLayout() const { return layout; }
    uint32_t getNbRows() const { return layout.nbRows; }
    uint32_t getNbColumns() const { return layout.nbColumns; }

    uint32_t vertexAt(uint32_t row, uint32_t column) const { return row * layout.nbColumns + column; }
    uint32_t rowOf(uint32_t vertex) const { return vertex / layout.nbColumns; }
    uint32_t columnOf(uint32_t vertex) const { return vertex % layout.nbColumns; }

    /// The vertices of the last row and column start no cell.
    bool isCell(uint32_t vertex) const { return rowOf(vertex) < lastRow() && columnOf(vertex) < lastColumn(); }
    bool isValidTriangle(uint32_t triangle) const { return isCell(triangle / 2); }

    float getSampleHeight(uint32_t vertex) const { return getSample(vertex).height; }
    bool isTessellated(uint32_t cell) const {
        return getSample(cell).material0 & PhHeightFieldSample::kTessellationFlag;
    }

    uint8_t getTriangleMaterial(uint32_t triangle) const {
        const PhHeightFieldSample sample = getSample(triangle / 2);
        return (triangle % 2 == 0 ? sample.material0 : sample.material1) & PhHeightFieldSample::kMaterialMask;
    }

    // Which side is solid. `offset` is a height above the surface, in the frame of the shape.

    /// Whether the solid lies above the surface.
    bool isFlipped() const { return layout.thickness > 0 || layout.verticalExtent > 0; }
    /// The solid counts as beginning `margin` before the surface.
    bool isSolidSide(float offset, float margin = 0) const;
    bool isFreeSide(float offset) const { return isFlipped() ? offset < 0 : offset > 0; }

    // Places and ranges. Coordinates beyond the grid are moved onto it.

    GridPoint getCellAt(float sx, float sz) const;
    uint32_t getTriangleAt(const GridPoint& point) const;
    float getHeight(const GridPoint& point) const;

    /// Blends `valueAt(vertex)` over the triangle under a point.
    template <typename ValueAt>
    auto interpolate(const GridPoint& point, const ValueAt& valueAt) const;

    GridRange getWholeRange() const { return {0, lastRow(), 0, lastColumn()}; }
    /// The smallest range that holds the x and z of the bounds.
    GridRange getRangeAround(const PhBounds3& sampleBounds) const;
    HeightRange measureHeights(const GridRange& range) const;

    // Neighbours. The edges and triangles that are passed must exist.

    /// The corner with the right angle comes first; they run counter-clockwise as seen from +y.
    TriangleIndices getTriangleVertices(uint32_t triangle) const;
    /// Edge k runs from vertex k to the next.
    std::array<uint32_t, 3> getTriangleEdges(uint32_t triangle) const;
    std::array<uint32_t, 2> getEdgeVertices(uint32_t edge) const;
    FixedList<uint32_t, 2> getEdgeTriangles(uint32_t edge) const;
    /// In their order around the vertex.
    FixedList<uint32_t, 8> getVertexEdges(uint32_t vertex) const;
    /// Those of the vertex's own three edges that stay inside the range.
    FixedList<uint32_t, 3> getOwnEdges(uint32_t row, uint32_t column, const GridRange& range) const;

    // Form.

    /// Its y is 1, also in a flipped field.
    PhVec3 getTriangleNormal(uint32_t triangle) const;
    /// Points to the free side. On a tessellated cell's diagonal it is that of the second triangle.
    PhVec3 getTriangleNormalAt(const GridPoint& point) const;

    /// Whether the surface bulges toward the free side there, by more than the threshold. The rim's edges never do.
    bool isConvexEdge(uint32_t edge) const;
    /// A saddle does not; the four corners of the grid always do.
    bool isConvexVertex(uint32_t vertex) const;

protected:
    explicit HeightGrid(const PhHeightFieldDesc& description = {}) : layout(description) {}

    uint32_t lastRow() const { return layout.nbRows - 1; }
    uint32_t lastColumn() const { return layout.nbColumns - 1; }

    PhHeightFieldDesc layout;

private:
    PhHeightFieldSample getSample(uint32_t vertex) const {
        PhHeightFieldSample sample;  // Copied, because the stride need not keep it aligned.
        std::memcpy(&sample, static_cast<const std::byte*>(layout.samples) + size_t{vertex} * layout.sampleStride,
                    sizeof sample);
        return sample;
    }

    bool bulges(float bend) const { return (isFlipped() ? -bend : bend) > layout.convexEdgeThreshold; }
};

template <typename ValueAt>
auto HeightGrid::interpolate(const GridPoint& point, const ValueAt& valueAt) const {
    const auto [v, fx, fz] = point;
    const uint32_t below = v + layout.nbColumns;
    // Along two edges of the triangle, from `start` over `corner` to `end`.
    const auto along = [&](uint32_t start, float toCorner, uint32_t corner, float toEnd, uint32_t end) {
        const auto first = valueAt(start);
        const auto second = valueAt(corner);
        return first + (second - first) * toCorner + (valueAt(end) - second) * toEnd;
    };
    if (isTessellated(v)) return fx < fz ? along(v, fz, v + 1, fx, below + 1) : along(v, fx, below, fz, below + 1);
    return fx + fz < 1 ? along(v + 1, 1 - fz, v, fx, below) : along(v + 1, fx, below + 1, 1 - fz, below);
}

}  // namespace ph
