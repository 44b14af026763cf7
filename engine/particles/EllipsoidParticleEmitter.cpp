/*
 * Starts particles at random points of an ellipsoid or its outer shell, with a velocity that
 * depends on their offset from the centre. `InitParticles` scales a random direction by the radii
 * and derives the tangent velocity from that offset while both are still in the emitter's
 * unrotated axes, then rotates them.
 */
#include "engine/particles/EllipsoidParticleEmitter.h"

#include "engine/object/DefineTransfer.h"
#include "engine/particles/ParticleRandom.h"

namespace vexil {

template <class TransferFunction>
void EllipsoidParticleEmitter::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Align();
    transfer.Transfer(m_Ellipsoid, "m_Ellipsoid", kMetaSimple);
    transfer.Transfer(m_MinEmitterRange, "m_MinEmitterRange");
}
VEXIL_DEFINE_TRANSFER(EllipsoidParticleEmitter)

void EllipsoidParticleEmitter::SetEllipsoid(const Vector3f& radii, float hollowShare) {
    m_Ellipsoid = radii;
    m_MinEmitterRange = hollowShare;
}

bool EllipsoidParticleEmitter::InitParticles(std::span<Particle> particles, const Emission& emission) {
    XorshiftRandom& random = gParticleRandom.ellipsoidEmitter;
    for (Particle& particle : particles) {
        InitParticleEnergy(random, particle, emission.deltaTime);
        BeginParticle(random, particle, emission);

        // The cube root spreads the particles evenly through the volume.
        const Vector3f direction = random.OnUnitSphere();
        // A lower bound of 0.125 gives factors from 0.5 to 1, so the inner half of each radius
        // stays empty.
        const Vector3f offset = Scale(direction, m_Ellipsoid) * std::cbrt(random.RangeFloat(m_MinEmitterRange, 1));
        particle.position += emission.rotation.MultiplyVector3(offset);
        particle.velocity = emission.velocity + GetRandomVelocity(random, emission) +
                            emission.rotation.MultiplyVector3(GetTangentVelocity(offset));
        FinishParticle(random, particle);
    }
    return true;
}

Vector3f EllipsoidParticleEmitter::GetTangentVelocity(const Vector3f& offset) const {
    const Vector3f& speeds = m_Settings.tangentVelocity;
    // Horizontal and perpendicular to the offset. For offset (1, 0, 0) it is (0, 0, -1) and the
    // cross product is (0, 1, 0), so speed x acts along -z, y upwards and z outwards. On the y
    // axis it is zero and has no direction to normalize.
    const Vector3f around = {offset.z, 0, -offset.x};
    return NormalizeSafe(around) * speeds.x + NormalizeSafe(Cross(offset, around)) * speeds.y +
           NormalizeSafe(offset) * speeds.z;
}

}  // namespace vexil
