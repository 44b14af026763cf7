/*
 * Turns a mesh and its bones into posed vertices and bounds. Changes of mesh, visibility or
 * settings mostly set flags, and `SkinNow` acts on them. It is called by the frame's walk over the
 * skin list, by `Render` when the buffer lacks something, and by `GetLocalAABB` when the bounds
 * must be measured. It refills the buffer and its unskinned copy if need be, gathers the bones'
 * matrices, and skins from the copy into the buffer.
 */
#include "engine/render/renderers/SkinnedMeshRenderer.h"

#include "base/Log.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/mesh/Mesh.h"
#include "engine/mesh/Skinning.h"
#include "engine/object/DefineTransfer.h"
#include "engine/render/renderers/SubMeshDrawing.h"
#include "engine/scene/Transform.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"
#include "engine/settings/QualitySettings.h"

namespace vexil {
namespace {

/// Those that may be due in this frame; the others leave when their turn comes.
List<SkinnedMeshRenderer> gSkinList;

// Scales about the origin, not the box's centre: a box centred at x = 1 is centred at x = 2 after
// a scale of 2.
AABB ScaleBounds(const AABB& bounds, const Vector3f& scale) {
    return bounds.Transform3x3(Matrix3x3f().SetScale(scale));
}

void NormalizeNormals(VBO& buffer) {
    const VertexChannelMask channels = buffer.GetChannelMask();
    // Past this check the vertex has at least a normal, so the stride that is divided by is not 0.
    if (!(channels & ChannelBit(kChannelNormal))) return;
    const size_t stride = GetVertexByteSize(channels);
    const int count = static_cast<int>(buffer.GetVertexData().size() / stride);
    const std::span<uint8_t> bytes = buffer.MapVertexStreams(channels, count);
    // Steps from normal to normal through interleaved vertices: with the normal at byte 12 of a
    // 24-byte vertex it visits bytes 12, 36, 60 and so on.
    for (size_t i = GetChannelOffset(channels, kChannelNormal); i < bytes.size(); i += stride) {
        Vector3f& normal = reinterpret_cast<Vector3f&>(bytes[i]);
        normal = NormalizeSafe(normal);
    }
    buffer.UnmapVertexStreams();
}

}  // namespace

template <class TransferFunction>
void SkinnedMeshRenderer::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(2);
    transfer.Transfer(m_Quality, "m_Quality", kMetaSimple);
    transfer.Transfer(m_UpdateWhenOffscreen, "m_UpdateWhenOffscreen", kMetaSimple);
    transfer.Align();
    transfer.Transfer(m_Mesh, "m_Mesh");
    transfer.Transfer(m_Bones, "m_Bones", kMetaHidden);
}
VEXIL_DEFINE_TRANSFER(SkinnedMeshRenderer)

void SkinnedMeshRenderer::InitializeClass() {
    using Self = SkinnedMeshRenderer;
    RegisterMessageMethod<Self, &Self::HandleBecameVisible>(messages::kOnBecameVisible);
    RegisterMessageMethod<Self, &Self::HandleBecameInvisible>(messages::kOnBecameInvisible);
    RegisterMessageMethod<Self, &Self::HandleMeshModified>(messages::kOnDidModifyMesh);
}

void SkinnedMeshRenderer::Reset() {
    m_Quality = kAutomaticQuality;
    m_UpdateWhenOffscreen = false;
}

void SkinnedMeshRenderer::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    UpdateCachedMesh();
}

void SkinnedMeshRenderer::Deactivate(DeactivateOperation operation) {
    // Leaves the list before the base class takes over, since leaving the scene runs scripts, and
    // those may destroy the renderer.
    m_SkinListLink.RemoveFromList();
    Super::Deactivate(operation);
}

void SkinnedMeshRenderer::UpdateSceneState() {
    UpdateSkinListMembership();
    Super::UpdateSceneState();
}

void SkinnedMeshRenderer::SetSkin(PPtr<Mesh> mesh, std::vector<PPtr<Transform>> bones) {
    m_Mesh = mesh;
    m_Bones = std::move(bones);
    // Comes after the bones are stored, because it may skin at once to measure the bounds.
    UpdateCachedMesh();
}

void SkinnedMeshRenderer::UpdateCachedMesh() {
    if (!m_CachedMesh.Set(m_Mesh.Dereference())) return;
    m_IsMeshDirty = m_AreBoundsDirty = true;
    // Measured now, before an animation leaves the skeleton in a pose that says little about the others.
    if (!IsPersistent()) GetLocalAABB();
}

int SkinnedMeshRenderer::GetBonesPerVertex() const {
    // Looked up at each skinning, so a change of the quality settings shows with the next one. A
    // quality of 2 gives 2 whatever they say; 0 gives their `blendWeights`.
    return m_Quality != kAutomaticQuality ? m_Quality : GetQualitySettings().GetCurrent().blendWeights;
}

