#pragma once

#include "base/math/Vector4.h"
#include "engine/object/PPtr.h"
#include "engine/render/culling/SceneNode.h"

namespace vexil {

class ChannelAssigns;
class Material;
class MaterialPropertyBlock;
class Mesh;

/// Something to draw, as the scene, the culler and the render loop see it: a `Renderer` component, or an
/// `IntermediateRenderer` that lasts one frame.
class BaseRenderer {
public:
    static constexpr int kNoLightmap = -1;

    BaseRenderer() = default;
    BaseRenderer(const BaseRenderer&) = delete;
    BaseRenderer& operator=(const BaseRenderer&) = delete;
    virtual ~BaseRenderer();

    // Materials. Each slot is drawn by itself; an empty one gets the default material.

    virtual int GetMaterialCount() const = 0;
    virtual PPtr<Material> GetMaterial(int slot) const = 0;
    /// The sub-mesh that a material slot draws.
    virtual int GetSubsetIndex(int slot) const = 0;
    /// The same for all renderers of one static batch; 0 for the others.
    virtual int GetStaticBatchIndex() const { return 0; }

    // Lightmaps.

    /// kNoLightmap, or an index into the level's `LightmapSettings`.
    int GetLightmapIndex() const { return m_LightmapIndex == kStoredNoLightmap ? kNoLightmap : m_LightmapIndex; }
    void SetLightmapIndex(int index);
    /// The scale (x, y) and offset (z, w) of the lightmap coordinates. A static batch has them baked in.
    Vector4f GetLightmapST() const;
    void SetLightmapTilingOffset(const Vector4f& tilingOffset) { m_LightmapTilingOffset = tilingOffset; }

    // Drawing.

    /// Draws one sub-mesh. The pass and the world matrix are set already, the latter as in `VisibleNode`.
    virtual void Render(int subMeshIndex, const ChannelAssigns& bindings) = 0;
    /// A mesh that the render loop may draw in place of calling `Render`, and so merge with others; or null.
    virtual Mesh* GetMeshUsedForRendering() { return nullptr; }
    /// Values of its own, which it lays over its materials; or null.
    virtual const MaterialPropertyBlock* GetPropertyBlock() const { return nullptr; }

    // Culling.

    virtual AABB GetWorldAABB() = 0;
    /// Fills in the matrix, the bounds and the wish for `WillRender`.
    virtual void GetTransformInfo(VisibleNode& node) = 0;
    SceneNode& GetSceneNode() { return m_SceneNode; }
    /// Whether a camera has seen it in this frame or the one before.
    bool HasVisibleNode() const { return m_SceneNode.visibleNode != nullptr; }

    /// All three may run scripts, which may destroy the renderer.
    virtual void BecameVisible() {}
    virtual void BecameInvisible() {}
    virtual void WillRender() {}

protected:
    static constexpr uint8_t kStoredNoLightmap = 255;

    SceneNode m_SceneNode{*this};
    Vector4f m_LightmapTilingOffset = {1, 1, 0, 0};
    uint8_t m_LightmapIndex = kStoredNoLightmap;
};

}  // namespace vexil
