/*
 * Steps the particles of one system by a frame and has the game object destroyed once the system
 * is finished. `UpdateAnimator` is the entry: an empty array leads to the autodestruct check, a
 * filled one to `Simulate`, which handles ageing, death and motion in one pass. New particles must
 * be added before the call, as their starting energy and position already allow for this step.
 */
#include "engine/particles/ParticleAnimator.h"

#include <algorithm>

#include "engine/object/DefineTransfer.h"
#include "engine/particles/ParticleRandom.h"
#include "engine/scene/Transform.h"
#include "engine/scene/lifetime/Destruction.h"

namespace vexil {
namespace {

/// Seconds; a time long past, so that the destruction comes before other delayed calls.
constexpr float kOverdue = -100;

// Index 0 is birth and index 4 is death, while `position` counts the other way. With 0.9 of 2
// seconds left it is 1.8, so key 1 and weight 204 blend from `colors[3]` towards `colors[2]`. A
// start energy of zero gives infinity, which the minimum turns into the birth end.
ColorRGBA32 GetColorOverLife(const std::array<ColorRGBA32, 5>& colors, const Particle& particle) {
    constexpr int kLastKey = 4;
    // Counted in keys from death, and kept just short of birth so that there always is a next key.
    const float position = std::min(kLastKey - 0.00001f, particle.energy * kLastKey / particle.startEnergy);
    const int key = static_cast<int>(position);
    const int weight = static_cast<int>((position - static_cast<float>(key)) * 255 + 0.5f);
    return ColorRGBA32::Lerp(colors[kLastKey - key], colors[kLastKey - key - 1], weight);
}

}  // namespace

template <class TransferFunction>
void ParticleAnimator::Transfer(TransferFunction& transfer) {
    constexpr std::array kColorNames = {"colorAnimation[0]", "colorAnimation[1]", "colorAnimation[2]",
                                        "colorAnimation[3]", "colorAnimation[4]"};
    Super::Transfer(transfer);
    transfer.Transfer(m_Settings.animateColor, "Does Animate Color?");
    transfer.Align();
    for (size_t i = 0; i < kColorNames.size(); ++i)
        transfer.Transfer(m_Settings.colors[i], kColorNames[i], kMetaSimple);
    transfer.Transfer(m_Settings.worldRotationAxis, "worldRotationAxis");
    transfer.Transfer(m_Settings.localRotationAxis, "localRotationAxis");
    transfer.Transfer(m_Settings.sizeGrow, "sizeGrow", kMetaSimple);
    transfer.Transfer(m_Settings.rndForce, "rndForce", kMetaSimple);
    transfer.Transfer(m_Settings.force, "force", kMetaSimple);
    transfer.Transfer(m_Settings.damping, "damping", kMetaSimple);
    transfer.Transfer(m_Settings.stopSimulation, "stopSimulation", kMetaHidden);
    transfer.Transfer(m_Autodestruct, "autodestruct");
}
VEXIL_DEFINE_TRANSFER(ParticleAnimator)

void ParticleAnimator::UpdateAnimator(ParticleArray& particles, const PrivateParticleInfo& info, float deltaTime) {
    if (particles.empty()) {
        // Deaths in `Simulate` are noticed here in the next call, so destruction comes at the
        // earliest one frame after them.
        if (ShouldAutodestruct(info)) DestroyObjectDelayed(GetGameObject(), kOverdue);
        return;
    }
    // Comes before the `stopSimulation` exit, so that a halted system is recorded too. With
    // autodestruct off it clears the flag.
    m_HasHadParticles = m_Autodestruct;
    if (m_Settings.stopSimulation) return;

    Simulate(particles, info.useWorldSpace, deltaTime);
}

bool ParticleAnimator::ShouldAutodestruct(const PrivateParticleInfo& info) const {
    return m_Autodestruct && (m_HasHadParticles || (info.hadEverEmitted && !info.isEmitting));
}

Matrix3x3f ParticleAnimator::GetTurn(bool inWorldSpace, float deltaTime) const {
    const Transform& transform = *FindComponent<Transform>();
    const Vector3f axis =
        inWorldSpace ? m_Settings.worldRotationAxis + transform.TransformDirection(m_Settings.localRotationAxis)
                     : transform.InverseTransformDirection(m_Settings.worldRotationAxis) + m_Settings.localRotationAxis;
    Matrix3x3f turn;
    // An axis of (0, 2, 0) over 0.5 seconds turns by one radian about y; a zero axis gives a zero
    // angle.
    QuaternionToMatrix(AngleAxis(Magnitude(axis) * deltaTime, NormalizeSafe(axis)), turn);
    return turn;
}

void ParticleAnimator::Simulate(ParticleArray& particles, bool inWorldSpace, float deltaTime) const {
    const Vector3f push = m_Settings.force * deltaTime;
    const Vector3f jitter = m_Settings.rndForce * deltaTime;
    const Matrix3x3f turn = GetTurn(inWorldSpace, deltaTime);
    // A negative base has no real power.
    const float damping = std::pow(std::max(m_Settings.damping, 0.0f), deltaTime);
    // The power makes growth independent of the frame rate: `sizeGrow` 3 doubles the size in half
    // a second, as 4 to the power 0.5 is 2.
    const float growth = std::pow(std::max(m_Settings.sizeGrow + 1, 0.0f), deltaTime);

    // A local copy stays in registers; the original might alias a particle's bytes, for all the compiler knows.
    XorshiftRandom random = gParticleRandom.animator;
    for (size_t i = 0; i < particles.size();) {
        Particle& particle = particles[i];
        particle.energy -= deltaTime;
        // Written as a negation so that a NaN energy also ends the particle.
        if (!(particle.energy > 0)) {
            KillParticle(particles, i);
            continue;
        }
        Vector3f velocity = particle.velocity * damping + push;
        velocity += {random.RangeFloat(-jitter.x, jitter.x), random.RangeFloat(-jitter.y, jitter.y),
                     random.RangeFloat(-jitter.z, jitter.z)};
        // Turned after the push, so this frame's acceleration turns as well, and the move below
        // uses the new velocity.
        velocity = turn.MultiplyVector3(velocity);

        particle.velocity = velocity;
        particle.position += velocity * deltaTime;
        particle.size *= growth;
        particle.rotation += particle.angularVelocity * deltaTime;
        if (m_Settings.animateColor) particle.color = GetColorOverLife(m_Settings.colors, particle);
        ++i;
    }
    // Without this the next system would draw the same numbers again.
    gParticleRandom.animator = random;
}

}  // namespace vexil
