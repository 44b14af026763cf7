#include "engine/render/loop/DynamicBatcher.h"

#include "engine/mesh/Mesh.h"
#include "engine/render/camera/DeviceMatrices.h"
#include "engine/render/renderers/MeshRenderer.h"
#include "engine/render/renderers/SubMeshDrawing.h"

namespace vexil {

void DynamicBatcher::Add(Renderer& renderer, int subMeshIndex, const ChannelAssigns& bindings,
                         const VisibleNode& node) {
    // Texture coordinates that are generated from positions would change with the move to world space.
    if (renderer.GetClassID() != ClassID::kMeshRenderer || GetGfxDevice().GetPositionTexGenUnits() != 0) {
        Flush();
        SetupObjectMatrix(node.worldMatrix, node.transformType);
        renderer.Render(subMeshIndex, bindings);
        return;
    }
    Mesh* mesh = static_cast<MeshRenderer&>(renderer).GetMeshUsedForRendering();
    VBO* buffer = mesh ? mesh->GetVertexBuffer(bindings.GetSourceMask()) : nullptr;
    const SubMesh* subMesh = buffer ? FindSubMesh(*mesh, subMeshIndex) : nullptr;
    if (!subMesh || subMesh->indexCount == 0) return;

    m_Bindings = &bindings;
    m_Entries.push_back({&node, mesh, subMesh, subMeshIndex, buffer, renderer.GetStaticBatchIndex()});
}

void DynamicBatcher::Flush() {
    if (m_Entries.empty()) return;
    RenderBatch(m_Entries, *m_Bindings);
    m_Entries.clear();
}

}  // namespace vexil
