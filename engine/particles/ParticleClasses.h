#pragma once

namespace vexil {

/// Puts the ellipsoid emitter, the animator and the renderer on the class list.
void UseParticleClasses();

}  // namespace vexil
