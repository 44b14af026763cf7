/*
 * Fills a camera's visible list from the scene and then notifies the renderers in it. Those calls
 * may run scripts that empty the list or start another cull, so the loops and the culling flag
 * allow for both. All cullers are linked in one list, through which they can be emptied together.
 */
#include "engine/render/culling/Culler.h"

#include <utility>

#include "base/Log.h"
#include "engine/render/culling/Scene.h"
#include "engine/render/culling/VisibleNodePool.h"
#include "engine/render/renderers/BaseRenderer.h"

namespace vexil {
namespace {

constexpr const char* kFlushWhileRendering =
    "Flushing Culler but we havent completed rendering. Are you setting material.shader inside of a Render call?";

List<Culler> gCullers;

}  // namespace

Culler::Culler() {
    gCullers.push_back(m_Link);
}

void Culler::Cull(const CullParameters& parameters) {
    // A nested call returns here without resetting the flag, which still belongs to the outer one.
    if (std::exchange(m_IsCulling, true)) {
        LogError("Recursive culling with the same camera is not possible");
        return;
    }
    const RenderingInProgress rendering;
    m_Visible.clear();
    if (parameters.cullingMask != 0) GetScene().Cull(parameters, m_Visible);
    NotifyRenderers();
    m_IsCulling = false;
}

// By index, because a script may disable the camera, which empties the list.
void Culler::NotifyRenderers() {
    for (size_t i = 0; i < m_Visible.size(); ++i) {
        VisibleNode& node = *m_Visible[i];
        if (node.sceneNode && !std::exchange(node.isAnnounced, true)) node.sceneNode->renderer.BecameVisible();
    }
    // A second loop, so that WillRender starts after the whole list has been announced.
    for (size_t i = 0; i < m_Visible.size(); ++i) {
        const VisibleNode& node = *m_Visible[i];
        if (node.sceneNode && node.wantsWillRender) node.sceneNode->renderer.WillRender();
    }
}

void Culler::Flush() {
    if (RenderingInProgress::IsActive() && !m_Visible.empty()) LogError(kFlushWhileRendering);
    Clear();
}

void FlushAllCullers() {
    if (RenderingInProgress::IsActive()) LogError(kFlushWhileRendering);
    // The lists hold plain pointers to nodes, so they are emptied before the pool takes the nodes
    // back.
    for (Culler& culler : gCullers) culler.Clear();
    GetVisibleNodePool().ReleaseAllVisibleNodes();
}

}  // namespace vexil
