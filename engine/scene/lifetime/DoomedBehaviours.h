#pragma once

namespace vexil {

class Behaviour;

// A destroyed object is switched off at once, but goes only later in the frame. Until then it may be saved: a child
// gets another parent, or a component turns out to be needed by others.

/// Switches the behaviour off, and on again if it is still there after all destructions that are due.
void SwitchOffDoomed(Behaviour& behaviour);

/// Whether it is off for no other reason.
bool IsOffAsDoomed(const Behaviour& behaviour);

/// Leaves the behaviour on or off, also if it is saved.
void SetEnabledForGood(Behaviour& behaviour, bool enabled);

}  // namespace vexil