void SkinnedMeshRenderer::SetUpdateWhenOffscreen(bool update) {
    // The last pose alone would say little about those that are to come.
    m_AreBoundsDirty |= m_UpdateWhenOffscreen && !update;
    m_UpdateWhenOffscreen = update;
    // After switching off, the dirty bounds keep an unseen renderer in the list for one more
    // skinning, which measures them; at its next turn it drops out.
    UpdateSkinListMembership();
}

void SkinnedMeshRenderer::HandleBecameVisible() {
    m_IsVisible = true;
    UpdateSkinListMembership();
    // Culling comes after this frame's walk over the skin list, which passed over a renderer that
    // was out of sight. The flag makes `Render` skin it before it is first drawn.
    if (!m_UpdateWhenOffscreen) m_IsPoseStale = true;
}

bool SkinnedMeshRenderer::IsDueEveryFrame() const {
    // Dirty bounds count even when nobody looks: culling needs them to find out whether the
    // renderer can be seen at all.
    return (m_UpdateWhenOffscreen || m_IsVisible || m_AreBoundsDirty) && GetEnabled() && IsActive();
}

void SkinnedMeshRenderer::UpdateSkinListMembership() {
    if (!IsDueEveryFrame()) {
        m_SkinListLink.RemoveFromList();
    } else if (!m_SkinListLink.IsInList()) {
        gSkinList.push_back(m_SkinListLink);
    }
}

void SkinnedMeshRenderer::UpdateAllSkinnedRenderers() {
    for (auto next = gSkinList.begin(); next != gSkinList.end();) {
        SkinnedMeshRenderer& renderer = *next;
        // Advanced before the membership is updated, which may take the current node out of the
        // list.
        ++next;
        // Becoming invisible just clears a flag, so this is where such a renderer leaves the list.
        renderer.UpdateSkinListMembership();
        if (renderer.m_SkinListLink.IsInList()) renderer.SkinNow(0);
    }
}

void SkinnedMeshRenderer::RefillBuffers(Mesh& mesh, VertexChannelMask wanted) {
    // Compares with what was asked for, not with what the mesh has; otherwise a channel that the
    // mesh lacks would cause a refill at every pass that wants it.
    if (!m_IsMeshDirty && (wanted & ~m_RequestedChannels) == 0) return;
    m_IsMeshDirty = false;
    // Positions are added even if `wanted` is 0, as in the walk over the list, for without them
    // there would be nothing to skin or measure.
    m_RequestedChannels |= wanted | ChannelBit(kChannelPosition);

    const VertexStreamData source = mesh.GetVertexStreamSource(m_RequestedChannels);
    m_VertexBuffer.UpdateVertexData(source);
    m_VertexBuffer.UpdateIndexData(source);
    const std::span<const uint8_t> unskinned = m_VertexBuffer.GetVertexData();
    // Copied before the first skinning overwrites the buffer. Every pose starts from this copy;
    // starting from the buffer would bend vertices that are already bent.
    m_SourceVertices.assign(unskinned.begin(), unskinned.end());
}

FrameVector<Matrix4x4f> SkinnedMeshRenderer::GatherBoneMatrices(Mesh& mesh) const {
    if (m_Bones.empty()) return {};

    // Vertices of a bone that is gone shrink to a point, and so are not seen.
    Matrix4x4f gone;
    // A scale of 0 takes every point to the translation. That is the renderer's own position, so
    // the lost vertices do not stretch the bounds to some far place.
    gone.SetTranslate(FindComponent<Transform>()->GetPosition()).Scale(Vector3f::kZero);
    FrameVector<Matrix4x4f> matrices(m_Bones.size(), gone);
    for (size_t i = 0; i < m_Bones.size(); ++i) {
        if (const Transform* bone = m_Bones[i].Dereference()) bone->GetLocalToWorldMatrix(matrices[i]);
    }
    if (m_Bones.size() != mesh.GetBindPoses().size()) {
        LogError("Number of bind poses doesn't match number of bones in skinned mesh.", GetInstanceID());
        return {};
    }
    // Weights refer to bones by index, so with too few matrices the skinning would read past the
    // end of the array.
    if (m_Bones.size() < mesh.GetRequiredBoneCount()) {
        LogError("The skinned mesh has weights for bones that it doesn't have.", GetInstanceID());
        return {};
    }
    return matrices;
}

