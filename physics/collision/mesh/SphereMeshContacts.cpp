#include "physics/collision/mesh/SphereMeshContacts.h"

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

bool addUnderCenter(const PhSphere& sphere, const NearTriangle& near, ContactWriter& contacts) {
    const PhRay down{sphere.center, -near.shape.unitNormal()};
    const auto hit = PhIntersectRayWithTriangle(down, near.shape, TriangleSides::kFrontOnly);
    if (!hit || hit->distance >= sphere.radius) return false;
    contacts.addRound(sphere, -down.dir, hit->distance, near.index);
    return true;
}

/// Whether no triangle that shares the closest point comes nearer to the centre.
bool isNearestAround(const NearTriangle& near, std::span<const NearTriangle> triangles,
                     const InternalTriangleMesh& mesh) {
    constexpr float kRounding = 1e-4f;
    const std::array weights{1 - near.closest.u - near.closest.v, near.closest.u, near.closest.v};
    const auto isNearerThere = [&](const NearTriangle& other) {
        if (std::pair(other.closest.distanceSquared, other.index) >=
            std::pair(near.closest.distanceSquared, near.index))
            return false;
        const TriangleIndices& corners = mesh.getTriangles()[other.index];
        for (size_t k = 0; k < weights.size(); ++k) {
            const uint32_t corner = mesh.getTriangles()[near.index][k];
            if (weights[k] > kRounding && std::ranges::find(corners, corner) == corners.end()) return false;
        }
        return true;
    };
    // Neighbours are mostly close in the list as well.
    const size_t own = &near - triangles.data();
    for (size_t way = 1; way < triangles.size(); ++way) {
        if ((way <= own && isNearerThere(triangles[own - way])) ||
            (own + way < triangles.size() && isNearerThere(triangles[own + way])))
            return false;
    }
    return true;
}

/// Whether a point is in the plane of a triangle that the centre is right above. Such is the rim of a wall that ends
/// below a floor, and the sphere meets the floor first. A face that the centre is hardly beside is no such floor.
bool isLevelWithFloor(const PhVec3& point, const PhSphere& sphere, std::span<const NearTriangle> triangles,
                      const InternalTriangleMesh& mesh) {
    constexpr float kTolerance = 1e-3f;
    return std::ranges::any_of(triangles, [&](const NearTriangle& floor) {
        const PhPlane plane = ComputeTrianglePlane(floor.shape);
        const float height = plane.distance(sphere.center);
        return std::fabs(plane.distance(point)) < kTolerance * sphere.radius &&
               floor.closest.distanceSquared < square(height + kTolerance * sphere.radius) &&
               !isOnActiveEdge(floor.closest, mesh.getEdgeFlags(floor.index));
    });
}

}  // namespace

void contactSphereTriangles(const PhSphere& sphere, const InternalTriangleMesh& mesh,
                            std::span<const uint32_t> candidates, float allowance, float restDepth,
                            ContactWriter& contacts, MeshScratch& scratch) {
    LowArray<NearTriangle>& triangles = scratch.nearTriangles;
    triangles.clear();
    for (const uint32_t index : candidates) {
        const PhTriangle triangle = mesh.getTriangle(index);
        const TriangleDistance closest = PointTriangleDistSq(sphere.center, triangle);
        if (closest.distanceSquared < square(sphere.radius)) triangles.push_back({index, triangle, closest});
    }

    if (triangles.size() == 1 && liesWellInside(sphere, triangles[0].shape)) {
        // With nothing else near, even a sphere that has sunk past its centre can be brought back.
        const PhPlane plane = ComputeTrianglePlane(triangles[0].shape);
        const float height = plane.distance(sphere.center);
        if (height < sphere.radius) contacts.addRound(sphere, plane.normal, height, triangles[0].index);
        return;
    }

    const std::optional<SunkenPoint> sunken = findSunkenPoint(sphere.center, allowance, triangles, mesh);
    std::erase_if(triangles, [&](const NearTriangle& near) { return !facesPoint(near.shape, sphere.center); });
    const auto isRollingOnto = [&](const NearTriangle& near) {
        return RimRule(restDepth).isRollingOnto(sphere.radius, std::sqrt(near.closest.distanceSquared),
                                                [&] { return heightOver(triangles, sphere.center); });
    };
    for (const NearTriangle& near : triangles) {
        const bool isOnSeam = !isOnActiveEdge(near.closest, mesh.getEdgeFlags(near.index));
        if (isOnSeam && addUnderCenter(sphere, near, contacts)) continue;
        // Over a slightly convex seam the centre is above neither of its triangles.
        if ((isOnSeam || !isRollingOnto(near)) && isNearestAround(near, triangles, mesh) &&
            !isLevelWithFloor(barycentricPoint(near.shape, near.closest.u, near.closest.v), sphere, triangles, mesh))
            addAtClosestPoint(sphere, near, contacts);
    }
    // Right above a sharp edge the centre is as good as above both triangles.
    if (!contacts.wroteAny() && !triangles.empty()) {
        const NearTriangle& nearest = *std::ranges::min_element(
            triangles, {}, [](const NearTriangle& near) { return near.closest.distanceSquared; });
        if (!isRollingOnto(nearest)) addAtClosestPoint(sphere, nearest, contacts);
    }
    if (!contacts.wroteAny() && sunken) {
        contacts.addRound(sphere, sunken->wayOut, -sunken->depth, sunken->triangle);
    }
}

bool LowContactSphereMesh(const PhSphere& sphere, const InternalTriangleMesh& mesh, const PhMat34& pose,
                          LowContactCallback& callback, const LowContactMethodContext& context) {
    const PhSphere local{pose.inverseTransform(sphere.center), sphere.radius};
    ContactWriter contacts(callback, pose);
    for (const auto& [plane, triangle] : MeshPassageFinder(mesh, pose, context).find(local.center, local.radius))
        contacts.addRound(local, plane.normal, plane.distance(local.center), triangle);
    if (contacts.wroteAny()) return true;

    contactSphereTriangles(local, mesh,
                           findCandidates(local, mesh.getModel(), context.threadCache.sphereCollider, context),
                           context.sinkAllowance(local.radius), context.restDepth, contacts, context.threadCache.mesh);
    return contacts.wroteAny();
}

}  // namespace ph
