/*
 * Switches a behaviour off while its destruction is pending and books a call that switches it on
 * again if it is still there. The booked call doubles as the record of that state, so nothing is
 * stored in the behaviour, and cancelling the call makes a setting final.
 */
#include "engine/scene/lifetime/DoomedBehaviours.h"

#include "engine/scene/Behaviour.h"
#include "engine/scene/time/DelayedCallManager.h"

namespace vexil {
namespace {

/// Destructions without a delay are a second overdue, so this comes after them.
constexpr float kAfterDestructions = -0.5f;

void SwitchOnSaved(Object* behaviour, void*) {
    static_cast<Behaviour*>(behaviour)->SetEnabled(true);
}

}  // namespace

void SwitchOffDoomed(Behaviour& behaviour) {
    // One that is already off gets no call, or it would come on later without having been on
    // before.
    if (!behaviour.GetEnabled()) return;
    GetDelayedCallManager().ScheduleCall(SwitchOnSaved, &behaviour, kAfterDestructions, nullptr, 0, nullptr,
                                         kCallInFixedStep | kCallAfterUpdate);
    behaviour.SetEnabled(false);
}

bool IsOffAsDoomed(const Behaviour& behaviour) {
    return !behaviour.GetEnabled() && GetDelayedCallManager().HasCall(&behaviour, SwitchOnSaved);
}

void SetEnabledForGood(Behaviour& behaviour, bool enabled) {
    GetDelayedCallManager().CancelCalls(&behaviour, SwitchOnSaved);
    behaviour.SetEnabled(enabled);
}

}  // namespace vexil
