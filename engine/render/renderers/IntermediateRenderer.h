#pragma once

#include "engine/render/renderers/BaseRenderer.h"

namespace vexil {

/// A sub-mesh to draw once, without a game object.
struct DrawRequest {
    PPtr<Mesh> mesh;
    PPtr<Material> material;
    Matrix4x4f matrix{};  ///< From the mesh to the world.
    int subMeshIndex = 0;
    int layer = 0;  ///< No camera sees one outside 0 to 31.
};

/// A request on its way through culling, lighting and sorting. Hand it to the scene for every camera of this frame, or
/// to one camera for its next render.
class IntermediateRenderer final : public BaseRenderer {
public:
    explicit IntermediateRenderer(const DrawRequest& request);

    int GetMaterialCount() const override { return 1; }
    PPtr<Material> GetMaterial(int) const override { return m_Request.material; }
    int GetSubsetIndex(int) const override { return m_Request.subMeshIndex; }

    void Render(int subMeshIndex, const ChannelAssigns& bindings) override;
    AABB GetWorldAABB() override;
    void GetTransformInfo(VisibleNode& node) override;

private:
    DrawRequest m_Request;
};

}  // namespace vexil
