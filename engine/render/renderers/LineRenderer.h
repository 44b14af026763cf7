#pragma once

#include "engine/render/renderers/LineStrip.h"
#include "engine/render/renderers/Renderer.h"

namespace vexil {

/// Draws a ribbon through a list of points, facing the camera. Its bounds are those of the points, without the width.
class LineRenderer final : public Renderer {
    VEXIL_CLASS(LineRenderer, Renderer)
    VEXIL_DECLARE_TRANSFER()

public:
    LineRenderer() : Renderer(false) {}

    void Reset() override;
    void AwakeAfterLoad(AwakeMode mode) override;

    /// New points lie at the origin; a negative count means none.
    void SetVertexCount(int count);
    void SetPosition(int index, const Vector3f& position);
    /// Otherwise the points are relative to the transform.
    void SetUseWorldSpace(bool use);
    LineParameters& GetParameters() { return m_Parameters; }

    void Render(int subMeshIndex, const ChannelAssigns& bindings) override;
    AABB GetLocalAABB() override;
    AABB GetWorldAABB() override { return GetBounds(GetPointsToWorld()); }

private:
    Matrix4x4f GetPointsToWorld() const;
    AABB GetBounds(const Matrix4x4f& transform) const;

    std::vector<Vector3f> m_Positions;
    LineParameters m_Parameters;
    bool m_UseWorldSpace = true;
};

}  // namespace vexil
