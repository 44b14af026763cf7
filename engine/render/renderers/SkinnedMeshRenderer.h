#pragma once

#include <span>

#include "base/memory/FrameVector.h"
#include "engine/graphics/device/VBO.h"
#include "engine/mesh/MeshLink.h"
#include "engine/render/renderers/Renderer.h"

namespace vexil {

/// Draws a mesh that is bent by a skeleton of transforms.
///
/// The vertices are skinned on the CPU into a buffer of the renderer's own, in its space without scale, and only in
/// frames in which a camera sees it. Its bounds hold the mesh as it was modelled and the first pose, and grow with
/// the figure, unless it updates when off screen.
class SkinnedMeshRenderer final : public Renderer {
    VEXIL_CLASS(SkinnedMeshRenderer, Renderer)
    VEXIL_DECLARE_TRANSFER()

public:
    /// The quality that follows the quality settings.
    static constexpr int kAutomaticQuality = 0;

    static void InitializeClass();
    void Reset() override;
    void AwakeAfterLoad(AwakeMode mode) override;
    void Deactivate(DeactivateOperation operation) override;

    /// Once a frame, after `UpdateAllRenderers` and before the cameras.
    static void UpdateAllSkinnedRenderers();

    /// There must be one bone for each of the mesh's bind poses. Vertices of a missing one are not seen.
    void SetSkin(PPtr<Mesh> mesh, std::vector<PPtr<Transform>> bones);
    /// 1, 2 or 4 bones a vertex, or `kAutomaticQuality`.
    void SetQuality(int quality) { m_Quality = quality; }
    int GetBonesPerVertex() const;
    /// Skins in every frame, seen or not, and keeps the bounds around the pose.
    void SetUpdateWhenOffscreen(bool update);

    void Render(int subMeshIndex, const ChannelAssigns& bindings) override;
    AABB GetLocalAABB() override;
    AABB GetWorldAABB() override;
    void GetTransformInfo(VisibleNode& node) override;

private:
    void UpdateSceneState() override;
    void UpdateCachedMesh();
    bool IsDueEveryFrame() const;
    void UpdateSkinListMembership();

    /// Makes the buffer hold the present pose, with at least the `wanted` channels that the mesh has.
    void SkinNow(VertexChannelMask wanted);
    void RefillBuffers(Mesh& mesh, VertexChannelMask wanted);
    /// Empty if the bones cannot move the mesh.
    FrameVector<Matrix4x4f> GatherBoneMatrices(Mesh& mesh) const;

    void HandleBecameVisible();
    void HandleBecameInvisible() { m_IsVisible = false; }
    void HandleMeshModified() { m_IsMeshDirty = true; }

    PPtr<Mesh> m_Mesh;
    std::vector<PPtr<Transform>> m_Bones;
    int32_t m_Quality = kAutomaticQuality;
    bool m_UpdateWhenOffscreen = false;

    MeshLink m_CachedMesh{*this};
    std::vector<uint8_t> m_SourceVertices;  ///< The mesh's, laid out like the buffer's.
    VBO m_VertexBuffer{VBO::Mode::kStreaming};
    VertexChannelMask m_RequestedChannels = 0;  ///< Only grows, so that passes with different needs settle.
    AABB m_LocalBounds;                         ///< As measured.
    Vector3f m_BoundsScale = Vector3f::kOne;    ///< The figure's when they were.

    bool m_IsMeshDirty = true;  ///< The two buffers above do not hold the mesh as it is now.
    bool m_AreBoundsDirty = true;
    bool m_IsPoseStale = false;
    bool m_IsVisible = false;
    ListNode<SkinnedMeshRenderer> m_SkinListLink{this};
};

}  // namespace vexil
