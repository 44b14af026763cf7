/*
 * Collides a sphere with a triangle mesh in the mesh's frame, while the writer carries the pose
 * that leads back out. On a height field the centre may have sunk below the surface, so that is
 * looked at first, and a contact found there ends the query. Otherwise walls are tried, and after
 * them the surface itself, either with normals blended from the vertices or by the facets. The
 * triangles come from the tree untested, so the passes have to do their own rejecting.
 */
#include "physics/collision/ContactWriter.h"
#include "physics/collision/LowContactCache.h"
#include "physics/collision/mesh/SphereMeshContacts.h"
#include "physics/collision/terrain/TerrainContacts.h"
#include "physics/collision/terrain/TerrainExit.h"
#include "physics/geo/Distance.h"
#include "physics/mesh/triangle/TriangleMesh.h"

namespace ph {
namespace {

/// Finds the contacts of a sphere that is given in the mesh's frame.
class SphereOnMesh {
public:
    SphereOnMesh(const PhSphere& localSphere, const TriangleMesh& source, const PhMat34& meshPose,
                 LowContactCallback& contactCallback)
        : sphere(localSphere), mesh(source), contacts(contactCallback, meshPose) {}

    bool isTouching() const { return contacts.wroteAny(); }

    void touchFromBelow(std::span<const uint32_t> triangles, int verticalAxis, float sinkDepth) {
        // The first triangle that has the centre behind it, and covers it when seen along the
        // vertical axis, settles the matter with a single contact.
        for (const uint32_t index : triangles) {
            const PhTriangle triangle = mesh.getTriangle(index);
            if (facesPoint(triangle, sphere.center) || !PointInTriangle2D(sphere.center, triangle, verticalAxis))
                continue;
            const PhPlane plane = ComputeTrianglePlane(triangle);
            const float lift = -plane.distance(sphere.center);
            // A centre this deep may have come in through the side of a cliff, where straight back
            // through this triangle is a long way. The search for a shorter way is spared for
            // shallow ones.
            const auto exit = lift > sinkDepth
                                  ? findShorterExit(mesh, triangles, sphere.center, lift, 2 * sphere.radius)
                                  : std::nullopt;
            if (exit) return contacts.addRound(sphere, exit->direction, -exit->length, exit->triangle);
            // `addRound` takes the distance of the centre from the surface, which is negative
            // below it. A centre 0.3 under the plane passes -0.3, whatever the radius.
            return contacts.addRound(sphere, plane.normal, -lift, index);
        }
    }

    void touchWall(std::span<const uint32_t> triangles) { addNearestWall(sphere, mesh, triangles, contacts); }

    void touchSmoothly(std::span<const uint32_t> triangles) {
        for (const uint32_t index : triangles) {
            const PhTriangle triangle = mesh.getTriangle(index);
            const TriangleDistance closest = PointTriangleDistSq(sphere.center, triangle);
            // The centre must be in front of the triangle and nearer than the radius; a sphere
            // that just touches makes no contact here.
            if (closest.distanceSquared >= square(sphere.radius) || !facesPoint(triangle, sphere.center)) continue;
            const PhTriangle normals = triangleAt(mesh.getTriangles()[index], mesh.getVertexNormals());
            // The weights of the closest point blend the three vertex normals, so the normal turns
            // gradually across the triangle. Normals that cancel out leave no direction, and the
            // contact is dropped.
            const PhVec3 normal = barycentricPoint(normals, closest.u, closest.v).unit();
            if (!normal.isZero()) contacts.addRound(sphere, normal, std::sqrt(closest.distanceSquared), index);
        }
    }

    void touchFacets(std::span<const uint32_t> triangles, float restDepth, MeshScratch& scratch) {
        contactSphereTriangles(sphere, mesh, triangles, 0, restDepth, contacts, scratch);
    }

private:
    PhSphere sphere;
    // Held by reference, so the mesh must outlive this object; the sphere is a copy.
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
        // The surface passes would push a sunken sphere by triangles that it has already passed. A
        // wall contact, by contrast, does not stop them, since the sphere may stand on the ground
        // beside the wall.
        if (contacts.isTouching()) return true;
        contacts.touchWall(triangles);
    }
    if (smooth) {
        contacts.touchSmoothly(triangles);
    } else {
        contacts.touchFacets(triangles, restDepth, scratch.mesh);
    }
    return contacts.isTouching();
}

}  // namespace ph
