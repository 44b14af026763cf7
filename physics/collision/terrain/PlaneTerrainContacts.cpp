/*
 * Takes the plane into the mesh's frame, walks the triangles that the tree finds there, and
 * reports the vertices on or behind the plane as contacts in the world's frame.
 */
#include "physics/collision/LowContactCache.h"
#include "physics/collision/terrain/TerrainContacts.h"
#include "physics/mesh/triangle/TriangleMesh.h"

namespace ph {

bool ContactPlaneTriangleMesh(const PhPlane& plane, const TriangleMesh& mesh, const PhMat34& meshPose,
                              LowContactCallback& callback, LowContactCache& scratch) {
    const PhPlane localPlane = plane.transformed(meshPose.inverse());
    bool touching = false;
    // Neighbouring triangles share vertices. The stamps let a vertex make one contact, which names
    // the first triangle that brought it up.
    scratch.vertexStamps.begin(mesh.getVertices().size());
    for (const uint32_t triangle : scratch.planesCollider.Collide(PlaneSet({&localPlane, 1}), mesh.getModel())) {
        for (const uint32_t index : mesh.getTriangles()[triangle]) {
            const PhVec3& vertex = mesh.getVertices()[index];
            const float separation = localPlane.distance(vertex);
            if (separation > 0 || !scratch.vertexStamps.visit(index)) continue;
            // The normal points against the plane's own, and the separation is zero or negative.
            callback.addContact({meshPose.transform(vertex), -plane.normal, separation, 0, triangle});
            touching = true;
        }
    }
    return touching;
}

}  // namespace ph
