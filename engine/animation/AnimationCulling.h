#pragma once

#include <vector>

#include "engine/render/renderers/Renderer.h"

namespace vexil {

class Animation;

/// Watches the renderers of a hierarchy, and tells an `Animation` whether any of them is seen.
class AnimationCulling final : public RendererObserver {
public:
    explicit AnimationCulling(Animation& animation) : m_Animation(animation) {}
    AnimationCulling(const AnimationCulling&) = delete;
    AnimationCulling& operator=(const AnimationCulling&) = delete;
    ~AnimationCulling() { ClearCullingRenderers(); }

    /// Watches the first renderer of each game object from `transform` down. False if one is watched already: a
    /// renderer serves only one animation.
    bool CollectCullingRenderers(Transform& transform);
    void ClearCullingRenderers();

    bool IsAnyRendererVisible() const;

private:
    void RendererBecameVisible() override;
    void RendererBecameInvisible() override;
    void RendererWillBeDeleted(Renderer& renderer) override { std::erase(m_Renderers, &renderer); }

    Animation& m_Animation;
    std::vector<Renderer*> m_Renderers;
};

}  // namespace vexil
