/*
 * Keeps a list of points and the look of a ribbon, and hands both to DrawLineStrip when rendered.
 * A setter that changes something calls TransformChanged, because the bounds are worked out from
 * the points, the widths and the choice of space. Rendering and world bounds both take their
 * matrix from GetPointsToWorld, so they agree on where the points are. A line of fewer than two
 * points is hidden through SetVisible.
 */
#include "engine/render/renderers/LineRenderer.h"

#include "base/Log.h"
#include "engine/object/DefineTransfer.h"
#include "engine/scene/Transform.h"

namespace vexil {

template <class Pass>
void LineRenderer::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Positions, "m_Positions", kMetaSimple);
    // The gradient pointer is not among these fields, so it is neither saved nor loaded.
    transfer.TransferField("m_Parameters", "LineParameters", &m_Parameters, kMetaSimple, [&] {
        transfer.Transfer(m_Parameters.startWidth, "startWidth", kMetaSimple);
        transfer.Transfer(m_Parameters.endWidth, "endWidth", kMetaSimple);
        transfer.Transfer(m_Parameters.m_StartColor, "m_StartColor", kMetaSimple);
        transfer.Transfer(m_Parameters.m_EndColor, "m_EndColor", kMetaSimple);
    });
    transfer.Transfer(m_UseWorldSpace, "m_UseWorldSpace");
}
VEXIL_DEFINE_TRANSFER(LineRenderer)

void LineRenderer::Reset() {
    m_UseWorldSpace = true;
    m_Positions = {Vector3f::kZero, Vector3f::kZAxis};
    m_Parameters = {};
}

void LineRenderer::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    // The flag itself is not stored, so it is set anew from the number of loaded points.
    SetVisible(m_Positions.size() > 1);
}

void LineRenderer::SetVertexCount(int count) {
    // Each point becomes at least two vertices, which 16-bit indices must reach.
    constexpr int kMostPoints = 32500;
    if (count > kMostPoints)
        return LogError("LineRenderer.SetVertexCount is too large. A line may not have more than 32500 points.",
                        GetInstanceID());
    m_Positions.resize(std::max(count, 0));
    TransformChanged();
    SetVisible(count > 1);
}

void LineRenderer::SetPosition(int index, const Vector3f& position) {
    if (index < 0 || index >= std::ssize(m_Positions)) {
        LogError("LineRenderer.SetPosition index out of bounds!", GetInstanceID());
        return;
    }
    m_Positions[index] = position;
    TransformChanged();
}

void LineRenderer::SetParameters(const LineParameters& parameters) {
    m_Parameters = parameters;
    TransformChanged();
}

void LineRenderer::SetUseWorldSpace(bool use) {
    m_UseWorldSpace = use;
    TransformChanged();
}

void LineRenderer::Render(int, const ChannelAssigns& bindings) {
    DrawLineStrip(m_Parameters, GetPointsToWorld(), m_Positions, bindings);
}

AABB LineRenderer::GetLocalAABB() {
    const Matrix4x4f fromWorld = FindComponent<Transform>()->GetWorldToLocalMatrix();
    // Points in world space are brought back to the transform, while local ones stay as they are.
    // The width is in world units either way, so the second matrix does not depend on the flag.
    return GetBounds(m_UseWorldSpace ? fromWorld : Matrix4x4f::kIdentity, fromWorld);
}

Matrix4x4f LineRenderer::GetPointsToWorld() const {
    return m_UseWorldSpace ? Matrix4x4f::kIdentity : FindComponent<Transform>()->GetLocalToWorldMatrixCopy();
}

AABB LineRenderer::GetBounds(const Matrix4x4f& fromPoints, const Matrix4x4f& fromWorld) const {
    MinMaxBox box;
    for (const Vector3f& position : m_Positions) box.Encapsulate(fromPoints.MultiplyPoint3(position));
    if (box.IsEmpty()) return {};

    // The ribbon turns with the camera, so its edge may lie anywhere on a sphere around each point.
    float radius = std::max(std::abs(m_Parameters.startWidth), std::abs(m_Parameters.endWidth)) / 2;
    // Two points make no corner, so half the width is enough. With more, a width of 2 gives a
    // radius of 2.5 instead of 1.
    if (m_Positions.size() > 2) radius *= kLongestMitre;
    AABB bounds = AABB::FromMinMaxBox(box);
    for (int axis = 0; axis < 3; ++axis) {
        // A world sphere sent through the matrix reaches its radius times the length of a row
        // along that row's axis. Under a transform scaled by 2 the rows of fromWorld have length
        // 0.5, so a radius of 1 adds 0.5.
        bounds.m_Extent[axis] +=
            radius * Magnitude(Vector3f{fromWorld.Get(axis, 0), fromWorld.Get(axis, 1), fromWorld.Get(axis, 2)});
    }
    return bounds;
}

}  // namespace vexil
