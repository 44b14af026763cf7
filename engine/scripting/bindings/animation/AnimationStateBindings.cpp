/*
 * Binds the call that sets the speed of the native state behind a script's `AnimationState`.
 */
#include "engine/animation/AnimationState.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterAnimationStateBindings() {
    InternalCalls("AnimationState").Add("set_speed", [](NativeRecord<AnimationState> self, float speed) {
        self.Get().SetSpeed(speed);
    });
}

}  // namespace vexil
