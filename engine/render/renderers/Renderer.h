#pragma once

#include "base/math/Quaternion.h"
#include "engine/render/renderers/BaseRenderer.h"
#include "engine/scene/Component.h"

namespace vexil {

class Renderer;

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
class Renderer : public Component, public BaseRenderer {
    VEXIL_ABSTRACT_CLASS(Renderer, Component)
    VEXIL_DECLARE_TRANSFER()

public:
    struct RenderMatrices {
        Matrix4x4f world;
        Matrix4x4f worldToLocal;  ///< Undoes the position and the rotation, not the scale.
    };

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

    // Materials.

    int GetMaterialCount() const final { return static_cast<int>(m_Materials.size()); }
    void SetMaterialCount(int count);
    PPtr<Material> GetMaterial(int slot) const final { return m_Materials[slot]; }
    /// Adds slots if need be.
    void SetMaterial(PPtr<Material> material, int slot);
    /// Makes the slot's material a private copy, unless it is one, so that it can be changed for this renderer alone.
    Material& GetAndAssignInstantiatedMaterial(int slot);

    // Static batches: renderers that share one combined mesh, in the space of a common root.

    void SetStaticBatch(std::vector<uint32_t> subMeshOfSlot, PPtr<Transform> root);
    bool IsStaticallyBatched() const { return !m_SubsetIndices.empty(); }
    int GetSubsetIndex(int slot) const final;

    // Where it is drawn: at its own transform or, in a static batch, at the batch's root.

    std::pair<Vector3f, Quaternionf> GetWorldPositionAndRotation() const;
    /// As a camera last saw it, which one must have: see `HasVisibleNode`. Without the scale if that is not uniform.
    const Matrix4x4f& GetWorldMatrix() const { return m_SceneNode.visibleNode->worldMatrix; }
    RenderMatrices GetRenderMatrices() const;

    // For culling.

    virtual AABB GetLocalAABB() = 0;
    AABB GetWorldAABB() override;
    void GetTransformInfo(VisibleNode& node) override;

    /// Both tell the observer and the scripts.
    void BecameVisible() final;
    void BecameInvisible() final;
    /// Sends "OnWillRenderObject".
    void WillRender() final;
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
    /// Runs scripts, which may destroy the renderer.
    void RemoveFromScene();
    /// The bounds or the matrix are no longer what they were.
    void TransformChanged() { m_SceneNode.Invalidate(); }

    /// The transform that the geometry is relative to; null for world space.
    Transform* GetRenderTransform() const;

private:
    void LayerChanged();
    void UpdateSubsetIndices();
    std::vector<PPtr<Material>> ListMaterialsForCopies() const;

    bool m_Enabled = true;
    bool m_CastShadows = true;
    bool m_ReceiveShadows = true;
    std::vector<PPtr<Material>> m_Materials;
    std::vector<uint32_t> m_SubsetIndices;
    PPtr<Transform> m_StaticBatchRoot;

    bool m_HasSomethingToDraw;
    ListNode<Renderer> m_UpdateLink{this};
    RendererObserver* m_Observer = nullptr;
};

}  // namespace vexil
