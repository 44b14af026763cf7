#pragma once

#include "engine/scripting/runtime/Mono.h"

namespace vexil {

class AnimationState;

/// Lets clips send events to scripts and animate their fields.
void ConnectAnimatedScripts();

/// The one managed object of a state, made anew if the collector took the last. Null gives null. Once the state is
/// gone, the object equals null and refuses to be used.
MonoObject* GetOrCreateStateWrapper(AnimationState* state);

}  // namespace vexil
