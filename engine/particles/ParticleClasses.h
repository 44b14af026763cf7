#pragma once

namespace vexil {

/// Puts the ellipsoid emitter, the animator and the renderer on the class list. The player has no use for the mesh
/// emitter and the collider.
void UseParticleClasses();

}  // namespace vexil
