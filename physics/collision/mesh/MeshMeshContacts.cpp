/*
 * Looks up the vertices of each mesh in the penetration map of the other, in one pass per
 * direction. Both passes use the same scratch cache, so they must run one after the other.
 */
#include "physics/collision/mesh/MeshMeshContacts.h"

#include "physics/collision/LowContactCache.h"
#include "physics/geo/BoxGeometry.h"
#include "physics/mesh/triangle/TriangleMesh.h"

namespace ph {
namespace {

/// Calls `report(point, wayOut)`, in the world, for the vertices of `mesh` that lie inside the owner of the map.
template <typename Report>
void CollideVertices(const PenetrationMap& map, const PhMat34& mapPose, const TriangleMesh& mesh,
                     const PhMat34& meshPose, LowContactCache& scratch, const Report& report) {
    const PhMat34 meshToMap = mapPose.inverseTimes(meshPose);
    // The map's bounds, as a box turned into the mesh's frame, let the query pick triangles before
    // any vertex is transformed.
    const PlaneSet region(boxFacePlanes(PhBox::fromBounds(map.getBounds()).transformed(meshToMap.inverse())));
    const std::span<const PhVec3> vertices = mesh.getVertices();
    const std::span<const PhVec3> normals = mesh.getVertexNormals();

    // Neighbouring triangles share vertices; the stamps let each be looked up and reported once
    // per pass.
    scratch.vertexStamps.begin(vertices.size());
    for (const uint32_t triangle : scratch.planesCollider.Collide(region, mesh.getModel())) {
        for (const uint32_t index : mesh.getTriangles()[triangle]) {
            if (!scratch.vertexStamps.visit(index)) continue;
            const std::optional<PhVec3> wayOut =
                map.findPenetration(meshToMap.transform(vertices[index]), meshToMap.rotate(normals[index]));
            // A zero way out has no direction to make a contact normal from.
            if (wayOut && wayOut->lengthSquared() > 0)
                report(meshPose.transform(vertices[index]), mapPose.rotate(*wayOut));
        }
    }
}

}  // namespace

bool ContactMeshMesh(const TriangleMesh& a, const PhMat34& poseA, const TriangleMesh& b, const PhMat34& poseB,
                     LowContactCallback& callback, LowContactCache& scratch) {
    bool touching = false;
    const auto pushA = [&](const PhVec3& point, const PhVec3& push) {
        // A push of (0, 0.02, 0) gives normal (0, 1, 0) and separation -0.02.
        callback.addContact({point, push.unit(), -push.length(), UINT32_MAX, UINT32_MAX});
        touching = true;
    };
    // The way out moves b here, so it is reversed to push a.
    CollideVertices(*a.getPenetrationMap(), poseA, b, poseB, scratch,
                    [&](const PhVec3& point, const PhVec3& wayOut) { pushA(point, -wayOut); });
    CollideVertices(*b.getPenetrationMap(), poseB, a, poseA, scratch, pushA);
    return touching;
}

}  // namespace ph
