#pragma once

#include <optional>

#include "base/math/Matrix4x4.h"
#include "engine/object/PPtr.h"
#include "engine/particles/Particle.h"
#include "engine/scene/Component.h"
#include "engine/transfer/BitField.h"

namespace vexil {

struct ParticleCollisionSettings {
    float bounceFactor = 0.5f;      ///< The share of the speed that a bounce leaves.
    float collisionEnergyLoss = 0;  ///< Seconds of life that a bounce costs.
    float minKillVelocity = 0;      ///< A particle that bounces off slower than this dies.
    BitField collidesWith{~0u};     ///< Layers.
    /// For each bounce, sends "OnParticleCollision" to both game objects, with the other as the argument.
    bool sendCollisionMessage = false;
};

/// Bounces the particles of the emitter beside it off the colliders of the physics scene.
class WorldParticleCollider final : public Component {
    VEXIL_CLASS(WorldParticleCollider, Component)
    VEXIL_DECLARE_TRANSFER()

public:
    void Reset() override { m_Settings = {}; }

    ParticleCollisionSettings& GetSettings() { return m_Settings; }
    /// Casts a ray along each particle's last step. The messages go out at the end, and may destroy anything.
    void UpdateParticleCollisions(ParticleArray& particles, const PrivateParticleInfo& info, float deltaTime);

private:
    /// Between the simulation space and the world.
    struct Space {
        Matrix4x4f toWorld;
        Matrix4x4f fromWorld;
    };

    Space GetSpace(bool useWorldSpace) const;
    /// Gives the game object that was hit, if any.
    std::optional<PPtr<GameObject>> Bounce(Particle& particle, const Space& space, float deltaTime) const;

    ParticleCollisionSettings m_Settings;
};

}  // namespace vexil
