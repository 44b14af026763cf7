#pragma once

namespace vexil {

/// Puts the manager, clips, sources and listeners on the class list.
void UseAudioClasses();

}  // namespace vexil
