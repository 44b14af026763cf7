#pragma once

namespace vexil {

/// Puts the manager, clips, sources and listeners on the class list. The player leaves filters and reverb zones off
/// it; whoever wants them adds them with `UseClass`.
void UseAudioClasses();

}  // namespace vexil
