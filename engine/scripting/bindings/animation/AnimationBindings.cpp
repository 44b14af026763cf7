/*
 * Binds the calls of the script class `Animation` to the native component. Its states reach
 * scripts as managed wrappers, found by index or by name.
 */
#include "engine/animation/Animation.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/modules/ScriptAnimation.h"

namespace vexil {
namespace {

MonoObject* GetStateAtIndex(Animation& self, int index) {
    const AnimationStates& states = self.GetStates();
    // `std::ssize` is signed, so a negative index isn't turned into a huge one. With 3 states, 0
    // to 2 are valid.
    if (index < 0 || index >= std::ssize(states)) RaiseVexilException("Animation State out of bounds!");
    // The wrapper gets a plain pointer, and the state stays in the animation's own list.
    return GetOrCreateStateWrapper(states[index].get());
}

}  // namespace

void RegisterAnimationBindings() {
    InternalCalls calls("Animation");
    calls.Add("GetStateCount", [](Animation& self) { return static_cast<int>(self.GetStates().size()); });
    calls.Add<GetStateAtIndex>("GetStateAtIndex");
    calls.Add("GetState", [](Animation& self, std::string_view name) {
        return GetOrCreateStateWrapper(self.FindStateByName(name));
    });
    calls.Add("Play", [](Animation& self, std::string_view name, PlayMode mode) { return self.Play(name, mode); });
    calls.Add<&Animation::Stop>("INTERNAL_CALL_Stop");
    calls.AddSetter<&Animation::SetWrapMode>("wrapMode");
}

}  // namespace vexil
