/*
 * Makes particles and drives the systems they live in. `AwakeAfterLoad` links an active emitter
 * into a global list, which `UpdateAllEmitters` steps once per call: it works out how many
 * particles are due, appends them, has the subclass fill them in, then passes the array to the
 * animator, renderer and collider in that order. The previous and present positions describe the
 * emitter's path over the frame, along which births are spread.
 */
#include "engine/particles/ParticleEmitter.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/object/DefineTransfer.h"
#include "engine/particles/ParticleAnimator.h"
#include "engine/particles/ParticleRandom.h"
#include "engine/particles/ParticleRenderer.h"
#include "engine/particles/WorldParticleCollider.h"
#include "engine/scene/Transform.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

// Keeps energies finite: infinity divided by infinity would be NaN where the share of life left is
// worked out.
constexpr float kMaxEnergy = 1e20f;
constexpr float kParticleLimit = ParticleEmitter::kMaxParticleCount;
/// Lets even a particle born without energy survive the animator's first step.
constexpr float kBirthEnergyMargin = 0.001f;
constexpr float kSmallestDeltaTime = 0.00001f;

// An emitter is linked here or, during the update, in the local waiting list, through its one node
// `m_ActiveLink`; `IsInList` holds for both.
List<ParticleEmitter> gActiveEmitters;

float ClampEnergy(float energy) {
    return std::clamp(energy, 0.0f, kMaxEnergy);
}

uint32_t GetBurstSize(float emission) {
    return SaturatingCast<uint32_t>(std::min(kParticleLimit, emission) + 0.5f);
}

/// The least number is the larger one where only one of the two was changed.
float GetMostEmission(const EmissionSettings& settings) {
    return std::max(settings.minEmission, settings.maxEmission);
}

/// How many particles a stream has at once, when it has just emitted.
uint32_t GetStreamSize(const EmissionSettings& settings, float deltaTime) {
    // Particles that this frame will end are still there: at most as many as live at once.
    const float life = std::max(settings.minEnergy, settings.maxEnergy);
    // A life of 3 seconds, 50 particles per second and a frame of 0.25 seconds give 3.5 seconds,
    // or 175 particles. The minimum holds this to three lifetimes, however long the frame.
    const float presence = life + 2 * std::min(deltaTime, life);
    return SaturatingCast<uint32_t>(std::ceil(std::min(kParticleLimit, GetMostEmission(settings) * presence)));
}

ScriptParticle ToScriptParticle(const Particle& particle) {
    return {.position = particle.position,
            .velocity = particle.velocity,
            .size = particle.size,
            .rotation = Rad2Deg(particle.rotation),
            .angularVelocity = Rad2Deg(particle.angularVelocity),
            .energy = particle.energy,
            .startEnergy = particle.startEnergy,
            .color = ColorRGBAf::FromColorRGBA32(particle.color)};
}

// `startEnergy` is raised to at least `energy`, so that the share of life left does not exceed
// one: energy 5 with start energy 3 gives 5 for both.
Particle FromScriptParticle(const ScriptParticle& particle) {
    return {.position = particle.position,
            .velocity = particle.velocity,
            .size = particle.size,
            .rotation = Deg2Rad(particle.rotation),
            .angularVelocity = Deg2Rad(particle.angularVelocity),
            .energy = particle.energy,
            .startEnergy = std::max(particle.startEnergy, particle.energy),
            .color = particle.color.ToColorRGBA32()};
}

}  // namespace

