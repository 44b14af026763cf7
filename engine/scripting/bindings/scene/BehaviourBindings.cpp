#include "engine/scene/Behaviour.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterBehaviourBindings() {
    InternalCalls("Behaviour").AddProperty<&Behaviour::GetEnabled, &Behaviour::SetEnabled>("enabled");
}

}  // namespace vexil
