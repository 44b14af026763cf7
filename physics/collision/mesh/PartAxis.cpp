#include "physics/collision/mesh/PartAxis.h"

#include "physics/collision/RimRule.h"
#include "physics/collision/mesh/TrianglePrism.h"

namespace ph {
namespace {

constexpr float kParallelCosine = 0.9999f;
/// A way out that runs against all triangles by more than this cosine leads through the back of the mesh.
constexpr float kBackwardCosine = -0.5f;
/// The mesh's normal does not turn with the solid, so it is kept until another way out has less than this share of its
/// depth.
constexpr float kFlatPreference = 0.95f;

/// How far the triangles reach along an axis.
float LowProjectTrianglesOnAxis(std::span<const CutTriangle> triangles, const PhVec3& axis) {
    float reach = -kMaxFloat;
    for (const CutTriangle& triangle : triangles) {
        for (const PhVec3& vertex : triangle.shape.verts) reach = std::max(reach, dot(vertex, axis));
    }
    return reach;
}

bool leadsOut(std::span<const CutTriangle> part, const PhVec3& direction) {
    return std::ranges::any_of(
        part, [&](const CutTriangle& triangle) { return dot(triangle.plane.normal, direction) > kBackwardCosine; });
}

PartAxis testEachTriangle(const LowConvexInterface& solid, std::span<const CutTriangle> part, float closeness) {
    float depth = 0;
    for (const CutTriangle& triangle : part) {
        depth = std::max(depth, TrianglePrism(triangle, solid, closeness).measureDepth());
    }
    return {.depth = depth};
}

struct FlatAxes {
    PartAxis shallowest;
    PartAxis deepestAtRim;  ///< With a depth of 0 if there is none.
};

/// For two ways out, across each other, out of no more than the rims.
PartAxis chooseAtRims(const PartAxis& a, const PartAxis& b, const RimRule& rim) {
    if (rim.isSettling(a.direction, b.depth)) return a;
    if (rim.isSettling(b.direction, a.depth)) return b;
    return {.kind = PartAxis::Kind::kNone};
}

/// Whether the two had no more than their rims in each other before the last step, as seen along this way out.
bool leadsBack(const LowConvexInterface& solid, std::span<const CutTriangle> part, const PhVec3& direction,
               const PhMat34& former, const RimRule& rim, VertexStamps& stamps) {
    return rim.isAtRim(LowProjectTrianglesOnAxis(part, direction) - solid.project(direction, former, stamps).min);
}

/// The shallowest of the triangles' normals that leads back.
PartAxis findWayBack(const LowConvexInterface& solid, std::span<const CutTriangle> part, const PhMat34& former,
                     const RimRule& rim, VertexStamps& stamps) {
    PartAxis best;
    for (const CutTriangle& triangle : part) {
        const PhVec3& normal = triangle.plane.normal;
        const PartAxis axis{PartAxis::Kind::kTriangle, normal, measurePartDepth(solid, part, normal, stamps)};
        if (axis.depth < best.depth && leadsBack(solid, part, normal, former, rim, stamps)) best = axis;
    }
    return best;
}

FlatAxes LowTestFlatPartAxes(const LowConvexInterface& solid, std::span<const CutTriangle> part, const RimRule& rim,
                             VertexStamps& stamps) {
    FlatAxes best{.deepestAtRim = {.depth = 0}};
    for (size_t index = 0; index < part.size(); ++index) {
        if (index > 0 && part[index].flatPart == part[index - 1].flatPart) continue;
        const PhVec3& normal = part[index].plane.normal;
        const float depth = measurePartDepth(solid, part, normal, stamps);
        const PartAxis axis{PartAxis::Kind::kTriangle, normal, depth};
        if (depth < best.shallowest.depth) best.shallowest = axis;
        if (rim.isAtRim(depth) && depth >= best.deepestAtRim.depth) best.deepestAtRim = axis;
    }
    return best;
}

PartAxis LowTestPolygonAxes(const LowConvexInterface& solid, std::span<const CutTriangle> part) {
    PartAxis best;
    for (uint32_t index = 0; index < solid.polygons.size(); ++index) {
        const PhPlane& plane = solid.polygons[index].plane;
        if (!leadsOut(part, -plane.normal)) continue;
        const float depth = LowProjectTrianglesOnAxis(part, -plane.normal) - plane.d;
        if (depth < best.depth) best = {PartAxis::Kind::kPolygon, -plane.normal, depth, index};
    }
    return best;
}

PartAxis LowTestEdgeEdgeAxes(const LowConvexInterface& solid, std::span<const CutTriangle> part,
                             std::span<const PhVec3> edgeDirections) {
    PartAxis best;
    for (const PhVec3& across : edgeDirections) {
        for (const HullEdge& edge : solid.edges) {
            const std::optional<PhVec3> outward = solid.outlineNormal(edge, across);
            if (!outward || !leadsOut(part, -*outward)) continue;
            const float depth =
                LowProjectTrianglesOnAxis(part, -*outward) + dot(solid.vertices[edge.vertices[0]], *outward);
            if (depth < best.depth) {
                best = {PartAxis::Kind::kEdges, -*outward, depth, solid.selectPolygonAt(edge, *outward)};
            }
        }
    }
    return best;
}

}  // namespace

float measurePartDepth(const LowConvexInterface& solid, std::span<const CutTriangle> part, const PhVec3& direction,
                       VertexStamps& stamps) {
    return LowProjectTrianglesOnAxis(part, direction) - solid.project(direction, stamps).min;
}

PartAxis findPartAxis(const LowConvexInterface& solid, std::span<const CutTriangle> part,
                      std::span<const PhVec3> edgeDirections, float closeness, const RimRule& rim,
                      const PhMat34& former, VertexStamps& stamps) {
    const auto [shallowest, deepestAtRim] = LowTestFlatPartAxes(solid, part, rim, stamps);
    if (deepestAtRim.depth > 0 && RimRule::areAcross(dot(shallowest.direction, deepestAtRim.direction)))
        return chooseAtRims(shallowest, deepestAtRim, rim);

    const PartAxis each = testEachTriangle(solid, part, closeness);
    const PartAxis flat = std::ranges::min(each, shallowest, {}, &PartAxis::depth);
    const PartAxis polygon = LowTestPolygonAxes(solid, part);
    const PartAxis edges = LowTestEdgeEdgeAxes(solid, part, edgeDirections);
    const PartAxis& ofSolid = isClearlyShallower(edges.depth, polygon.depth, closeness) ? edges : polygon;
    if (rim.isAtRim(shallowest.depth) && rim.isAtRim(ofSolid.depth) &&
        RimRule::areAcross(dot(shallowest.direction, ofSolid.direction)))
        return chooseAtRims(shallowest, ofSolid, rim);
    // The solid has come over the open rim of a sheet. Beyond that, it may be at any depth behind the plane.
    const bool isOverRim = rim.isAtRim(each.depth) && std::ranges::all_of(part, [&](const CutTriangle& triangle) {
                               return RimRule::areAcross(dot(ofSolid.direction, triangle.plane.normal));
                           });
    const bool prefersFlat = isOverRim || !isClearlyShallower(ofSolid.depth, flat.depth * kFlatPreference, closeness);
    PartAxis axis = prefersFlat ? flat : ofSolid;
    if (axis.kind == PartAxis::Kind::kEachTriangle || leadsBack(solid, part, axis.direction, former, rim, stamps))
        return axis;
    const PartAxis wayBack = findWayBack(solid, part, former, rim, stamps);
    if (wayBack.depth < kMaxFloat) return wayBack;
    axis.isDetour = true;
    return axis;
}

void LowAddUniqueDirection(LowArray<PhVec3>& directions, const PhVec3& direction) {
    const auto isParallel = [&](const PhVec3& known) { return std::fabs(dot(known, direction)) > kParallelCosine; };
    if (std::ranges::none_of(directions, isParallel)) directions.push_back(direction);
}

}  // namespace ph
