/*
 * Takes a dying renderer out of the scene and the pool of visible nodes, and keeps its lightmap
 * index in one byte.
 */
#include "engine/render/renderers/BaseRenderer.h"

#include "base/Log.h"
#include "engine/render/culling/Scene.h"
#include "engine/render/culling/VisibleNodePool.h"

namespace vexil {

BaseRenderer::~BaseRenderer() {
    if (m_SceneNode.scene) m_SceneNode.scene->RemoveRenderer(m_SceneNode);
    GetVisibleNodePool().Detach(m_SceneNode);
}

void BaseRenderer::SetLightmapIndex(int index) {
    if (index < kNoLightmap || index > kStoredNoLightmap) {
        LogError("Lightmap index must be less than 256");
        index = kNoLightmap;
    }
    // The cast turns -1 into 255, which GetLightmapIndex reads back as kNoLightmap.
    m_LightmapIndex = static_cast<uint8_t>(index);
}

Vector4f BaseRenderer::GetLightmapST() const {
    return GetStaticBatchIndex() != 0 ? Vector4f{1, 1, 0, 0} : m_LightmapTilingOffset;
}

}  // namespace vexil
