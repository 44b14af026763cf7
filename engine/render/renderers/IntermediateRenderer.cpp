#include "engine/render/renderers/IntermediateRenderer.h"

#include "engine/graphics/device/GfxDevice.h"
#include "engine/mesh/Mesh.h"
#include "engine/render/renderers/SubMeshDrawing.h"

namespace vexil {

IntermediateRenderer::IntermediateRenderer(const DrawRequest& request) : m_Request(request) {
    m_SceneNode.layer = request.layer;
}

AABB IntermediateRenderer::GetWorldAABB() {
    const Mesh* mesh = m_Request.mesh.Dereference();
    return mesh ? mesh->GetBounds().Transform(m_Request.matrix) : AABB();
}

// The tests of lights allow a node's matrix no stretch or shear, and a request's may have both. So the node stays in
// world space, and Render loads the matrix itself.
void IntermediateRenderer::GetTransformInfo(VisibleNode& node) {
    node.localBounds = GetWorldAABB();
    node.isStale = false;
}

void IntermediateRenderer::Render(int subMeshIndex, const ChannelAssigns& bindings) {
    Mesh* mesh = m_Request.mesh.GetIfLoaded();
    if (!mesh) return;

    const Matrix4x4f& matrix = m_Request.matrix;
    const bool isMirrored = Dot(Cross(matrix.GetAxisX(), matrix.GetAxisY()), matrix.GetAxisZ()) < 0;
    GetGfxDevice().SetWorldMatrix(matrix);
    GetGfxDevice().SetWorldTransformFlags(NormalizationMode::kNormalize, isMirrored);
    DrawMesh(bindings, *mesh, subMeshIndex);
}

}  // namespace vexil
