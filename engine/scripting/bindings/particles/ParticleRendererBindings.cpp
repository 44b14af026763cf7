/*
 * Lets scripts read and write the velocity scale of a particle renderer; the value is kept in the
 * renderer's look.
 */
#include "engine/particles/ParticleRenderer.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterParticleRendererBindings() {
    InternalCalls calls("ParticleRenderer");
    calls.Add("get_velocityScale", [](ParticleRenderer& self) { return self.GetLook().velocityScale; });
    calls.Add("set_velocityScale", [](ParticleRenderer& self, float value) { self.GetLook().velocityScale = value; });
}

}  // namespace vexil
