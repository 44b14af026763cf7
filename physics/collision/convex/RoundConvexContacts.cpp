#include "physics/collision/ContactWriter.h"
#include "physics/collision/LowContactCache.h"
#include "physics/collision/RimRule.h"
#include "physics/collision/convex/ConvexContacts.h"
#include "physics/geo/Distance.h"
#include "physics/mesh/convex/ConvexMesh.h"

// Spheres and capsules against a hull, in the hull's frame.

namespace ph {
namespace {

// These are shares of the radius.

/// Closer to the hull than this, a point gives no usable direction.
constexpr float kMinHullGap = 2e-4f;
/// A capsule's contacts stand in for its deepest point if one of them is within this of its depth.
constexpr float kDepthTolerance = 2e-3f;

struct ClosestPoint {
    TriangleDistance distance;
    PhVec3 point;
    PhVec3 faceNormal;
};

/// The point of the hull's surface that `measure(triangle)` finds closest, if it is within the volume's radius.
template <typename Volume, typename Measure>
std::optional<ClosestPoint> findClosest(const Volume& volume, const ConvexMesh& mesh,
                                        Spatial::VolumeCollider<Volume>& collider, Measure measure) {
    TriangleDistance best{square(volume.radius), 0, 0, 0};
    std::optional<PhTriangle> bestTriangle;
    for (const uint32_t index : collider.Collide(volume, mesh.getModel(), Spatial::ColliderFlag::kNoPrimitiveTests)) {
        const PhTriangle triangle = triangleAt(mesh.getTriangles()[index], mesh.getVertices());
        if (const TriangleDistance found = measure(triangle); found.distanceSquared < best.distanceSquared) {
            best = found;
            bestTriangle = triangle;
        }
    }
    if (!bestTriangle) return std::nullopt;
    return ClosestPoint{best, barycentricPoint(*bestTriangle, best.u, best.v), bestTriangle->unitNormal()};
}

/// How a capsule's segment stands to a hull.
struct SegmentApproach {
    PhVec3 point;   ///< Of the segment.
    PhVec3 normal;  ///< Out of the hull.
    float gap;      ///< Negative by the way that the segment has to go to get out.
};

/// For a segment that touches the hull or passes through it, with `point` on it: the shortest way out.
SegmentApproach findWayOut(const PhSegment& segment, const PhVec3& point, const LowConvexInterface& hull) {
    SegmentApproach best{point, kAxisX, -kMaxFloat};
    for (const HullPolygon& polygon : hull.polygons) {
        const float gap = std::min(polygon.plane.distance(segment.p0), polygon.plane.distance(segment.p1));
        if (gap > best.gap) best = {point, polygon.plane.normal, gap};
    }
    for (const HullEdge& edge : hull.edges) {
        const std::optional<PhVec3> normal = hull.outlineNormal(edge, segment.direction());
        if (!normal) continue;
        const float gap = dot(point - hull.vertices[edge.vertices[0]], *normal);
        if (gap > best.gap) best = {point, *normal, gap};
    }
    return best;
}

std::optional<SegmentApproach> findApproach(const PhCapsule& capsule, const ConvexMesh& mesh,
                                            const LowConvexInterface& hull, Spatial::LSSCollider& collider) {
    const PhSegment& segment = capsule.segment;
    if (const Projection inside = hull.clipLine({segment.p0, segment.direction()}, {0, 1}); !inside.isEmpty()) {
        return findWayOut(segment, segment.pointAt((inside.min + inside.max) / 2), hull);
    }
    const auto closest = findClosest(
        capsule, mesh, collider, [&](const PhTriangle& triangle) { return SegmentTriangleDistSq(segment, triangle); });
    if (!closest) return std::nullopt;

    const PhVec3 point = segment.pointAt(closest->distance.t);
    PhVec3 normal = point - closest->point;
    const float gap = normal.unitize();
    return gap > kMinHullGap * capsule.radius ? SegmentApproach{point, normal, gap} : findWayOut(segment, point, hull);
}

/// How far a point is in front of the polygon that it is farthest in front of.
float heightOver(const Polyhedron& hull, const PhVec3& point) {
    float height = -kMaxFloat;
    for (const HullPolygon& polygon : hull.polygons) height = std::max(height, polygon.plane.distance(point));
    return height;
}

/// The parameters of the stretch of a segment that lies over a polygon, as seen along `normal`.
Projection stretchOver(const PhSegment& segment, const Polyhedron& hull, const HullPolygon& polygon,
                       const PhVec3& normal) {
    Projection range{0, 1};
    forEachWall(hull, polygon, normal, [&](const PhPlane& wall) {
        clipBehindPlane(range, wall.distance(segment.p0), dot(wall.normal, segment.direction()));
        return !range.isEmpty();
    });
    return range;
}

}  // namespace

bool LowContactSphereConvex(const PhSphere& sphere, const ConvexMesh& mesh, const PhMat34& pose,
                            LowContactCallback& callback, const LowContactMethodContext& context) {
    const PhSphere local{pose.inverseTransform(sphere.center), sphere.radius};
    const Polyhedron& hull = mesh.getHull();
    ContactWriter contacts(callback, pose);
    const auto addCorners = [&] {
        contacts.addCornersInBall(local, hull.vertices, mesh.getBounds().extents().length(), context);
    };

    const uint32_t facing = findFacingPolygon(hull, local.center, context.pairCache.state - 1);
    const PhPlane& plane = hull.polygons[facing].plane;
    const float height = plane.distance(local.center);
    if (!(height < local.radius)) return false;
    if (height <= 0 || LowPointInConvexPolygon(local.center, hull, hull.polygons[facing])) {
        context.pairCache.state = facing + 1;
        contacts.add(local.center - plane.normal * local.radius, plane.normal, height - local.radius);
        addCorners();
        return true;
    }

    const auto closest = findClosest(local, mesh, context.threadCache.sphereCollider, [&](const PhTriangle& triangle) {
        return PointTriangleDistSq(local.center, triangle);
    });
    if (!closest) return false;
    PhVec3 normal = local.center - closest->point;
    const float gap = normal.unitize();
    const auto mostHeight = [&] { return heightOver(hull, local.center); };
    if (RimRule(context.restDepth).isRollingOnto(local.radius, gap, mostHeight)) return false;
    contacts.add(closest->point, gap > kMinHullGap * local.radius ? normal : closest->faceNormal, gap - local.radius);
    addCorners();
    return true;
}

bool LowContactCapsuleConvex(const PhCapsule& capsule, const ConvexMesh& mesh, const PhMat34& pose,
                             LowContactCallback& callback, const LowContactMethodContext& context) {
    const PhCapsule local = capsule.transformed(pose.inverse());
    const LowConvexMeshHL hull(mesh);
    const auto approach = findApproach(local, mesh, hull, context.threadCache.capsuleCollider);
    if (!approach || !(approach->gap < local.radius)) return false;
    const auto mostHeight = [&] { return heightOver(hull, approach->point); };
    if (RimRule(context.restDepth).isRollingOnto(local.radius, approach->gap, mostHeight)) return false;

    const PhVec3& normal = approach->normal;
    ContactWriter contacts(callback, pose);
    float leastGap = kMaxFloat;
    const auto addAt = [&](const PhVec3& point, float gap) {
        if (gap >= local.radius) return;
        contacts.add(point - normal * local.radius, normal, gap - local.radius);
        leastGap = std::min(leastGap, gap);
    };

    // A single contact would let a capsule that lies on a polygon rock from end to end.
    const HullPolygon& polygon = hull.polygons[hull.selectPolygon(normal)];
    const float cosine = dot(polygon.plane.normal, normal);
    if (const Projection over = stretchOver(local.segment, hull, polygon, normal); cosine > 0 && !over.isEmpty()) {
        for (const PhVec3& end : {local.segment.pointAt(over.min), local.segment.pointAt(over.max)}) {
            addAt(end, std::max(polygon.plane.distance(end) / cosine, approach->gap));
        }
    }
    if (leastGap > approach->gap + kDepthTolerance * local.radius) addAt(approach->point, approach->gap);
    return true;
}

}  // namespace ph
