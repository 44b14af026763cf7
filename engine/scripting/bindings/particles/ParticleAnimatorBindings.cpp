/*
 * Lets scripts set the size growth and the world rotation axis of a particle animator. Both are
 * written directly into its settings, with no getter here.
 */
#include "engine/particles/ParticleAnimator.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterParticleAnimatorBindings() {
    InternalCalls calls("ParticleAnimator");
    calls.Add("set_sizeGrow", [](ParticleAnimator& self, float value) { self.GetSettings().sizeGrow = value; });
    calls.Add("INTERNAL_set_worldRotationAxis",
              [](ParticleAnimator& self, const Vector3f& axis) { self.GetSettings().worldRotationAxis = axis; });
}

}  // namespace vexil
