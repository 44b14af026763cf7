/*
 * Registers the `enabled` property of `Behaviour`; writes go through SetEnabledForGood, not
 * through a Behaviour method.
 */
#include "engine/scene/Behaviour.h"
#include "engine/scene/lifetime/DoomedBehaviours.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterBehaviourBindings() {
    InternalCalls("Behaviour").AddProperty<&Behaviour::GetEnabled, SetEnabledForGood>("enabled");
}

}  // namespace vexil
