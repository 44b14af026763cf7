#include "engine/mesh/Mesh.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {
namespace {

void SetVertices(Mesh& self, std::span<const Vector3f> positions) {
    if (!positions.data()) RaiseNullException();
    // Else a mesh that grows or moves would be culled by its former bounds.
    if (self.SetVertices(positions)) self.RecalculateBoundsAndNotify();
}

/// A negative index or sub-mesh reads as a huge one, which the mesh refuses.
void SetTriangles(Mesh& self, std::span<const uint32_t> indices, uint32_t subMesh) {
    self.SetTriangles(indices, subMesh);
}

void SetSubMeshCount(Mesh& self, int count) {
    if (count < 0) RaiseOutOfRangeException("The sub-mesh count is negative.");
    self.SetSubMeshCount(count);
}

}  // namespace

void RegisterMeshBindings() {
    InternalCalls calls("Mesh");
    calls.AddSetter<SetVertices>("vertices");
    calls.Add("set_uv", [](Mesh& self, std::span<const Vector2f> uv) { self.SetUV(uv); });
    calls.Add("set_colors", [](Mesh& self, std::span<const ColorRGBAf> colors) { self.SetColors(colors); });
    calls.Add("set_triangles", [](Mesh& self, std::span<const uint32_t> indices) {
        self.SetSubMeshCount(1);
        SetTriangles(self, indices, 0);
    });
    calls.Add<SetTriangles>("SetTriangles");
    calls.AddSetter<SetSubMeshCount>("subMeshCount");
    calls.Add<&Mesh::Clear>("INTERNAL_CALL_Clear");
    calls.Add<&Mesh::RecalculateBoundsAndNotify>("INTERNAL_CALL_RecalculateBounds");
}

}  // namespace vexil