template <class TransferFunction>
void ParticleEmitter::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(2);
    transfer.Transfer(m_Enabled, "m_Enabled", kMetaHidden);
    transfer.Transfer(m_Emit, "m_Emit", kMetaSimple);
    transfer.Align();
    transfer.Transfer(m_Settings.minSize, "minSize", kMetaSimple);
    transfer.Transfer(m_Settings.maxSize, "maxSize", kMetaSimple);
    transfer.Transfer(m_Settings.minEnergy, "minEnergy", kMetaSimple);
    transfer.Transfer(m_Settings.maxEnergy, "maxEnergy", kMetaSimple);
    transfer.Transfer(m_Settings.minEmission, "minEmission", kMetaSimple);
    transfer.Transfer(m_Settings.maxEmission, "maxEmission", kMetaSimple);
    transfer.Transfer(m_Settings.worldVelocity, "worldVelocity", kMetaSimple);
    transfer.Transfer(m_Settings.localVelocity, "localVelocity", kMetaSimple);
    transfer.Transfer(m_Settings.rndVelocity, "rndVelocity", kMetaSimple);
    transfer.Transfer(m_Settings.emitterVelocityScale, "emitterVelocityScale");
    transfer.Transfer(m_Settings.tangentVelocity, "tangentVelocity");
    transfer.Transfer(m_Settings.angularVelocity, "angularVelocity", kMetaSimple);
    transfer.Transfer(m_Settings.rndAngularVelocity, "rndAngularVelocity", kMetaSimple);
    transfer.Transfer(m_Settings.rndRotation, "rndRotation", kMetaSimple);
    transfer.Transfer(m_Settings.useWorldSpace, "Simulate in Worldspace?");
    transfer.Transfer(m_Settings.oneShot, "m_OneShot");
}
VEXIL_DEFINE_TRANSFER(ParticleEmitter)

void ParticleEmitter::AwakeAfterLoad(AwakeMode mode) {
    // An edit, such as a clip makes in each frame, neither ends a burst nor breaks the emitter's path.
    const bool isEdit = mode == AwakeMode::kDefault && m_ActiveLink.IsInList();
    // `m_Info` still holds the space used so far. If an edit changes it, the stored positions
    // belong to the old space and must be reset below.
    if (isEdit && m_Info.useWorldSpace == m_Settings.useWorldSpace) return;

    // A burst comes only when the array is empty, so clearing lets it start anew.
    if (m_Settings.oneShot) ClearParticles();
    if (!IsActive()) {
        m_ActiveLink.RemoveFromList();
        return;
    }
    ResetEmitterPosition();
    // A script may emit, and the renderer ask for bounds, before the first frame has run.
    m_Info.useWorldSpace = m_Settings.useWorldSpace;
    if (!m_ActiveLink.IsInList()) gActiveEmitters.push_back(m_ActiveLink);
}

// The particles stay but the history goes: after reactivation the first emission begins at the
// emitter's new place, and earlier emission no longer counts in `hadEverEmitted`.
void ParticleEmitter::Deactivate(DeactivateOperation) {
    m_IsFirstEmission = true;
    m_Info.hadEverEmitted = false;
    m_ActiveLink.RemoveFromList();
}

void ParticleEmitter::UpdateAllEmitters() {
    const float deltaTime = GetTimeManager().GetDeltaTime();
    // A collision message may destroy any emitter, so each waits its turn in a list that it can leave.
    List<ParticleEmitter> waiting;
    waiting.append(gActiveEmitters);
    while (!waiting.empty()) {
        ParticleEmitter& emitter = waiting.front();
        // Moved back before its update, since the emitter may be gone afterwards. One that is
        // activated during the loop joins the active list and is first stepped in the next frame.
        gActiveEmitters.push_back(emitter.m_ActiveLink);
        // The way that it moves while it is off, be it by a clip, must not reach the first new particles.
        if (!emitter.m_Enabled || !emitter.m_Emit) emitter.m_IsFirstEmission = true;
        if (emitter.m_Enabled) emitter.UpdateParticleSystem(deltaTime);
    }
}

void ParticleEmitter::UpdateParticleSystem(float deltaTime) {
    RefreshInfo();
    auto* animator = FindComponent<ParticleAnimator>();
    // Without this a finished burst would be followed by a new one, and the animator, finding
    // particles again, would not destroy the object. `RefreshInfo` must have run, as the check
    // reads its result.
    const bool isSpent = animator && m_Settings.oneShot && m_Particles.empty() && animator->ShouldAutodestruct(m_Info);
    if (m_Emit && !isSpent) EmitForFrame(deltaTime);
    if (animator) animator->UpdateAnimator(m_Particles, m_Info, deltaTime);
    if (auto* renderer = FindComponent<ParticleRenderer>()) renderer->UpdateRenderer();
    // Last, as its messages may destroy this emitter. The renderer has only been queued, and will see the bounces.
    if (auto* collider = FindComponent<WorldParticleCollider>()) {
        collider->UpdateParticleCollisions(m_Particles, m_Info, deltaTime);
    }
}

