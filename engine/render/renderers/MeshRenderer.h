#pragma once

#include <memory>

#include "engine/mesh/MeshFilter.h"
#include "engine/mesh/MeshLink.h"
#include "engine/render/renderers/Renderer.h"

namespace vexil {

class MaterialPropertyBlock;

/// Draws the mesh of the `MeshFilter` beside it, one sub-mesh for each material slot.
class MeshRenderer final : public Renderer, public MeshConsumer {
    VEXIL_CLASS(MeshRenderer, Renderer)

public:
    MeshRenderer();
    ~MeshRenderer() override;

    static void InitializeClass();
    void AwakeAfterLoad(AwakeMode mode) override;

    PPtr<Mesh> GetSharedMesh() const override { return m_SharedMesh; }
    void SetSharedMesh(PPtr<Mesh> mesh) override;
    /// Null removes it.
    void SetPropertyBlock(std::unique_ptr<MaterialPropertyBlock> block);

    /// The shared mesh or, under a scale that is not uniform, a copy that has the scale in its vertices. The device
    /// could not light such a mesh correctly from a matrix. Null without a mesh.
    Mesh* GetMeshUsedForRendering() override;

    void Render(int subMeshIndex, const ChannelAssigns& bindings) override;
    const MaterialPropertyBlock* GetPropertyBlock() const override { return m_PropertyBlock.get(); }
    AABB GetLocalAABB() override;
    int GetStaticBatchIndex() const override;

private:
    void OnTransformChanged(int32_t changes);
    void OnMeshChanged();
    void UpdateScaledMesh();
    void DestroyScaledMesh();

    PPtr<Mesh> m_SharedMesh;
    MeshLink m_Mesh{*this};
    std::unique_ptr<MaterialPropertyBlock> m_PropertyBlock;

    PPtr<Mesh> m_ScaledMesh;
    std::optional<Matrix4x4f> m_ScaledBy;  ///< Absent when the copy must be made anew whatever the scale.
    bool m_IsScaleStale = true;
};

}  // namespace vexil
