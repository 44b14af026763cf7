#pragma once

#include <optional>

#include "base/containers/List.h"
#include "base/math/AABB.h"
#include "base/math/Matrix4x4.h"

namespace vexil {

class BaseRenderer;
class Scene;
struct SceneNode;

/// What drawing needs of a renderer, kept for as long as some camera sees it.
///
/// Scripts run in the middle of culling and may disable or destroy any renderer. So a node is not reused before the
/// next frame, and code that walks a list of them skips those whose `sceneNode` has become null.
struct VisibleNode {
    SceneNode* sceneNode = nullptr;
    Matrix4x4f worldMatrix;      ///< Without the scale if that is not uniform.
    float inverseScale = 1;      ///< Of `worldMatrix`.
    AABB localBounds;            ///< In the space of `worldMatrix`.
    uint32_t transformType = 0;  ///< `ScaleKind` bits.
    bool isStale = true;         ///< The four above must be asked for again.
    bool wantsWillRender = false;
    bool wasSeenThisFrame = false;
    bool isAnnounced = false;  ///< The renderer has been told that it became visible.
};

/// A renderer as the scene knows it.
struct SceneNode {
    explicit SceneNode(BaseRenderer& owner) : renderer(owner) {}

    /// The renderer moved or changed its shape. The bounds are worked out when a camera next looks.
    void Invalidate() {
        areBoundsStale = true;
        if (visibleNode) visibleNode->isStale = true;
    }

    BaseRenderer& renderer;
    Scene* scene = nullptr;  ///< Null while it is not registered.
    ListNode<SceneNode> link{this};
    AABB bounds;  ///< In world space.
    bool areBoundsStale = true;
    int layer = 0;
    std::optional<size_t> pvsIndex;
    VisibleNode* visibleNode = nullptr;
};

}  // namespace vexil
