/*
 * Finds where a mesh reaches a plane: the plane is brought into the mesh's frame, the collider
 * gives the triangles that meet it, and their vertices on or behind it become contacts.
 */
#include "physics/collision/ContactWriter.h"
#include "physics/collision/LowContactCache.h"
#include "physics/collision/mesh/MeshContacts.h"
#include "physics/mesh/triangle/InternalTriangleMesh.h"

namespace ph {

// The stamps let a shared vertex through once, so its contact names the first triangle that
// reaches it. A vertex at height 0 counts as touching.
bool ContactPlaneTriangleMesh(const PhPlane& plane, const InternalTriangleMesh& mesh, const PhMat34& pose,
                              LowContactCallback& callback, LowContactCache& scratch) {
    // Moving the one plane spares moving every vertex.
    const PhPlane local = plane.transformed(pose.inverse());
    ContactWriter contacts(callback, pose);
    scratch.vertexStamps.begin(mesh.getVertices().size());
    for (const uint32_t triangle : scratch.planesCollider.Collide(PlaneSet({&local, 1}), mesh.getModel())) {
        for (const uint32_t index : mesh.getTriangles()[triangle]) {
            if (!scratch.vertexStamps.visit(index)) continue;
            const PhVec3& vertex = mesh.getVertices()[index];
            if (const float height = local.distance(vertex); height <= 0) {
                contacts.add(vertex, -local.normal, height, triangle);
            }
        }
    }
    return contacts.wroteAny();
}

bool LowContactPlaneMesh(const PhPlane& plane, const InternalTriangleMesh& mesh, const PhMat34& pose,
                         LowContactCallback& callback, const LowContactMethodContext& context) {
    return ContactPlaneTriangleMesh(plane, mesh, pose, callback, context.threadCache);
}

}  // namespace ph
