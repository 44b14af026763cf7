/*
 * Finds the range of indices that a material slot stands for and draws it, from a buffer that the
 * caller supplies or from the mesh's own.
 */
#include "engine/render/renderers/SubMeshDrawing.h"

#include "engine/mesh/Mesh.h"

namespace vexil {

const SubMesh* FindSubMesh(const Mesh& mesh, int index) {
    // Checked first, as a count of 0 less 1 would wrap round to a huge unsigned number.
    if (mesh.GetSubMeshCount() == 0) return nullptr;
    // With 2 sub-meshes, index 5 becomes min(5, 1) = 1, the last.
    return &mesh.GetSubMesh(std::min(static_cast<size_t>(index), mesh.GetSubMeshCount() - 1));
}

void DrawMeshSubMesh(VBO& buffer, const Mesh& mesh, const ChannelAssigns& bindings, int subMeshIndex) {
    const SubMesh* subMesh = FindSubMesh(mesh, subMeshIndex);
    if (!subMesh) return;
    buffer.DrawIndexed(bindings, subMesh->firstByte,
                       {.indexCount = static_cast<int>(subMesh->indexCount),
                        .isStrip = subMesh->isTriStrip != 0,
                        .triangleCount = static_cast<int>(subMesh->triangleCount),
                        .vertexCount = static_cast<int>(subMesh->vertexCount)});
}

void DrawMesh(const ChannelAssigns& bindings, Mesh& mesh, int subMeshIndex) {
    if (VBO* buffer = mesh.GetVertexBuffer(bindings.GetSourceMask()))
        DrawMeshSubMesh(*buffer, mesh, bindings, subMeshIndex);
}

}  // namespace vexil
