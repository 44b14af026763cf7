/*
 * Delivers one event of a clip to the scripts on the game object of the animation that plays it.
 */
#include "engine/animation/AnimationEvent.h"

#include "engine/animation/binding/AnimatedScripts.h"
#include "engine/scene/ComponentWalk.h"

namespace vexil {

void FireAnimationEvent(AnimationEvent event, AnimationState& state, PPtr<Component> animation) {
    const Component* sender = animation.GetIfLoaded();
    AnimatedScripts* scripts = GetAnimatedScripts();
    if (!sender || !sender->IsActive() || !scripts) return;

    event.stateSender = &state;
    // The sender is not read again once handlers run, as one of them may destroy it.
    ComponentWalk walk(*sender->GetGameObject());
    while (Component* script = walk.NextScript()) scripts->CallEventHandler(*script, event);
}

}  // namespace vexil
