#pragma once

#include "engine/render/renderers/LineStrip.h"
#include "engine/render/renderers/Renderer.h"

namespace vexil {

/// Draws a ribbon through a list of points, facing the camera.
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
    void SetParameters(const LineParameters& parameters);

    void Render(int subMeshIndex, const ChannelAssigns& bindings) override;
    AABB GetLocalAABB() override;
    AABB GetWorldAABB() override { return GetBounds(GetPointsToWorld(), Matrix4x4f::kIdentity); }

private:
    Matrix4x4f GetPointsToWorld() const;
    /// In a space to which the matrices lead. The width is measured in the world.
    AABB GetBounds(const Matrix4x4f& fromPoints, const Matrix4x4f& fromWorld) const;

    std::vector<Vector3f> m_Positions;
    LineParameters m_Parameters;
    bool m_UseWorldSpace = true;
};

}  // namespace vexil
