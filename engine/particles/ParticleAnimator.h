#pragma once

#include <array>

#include "base/math/Matrix3x3.h"
#include "engine/particles/Particle.h"
#include "engine/scene/Component.h"

namespace vexil {

/// What happens to particles over their life.
struct ParticleAnimation {
    bool animateColor = true;
    /// Evenly spaced from birth to death.
    std::array<ColorRGBA32, 5> colors = {
        {{255, 255, 255, 10}, {255, 255, 255, 180}, {255, 255, 255, 255}, {255, 255, 255, 180}, {255, 255, 255, 10}}};
    Vector3f worldRotationAxis{};  ///< Velocities turn about it, by its length in radians per second.
    Vector3f localRotationAxis{};
    float sizeGrow = 0;   ///< Each second multiplies the size by 1 + sizeGrow.
    Vector3f rndForce{};  ///< The largest random acceleration along each axis.
    Vector3f force{};     ///< An acceleration, in the simulation space.
    float damping = 1;    ///< The share of the velocity that is left after a second.
    bool stopSimulation = false;
};

/// Ages, moves and colours the particles of the emitter beside it, and removes the dead ones.
class ParticleAnimator final : public Component {
    VEXIL_CLASS(ParticleAnimator, Component)
    VEXIL_DECLARE_TRANSFER()

public:
    ParticleAnimation& GetSettings() { return m_Settings; }
    /// Destroys the game object once the system has had particles, or has stopped emitting, and none is left.
    void SetAutodestruct(bool autodestruct) { m_Autodestruct = autodestruct; }

    void UpdateAnimator(ParticleArray& particles, const PrivateParticleInfo& info, float deltaTime);
    /// Whether the system is finished, given that it has no particles.
    bool ShouldAutodestruct(const PrivateParticleInfo& info) const;

private:
    void Simulate(ParticleArray& particles, bool inWorldSpace, float deltaTime) const;
    /// What one frame does to every velocity.
    Matrix3x3f GetTurn(bool inWorldSpace, float deltaTime) const;

    ParticleAnimation m_Settings;
    bool m_Autodestruct = false;
    bool m_HasHadParticles = false;  ///< Since `m_Autodestruct` was set.
};

}  // namespace vexil
