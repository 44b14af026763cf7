/*
 * Hands three particle component types to `UseClass` in one call; the abstract `ParticleEmitter`
 * base is not among them.
 */
#include "engine/particles/ParticleClasses.h"

#include "engine/object/UseClass.h"
#include "engine/particles/EllipsoidParticleEmitter.h"
#include "engine/particles/ParticleAnimator.h"
#include "engine/particles/ParticleRenderer.h"

namespace vexil {

void UseParticleClasses() {
    UseClass<EllipsoidParticleEmitter, ParticleAnimator, ParticleRenderer>();
}

}  // namespace vexil
