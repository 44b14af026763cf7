/*
 * Moves a user's node between the meshes' user lists, so that it is in at most one at a time.
 */
#include "engine/mesh/MeshLink.h"

#include "engine/mesh/Mesh.h"

namespace vexil {

bool MeshLink::Set(Mesh* mesh) {
    if (mesh == m_Mesh) return false;
    m_Mesh = mesh;
    m_Node.RemoveFromList();
    if (mesh) mesh->m_Users.push_back(m_Node);
    return true;
}

}  // namespace vexil
