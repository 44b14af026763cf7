/*
 * Bounces particles off the surfaces that a ray cast finds along their last step.
 * UpdateParticleCollisions takes each particle through Bounce, which works in world space and
 * writes the new position and velocity back in the simulation space. Then it charges the particle
 * for the bounce and may kill it. The objects hit are only collected during the loop, and the
 * messages follow once the particles are no longer touched.
 */
#include "engine/particles/WorldParticleCollider.h"

#include "engine/object/DefineTransfer.h"
#include "engine/object/ManagerTable.h"
#include "engine/object/SurfaceHit.h"
#include "engine/scene/Transform.h"
#include "engine/scene/messages/Messages.h"

namespace vexil {
namespace {

/// In sizes: a little more than the radius, so that the next ray starts clear of the surface.
constexpr float kRestingDistance = 0.51f;

// Both objects are looked up anew for each message, because the scripts that ran for an earlier
// one may have destroyed either.
void SendCollisionMessage(PPtr<GameObject> receiver, PPtr<GameObject> other) {
    GameObject* target = receiver.GetIfLoaded();
    GameObject* argument = other.GetIfLoaded();
    if (!target || !argument) return;
    target->SendMessageToComponents(messages::kOnParticleCollision,
                                    MessageData::EngineObject(ClassID::kGameObject, argument));
}

}  // namespace

template <class TransferFunction>
void WorldParticleCollider::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Settings.bounceFactor, "m_BounceFactor");
    transfer.Transfer(m_Settings.collisionEnergyLoss, "m_CollisionEnergyLoss");
    transfer.Transfer(m_Settings.collidesWith, "m_CollidesWith");
    transfer.Transfer(m_Settings.sendCollisionMessage, "m_SendCollisionMessage");
    // The bool before this leaves the stream unaligned for the float that follows.
    transfer.Align();
    transfer.Transfer(m_Settings.minKillVelocity, "m_MinKillVelocity");
}
VEXIL_DEFINE_TRANSFER(WorldParticleCollider)

void WorldParticleCollider::UpdateParticleCollisions(ParticleArray& particles, const PrivateParticleInfo& info,
                                                     float deltaTime) {
    const Space space = GetSpace(info.useWorldSpace);
    std::vector<PPtr<GameObject>> hitObjects;
    for (size_t i = 0; i < particles.size();) {
        Particle& particle = particles[i];
        // A particle that has just been born has not come the whole way of a frame.
        const bool isNew = particle.energy > particle.startEnergy;
        if (const auto hitObject = isNew ? std::nullopt : Bounce(particle, space, deltaTime)) {
            if (m_Settings.sendCollisionMessage) hitObjects.push_back(*hitObject);
            particle.energy -= m_Settings.collisionEnergyLoss;
            // With 0.4 seconds left and a loss of 0.5, the particle ends at -0.1 and dies. Speeds
            // are compared as squares, and a minimum of 0 kills none.
            if (particle.energy <= 0 || SqrMagnitude(particle.velocity) < Sqr(m_Settings.minKillVelocity)) {
                KillParticle(particles, i);
                // The index stays, because another particle may have taken the place of the dead
                // one.
                continue;
            }
        }
        ++i;
    }

    // Copied before the first message goes out: a script may destroy this component, so the loop
    // below uses locals only.
    const PPtr<GameObject> self = GetGameObject();
    for (const PPtr<GameObject> hitObject : hitObjects) {
        SendCollisionMessage(self, hitObject);
        SendCollisionMessage(hitObject, self);
    }
}

WorldParticleCollider::Space WorldParticleCollider::GetSpace(bool useWorldSpace) const {
    if (useWorldSpace) return {};
    const Transform& transform = *FindComponent<Transform>();
    return {transform.GetWorldTRMatrix(), transform.GetInverseWorldTRMatrix()};
}

// The ray starts one step behind the particle and reaches half its size beyond it, so a surface
// counts once the rim touches it. At a speed of 10 and 0.02 seconds, a particle of size 0.1 casts
// a ray of 0.2 + 0.05 = 0.25.
std::optional<PPtr<GameObject>> WorldParticleCollider::Bounce(Particle& particle, const Space& space,
                                                              float deltaTime) const {
    const Vector3f velocity = space.toWorld.MultiplyVector3(particle.velocity);
    const Vector3f step = velocity * deltaTime;
    const float length = Magnitude(step);
    GameManager* physics = GetManagerFromContext(kPhysicsManagerIndex);
    // A particle that hardly moves has no direction to cast along, and the division by the length
    // below relies on this.
    if (!physics || length < Vector3f::kEpsilon) return std::nullopt;

    const Vector3f origin = space.toWorld.MultiplyPoint3(particle.position) - step;
    SurfaceHit hit;
    if (!physics->RaycastSurface(origin, step / length, length + particle.size / 2, m_Settings.collidesWith.m_Bits,
                                 hit)) {
        return std::nullopt;
    }
    // Turns round the part of the velocity along the normal: (3, -4, 0) on a floor facing up
    // becomes (3, 4, 0), and a bounce factor of 0.5 leaves (1.5, 2, 0).
    const Vector3f reflected = velocity - hit.normal * (2 * Dot(velocity, hit.normal));
    particle.velocity = space.fromWorld.MultiplyVector3(reflected * m_Settings.bounceFactor);
    particle.position = space.fromWorld.MultiplyPoint3(hit.point + hit.normal * (particle.size * kRestingDistance));
    return PPtr<GameObject>(hit.gameObject);
}

}  // namespace vexil
