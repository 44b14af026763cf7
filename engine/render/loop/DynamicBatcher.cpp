/*
 * Collects mesh draws that share one pass and hands them to `RenderBatch` on `Flush`, in the order
 * they were added. Entries keep pointers to the node, the mesh and the bindings, so these must
 * outlive the next `Flush`.
 */
#include "engine/render/loop/DynamicBatcher.h"

#include "engine/graphics/device/GfxDevice.h"
#include "engine/mesh/Mesh.h"
#include "engine/render/loop/SingleDraw.h"
#include "engine/render/renderers/BaseRenderer.h"
#include "engine/render/renderers/SubMeshDrawing.h"
#include "engine/scene/Transform.h"

namespace vexil {

void DynamicBatcher::Add(BaseRenderer& renderer, int subMeshIndex, const ChannelAssigns& bindings,
                         const VisibleNode& node) {
    Mesh* mesh = renderer.GetMeshUsedForRendering();
    // Texture coordinates that are generated from positions would change with the move to camera space, and those from
    // normals with the object's scale.
    const GfxDevice& device = GetGfxDevice();
    const bool mirrorsByScale = device.GetNormalTexGenUnits() != 0 && (node.transformType & kScaleUniform);
    if (!mesh || device.GetPositionTexGenUnits() != 0 || mirrorsByScale || NeedsFogPastEye(node)) {
        // What is waiting was added earlier, so it has to be drawn before this one to keep the
        // order.
        Flush();
        DrawSingle(node, subMeshIndex, bindings);
        return;
    }
    VBO* buffer = mesh->GetVertexBuffer(bindings.GetSourceMask());
    const SubMesh* subMesh = buffer ? FindSubMesh(*mesh, subMeshIndex) : nullptr;
    // An empty sub-mesh is dropped here, which keeps the promise that every `BatchEntry` has an
    // index.
    if (!subMesh || subMesh->indexCount == 0) return;

    m_Bindings = &bindings;
    m_Entries.push_back({&node, mesh, subMesh, subMeshIndex, buffer, renderer.GetStaticBatchIndex()});
}

void DynamicBatcher::Flush() {
    // This also covers a flush before the first `Add`, while `m_Bindings` is still null.
    if (m_Entries.empty()) return;
    RenderBatch(m_Entries, *m_Bindings);
    m_Entries.clear();
}

}  // namespace vexil
