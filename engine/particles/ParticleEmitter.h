#pragma once

#include <span>

#include "base/math/Matrix3x3.h"
#include "base/math/XorshiftRandom.h"
#include "engine/particles/Particle.h"
#include "engine/scene/Component.h"

namespace vexil {

class Transform;

/// How many particles an emitter makes, and what they start with. Each is given a random value from a range.
struct EmissionSettings {
    float minSize = 0.1f, maxSize = 0.1f;
    float minEnergy = 3, maxEnergy = 3;        ///< Seconds of life.
    float minEmission = 50, maxEmission = 50;  ///< Particles per second, or per burst.
    Vector3f worldVelocity{};
    Vector3f localVelocity{};
    Vector3f rndVelocity{};              ///< The most that is added at random along each of the emitter's axes.
    float emitterVelocityScale = 0.05f;  ///< The share of the emitter's own motion that particles inherit.
    Vector3f tangentVelocity{};          ///< Around the emitter's y axis, up over the shape, and away from it.
    float angularVelocity = 0;           ///< Degrees per second.
    float rndAngularVelocity = 0;
    bool rndRotation = false;
    bool useWorldSpace = true;  ///< Otherwise the particles move along with the emitter.
    bool oneShot = false;       ///< A burst whenever no particle is left, in place of a steady stream.
};

/// Owns the particles of a game object and makes new ones; a subclass decides where. Each frame it also drives the
/// `ParticleAnimator`, `WorldParticleCollider` and `ParticleRenderer` beside it.
class ParticleEmitter : public Component {
    VEXIL_ABSTRACT_CLASS(ParticleEmitter, Component)
    VEXIL_DECLARE_TRANSFER()

public:
    /// At four vertices each, as many as 16-bit indices can draw at once.
    static constexpr size_t kMaxParticleCount = 16250;

    /// Steps the emitters of all active game objects by the frame's time.
    static void UpdateAllEmitters();

    void AwakeAfterLoad(AwakeMode mode) override;
    /// The particles rest until it is active again, also those in the world.
    void Deactivate(DeactivateOperation operation) override;

    EmissionSettings& GetSettings() { return m_Settings; }
    /// A disabled emitter freezes its whole system.
    void SetEnabled(bool enabled) { m_Enabled = enabled; }
    bool GetEmit() const { return m_Emit; }
    void SetEmit(bool emit);

    /// Adds particles at once, at the emitter's present position, whether it is emitting or not.
    void Emit(size_t count);
    void ClearParticles() { m_Particles.clear(); }

    ParticleArray& GetParticles() { return m_Particles; }
    const PrivateParticleInfo& GetPrivateInfo() const { return m_Info; }
    /// Fills `destination` with the particles from `first` on; reports a range that is out of bounds.
    void ReadParticles(std::span<ScriptParticle> destination, size_t first = 0) const;
    /// Replaces the particles by those of `source` that have energy.
    void WriteParticles(std::span<const ScriptParticle> source);

protected:
    /// What the particles of one emission have in common.
    struct Emission {
        Vector3f velocity;
        Matrix3x3f rotation;  ///< From the emitter's axes to the simulation space.
        float deltaTime;
    };

    /// Fills in new particles, with the help of the four functions below. False if the shape cannot emit.
    virtual bool InitParticles(std::span<Particle> particles, const Emission& emission) = 0;

    void InitParticleEnergy(XorshiftRandom& random, Particle& particle, float deltaTime) const;
    /// Spreads the births over the frame, so that the particles come neither in clumps nor away from their emitter.
    void BeginParticle(XorshiftRandom& random, Particle& particle, const Emission& emission) const;
    Vector3f GetRandomVelocity(XorshiftRandom& random, const Emission& emission) const;
    /// Sets the rotation, spin and size.
    void FinishParticle(XorshiftRandom& random, Particle& particle) const;

    const Transform& GetTransform() const;

    EmissionSettings m_Settings;

private:
    void UpdateParticleSystem(float deltaTime);
    void RefreshInfo();
    void EmitForFrame(float deltaTime);
    void EmitParticles(size_t count, float inverseDeltaTime);
    Emission CalcEmitterVelocityAndRotation(float inverseDeltaTime);
    Vector3f GetSimulationPosition() const;
    void ResetEmitterPosition();

    bool m_Enabled = true;
    bool m_Emit = true;

    ParticleArray m_Particles;
    PrivateParticleInfo m_Info;
    // Timed emission stops at the sum of these, so that a script's burst takes no room from it.
    size_t m_ReservedCount = 0;  ///< The most that the settings ever called for.
    size_t m_ScriptedCount = 0;  ///< The most that calls of `Emit` can have had alive.
    float m_EmissionRemainder = 0;
    Vector3f m_Position;
    Vector3f m_PreviousPosition;
    bool m_IsFirstEmission = true;
    ListNode<ParticleEmitter> m_ActiveLink{this};
};

}  // namespace vexil
