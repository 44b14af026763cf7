#pragma once

#include "engine/particles/ParticleEmitter.h"

namespace vexil {

/// Emits within an ellipsoid, or a shell of one, around its position.
class EllipsoidParticleEmitter final : public ParticleEmitter {
    VEXIL_CLASS(EllipsoidParticleEmitter, ParticleEmitter)
    VEXIL_DECLARE_TRANSFER()

public:
    /// `hollowShare` is the share of the volume, at the centre, that stays empty; 1 leaves only the surface.
    void SetEllipsoid(const Vector3f& radii, float hollowShare = 0);

private:
    bool InitParticles(std::span<Particle> particles, const Emission& emission) override;
    Vector3f GetTangentVelocity(const Vector3f& offset) const;

    Vector3f m_Ellipsoid = Vector3f::kOne;
    float m_MinEmitterRange = 0;
};

}  // namespace vexil