void ParticleEmitter::RefreshInfo() {
    m_Info.useWorldSpace = m_Settings.useWorldSpace;
    m_Info.hadEverEmitted |= m_Emit;
    m_Info.isEmitting = m_Emit;
}

void ParticleEmitter::EmitForFrame(float deltaTime) {
    const uint32_t mostParticles =
        m_Settings.oneShot ? GetBurstSize(GetMostEmission(m_Settings)) : GetStreamSize(m_Settings, deltaTime);
    m_ReservedCount = std::max<size_t>(m_ReservedCount, mostParticles);
    m_Particles.reserve(m_ReservedCount);

    const float emission = gParticleRandom.emissionRate.RangeFloat(m_Settings.minEmission, m_Settings.maxEmission);
    size_t count = 0;
    if (!m_Settings.oneShot) {
        // At 50 per second and 0.25 seconds, 12.5 gives 12 particles and leaves 0.5, so the next
        // such frame gives 13. Particles that find no room below are dropped, not carried over.
        m_EmissionRemainder = std::min(kParticleLimit, m_EmissionRemainder + emission * deltaTime);
        count = SaturatingCast<uint32_t>(m_EmissionRemainder);
        m_EmissionRemainder -= static_cast<float>(count);
    } else if (m_Particles.empty()) {
        count = GetBurstSize(emission);
    }
    const size_t limit = m_ReservedCount + m_ScriptedCount;
    // The inner minimum stops the unsigned difference from wrapping when a script has written more
    // particles than the limit.
    const size_t room = limit - std::min(limit, m_Particles.size());

    // Runs even when no particle is due, so that the path does not build up over several frames.
    m_PreviousPosition = m_Settings.useWorldSpace ? m_Position : Vector3f::kZero;
    m_Position = GetSimulationPosition();
    // The factor turns the path into a velocity; in a frame of almost no length, 1 replaces a huge
    // or infinite value.
    EmitParticles(std::min(count, room), deltaTime > kSmallestDeltaTime ? 1 / deltaTime : 1);
}

void ParticleEmitter::Emit(size_t count) {
    ResetEmitterPosition();
    const size_t oldCount = m_Particles.size();
    EmitParticles(count, 0);
    const size_t newCount = m_Particles.size();
    // Rises by at most the number just added, and not past the number now alive. With 10 streamed
    // particles and none scripted, `Emit(5)` gives 5 and a second one 10; once all have died, a
    // further `Emit(5)` leaves it at 10.
    m_ScriptedCount = std::clamp(newCount, m_ScriptedCount, m_ScriptedCount + newCount - oldCount);
}

void ParticleEmitter::EmitParticles(size_t count, float inverseDeltaTime) {
    if (count == 0) return;
    // Must come before the velocity is worked out from the path. The flag is cleared only when
    // particles are due, so idle frames keep it.
    if (std::exchange(m_IsFirstEmission, false)) ResetEmitterPosition();

    const size_t oldCount = m_Particles.size();
    if (oldCount == kMaxParticleCount) return;
    m_Particles.resize(oldCount + std::min(count, kMaxParticleCount - oldCount));
    if (!InitParticles(std::span(m_Particles).subspan(oldCount), CalcEmitterVelocityAndRotation(inverseDeltaTime))) {
        m_Particles.resize(oldCount);
    }
}

ParticleEmitter::Emission ParticleEmitter::CalcEmitterVelocityAndRotation(float inverseDeltaTime) {
    const Transform& transform = GetTransform();
    Emission emission{.velocity = {}, .rotation = {}, .deltaTime = GetTimeManager().GetDeltaTime()};
    if (m_Settings.useWorldSpace) {
        QuaternionToMatrix(transform.GetRotation(), emission.rotation);
        // A move of 0.5 units in 0.25 seconds at a scale of 0.05 adds 0.1 units per second.
        emission.velocity = emission.rotation.MultiplyVector3(m_Settings.localVelocity) + m_Settings.worldVelocity +
                            (m_Position - m_PreviousPosition) * inverseDeltaTime * m_Settings.emitterVelocityScale;
    } else {
        // No inherited motion here, because the particles already move along with the emitter. The
        // rotation keeps its default, as the axes are those of the simulation.
        emission.velocity = m_Settings.localVelocity + transform.InverseTransformDirection(m_Settings.worldVelocity);
    }
    return emission;
}

