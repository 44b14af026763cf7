#include "physics/collision/mesh/TrianglePrism.h"

#include "physics/collision/convex/PolygonClipper.h"
#include "physics/collision/mesh/TriangleFeatures.h"

namespace ph {
namespace {

/// Neighbouring prisms overlap by this much, so that rounding lets no point slip between them.
constexpr Float4 kSlack{1e-4f, 1e-4f, 1e-4f, 0};

bool isInPrism(Float4 distances) {
    return !any(distances > kSlack);
}

bool hasBit(uint8_t mask, int bit) {
    return (mask >> bit & 1) != 0;
}

/// The fraction of the way from one point to another at which the distance in a lane is zero, if that is inside the
/// prism.
std::optional<float> crossingInPrism(Float4 from, Float4 to, int lane) {
    if ((from[lane] < 0) == (to[lane] < 0)) return std::nullopt;
    const float t = from[lane] / (from[lane] - to[lane]);
    Float4 crossing = from + (to - from) * t;
    crossing[lane] = 0;
    return isInPrism(crossing) ? std::optional(t) : std::nullopt;
}

}  // namespace

TrianglePrism::TrianglePrism(const CutTriangle& cutTriangle, const LowConvexInterface& convex)
    : triangle(cutTriangle), solid(convex), least(Float4{} + kMaxFloat) {
    Vec3x4 normals{};
    Float4 offsets{};
    for (int lane = 0; lane <= kHeight; ++lane) {
        const PhSegment edge = triangleEdge(triangle.shape, lane % 3);
        const PhPlane plane = lane == kHeight ? triangle.plane : wallOnEdge(edge.p0, edge.p1, triangle.plane.normal);
        normals.set(lane, plane.normal);
        offsets[lane] = plane.d;
    }
    for (size_t vertex = 0; vertex < solid.vertices.size(); ++vertex) {
        distances[vertex] = normals.dot(toFloat4(solid.vertices[vertex])) + offsets;
        least = distances[vertex] < least ? distances[vertex] : least;
    }
}

bool TrianglePrism::cutsSolid() const {
    if (!isInPrism(least)) return false;
    const auto pierces = [&](const HullEdge& edge) {
        return crossingInPrism(distances[edge.vertices[0]], distances[edge.vertices[1]], kHeight).has_value();
    };
    const auto passesThrough = [&](int k) { return solid.touches(triangleEdge(triangle.shape, k)); };
    return std::ranges::any_of(solid.edges, pierces) || std::ranges::any_of(std::array{0, 1, 2}, passesThrough);
}

void TrianglePrism::addContacts(uint8_t seams, VertexSet& reported, ContactWriter& contacts) const {
    for (size_t vertex = 0; vertex < solid.vertices.size(); ++vertex) {
        if (!isInPrism(distances[vertex]) || reported[vertex]) continue;
        reported[vertex] = true;
        contacts.add(solid.vertices[vertex], triangle.plane.normal, distances[vertex][kHeight], triangle.index);
    }
    addEdgeCrossings(seams, contacts);
    addTriangleVertices(seams, contacts);
}

void TrianglePrism::addEdgeCrossings(uint8_t seams, ContactWriter& contacts) const {
    const PhVec3& normal = triangle.plane.normal;
    for (const HullEdge& edge : solid.edges) {
        const Float4 from = distances[edge.vertices[0]];
        const Float4 to = distances[edge.vertices[1]];
        if (any((from > kSlack) & (to > kSlack))) continue;
        if (dot(solid.polygons[solid.selectPolygonAt(edge, -normal)].plane.normal, normal) >= 0) continue;

        for (int wall = 0; wall < 3; ++wall) {
            const std::optional<float> t = hasBit(seams, wall) ? std::nullopt : crossingInPrism(from, to, wall);
            if (!t) continue;
            const PhVec3 point = lerp(solid.vertices[edge.vertices[0]], solid.vertices[edge.vertices[1]], *t);
            contacts.add(point, normal, std::lerp(from[kHeight], to[kHeight], *t), triangle.index);
        }
    }
}

void TrianglePrism::addTriangleVertices(uint8_t seams, ContactWriter& contacts) const {
    for (int k = 0; k < 3; ++k) {
        if (hasBit(seams, k) && hasBit(seams, (k + 2) % 3)) continue;
        const PhRay up{triangle.shape.verts[k], triangle.plane.normal};
        const Projection inside = solid.clipLine(up, {least[kHeight], 0});
        if (!inside.isEmpty()) contacts.add(up.orig, up.dir, inside.min, triangle.index);
    }
}

}  // namespace ph
