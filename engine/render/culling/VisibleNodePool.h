#pragma once

#include <deque>
#include <vector>

#include "engine/render/culling/SceneNode.h"

namespace vexil {

/// Owns all visible nodes. They never move, and their memory is never given back.
class VisibleNodePool {
public:
    /// The renderer's node, made if it has none, up to date and marked as seen. Runs no script.
    VisibleNode& EnsureVisibleNode(SceneNode& sceneNode);
    /// Takes its node from a renderer, and tells whether the renderer believes that it is visible.
    bool Detach(SceneNode& sceneNode);

    /// Between two frames: the renderers that no camera saw since the last call become invisible.
    void ReleaseInvisibleNodes() { Release(false); }
    void ReleaseAllVisibleNodes() { Release(true); }

private:
    void Release(bool evenIfSeen);

    std::deque<VisibleNode> m_Nodes;
    std::vector<VisibleNode*> m_Free;
    std::vector<VisibleNode*> m_Detached;  ///< May still be in a camera's list.
};

VisibleNodePool& GetVisibleNodePool();

}  // namespace vexil
