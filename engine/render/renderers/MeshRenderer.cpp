/*
 * Draws a linked mesh, or a hidden copy with scaled vertices where the scale is not uniform.
 * Changes of the scale or the mesh only mark that copy stale, and GetMeshUsedForRendering brings
 * it up to date when a mesh is next asked for. The copy belongs to this renderer, which deletes it
 * when an update finds the scale uniform or when the renderer is destroyed.
 */
#include "engine/render/renderers/MeshRenderer.h"

#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/material/MaterialPropertyBlock.h"
#include "engine/mesh/Mesh.h"
#include "engine/render/renderers/SubMeshDrawing.h"
#include "engine/scene/Transform.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"

namespace vexil {

MeshRenderer::MeshRenderer() = default;

MeshRenderer::~MeshRenderer() {
    DestroyScaledMesh();
}

void MeshRenderer::InitializeClass() {
    RegisterMessageMethod<MeshRenderer, &MeshRenderer::OnTransformChanged>(messages::kOnTransformChanged);
    RegisterMessageMethod<MeshRenderer, &MeshRenderer::TransformChanged>(messages::kOnDidModifyMeshBounds);
    RegisterMessageMethod<MeshRenderer, &MeshRenderer::OnMeshChanged>(messages::kOnDidModifyMesh);
    RegisterMessageMethod<MeshRenderer, &MeshRenderer::OnMeshChanged>(messages::kOnDidModifyMeshDelete);
}

void MeshRenderer::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    // SetSharedMesh reaches OnMeshChanged only if the link's Set returns true, so the scale is
    // marked stale here in any case.
    m_IsScaleStale = true;
    SetSharedMesh(m_SharedMesh);
}

void MeshRenderer::SetSharedMesh(PPtr<Mesh> mesh) {
    m_SharedMesh = mesh;
    if (m_Mesh.Set(mesh.Dereference())) OnMeshChanged();
}

void MeshRenderer::SetPropertyBlock(std::unique_ptr<MaterialPropertyBlock> block) {
    m_PropertyBlock = std::move(block);
}

void MeshRenderer::OnTransformChanged(int32_t changes) {
    TransformChanged();
    // Under a stretched parent, turning changes the shape too.
    if ((changes & kScaleChanged) || m_ScaledBy) m_IsScaleStale = true;
}

void MeshRenderer::OnMeshChanged() {
    TransformChanged();
    // Without this, UpdateScaledMesh would see an unchanged scale and keep a copy of the old
    // vertices. The copy itself stays, to be filled again.
    m_ScaledBy.reset();
    m_IsScaleStale = true;
}

Mesh* MeshRenderer::GetMeshUsedForRendering() {
    // This returns before the stale flag is cleared, so a change of scale is still dealt with once
    // there is a mesh or the batch is left.
    if (!m_Mesh.Get() || IsStaticallyBatched()) return m_Mesh.Get();
    if (std::exchange(m_IsScaleStale, false)) UpdateScaledMesh();
    return m_ScaledBy ? m_ScaledMesh.GetIfLoaded() : m_Mesh.Get();
}

void MeshRenderer::UpdateScaledMesh() {
    Matrix4x4f scale;
    // A uniform scale such as (2, 2, 2) can stay in the world matrix; one such as (1, 2, 1) needs
    // the copy.
    if (!(GetRenderTransform()->GetNonUniformScaleMatrix(scale) & kScaleNonUniform)) {
        DestroyScaledMesh();
        return;
    }
    if (m_ScaledBy && CompareApproximately(*m_ScaledBy, scale)) return;

    if (!m_ScaledMesh.GetIfLoaded()) m_ScaledMesh = &Mesh::CreateHidden();
    m_ScaledMesh->CopyTransformed(*m_Mesh.Get(), scale);
    m_ScaledBy = scale;
}

void MeshRenderer::DestroyScaledMesh() {
    // The handle is emptied before the copy is deleted, so no member refers to a dying mesh. With
    // m_ScaledBy reset as well, the linked mesh is drawn again.
    if (Mesh* copy = std::exchange(m_ScaledMesh, nullptr).GetIfLoaded()) DeleteObject(copy);
    m_ScaledBy.reset();
}

void MeshRenderer::Render(int subMeshIndex, const ChannelAssigns& bindings) {
    if (Mesh* mesh = GetMeshUsedForRendering()) DrawMesh(bindings, *mesh, subMeshIndex);
}

AABB MeshRenderer::GetLocalAABB() {
    const Mesh* mesh = m_Mesh.Get();
    if (!mesh) return {};
    if (!IsStaticallyBatched()) return mesh->GetBounds();

    // The mesh of a batch also holds the parts of other renderers, so only the sub-meshes that the
    // slots draw count here. Bounds of the whole mesh would keep this renderer visible wherever
    // any part of the batch is.
    MinMaxBox ownPart;
    for (int slot = 0; slot < GetMaterialCount(); ++slot) {
        if (const SubMesh* subMesh = FindSubMesh(*mesh, GetSubsetIndex(slot)))
            ownPart.Encapsulate(subMesh->localAABB.ToMinMax());
    }
    return ownPart.IsEmpty() ? AABB() : AABB::FromMinMaxBox(ownPart);
}

int MeshRenderer::GetStaticBatchIndex() const {
    // Renderers of one batch link to the same mesh, so its instance ID serves as their common
    // number.
    return IsStaticallyBatched() && m_Mesh.Get() ? m_Mesh.Get()->GetInstanceID() : 0;
}

}  // namespace vexil
