/*
 * Times an engine frame that updates 16,000 particles, followed by building their quads on the
 * CPU; nothing is drawn. Continuous emission is off and the particles are emitted in one burst
 * with very high energies, so their number should hold steady while the loop runs.
 */
#include <benchmark/benchmark.h>

#include "engine/particles/EllipsoidParticleEmitter.h"
#include "engine/particles/ParticleAnimator.h"
#include "engine/particles/ParticleClasses.h"
#include "engine/particles/ParticleQuads.h"
#include "tests/support/TestEngine.h"

namespace vexil {
namespace {

constexpr size_t kParticleCount = 16000;

void Particles(benchmark::State& state) {
    TestEngine engine{UseParticleClasses};
    engine.steps.afterLateUpdate = ParticleEmitter::UpdateAllEmitters;

    auto& emitter = engine.Spawn<EllipsoidParticleEmitter>();
    emitter.GetSettings() = {.minEnergy = 1e4f, .maxEnergy = 1e5f, .rndVelocity = Vector3f::kOne};
    emitter.SetEmit(false);
    emitter.Emit(kParticleCount);
    AddComponent<ParticleAnimator>(*emitter.GetGameObject())->GetSettings() = {
        .worldRotationAxis = Vector3f::kYAxis, .rndForce = Vector3f::kOne, .force = {0, -1, 0}, .damping = 0.5f};

    const ParticleView view = {.toCamera = Matrix4x4f().SetTranslate({0, 0, -100}), .widthPerDistance = 1};
    // Four vertices for each particle, allocated before the loop to keep that cost out of the
    // timing.
    std::vector<ParticleVertex> vertices(4 * kParticleCount);
    for (auto _ : state) {
        engine.RunFrames();
        BuildParticleQuads(emitter.GetParticles(), {}, view, vertices.data());
        // Nothing reads the vertices, so this keeps the compiler from dropping the writes.
        benchmark::ClobberMemory();
    }
}
BENCHMARK(Particles)->Name("particles")->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace vexil
