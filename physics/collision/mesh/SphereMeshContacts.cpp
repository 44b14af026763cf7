#include "physics/collision/ContactWriter.h"
#include "physics/collision/RimRule.h"
#include "physics/collision/mesh/CandidateCache.h"
#include "physics/collision/mesh/MeshContacts.h"
#include "physics/collision/mesh/MeshPassage.h"
#include "physics/collision/mesh/TriangleFeatures.h"
#include "physics/geo/RayTests.h"

namespace ph {
namespace {

/// Closer to a triangle than this share of the radius, the centre gives no usable direction.
constexpr float kMinGapShare = 2e-4f;

void addAtClosestPoint(const PhSphere& sphere, const NearTriangle& near, ContactWriter& contacts) {
    const PhVec3 point = barycentricPoint(near.shape, near.closest.u, near.closest.v);
    PhVec3 normal = sphere.center - point;
    const float gap = normal.unitize();
    const bool isUsable = gap >= kMinGapShare * sphere.radius;
    contacts.addRound(sphere, isUsable ? normal : near.shape.unitNormal(), gap, near.index);
}

void addUnderCenter(const PhSphere& sphere, const NearTriangle& near, ContactWriter& contacts) {
    const PhRay down{sphere.center, -near.shape.unitNormal()};
    const auto hit = PhIntersectRayWithTriangle(down, near.shape, TriangleSides::kFrontOnly);
    if (hit && hit->distance < sphere.radius) contacts.addRound(sphere, -down.dir, hit->distance, near.index);
}

/// Whether a point is in the plane of a triangle that the centre is right above. Such is the rim of a wall that ends
/// below a floor, and the sphere meets the floor first.
bool isLevelWithFloor(const PhVec3& point, const PhSphere& sphere, std::span<const NearTriangle> triangles) {
    constexpr float kTolerance = 1e-3f;
    return std::ranges::any_of(triangles, [&](const NearTriangle& floor) {
        const PhPlane plane = ComputeTrianglePlane(floor.shape);
        const float height = plane.distance(sphere.center);
        return std::fabs(plane.distance(point)) < kTolerance * sphere.radius &&
               floor.closest.distanceSquared < square(height + kTolerance * sphere.radius);
    });
}

}  // namespace

bool LowContactSphereMesh(const PhSphere& sphere, const InternalTriangleMesh& mesh, const PhMat34& pose,
                          LowContactCallback& callback, const LowContactMethodContext& context) {
    const PhSphere local{pose.inverseTransform(sphere.center), sphere.radius};
    ContactWriter contacts(callback, pose);
    if (const auto passage = MeshPassageFinder(mesh, pose, context).find(local.center, local.radius)) {
        contacts.addRound(local, passage->plane.normal, passage->plane.distance(local.center), passage->triangle);
        return true;
    }

    LowArray<NearTriangle>& triangles = context.threadCache.mesh.nearTriangles;
    triangles.clear();
    for (const uint32_t index : findCandidates(local, mesh.getModel(), context.threadCache.sphereCollider, context)) {
        const PhTriangle triangle = mesh.getTriangle(index);
        const TriangleDistance closest = PointTriangleDistSq(local.center, triangle);
        if (closest.distanceSquared < square(local.radius)) triangles.push_back({index, triangle, closest});
    }

    if (triangles.size() == 1 && liesWellInside(local, triangles[0].shape)) {
        // With nothing else near, even a sphere that has sunk past its centre can be brought back.
        const PhPlane plane = ComputeTrianglePlane(triangles[0].shape);
        const float height = plane.distance(local.center);
        if (height < local.radius) contacts.addRound(local, plane.normal, height, triangles[0].index);
        return contacts.wroteAny();
    }

    const std::optional<SunkenPoint> sunken =
        findSunkenPoint(local.center, context.sinkAllowance(local.radius), triangles, mesh);
    std::erase_if(triangles, [&](const NearTriangle& near) { return !facesPoint(near.shape, local.center); });
    const auto isRollingOnto = [&](const NearTriangle& near) {
        return RimRule(context.restDepth).isRollingOnto(local.radius, std::sqrt(near.closest.distanceSquared), [&] {
            return heightOver(triangles, local.center);
        });
    };
    for (const NearTriangle& near : triangles) {
        if (!isOnActiveEdge(near.closest, mesh.getEdgeFlags(near.index))) {
            addUnderCenter(local, near, contacts);
        } else if (!isRollingOnto(near) &&
                   !isLevelWithFloor(barycentricPoint(near.shape, near.closest.u, near.closest.v), local, triangles)) {
            addAtClosestPoint(local, near, contacts);
        }
    }
    // Over a slightly convex seam the centre is above neither of its triangles. On a fine mesh the ball reaches many
    // others, and would be braked by those ahead.
    if (!contacts.wroteAny() && !triangles.empty()) {
        const NearTriangle& nearest = *std::ranges::min_element(
            triangles, {}, [](const NearTriangle& near) { return near.closest.distanceSquared; });
        if (!isRollingOnto(nearest)) addAtClosestPoint(local, nearest, contacts);
    }
    if (!contacts.wroteAny() && sunken) {
        contacts.addRound(local, sunken->wayOut, -sunken->depth, sunken->triangle);
    }
    return contacts.wroteAny();
}

}  // namespace ph
