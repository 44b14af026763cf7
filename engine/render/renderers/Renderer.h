#pragma once

#include "base/math/Vector4.h"
#include "engine/object/PPtr.h"
#include "engine/render/culling/SceneNode.h"
#include "engine/scene/Component.h"

namespace vexil {

class ChannelAssigns;
class Material;

/// Follows whether a renderer is seen. An animation does, to rest while nobody looks.
class RendererObserver {
public:
    virtual void RendererBecameVisible() = 0;
    virtual void RendererBecameInvisible() = 0;
    virtual void RendererWillBeDeleted(Renderer& renderer) = 0;

protected:
    ~RendererObserver() = default;
};

/// A component that draws something with one or more materials.
///
/// It is in the scene while it is enabled, its game object is active and it has something to draw. It leaves at once,
/// but joins only with the next `UpdateAllRenderers`.
class Renderer : public Component {
    VEXIL_ABSTRACT_CLASS(Renderer, Component)
    VEXIL_DECLARE_TRANSFER()

public:
    static constexpr int kNoLightmap = -1;

    ~Renderer() override;

    static void InitializeClass();
    void ResetWithContext() override { SetMaterialCount(1); }
    void CheckConsistency() override { UpdateSubsetIndices(); }
    void AwakeAfterLoad(AwakeMode mode) override;
    void Deactivate(DeactivateOperation operation) override;
    void SupportedMessagesDidChange(uint32_t mask) override;

    /// Once a frame, before the cameras: runs `UpdateSceneState` of those that asked for it.
    static void UpdateAllRenderers();

    bool GetEnabled() const { return m_Enabled; }
    void SetEnabled(bool enabled);
    /// Both are stored, but nothing casts shadows.
    void SetCastShadows(bool cast) { m_CastShadows = cast; }
    void SetReceiveShadows(bool receive) { m_ReceiveShadows = receive; }

    // Materials. Each slot is drawn by itself; an empty one gets the default material.

    int GetMaterialCount() const { return static_cast<int>(m_Materials.size()); }
    void SetMaterialCount(int count);
    PPtr<Material> GetMaterial(int slot) const { return m_Materials[slot]; }
    /// Adds slots if need be.
    void SetMaterial(PPtr<Material> material, int slot);
    /// Makes the slot's material a private copy, unless it is one, so that it can be changed for this renderer alone.
    Material& GetAndAssignInstantiatedMaterial(int slot);

    // Lightmaps.

    /// kNoLightmap, or an index into the level's `LightmapSettings`.
    int GetLightmapIndex() const { return m_LightmapIndex == kStoredNoLightmap ? kNoLightmap : m_LightmapIndex; }
    void SetLightmapIndex(int index);
    /// The scale (x, y) and offset (z, w) of the lightmap coordinates. A static batch has them baked in.
    Vector4f GetLightmapST() const;
    void SetLightmapTilingOffset(const Vector4f& tilingOffset) { m_LightmapTilingOffset = tilingOffset; }

    // Static batches: renderers that share one combined mesh, in the space of a common root.

    void SetStaticBatch(std::vector<uint32_t> subMeshOfSlot, PPtr<Transform> root);
    bool IsStaticallyBatched() const { return !m_SubsetIndices.empty(); }
    /// The sub-mesh that a material slot draws.
    int GetSubsetIndex(int slot) const;
    /// The same for all renderers of one batch; 0 for the others.
    virtual int GetStaticBatchIndex() const { return 0; }

    // For culling and drawing.

    /// Draws one sub-mesh. The pass and the world matrix are set already.
    virtual void Render(int subMeshIndex, const ChannelAssigns& bindings) = 0;
    /// Writes values of its own into the slot's material, and tells whether it did.
    virtual bool ApplyCustomProperties(Material&) { return false; }
    virtual AABB GetLocalAABB() = 0;
    virtual AABB GetWorldAABB();
    /// Fills in the matrix, the bounds and the wish for "OnWillRenderObject".
    virtual void GetTransformInfo(VisibleNode& node);
    SceneNode& GetSceneNode() { return m_SceneNode; }

    /// Whether a camera has seen it in this frame or the one before.
    bool HasVisibleNode() const { return m_SceneNode.visibleNode != nullptr; }
    /// Both tell the observer and the scripts, which may destroy the renderer.
    void BecameVisible();
    void BecameInvisible();
    RendererObserver* GetVisibilityObserver() const { return m_Observer; }
    void SetVisibilityObserver(RendererObserver* observer) { m_Observer = observer; }

protected:
    explicit Renderer(bool hasSomethingToDraw = true) : m_HasSomethingToDraw(hasSomethingToDraw) {}

    /// Whether it has something to draw. Leaving the scene runs scripts, which may destroy the renderer.
    void SetVisible(bool visible);
    bool ShouldBeInScene() const { return m_Enabled && m_HasSomethingToDraw && IsActive(); }

    /// Asks for one call of `UpdateSceneState`. Asked from within that call, it comes in the next frame.
    void SetInUpdateList(bool listed);
    /// Joins the scene if it should be there.
    virtual void UpdateSceneState();
    /// The bounds or the matrix are no longer what they were.
    void TransformChanged() { m_SceneNode.Invalidate(); }

    /// The transform that the geometry is relative to; null for world space.
    Transform* GetRenderTransform() const;

private:
    static constexpr uint8_t kStoredNoLightmap = 255;

    void RemoveFromScene();
    void LayerChanged();
    void UpdateSubsetIndices();

    bool m_Enabled = true;
    bool m_CastShadows = true;
    bool m_ReceiveShadows = true;
    uint8_t m_LightmapIndex = kStoredNoLightmap;
    Vector4f m_LightmapTilingOffset = {1, 1, 0, 0};
    std::vector<PPtr<Material>> m_Materials;
    std::vector<uint32_t> m_SubsetIndices;
    PPtr<Transform> m_StaticBatchRoot;

    bool m_HasSomethingToDraw;
    SceneNode m_SceneNode{*this};
    ListNode<Renderer> m_UpdateLink{this};
    RendererObserver* m_Observer = nullptr;
};

}  // namespace vexil
