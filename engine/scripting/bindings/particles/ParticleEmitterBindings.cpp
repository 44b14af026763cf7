/*
 * Lets scripts control a particle emitter and exchange its particles as whole arrays. Reading
 * yields a new managed array, so changing its elements affects nothing until the script assigns
 * the array back.
 */
#include "engine/particles/ParticleEmitter.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/runtime/CommonClasses.h"

namespace vexil {
namespace {

// The field is a template argument, so each setting gets a plain function of its own that can be
// registered.
template <float EmissionSettings::* Field>
float GetSetting(ParticleEmitter& self) {
    return self.GetSettings().*Field;
}

template <float EmissionSettings::* Field>
void SetSetting(ParticleEmitter& self, float value) {
    self.GetSettings().*Field = value;
}

MonoArray* GetParticles(ParticleEmitter& self) {
    MonoArray* array = AllocateArray(GetCommonClasses().particle, self.GetParticles().size());
    // Fills the array in place, so it must have been allocated for exactly as many particles as
    // the emitter holds.
    self.ReadParticles(GetArrayElements<ScriptParticle>(array));
    return array;
}

}  // namespace

void RegisterParticleEmitterBindings() {
    using Settings = EmissionSettings;
    InternalCalls calls("ParticleEmitter");
    calls.AddProperty<&ParticleEmitter::GetEmit, &ParticleEmitter::SetEmit>("emit");
    calls.AddProperty<GetSetting<&Settings::minSize>, SetSetting<&Settings::minSize>>("minSize");
    calls.AddProperty<GetSetting<&Settings::maxSize>, SetSetting<&Settings::maxSize>>("maxSize");
    calls.AddSetter<SetSetting<&Settings::minEmission>>("minEmission");
    calls.AddSetter<SetSetting<&Settings::maxEmission>>("maxEmission");
    calls.AddProperty<GetParticles, &ParticleEmitter::WriteParticles>("particles");
    // A negative count emits nothing: -5 becomes 0.
    calls.Add("Emit2", [](ParticleEmitter& self, int count) { self.Emit(std::max(count, 0)); });
    calls.Add<&ParticleEmitter::ClearParticles>("INTERNAL_CALL_ClearParticles");
}

}  // namespace vexil
