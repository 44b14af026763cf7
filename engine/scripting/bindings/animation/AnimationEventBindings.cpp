/*
 * Lets a script's `AnimationEvent` give up its native event from any thread, with the deletion
 * itself left to the main thread.
 */
#include <memory>

#include "engine/animation/AnimationEvent.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterAnimationEventBindings() {
    InternalCalls calls("AnimationEvent");
    calls.AllowInConstructors();
    calls.Add("Destroy", [](NativeRecord<AnimationEvent> self) {
        self.ReleaseOnMainThread(std::default_delete<AnimationEvent>());
    });
}

}  // namespace vexil
