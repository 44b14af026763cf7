/*
 * Observes the renderers of a hierarchy and passes on to the animation whether any of them is
 * seen.
 */
#include "engine/animation/AnimationCulling.h"

#include "engine/animation/Animation.h"

namespace vexil {

// Fails at a renderer that already has an observer, even this one. Those collected before it stay
// registered until `ClearCullingRenderers`.
bool AnimationCulling::CollectCullingRenderers(Transform& transform) {
    if (Renderer* renderer = transform.FindComponent<Renderer>()) {
        if (renderer->GetVisibilityObserver()) return false;
        renderer->SetVisibilityObserver(this);
        m_Renderers.push_back(renderer);
    }
    for (size_t i = 0; i < transform.GetChildCount(); ++i) {
        Transform* child = transform.GetChild(i);
        if (child && !CollectCullingRenderers(*child)) return false;
    }
    return true;
}

void AnimationCulling::ClearCullingRenderers() {
    for (Renderer* renderer : m_Renderers) renderer->SetVisibilityObserver(nullptr);
    m_Renderers.clear();
}

bool AnimationCulling::IsAnyRendererVisible() const {
    return std::ranges::any_of(m_Renderers, &Renderer::HasVisibleNode);
}

void AnimationCulling::RendererBecameVisible() {
    m_Animation.SetVisible(true);
}

void AnimationCulling::RendererBecameInvisible() {
    // One renderer going out of sight is not enough, as another may still be visible.
    m_Animation.SetVisible(IsAnyRendererVisible());
}

}  // namespace vexil
