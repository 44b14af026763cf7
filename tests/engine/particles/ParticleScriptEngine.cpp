/*
 * Sets up the engine in which the script tests on particles run, with all emitters updated once
 * the late update of a frame is over.
 */
#include "engine/particles/ParticleClasses.h"
#include "engine/particles/ParticleEmitter.h"
#include "tests/support/ScriptTestEngine.h"
#include "tests/support/ScriptTests.h"

namespace vexil {
namespace {

struct ParticleScriptEngine : ScriptTestEngine {
    ParticleScriptEngine() : ScriptTestEngine(UseParticleClasses) {
        steps.afterLateUpdate = ParticleEmitter::UpdateAllEmitters;
    }
};

const UseScriptTestEngine<ParticleScriptEngine> kEngine;

}  // namespace
}  // namespace vexil
