#include "physics/collision/ContactWriter.h"
#include "physics/collision/LowContactCache.h"
#include "physics/collision/RimRule.h"
#include "physics/collision/mesh/TriangleFeatures.h"
#include "physics/collision/terrain/TerrainContacts.h"
#include "physics/collision/terrain/TerrainExit.h"
#include "physics/geo/Distance.h"
#include "physics/mesh/triangle/TriangleMesh.h"

namespace ph {
namespace {

// Both are shares of the radius.

/// Nearer than this, two points give no direction, and a point counts as lying in a plane.
constexpr float kCoincident = 2e-4f;
/// A centre this far beside a triangle still counts as over it, so that rounding loses no face at a seam.
constexpr float kOverEdge = 2e-3f;

/// Finds the contacts of a sphere that is given in the mesh's frame.
class SphereOnMesh {
public:
    SphereOnMesh(const PhSphere& localSphere, const TriangleMesh& source, const PhMat34& meshPose,
                 LowContactCallback& contactCallback)
        : sphere(localSphere), mesh(source), contacts(contactCallback, meshPose) {}

    bool isTouching() const { return contacts.wroteAny(); }

    void touchFromBelow(std::span<const uint32_t> triangles, int verticalAxis, float sinkDepth) {
        for (const uint32_t index : triangles) {
            const PhTriangle triangle = mesh.getTriangle(index);
            if (facesPoint(triangle, sphere.center) || !PointInTriangle2D(sphere.center, triangle, verticalAxis))
                continue;
            const PhPlane plane = ComputeTrianglePlane(triangle);
            const float lift = -plane.distance(sphere.center);
            const auto exit = lift > sinkDepth
                                  ? findShorterExit(mesh, triangles, sphere.center, lift, 2 * sphere.radius)
                                  : std::nullopt;
            if (exit) return contacts.addRound(sphere, exit->direction, -exit->length, exit->triangle);
            return contacts.addRound(sphere, plane.normal, -lift, index);
        }
    }

    void touchWall(std::span<const uint32_t> triangles) { addNearestWall(sphere, mesh, triangles, contacts); }

    void touchSmoothly(std::span<const uint32_t> triangles) {
        for (const uint32_t index : triangles) {
            const std::optional<Reach> reach = reachOf(index);
            if (!reach) continue;
            const PhTriangle normals = triangleAt(mesh.getTriangles()[index], mesh.getVertexNormals());
            const PhVec3 normal = barycentricPoint(normals, reach->u, reach->v).unit();
            if (!normal.isZero()) contacts.addRound(sphere, normal, reach->distance, index);
        }
    }

    /// An edge or a vertex counts only where it is sharp and stands out of the face that the sphere rests on. The seams
    /// of a flat mesh do not, and would be bumps in the way of a sphere that has sunk in by its skin. Over a seam that
    /// is only slightly convex the sphere rests on no face, but on the nearest point.
    void touchFacets(std::span<const uint32_t> triangles, const RimRule& rim) {
        const std::optional<PhPlane> support = findSupport(triangles);
        std::optional<std::pair<Reach, uint32_t>> nearest;
        for (const uint32_t index : triangles) {
            const std::optional<Reach> reach = reachOf(index);
            if (!reach) continue;
            if (isOnFace(*reach)) {
                contacts.addRound(sphere, reach->plane.normal, reach->distance, index);
            } else if (rim.isRollingOnto(sphere.radius, reach->distance, [&] { return reach->height; })) {
                continue;
            } else if (!reach->isOnSharpEdge) {
                if (!nearest || reach->distance < nearest->first.distance) nearest.emplace(*reach, index);
            } else if (!support || support->distance(reach->point) > kCoincident * sphere.radius) {
                touchPoint(*reach, index);
            }
        }
        if (nearest && !isTouching()) touchPoint(nearest->first, nearest->second);
    }

private:
    /// The point of a triangle that is closest to the centre.
    struct Reach {
        PhVec3 point;
        float u;
        float v;
        float distance;
        PhPlane plane;
        float height;  ///< Of the centre over the plane.
        bool isOnSharpEdge;
    };

    void touchPoint(const Reach& reach, uint32_t triangle) {
        contacts.addRound(sphere, (sphere.center - reach.point) / reach.distance, reach.distance, triangle);
    }

    bool isOnFace(const Reach& reach) const {
        return reach.distance < kCoincident * sphere.radius ||
               square(reach.distance) - square(reach.height) < square(kOverEdge * sphere.radius);
    }

    /// Nothing for a triangle that is out of reach or turns its back.
    std::optional<Reach> reachOf(uint32_t index) const {
        const PhTriangle triangle = mesh.getTriangle(index);
        if (!triangle.bounds().intersects(sphere.bounds())) return std::nullopt;
        const PhPlane plane = ComputeTrianglePlane(triangle);
        const float height = dot(plane.normal, sphere.center - triangle.verts[0]);
        if (height < 0 || height >= sphere.radius || plane.normal.isZero()) return std::nullopt;

        const TriangleDistance closest = PointTriangleDistSq(sphere.center, triangle);
        if (closest.distanceSquared >= square(sphere.radius)) return std::nullopt;
        return Reach{barycentricPoint(triangle, closest.u, closest.v),
                     closest.u,
                     closest.v,
                     std::sqrt(closest.distanceSquared),
                     plane,
                     height,
                     isOnActiveEdge(closest, mesh.getEdgeFlags(index))};
    }

    /// The plane of the nearest face that the centre is over.
    std::optional<PhPlane> findSupport(std::span<const uint32_t> triangles) const {
        std::optional<Reach> nearest;
        for (const uint32_t index : triangles) {
            const std::optional<Reach> reach = reachOf(index);
            if (reach && isOnFace(*reach) && (!nearest || reach->distance < nearest->distance)) nearest = reach;
        }
        return nearest ? std::optional(nearest->plane) : std::nullopt;
    }

    PhSphere sphere;
    const TriangleMesh& mesh;
    ContactWriter contacts;
};

}  // namespace

bool ContactSphereTriangleMesh(const PhSphere& sphere, const TriangleMesh& mesh, const PhMat34& meshPose, bool smooth,
                               float restDepth, LowContactCallback& callback, LowContactCache& scratch) {
    // The boxes of a height field's tree reach to its extent, so untested leaves hold the triangles above the centre.
    const PhSphere local{meshPose.inverseTransform(sphere.center), sphere.radius};
    const std::span<const uint32_t> triangles =
        scratch.sphereCollider.Collide(local, mesh.getModel(), Spatial::ColliderFlag::kNoPrimitiveTests);

    SphereOnMesh contacts(local, mesh, meshPose, callback);
    if (const std::optional<HeightFieldMode>& mode = mesh.getHeightFieldMode()) {
        contacts.touchFromBelow(triangles, mode->axis, closenessOf(restDepth, local.radius));
        if (contacts.isTouching()) return true;
        contacts.touchWall(triangles);
    }
    if (smooth) {
        contacts.touchSmoothly(triangles);
    } else {
        contacts.touchFacets(triangles, RimRule(restDepth));
    }
    return contacts.isTouching();
}

}  // namespace ph
