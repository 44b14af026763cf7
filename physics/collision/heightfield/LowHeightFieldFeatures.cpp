// The normals and closest points of a `LowHeightField`.

#include "physics/collision/heightfield/LowHeightField.h"

namespace ph {
namespace {

using enum SurfaceFeature::Kind;

/// The sine of the angle by which a direction may lean over a triangle and still count as standing on it. It covers
/// the rounding of a small body far from the origin, which must not fall between a triangle and its edge.
constexpr float kLeanTolerance = 0.01f;

/// The multiple of `direction` that comes closest to `v`.
float shareAlong(const PhVec3& v, const PhVec3& direction) {
    return dot(v, direction) / direction.lengthSquared();
}

PhVec3 withoutLeanToward(const PhVec3& normal, const PhVec3& way) {
    return dot(normal, way) > 0 ? normal - way * shareAlong(normal, way) : normal;
}

bool leansToward(const PhVec3& offset, const PhVec3& way) {
    return dot(offset, way) > kLeanTolerance * std::sqrt(offset.lengthSquared() * way.lengthSquared());
}

/// Which ends of an edge may be closest points: those that no point of it is closer than. An edge among holes has
/// no points, and leaves both open.
struct OpenEnds {
    bool start;
    bool end;
};

/// Gathers the closest points of one cell.
class FeatureSearch {
public:
    FeatureSearch(const LowHeightField& searched, const PhVec3& target) : field(searched), point(target) {}

    bool addTriangle(uint32_t triangle) {
        const auto projection = field.isSolid(triangle) ? field.projectOnTriangle(triangle, point) : std::nullopt;
        if (projection) found.push_back({{kTriangle, triangle}, *projection, triangle});
        return projection.has_value();
    }

    /// Adds the closest point if it lies between the edge's ends.
    OpenEnds addEdge(uint32_t edge) {
        const std::optional<uint32_t> triangle = field.getSolidEdgeTriangle(edge);
        if (!triangle) return {true, true};
        const PhSegment segment = field.getEdgeSegment(edge);
        const float s = shareAlong(point - segment.p0, segment.direction());
        if (s > 0 && s < 1) found.push_back({{kEdge, edge}, segment.pointAt(s), *triangle});
        return {s <= 0, s >= 1};
    }

    void addVertex(uint32_t vertex) {
        const auto triangle = field.getSolidVertexTriangle(vertex);
        if (triangle) found.push_back({{kVertex, vertex}, field.getVertex(vertex), *triangle});
    }

    CellFeatures found;

private:
    const LowHeightField& field;
    PhVec3 point;
};

}  // namespace

PhVec3 LowHeightField::getVertexNormal(uint32_t vertex) const {
    PhVec3 sum;
    float count = 0;
    for (const uint32_t edge : getVertexEdges(vertex)) {
        for (const uint32_t triangle : getEdgeTriangles(edge)) {
            if (!isSolid(triangle)) continue;
            sum += toLocalNormal(getTriangleNormal(triangle)).unit();
            ++count;
        }
    }
    return count > 0 ? sum / count : kAxisY;
}

PhVec3 LowHeightField::getSmoothNormal(const PhVec3& point) const {
    return toFreeSide(interpolate(locate(point), [&](uint32_t vertex) { return getVertexNormal(vertex); }));
}

std::optional<PhVec3> LowHeightField::projectOnTriangle(uint32_t triangle, const PhVec3& point) const {
    const PhTriangle face = getTriangle(triangle);
    const PhVec3& corner = face.verts[0];
    const PhVec3 normal = face.scaledNormal();
    const PhVec3 fromCorner = point - corner - normal * shareAlong(point - corner, normal);

    // Seen from above, the two legs stand at right angles.
    const auto alongLeg = [&](const PhVec3& end) { return shareAlong(fromCorner, multiply(end - corner, {1, 0, 1})); };
    const float a = alongLeg(face.verts[1]);
    const float b = alongLeg(face.verts[2]);
    return a > 0 && b > 0 && a + b < 1 ? std::optional(corner + fromCorner) : std::nullopt;
}

CellFeatures LowHeightField::findClosestFeatures(uint32_t row, uint32_t column, const PhVec3& point,
                                                 bool withEdges) const {
    const uint32_t v = vertexAt(row, column);
    FeatureSearch search(*this, point);
    const bool onFirst = search.addTriangle(2 * v);
    const bool onSecond = search.addTriangle(2 * v + 1);
    if (!withEdges) return search.found;

    // A triangle that holds the projection is closer than its own edges and vertices.
    const uint32_t below = v + layout.nbColumns;
    const bool inLastRow = row + 1 == lastRow();
    const bool ownsRightSide = column + 1 == lastColumn() && !onSecond;

    const OpenEnds top = search.addEdge(edgeOf(v, kColumnEdge));
    if (top.start && !onFirst) search.addVertex(v);
    if (top.end && ownsRightSide) search.addVertex(v + 1);
    if (!onFirst) {
        const OpenEnds left = search.addEdge(edgeOf(v, kRowEdge));
        if (left.start && !top.start) search.addVertex(v);
        if (left.end && inLastRow) search.addVertex(below);
    }
    if (inLastRow) search.addEdge(edgeOf(below, kColumnEdge));
    if (ownsRightSide) search.addEdge(edgeOf(v + 1, kRowEdge));
    if (ownsRightSide && inLastRow) search.addVertex(below + 1);
    if (!onFirst && !onSecond) search.addEdge(edgeOf(v, kDiagonal));
    return search.found;
}

FixedList<PhVec3, 2> LowHeightField::getWaysOffEdge(uint32_t edge) const {
    const auto [start, end] = getEdgeVertices(edge);
    const PhVec3 origin = getVertex(start);
    const PhVec3 along = getVertex(end) - origin;

    FixedList<PhVec3, 2> ways;
    for (const uint32_t triangle : getEdgeTriangles(edge)) {
        if (!isSolid(triangle)) continue;
        const auto [a, b, c] = getTriangleVertices(triangle);
        const PhVec3 toThird = getVertex(a + b + c - start - end) - origin;
        ways.push_back(toThird - along * shareAlong(toThird, along));
    }
    return ways;
}

bool LowHeightField::isLocallyClosest(const SurfaceFeature& feature, const PhVec3& offset) const {
    if (feature.kind == kTriangle) return true;
    if (feature.kind == kEdge) {
        return std::ranges::none_of(getWaysOffEdge(feature.index),
                                    [&](const PhVec3& way) { return leansToward(offset, way); });
    }
    const PhVec3 origin = getVertex(feature.index);
    return std::ranges::none_of(getVertexEdges(feature.index), [&](uint32_t edge) {
        const auto [start, end] = getEdgeVertices(edge);
        return leansToward(offset, getVertex(start == feature.index ? end : start) - origin) &&
               getSolidEdgeTriangle(edge);
    });
}

PhVec3 LowHeightField::clampNormalAtEdge(uint32_t edge, PhVec3 normal) const {
    for (const PhVec3& way : getWaysOffEdge(edge)) normal = withoutLeanToward(normal, way);
    return normal;
}

}  // namespace ph
