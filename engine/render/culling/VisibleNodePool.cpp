/*
 * Hands visible nodes to the renderers that cameras see and takes them back between frames. A node
 * goes from the free list to a renderer, then to the detached list, and back to the free list only
 * at the end of Release, so a pointer in a camera's list does not come to mean another renderer
 * halfway through a frame.
 */
#include "engine/render/culling/VisibleNodePool.h"

#include <utility>

#include "engine/render/renderers/BaseRenderer.h"

namespace vexil {

VisibleNodePool& GetVisibleNodePool() {
    static VisibleNodePool pool;
    return pool;
}

VisibleNode& VisibleNodePool::EnsureVisibleNode(SceneNode& sceneNode) {
    if (!sceneNode.visibleNode) {
        if (m_Free.empty()) m_Free.push_back(&m_Nodes.emplace_back());
        sceneNode.visibleNode = m_Free.back();
        m_Free.pop_back();
        *sceneNode.visibleNode = {};
        sceneNode.visibleNode->sceneNode = &sceneNode;
    }
    VisibleNode& node = *sceneNode.visibleNode;
    node.wasSeenThisFrame = true;
    if (node.isStale) sceneNode.renderer.GetTransformInfo(node);
    return node;
}

bool VisibleNodePool::Detach(SceneNode& sceneNode) {
    VisibleNode* node = std::exchange(sceneNode.visibleNode, nullptr);
    if (!node) return false;
    node->sceneNode = nullptr;
    m_Detached.push_back(node);
    return node->isAnnounced;
}

void VisibleNodePool::Release(bool evenIfSeen) {
    // By index, because the scripts that hear of it may make more nodes.
    for (size_t i = 0; i < m_Nodes.size(); ++i) {
        SceneNode* sceneNode = m_Nodes[i].sceneNode;
        // The exchange stands first so that the mark is cleared even when all nodes are released.
        const bool stays = std::exchange(m_Nodes[i].wasSeenThisFrame, false) && !evenIfSeen;
        if (sceneNode && !stays && Detach(*sceneNode)) sceneNode->renderer.BecameInvisible();
    }
    m_Free.insert(m_Free.end(), m_Detached.begin(), m_Detached.end());
    m_Detached.clear();
}

}  // namespace vexil
