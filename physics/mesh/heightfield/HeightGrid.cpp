/*
 * Answers questions about place, neighbourhood and shape on a grid of samples by index arithmetic
 * alone, with no stored adjacency. A coordinate is first split into a cell and two fractions, and
 * the resulting `GridPoint` then selects a triangle, a height or a normal. The neighbour queries
 * combine the vertex number, the column count and the tessellation flag of the cells involved, so
 * they must all agree on one numbering of triangles and edges. Heights are read from the samples
 * at each call, so the answers follow any change to them.
 */
#include "physics/mesh/heightfield/HeightGrid.h"

#include <optional>

namespace ph {
namespace {

/// A coordinate as a cell, from 0 to `last - 1`, and a fraction of it.
std::pair<uint32_t, float> splitCoordinate(float coordinate, uint32_t last) {
    // Written as a negation so that NaN also lands in cell 0 instead of reaching the cast to an
    // integer.
    if (!(coordinate > 0)) return {0, 0.0f};
    // The far rim belongs to the last cell, since no cell starts there: with `last` 4, the
    // coordinate 4 gives cell 3 and fraction 1.
    if (coordinate >= static_cast<float>(last)) return {last - 1, 1.0f};
    const auto cell = static_cast<uint32_t>(coordinate);
    return {cell, coordinate - static_cast<float>(cell)};
}

// The sign is tested before the cast, because -1 as an unsigned number would be clamped to `last`
// instead of 0.
uint32_t clampIndex(int32_t index, uint32_t last) {
    return index < 0 ? 0 : std::min(static_cast<uint32_t>(index), last);
}

}  // namespace

// A thickness of 0 leaves the solid unbounded here, also when `verticalExtent` is given. The
// margin widens only the surface side, not the far side: with thickness -2 and margin 0.5, offsets
// from -2 to 0.5 are solid.
bool HeightGrid::isSolidSide(float offset, float margin) const {
    const float thickness = layout.thickness;
    if (isFlipped()) return offset > -margin && (thickness == 0 || offset < thickness);
    return offset <= margin && (thickness == 0 || offset >= thickness);
}

GridPoint HeightGrid::getCellAt(float sx, float sz) const {
    const auto [row, fx] = splitCoordinate(sx, lastRow());
    const auto [column, fz] = splitCoordinate(sz, lastColumn());
    return {vertexAt(row, column), fx, fz};
}

uint32_t HeightGrid::getTriangleAt(const GridPoint& point) const {
    const bool second = isTessellated(point.cell) ? point.fz > point.fx : point.fx + point.fz > 1;
    return 2 * point.cell + second;
}

float HeightGrid::getHeight(const GridPoint& point) const {
    return interpolate(point, [&](uint32_t vertex) { return getSampleHeight(vertex); });
}

// The first row and column stop one short of the last, so that bounds beyond the far rim still get
// its cells: with a last row of 4, x from 9 to 10 gives rows 3 to 4.
GridRange HeightGrid::getRangeAround(const PhBounds3& sampleBounds) const {
    const auto& [min, max] = sampleBounds;
    return {clampIndex(PhFloatFloor(min.x), lastRow() - 1), clampIndex(PhFloatCeil(max.x), lastRow()),
            clampIndex(PhFloatFloor(min.z), lastColumn() - 1), clampIndex(PhFloatCeil(max.z), lastColumn())};
}

HeightRange HeightGrid::measureHeights(const GridRange& range) const {
    HeightRange heights;
    range.forEachVertex(
        [&](uint32_t row, uint32_t column) { heights.include(getSampleHeight(vertexAt(row, column))); });
    return heights;
}

// `getTriangleEdges` and `getTriangleNormal` depend on this order of vertices. With 5 columns,
// cell 6 has the triangles {11, 6, 12} and {7, 12, 6} if tessellated, otherwise {6, 7, 11} and
// {12, 11, 7}.
TriangleIndices HeightGrid::getTriangleVertices(uint32_t triangle) const {
    const uint32_t v = triangle / 2;
    const uint32_t below = v + layout.nbColumns;
    const bool first = triangle % 2 == 0;
    if (isTessellated(v)) return first ? TriangleIndices{below, v, below + 1} : TriangleIndices{v + 1, below + 1, v};
    return first ? TriangleIndices{v, v + 1, below} : TriangleIndices{below + 1, below, v + 1};
}

// The bottom and right sides are owned by the vertices below and to the right, so two adjacent
// cells give their common side the same number. The order in each result must follow
// `getTriangleVertices`.
std::array<uint32_t, 3> HeightGrid::getTriangleEdges(uint32_t triangle) const {
    const uint32_t v = triangle / 2;
    const uint32_t top = edgeOf(v, kColumnEdge);
    const uint32_t bottom = edgeOf(v + layout.nbColumns, kColumnEdge);
    const uint32_t left = edgeOf(v, kRowEdge);
    const uint32_t right = edgeOf(v + 1, kRowEdge);
    const uint32_t diagonal = edgeOf(v, kDiagonal);
    const bool first = triangle % 2 == 0;
    if (isTessellated(v)) return first ? std::array{left, diagonal, bottom} : std::array{right, diagonal, top};
    return first ? std::array{top, diagonal, left} : std::array{bottom, diagonal, right};
}

std::array<uint32_t, 2> HeightGrid::getEdgeVertices(uint32_t edge) const {
    const uint32_t v = edge / 3;
    const uint32_t below = v + layout.nbColumns;
    switch (edge % 3) {
        case kColumnEdge: return {v, v + 1};
        case kRowEdge: return {v, below};
        default: return isTessellated(v) ? std::array{v, below + 1} : std::array{v + 1, below};
    }
}

FixedList<uint32_t, 2> HeightGrid::getEdgeTriangles(uint32_t edge) const {
    const uint32_t v = edge / 3;
    // Wraps around in row 0, so it may be used only after the test of the row.
    const uint32_t above = v - layout.nbColumns;
    FixedList<uint32_t, 2> triangles;
    switch (edge % 3) {
        case kColumnEdge:
            // The bottom side of the cell above lies in its first triangle if that cell is
            // tessellated, otherwise in its second. For the top side of cell v it is the other way
            // round.
            if (rowOf(v) > 0) triangles.push_back(2 * above + !isTessellated(above));
            if (rowOf(v) < lastRow()) triangles.push_back(2 * v + isTessellated(v));
            break;
        case kRowEdge:
            // A cell's left side is in its first triangle and its right side in its second,
            // whichever way the diagonal runs. With v = 6, edge 20 therefore has the triangles 11
            // and 12.
            if (columnOf(v) > 0) triangles.push_back(2 * (v - 1) + 1);
            if (columnOf(v) < lastColumn()) triangles.push_back(2 * v);
            break;
        default: triangles.push_back(2 * v); triangles.push_back(2 * v + 1);
    }
    return triangles;
}

// Goes round from the previous row over the next column, the next row and the previous column. A
// diagonal is added only if it ends at v: those of cells v and above - 1 must be tessellated,
// those of cells above and v - 1 must not.
FixedList<uint32_t, 8> HeightGrid::getVertexEdges(uint32_t v) const {
    const uint32_t above = v - layout.nbColumns;
    const bool hasAbove = rowOf(v) > 0;
    const bool hasBelow = rowOf(v) < lastRow();

    FixedList<uint32_t, 8> edges;
    if (hasAbove) edges.push_back(edgeOf(above, kRowEdge));
    if (columnOf(v) < lastColumn()) {
        if (hasAbove && !isTessellated(above)) edges.push_back(edgeOf(above, kDiagonal));
        edges.push_back(edgeOf(v, kColumnEdge));
        if (hasBelow && isTessellated(v)) edges.push_back(edgeOf(v, kDiagonal));
    }
    if (hasBelow) edges.push_back(edgeOf(v, kRowEdge));
    if (columnOf(v) > 0) {
        if (hasBelow && !isTessellated(v - 1)) edges.push_back(edgeOf(v - 1, kDiagonal));
        edges.push_back(edgeOf(v - 1, kColumnEdge));
        if (hasAbove && isTessellated(above - 1)) edges.push_back(edgeOf(above - 1, kDiagonal));
    }
    return edges;
}

// Since each edge has one owner, calling this for every vertex of a range yields each of its edges
// once. A range of one cell gives 3, 1, 1 and 0 edges, which are its four sides and the diagonal.
FixedList<uint32_t, 3> HeightGrid::getOwnEdges(uint32_t row, uint32_t column, const GridRange& range) const {
    const uint32_t v = vertexAt(row, column);
    FixedList<uint32_t, 3> edges;
    if (column < range.lastColumn) edges.push_back(edgeOf(v, kColumnEdge));
    if (column < range.lastColumn && row < range.lastRow) edges.push_back(edgeOf(v, kDiagonal));
    if (row < range.lastRow) edges.push_back(edgeOf(v, kRowEdge));
    return edges;
}

// Both legs at the right angle are one unit long and parallel to an axis, so the rises are slopes
// and no cross product is needed. The result is not of unit length. For an untessellated cell with
// heights 0 at v, 1 at v + 1 and 2 below v, the first normal is (-2, 1, -1).
PhVec3 HeightGrid::getTriangleNormal(uint32_t triangle) const {
    const auto [corner, next, last] = getTriangleVertices(triangle);
    const float rise1 = getSampleHeight(next) - getSampleHeight(corner);
    const float rise2 = getSampleHeight(last) - getSampleHeight(corner);
    // A cell's second triangle is its first, turned by half a turn.
    const float sign = triangle % 2 == 0 ? 1.0f : -1.0f;
    return isTessellated(triangle / 2) ? PhVec3(sign * rise1, 1, -sign * rise2)
                                       : PhVec3(-sign * rise2, 1, -sign * rise1);
}

PhVec3 HeightGrid::getTriangleNormalAt(const GridPoint& point) const {
    // `getTriangleAt` gives the first triangle on a diagonal, so the tessellated case has to be
    // picked out here.
    const bool onDiagonal = isTessellated(point.cell) && point.fx == point.fz;
    const PhVec3 normal = getTriangleNormal(onDiagonal ? 2 * point.cell + 1 : getTriangleAt(point));
    return isFlipped() ? -normal : normal;
}

bool HeightGrid::isConvexEdge(uint32_t edge) const {
    const uint32_t v = edge / 3;
    // Besides the diagonals that do not exist, this rejects the rim edges of the last row and
    // column, whose far side has no samples to read. The tests for row 0 and column 0 below do the
    // same for the other two sides.
    if (!isCell(v)) return false;

    const uint32_t columns = layout.nbColumns;
    const auto rise = [&](uint32_t from, uint32_t step) {
        return getSampleHeight(from + step) - getSampleHeight(from);
    };
    // The slope toward the edge less the slope away from it, each on the leg of its triangle that meets the edge.
    switch (edge % 3) {
        case kColumnEdge:
            // If the surface rises by 3 toward the edge and falls by 2 after it, the bend is 3 -
            // (-2) = 5.
            return rowOf(v) > 0 && bulges(rise(v - columns + !isTessellated(v - columns), columns) -
                                          rise(v + isTessellated(v), columns));
        case kRowEdge:
            return columnOf(v) > 0 &&
                   bulges(rise(v - 1 + columns * !isTessellated(v - 1), 1) - rise(v + columns * isTessellated(v), 1));
        default: {
            // Equals the heights at v and below + 1 less the other two, so it is positive when the
            // tessellated diagonal is a ridge. The other diagonal joins the opposite pair, hence
            // the change of sign.
            const float twist = rise(v + columns, 1) - rise(v, 1);
            return bulges(isTessellated(v) ? twist : -twist);
        }
    }
}

bool HeightGrid::isConvexVertex(uint32_t v) const {
    const auto bendAlong = [&](uint32_t index, uint32_t last, uint32_t step) -> std::optional<float> {
        if (index == 0 || index == last) return std::nullopt;
        // Positive when the vertex stands above the mean of its two neighbours. On the rim one
        // neighbour is missing, and that direction has no say.
        return 2 * getSampleHeight(v) - getSampleHeight(v + step) - getSampleHeight(v - step);
    };
    const std::optional<float> alongX = bendAlong(rowOf(v), lastRow(), layout.nbColumns);
    const std::optional<float> alongZ = bendAlong(columnOf(v), lastColumn(), 1);
    if (!alongX && !alongZ) return true;

    // Height 5 between neighbours of 3 along x and 6 along z bends by 4 and -2; the negative
    // product marks a saddle. With 4 along z the bends are 4 and 2, and their sum 6 is compared
    // with the threshold.
    const bool isSaddle = alongX.value_or(0) * alongZ.value_or(0) < 0;
    return !isSaddle && bulges(alongX.value_or(0) + alongZ.value_or(0));
}

}  // namespace ph
