/*
 * Treats a triangle as a prism that reaches down from its plane between three walls, and finds
 * where a convex solid is inside. The constructor measures each solid vertex against all four
 * planes at once, one lane each, and keeps the signs as bits. The other methods work from these
 * tables: `cutsSolid` tests for a real cut, while `forEachCorner` visits solid vertices, edge
 * crossings and triangle vertices, and `measureDepth` keeps the deepest.
 */
#include "physics/collision/mesh/TrianglePrism.h"

#include "physics/collision/mesh/TriangleFeatures.h"

namespace ph {
namespace {

/// The lane, and the bit, of the triangle's own plane.
constexpr int kHeight = 3;
constexpr uint8_t kAbove = 1 << kHeight;

/// Neighbouring prisms overlap by this share of the closeness, so that rounding lets no point slip between them.
constexpr float kSlack = 2e-3f;
/// The tangent of half the greatest bend of a smooth surface.
constexpr float kLean = 0.075f;
constexpr float kLeanDepth = 2;     ///< As a share of the closeness.
constexpr float kTolerance = 0.1f;  ///< As a share of the closeness.

/// Where the way between points on either side of one of the prism's planes meets it.
struct Crossing {
    // The ends must lie on either side of the lane's plane, or the divisor may be 0. Distances of
    // 3 and -1 give t = 0.75.
    Crossing(Float4 from, Float4 to, int lane) : t(from[lane] / (from[lane] - to[lane])) {
        const Float4 distances = from + (to - from) * t;
        height = distances[kHeight];
        // The crossing lies on the lane's own plane, where rounding could give either sign, so
        // that bit is cleared.
        outside = laneBits(distances > 0) & ~(1 << lane);
    }

    float t;
    float height;
    uint8_t outside;
};

}  // namespace

TrianglePrism::TrianglePrism(const CutTriangle& cutTriangle, const LowConvexInterface& convex, float closeness)
    : triangle(cutTriangle), solid(convex), tolerance(kTolerance * closeness), leanDepth(kLeanDepth * closeness) {
    const auto& [a, b, c] = triangle.shape.verts;
    const PhVec3& up = triangle.plane.normal;
    const Vec3x4 starts{{a.x, b.x, c.x, a.x}, {a.y, b.y, c.y, a.y}, {a.z, b.z, c.z, a.z}};
    // Lane k holds edge k crossed with the normal, which points out of the triangle. It is not of
    // unit length, so wall distances are scaled by the edge's length.
    Vec3x4 normals = Vec3x4{yzx(starts.x) - starts.x, yzx(starts.y) - starts.y, yzx(starts.z) - starts.z}.cross(up);
    normals.set(kHeight, up);

    // Turns a true distance into at least the same one in a wall's scale. The height lane gets 0,
    // so it has neither slack nor lean.
    wallScales = absolute(normals.x) + absolute(normals.y) + absolute(normals.z);
    wallScales[kHeight] = 0;
    const Float4 offsets =
        normals.x * starts.x + normals.y * starts.y + normals.z * starts.z + wallScales * (kSlack * closeness);
    for (size_t index = 0; const PhVec3& vertex : solid.vertices) {
        distances[index] = normals.x * vertex.x + normals.y * vertex.y + normals.z * vertex.z - offsets;
        outside[index] = laneBits(distances[index] > 0);
        ++index;
    }
}

bool TrianglePrism::cutsSolid() const {
    // A bit that survives belongs to a plane with the whole solid beyond it.
    uint8_t allOutside = kAllWalls | kAbove;
    for (const uint8_t bits : std::span(outside, solid.vertices.size())) allOutside &= bits;
    if (allOutside != 0) return false;

    const auto pierces = [&](const HullEdge& edge) {
        const auto [from, to] = edge.vertices;
        return ((outside[from] ^ outside[to]) & kAbove) &&
               Crossing(distances[from], distances[to], kHeight).outside == 0;
    };
    const auto passesThrough = [&](int k) { return solid.touches(triangleEdge(triangle.shape, k)); };
    return std::ranges::any_of(solid.edges, pierces) || std::ranges::any_of(std::array{0, 1, 2}, passesThrough);
}

bool TrianglePrism::holdsVertex(size_t vertex, Walls uprightWalls) const {
    if (outside[vertex] & (uprightWalls | kAbove)) return false;
    // Walls that are not upright lean outward with depth: by 0.075 of it, up to a depth of twice
    // the closeness.
    return !any(distances[vertex] > wallScales * (kLean * std::min(-distances[vertex][kHeight], leanDepth)));
}

TrianglePrism::Walls TrianglePrism::forEachCorner(Walls walls, VertexHeights& visited, Visitor visit) const {
    for (size_t vertex = 0; vertex < solid.vertices.size(); ++vertex) {
        const float height = distances[vertex][kHeight];
        // A vertex that another prism has reported comes again only if it is deeper by the
        // tolerance.
        if (!holdsVertex(vertex, walls) || height > visited[vertex] - tolerance) continue;
        visited[vertex] = height;
        visit(solid.vertices[vertex], height);
    }
    if (walls == 0) return 0;

    const Walls crossed = visitEdgeCrossings(walls, visit);
    for (int k = 0; k < 3; ++k) {
        // Vertex k lies between edge k and the one before it: for vertex 0, walls 0 and 2.
        const Walls meeting = 1 << k | 1 << (k + 2) % 3;
        if ((crossed & meeting) == meeting && (walls & meeting)) visitTriangleVertex(k, visit);
    }
    return walls & crossed;
}

float TrianglePrism::measureDepth() const {
    float depth = 0;
    VertexHeights visited;
    visited.fill(kMaxFloat);
    forEachCorner(kAllWalls, visited, [&](const PhVec3&, float separation) { depth = std::max(depth, -separation); });
    return depth;
}

TrianglePrism::Walls TrianglePrism::visitEdgeCrossings(Walls walls, Visitor visit) const {
    Walls crossed = 0;
    for (const HullEdge& edge : solid.edges) {
        const auto [from, to] = edge.vertices;
        unsigned straddled = outside[from] & outside[to] & kAbove ? 0 : (outside[from] ^ outside[to]) & kAllWalls;
        // Takes the lowest set bit each time: 101 gives wall 0, then wall 2.
        for (; straddled != 0; straddled &= straddled - 1) {
            const int wall = std::countr_zero(straddled);
            const Crossing crossing(distances[from], distances[to], wall);
            if (crossing.outside & kAbove) continue;
            // Noted even if the crossing is outside another wall, as `forEachCorner` needs it to
            // find triangle vertices within the solid.
            crossed |= 1 << wall;
            if (crossing.outside == 0 && (walls >> wall & 1)) {
                visit(lerp(solid.vertices[from], solid.vertices[to], crossing.t), crossing.height);
            }
        }
    }
    return crossed;
}

void TrianglePrism::visitTriangleVertex(int k, Visitor visit) const {
    const PhRay up{triangle.shape.verts[k], triangle.plane.normal};
    const Projection inside = solid.clipLine(up, {-kMaxFloat, 0});
    // The point is the triangle's vertex, but the separation is where the solid ends below it:
    // -0.3 for a solid from -0.3 up past the plane.
    if (!inside.isEmpty()) visit(up.orig, inside.min);
}

}  // namespace ph
