#pragma once

namespace vexil {

class ChannelAssigns;
class Mesh;
class VBO;
struct SubMesh;

/// A renderer may have more material slots than its mesh has sub-meshes; the spare ones draw the last again. Null for a
/// mesh without any.
const SubMesh* FindSubMesh(const Mesh& mesh, int index);

/// Draws a sub-mesh of `mesh` from a buffer that holds its indices, and its vertices or skinned ones.
void DrawMeshSubMesh(VBO& buffer, const Mesh& mesh, const ChannelAssigns& bindings, int subMeshIndex);

/// The same from the mesh's own buffer.
void DrawMesh(const ChannelAssigns& bindings, Mesh& mesh, int subMeshIndex);

}  // namespace vexil
