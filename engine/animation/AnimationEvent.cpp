#include "engine/animation/AnimationEvent.h"

#include "engine/animation/AnimatedScripts.h"
#include "engine/scene/Component.h"

namespace vexil {

void FireAnimationEvent(AnimationEvent event, AnimationState& state, PPtr<Component> animation) {
    const Component* sender = animation.GetIfLoaded();
    AnimatedScripts* scripts = GetAnimatedScripts();
    if (!sender || !sender->IsActive() || !scripts) return;

    event.stateSender = &state;
    const GameObject& gameObject = *sender->GetGameObject();
    const PPtr<GameObject> target = &gameObject;
    for (size_t i = 0; target.GetIfLoaded() && i < gameObject.GetComponentCount(); ++i) {
        if (gameObject.GetComponentClassIDAtIndex(i) != ClassID::kMonoBehaviour) continue;
        if (Component* script = gameObject.GetComponentAtIndex(i)) scripts->CallEventHandler(*script, event);
    }
}

}  // namespace vexil
