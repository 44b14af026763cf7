/*
 * Takes the plane into the hull's frame, so that the vertices can be tested as they are stored,
 * and adds a contact for each vertex that is on the plane or behind it.
 */
#include "physics/collision/ContactWriter.h"
#include "physics/collision/convex/ConvexContacts.h"
#include "physics/mesh/convex/ConvexMesh.h"

namespace ph {

bool LowContactPlaneConvex(const PhPlane& plane, const ConvexMesh& mesh, const PhMat34& pose,
                           LowContactCallback& callback, const LowContactMethodContext&) {
    const PhPlane local = plane.transformed(pose.inverse());
    ContactWriter contacts(callback, pose);
    for (const PhVec3& vertex : mesh.getVertices()) {
        if (const float height = local.distance(vertex); height <= 0) contacts.add(vertex, -local.normal, height);
    }
    return contacts.wroteAny();
}

}  // namespace ph
