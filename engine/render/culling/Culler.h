#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

#include "engine/render/culling/SceneNode.h"
#include "engine/scene/TagManager.h"

namespace vexil {

/// Renderers that are owned by a scene or a camera until it has drawn them.
using IntermediateRenderers = std::vector<std::unique_ptr<BaseRenderer>>;

/// What a camera can see.
struct CullParameters {
    Vector3f position;
    Matrix4x4f worldToClip;
    uint32_t cullingMask = ~0u;
    /// How far each layer reaches beyond the far plane; may be negative.
    std::array<float, kLayerCount> layerFarOffsets{};
    bool usePVS = true;
    std::span<const std::unique_ptr<BaseRenderer>> ownRenderers{};  ///< Drawn by this camera only.
};

/// Finds and holds the renderers that one camera sees.
class Culler {
public:
    Culler();

    /// Replaces the visible list, then sends "OnBecameVisible" and "OnWillRenderObject".
    void Cull(const CullParameters& parameters);
    bool IsCulling() const { return m_IsCulling; }

    /// Nodes whose renderer has left since are still in it; see VisibleNode.
    std::span<VisibleNode* const> GetVisibleNodes() const { return m_Visible; }
    void Clear() { m_Visible.clear(); }
    /// Clears, and complains if the list may be in use.
    void Flush();

private:
    void NotifyRenderers();

    std::vector<VisibleNode*> m_Visible;
    bool m_IsCulling = false;
    ListNode<Culler> m_Link{this};
};

/// Empties the lists of all cullers and makes every renderer invisible. For when the level is about to go.
void FlushAllCullers();

/// Marks the time in which a camera culls or renders.
class RenderingInProgress {
public:
    RenderingInProgress() { ++s_Depth; }
    ~RenderingInProgress() { --s_Depth; }
    RenderingInProgress(const RenderingInProgress&) = delete;
    RenderingInProgress& operator=(const RenderingInProgress&) = delete;

    static bool IsActive() { return s_Depth > 0; }

private:
    static inline int s_Depth = 0;
};

}  // namespace vexil
