/*
 * Draws one sub-mesh with its world matrix loaded, and brackets the draw with the device's fog
 * past the eye where the bounds call for it.
 */
#include "engine/render/loop/SingleDraw.h"

#include "engine/render/camera/DeviceMatrices.h"
#include "engine/render/renderers/BaseRenderer.h"

namespace vexil {

bool NeedsFogPastEye(const VisibleNode& node) {
    if (!GetGfxDevice().HasFog()) return false;
    const Matrix4x4f& view = GetGfxDevice().GetViewMatrix();
    const Vector3f backward = {view.Get(2, 0), view.Get(2, 1), view.Get(2, 2)};
    const AABB& bounds = node.sceneNode->bounds;
    // This is the largest camera-space z in the box, and z above 0 lies behind the eye: a center
    // at -3 with a reach of 5 gives 2, so the answer is true.
    return Dot(backward, bounds.m_Center) + Dot(Abs(backward), bounds.m_Extent) + view.Get(2, 3) > 0;
}

void DrawSingle(const VisibleNode& node, int subMeshIndex, const ChannelAssigns& bindings) {
    GfxDevice& device = GetGfxDevice();
    const bool hasFogPastEye = NeedsFogPastEye(node) && device.BeginFogPastEye();
    SetupObjectMatrix(node.worldMatrix, node.transformType);
    node.sceneNode->renderer.Render(subMeshIndex, bindings);
    if (hasFogPastEye) device.EndFogPastEye();
}

}  // namespace vexil