void SkinnedMeshRenderer::SkinNow(VertexChannelMask wanted) {
    // Cleared before the bones are tried, so that bones which fail are not gathered again for each
    // sub-mesh drawn in this frame.
    m_IsPoseStale = false;
    Mesh* mesh = m_CachedMesh.Get();
    const Transform* transform = FindComponent<Transform>();
    FrameVector<Matrix4x4f> boneMatrices;
    if (transform && mesh && !mesh->GetGeometry().skin.empty()) {
        RefillBuffers(*mesh, wanted);
        boneMatrices = GatherBoneMatrices(*mesh);
    }
    if (boneMatrices.empty()) {
        m_LocalBounds = {};
        return;
    }

    const bool measures = m_AreBoundsDirty || m_UpdateWhenOffscreen;
    const VertexChannelMask channels = m_VertexBuffer.GetChannelMask();
    // The root matrix undoes position and rotation but not scale, so the scale that the bones
    // bring stays in the vertices. If they inherit a scale of 2, a vertex modelled 1 unit from the
    // origin ends up 2 units away.
    RunSkinningJob({
        .rootMatrix = transform->GetInverseWorldTRMatrix(),
        .boneMatrices = boneMatrices,
        .bindPoses = mesh->GetBindPoses(),
        .skin = mesh->GetSkinInfluence(GetBonesPerVertex()),
        .channels = channels,
        .input = m_SourceVertices.data(),
        .output = m_VertexBuffer.MapVertexStreams(channels, static_cast<int>(mesh->GetVertexCount())).data(),
        .vertexCount = mesh->GetVertexCount(),
        .bounds = measures ? &m_LocalBounds : nullptr,
    });
    m_VertexBuffer.UnmapVertexStreams();

    m_AreBoundsDirty = false;
    // Without a measurement the bounds are as they were, and the scene node need not be
    // invalidated.
    if (!measures) return;
    m_BoundsScale = transform->GetLossyScale();
    if (!m_UpdateWhenOffscreen) {
        // The first pose may be smaller than those that follow, so the one that it was modelled in counts too.
        MinMaxBox box = m_LocalBounds.ToMinMax();
        // The mesh's bounds have no scale yet, while the measured ones do. At a scale of 2,
        // modelled bounds from -0.6 to 0.8 become -1.2 to 1.6; joined with a measured -1 to 1 they
        // give -1.2 to 1.6.
        box.Encapsulate(ScaleBounds(mesh->GetBounds(), m_BoundsScale).ToMinMax());
        m_LocalBounds = AABB::FromMinMaxBox(box);
    }
    TransformChanged();
}

void SkinnedMeshRenderer::Render(int subMeshIndex, const ChannelAssigns& bindings) {
    const VertexChannelMask wanted = bindings.GetSourceMask();
    // The walk over the list asks for no channels, so the first pass that wants normals, say,
    // skins again here. From then on they are among the requested channels, and the walk provides
    // them too.
    if (m_IsPoseStale || m_IsMeshDirty || (wanted & ~m_RequestedChannels) != 0) SkinNow(wanted);
    // GL normalises them for the light only, not for texture coordinates made from them.
    if (GetGfxDevice().GetNormalTexGenUnits() != 0) NormalizeNormals(m_VertexBuffer);
    // A mesh without weights never reaches the buffer. After any other failure the buffer shows what it last held.
    if (m_CachedMesh.Get() && !m_IsMeshDirty)
        DrawMeshSubMesh(m_VertexBuffer, *m_CachedMesh.Get(), bindings, subMeshIndex);
}

AABB SkinnedMeshRenderer::GetLocalAABB() {
    const Transform* transform = FindComponent<Transform>();
    if (!transform) return {};  // Damaged data may hold a renderer without a game object.

    const Vector3f scale = transform->GetLossyScale();
    // Bounds that were measured at a scale of 0 cannot be scaled up again.
    for (int axis = 0; axis < 3; ++axis) m_AreBoundsDirty |= m_BoundsScale[axis] == 0 && scale[axis] != 0;
    if (m_AreBoundsDirty) SkinNow(0);

    Vector3f growth = Vector3f::kOne;
    for (int axis = 0; axis < 3; ++axis) {
        // Bounds measured at a scale of 2 and used at 3 grow by 1.5, so a half-width of 4 becomes
        // 6. An axis measured at 0 keeps a growth of 1, which avoids a division by 0.
        if (m_BoundsScale[axis] != 0) growth[axis] = scale[axis] / m_BoundsScale[axis];
    }
    return ScaleBounds(m_LocalBounds, growth);
}

AABB SkinnedMeshRenderer::GetWorldAABB() {
    const Transform& transform = *FindComponent<Transform>();
    // The local bounds include the scale already; a full world matrix would apply it twice.
    return GetLocalAABB().TransformByPose(transform.GetRotation(), transform.GetPosition());
}

void SkinnedMeshRenderer::GetTransformInfo(VisibleNode& node) {
    Super::GetTransformInfo(node);
    // The scale is in the vertices. It and the blending change the length of normals, which this kind has normalised.
    const uint32_t kind = FindComponent<Transform>()->GetWorldTRMatrixAndKind(node.worldMatrix);
    // A mirrored figure has its triangles wound the other way round, which a matrix without scale
    // cannot show, so that bit is kept from the transform.
    node.transformType = (kind & kScaleNegative) | kScaleNonUniform;
    node.inverseScale = 1;
    node.localBounds = GetLocalAABB();
}

}  // namespace vexil