// A life of 3 and a frame of 0.25 seconds give an energy of 3.251, which the animator brings to
// 3.001. Code that works out the share of life left must therefore limit it to one.
void ParticleEmitter::InitParticleEnergy(XorshiftRandom& random, Particle& particle, float deltaTime) const {
    particle.startEnergy = ClampEnergy(random.RangeFloat(m_Settings.minEnergy, m_Settings.maxEnergy));
    // The animator takes this frame's time off again.
    particle.energy = particle.startEnergy + deltaTime + kBirthEnergyMargin;
}

void ParticleEmitter::BeginParticle(XorshiftRandom& random, Particle& particle, const Emission& emission) const {
    // The animator moves it by the whole frame, so it begins as far back as it would have come before it was born.
    const float birth = random.NextFloat();
    // With velocity 4, a frame of 0.5 seconds and `birth` 0.25, a resting emitter starts the
    // particle 0.5 behind itself. The animator adds 2, which leaves 1.5 ahead, the way covered in
    // the 0.375 seconds since birth.
    particle.position = Lerp(m_PreviousPosition, m_Position, birth) - emission.velocity * (emission.deltaTime * birth);
}

Vector3f ParticleEmitter::GetRandomVelocity(XorshiftRandom& random, const Emission& emission) const {
    return emission.rotation.MultiplyVector3(Scale(random.InsideUnitSphere(), m_Settings.rndVelocity));
}

void ParticleEmitter::FinishParticle(XorshiftRandom& random, Particle& particle) const {
    particle.rotation = m_Settings.rndRotation ? random.RangeFloat(0, 2 * kPi) : 0;
    const float randomSpin = random.RangeFloat(-m_Settings.rndAngularVelocity, m_Settings.rndAngularVelocity);
    particle.angularVelocity = Deg2Rad(randomSpin + m_Settings.angularVelocity);
    particle.size = random.RangeFloat(m_Settings.minSize, m_Settings.maxSize);
}

const Transform& ParticleEmitter::GetTransform() const {
    return *FindComponent<Transform>();
}

Vector3f ParticleEmitter::GetSimulationPosition() const {
    return m_Settings.useWorldSpace ? GetTransform().GetPosition() : Vector3f::kZero;
}

void ParticleEmitter::ResetEmitterPosition() {
    m_Position = m_PreviousPosition = GetSimulationPosition();
}

void ParticleEmitter::SetEmit(bool emit) {
    // The way it moved while it was off must not reach the first new particles.
    if (emit && !m_Emit) ResetEmitterPosition();
    m_Emit = emit;
}

void ParticleEmitter::ReadParticles(std::span<ScriptParticle> destination, size_t first) const {
    // The first test keeps the subtraction in the second from wrapping. Of 10 particles, a request
    // for 3 from index 8 on is refused and `destination` stays untouched.
    if (first > m_Particles.size() || destination.size() > m_Particles.size() - first) {
        LogError("Reading out of bounds particles", GetInstanceID());
        return;
    }
    std::ranges::transform(std::span(m_Particles).subspan(first, destination.size()), destination.begin(),
                           ToScriptParticle);
}

void ParticleEmitter::WriteParticles(std::span<const ScriptParticle> source) {
    if (source.size() > kMaxParticleCount) {
        LogError(Format("You are assigning more than %d particles", static_cast<int>(kMaxParticleCount)),
                 GetInstanceID());
        source = source.first(kMaxParticleCount);
    }
    m_Particles.clear();
    for (const ScriptParticle& particle : source) {
        // Written particles do not raise `m_ScriptedCount`, so timed emission counts them against
        // its own limit.
        if (particle.energy > 0) m_Particles.push_back(FromScriptParticle(particle));
    }
}

}  // namespace vexil
