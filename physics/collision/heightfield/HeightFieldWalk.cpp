#include "physics/collision/heightfield/HeightFieldWalk.h"

namespace ph {
namespace {

/// The edges lie on four families of parallel lines, on each of which one coordinate is a whole number. At a vertex
/// they are crossed in this order.
enum Family {
    kRowLines,         ///< x
    kColumnLines,      ///< z
    kSumLines,         ///< x + z: the diagonals of the cells that are not tessellated.
    kDifferenceLines,  ///< x - z: those of the cells that are.
};

/// Steps through the whole numbers, from `lowest` to `highest`, that a coordinate passes on its way.
class LineStepper {
public:
    LineStepper(float from, float to, int32_t lowest, int32_t highest)
        : start(from), travel(to - from), step(to > from ? 1 : -1) {
        if (!(std::fabs(travel) > kFloatEpsilon)) return;
        const int32_t low = std::max(PhFloatCeil(std::min(from, to)), lowest);
        const int32_t high = std::min(PhFloatFloor(std::max(from, to)), highest);
        if (low > high) return;
        remaining = high - low + 1;
        line = (step > 0 ? low : high) - step;
        advance();
    }

    void advance() {
        line += step;
        t = remaining-- > 0 ? (static_cast<float>(line) - start) / travel : kMaxFloat;
    }

    int32_t line = 0;
    float t = kMaxFloat;  ///< When `line` is reached; `kMaxFloat` after the last.

private:
    float start;
    float travel;
    int32_t step;
    int32_t remaining = 0;
};

struct PlaceOnEdge {
    uint32_t edge;
    float fraction;
};

/// The edge of a line on which a point of that line lies, if the grid has one there.
std::optional<PlaceOnEdge> findEdge(const HeightGrid& grid, Family family, int32_t line, const PhVec3& sample) {
    const GridRange whole = grid.getWholeRange();
    const GridPoint place = grid.getCellAt(sample.x, sample.z);
    const uint32_t row = grid.rowOf(place.cell);
    const auto index = static_cast<uint32_t>(line);

    if (family == kRowLines) {
        if (!(sample.z >= 0 && sample.z <= static_cast<float>(whole.lastColumn))) return std::nullopt;
        return PlaceOnEdge{grid.edgeOf(grid.vertexAt(index, grid.columnOf(place.cell)), grid.kColumnEdge), place.fz};
    }
    if (!(sample.x >= 0 && sample.x <= static_cast<float>(whole.lastRow))) return std::nullopt;
    if (family == kColumnLines) return PlaceOnEdge{grid.edgeOf(grid.vertexAt(row, index), grid.kRowEdge), place.fx};

    // The column follows from the line, so that rounding cannot pick a cell which the line does not cross.
    // One before the first wraps around, and is beyond the last.
    const uint32_t column = family == kSumLines ? index - 1 - row : row - index;
    if (column >= whole.lastColumn) return std::nullopt;
    const uint32_t cell = grid.vertexAt(row, column);
    if (grid.isTessellated(cell) != (family == kDifferenceLines)) return std::nullopt;
    return PlaceOnEdge{grid.edgeOf(cell, grid.kDiagonal), place.fx};
}

}  // namespace

bool LowWalkHeightFieldSegment(const LowHeightField& field, const PhSegment& segment,
                               FunctionRef<bool(const EdgeCrossing&)> visit) {
    const PhVec3 from = field.toSampleSpace(segment.p0);
    const PhVec3 to = field.toSampleSpace(segment.p1);
    const auto lastRow = static_cast<int32_t>(field.getNbRows() - 1);
    const auto lastColumn = static_cast<int32_t>(field.getNbColumns() - 1);
    std::array families{LineStepper(from.x, to.x, 0, lastRow), LineStepper(from.z, to.z, 0, lastColumn),
                        LineStepper(from.x + from.z, to.x + to.z, 1, lastRow + lastColumn - 1),
                        LineStepper(from.x - from.z, to.x - to.z, 1 - lastColumn, lastRow - 1)};

    for (;;) {
        const auto next = std::ranges::min_element(families, {}, &LineStepper::t);
        const float t = next->t;
        if (!(t <= 1)) return true;

        const auto family = static_cast<Family>(next - families.begin());
        if (const auto place = findEdge(field, family, next->line, lerp(from, to, t))) {
            const PhVec3 point = field.getEdgeSegment(place->edge).pointAt(place->fraction);
            if (!visit({place->edge, point, t, segment.pointAt(t).y - point.y})) return false;
        }
        next->advance();
    }
}

}  // namespace ph
