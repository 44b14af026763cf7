/*
 * Draws the particles of the emitter on the same game object as quads, and keeps the renderer's
 * visibility and bounds in step with them. UpdateSceneState hides or shows it depending on whether
 * particles are left. The bounds are measured in the simulation space, local or world, and then
 * carried over to the space that was asked for. Render builds a view in that same simulation
 * space, fills a chunk of the shared dynamic vertex buffer with quads in camera space and draws
 * them at once.
 */
#include "engine/particles/ParticleRenderer.h"

#include "engine/graphics/device/DynamicVBO.h"
#include "engine/object/DefineTransfer.h"
#include "engine/particles/ParticleEmitter.h"
#include "engine/render/camera/Camera.h"
#include "engine/render/camera/DeviceMatrices.h"
#include "engine/render/camera/RenderManager.h"
#include "engine/scene/Transform.h"

namespace vexil {

template <class TransferFunction>
void ParticleRenderer::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(2);
    transfer.Transfer(m_Look.cameraVelocityScale, "m_CameraVelocityScale");
    transfer.Transfer(m_Look.mode, "m_StretchParticles", kMetaSimple);
    transfer.Transfer(m_Look.lengthScale, "m_LengthScale", kMetaSimple);
    transfer.Transfer(m_Look.velocityScale, "m_VelocityScale");
    transfer.Transfer(m_Look.maxParticleSize, "m_MaxParticleSize");
    transfer.Transfer(m_Look.uvAnimation, "UV Animation");
}
VEXIL_DEFINE_TRANSFER(ParticleRenderer)

void ParticleRenderer::CheckConsistency() {
    Super::CheckConsistency();
    UVAnimation& animation = m_Look.uvAnimation;
    // With the bound as its first argument, std::max also gives 0 for a size that is not a number,
    // since the comparison fails.
    m_Look.maxParticleSize = std::max(0.0f, m_Look.maxParticleSize);
    animation = {std::max(1, animation.xTile), std::max(1, animation.yTile), std::max(0.0f, animation.cycles)};
}

// Without an emitter only the base class does its part. Otherwise the renderer leaves the update
// list here until UpdateRenderer puts it back.
void ParticleRenderer::UpdateSceneState() {
    if (auto* emitter = FindComponent<ParticleEmitter>()) {
        // Leaving the scene runs scripts, which may destroy the renderer; nothing may follow it.
        if (emitter->GetParticles().empty()) return SetVisible(false);
        TransformChanged();
        SetVisible(true);
        SetInUpdateList(false);
    }
    Super::UpdateSceneState();
}

AABB ParticleRenderer::GetSimulationBounds(ParticleEmitter& emitter) const {
    using enum ParticleRenderMode;
    const ParticleArray& particles = emitter.GetParticles();
    if (particles.empty()) return {};

    // Scripts, growth and collisions all change particles, so nothing but the particles themselves tells their bounds.
    MinMaxBox box;
    float largestSize = 0;
    for (const Particle& particle : particles) {
        box.Encapsulate(particle.position);
        // A negative size spans as much as a positive one.
        largestSize = std::max(largestSize, std::abs(particle.size));
    }
    if (m_Look.mode == kStretchForward || m_Look.mode == kStretchBackward) {
        const float direction = m_Look.mode == kStretchForward ? 1 : -1;
        for (const Particle& particle : particles) {
            // Only the far end is added, as the position is in the box already: for a particle at
            // x = 5 with a streak of 2 along x, that is 7 forward and 3 backward.
            box.Encapsulate(particle.position + m_Look.GetStreak(particle.velocity, particle.size) * direction);
        }
    }
    // A square can be turned any way, so the padding is its reach to a corner: 1.414 for a size of
    // 2.
    box.Expand(largestSize * kHalfQuadDiagonal);
    return AABB::FromMinMaxBox(box);
}

AABB ParticleRenderer::GetLocalAABB() {
    auto* emitter = FindComponent<ParticleEmitter>();
    if (!emitter) return {};
    const AABB bounds = GetSimulationBounds(*emitter);
    // Particles simulated in local space have local bounds already; those in world space have to
    // be taken back through the transform's rotation and position.
    if (!emitter->GetPrivateInfo().useWorldSpace) return bounds;
    const Transform& transform = *FindComponent<Transform>();
    return bounds.InverseTransformByPose(transform.GetRotation(), transform.GetPosition());
}

AABB ParticleRenderer::GetWorldAABB() {
    auto* emitter = FindComponent<ParticleEmitter>();
    if (!emitter) return {};
    const AABB bounds = GetSimulationBounds(*emitter);
    if (emitter->GetPrivateInfo().useWorldSpace) return bounds;
    const Transform& transform = *FindComponent<Transform>();
    return bounds.TransformByPose(transform.GetRotation(), transform.GetPosition());
}

ParticleView ParticleRenderer::GetView(const Camera& camera, bool useWorldSpace) const {
    ParticleView view{.toCamera = GetGfxDevice().GetViewMatrix(),
                      .cameraForward = camera.FindComponent<Transform>()->TransformDirection(Vector3f::kZAxis),
                      .cameraVelocity = camera.GetVelocity()};
    if (camera.GetSettings().orthographic) {
        view.widthAtEye = camera.GetFarPlaneWidth();
    } else {
        // A far plane 200 wide at a distance of 100 gives 2, so the view is 20 wide at a distance
        // of 10.
        view.widthPerDistance = camera.GetFarPlaneWidth() / camera.GetSettings().farClip;
    }
    if (!useWorldSpace) {
        const Transform& transform = *FindComponent<Transform>();
        // Multiplied on the right, so that a point goes from the simulation space to the world
        // first and then to the camera. The two directions below go the other way, from the world
        // into the simulation space.
        view.toCamera.MultiplyInPlace(transform.GetWorldTRMatrix());
        view.cameraForward = transform.InverseTransformDirection(view.cameraForward);
        view.cameraVelocity = transform.InverseTransformDirection(view.cameraVelocity);
    }
    return view;
}

void ParticleRenderer::Render(int, const ChannelAssigns& bindings) {
    auto* emitter = FindComponent<ParticleEmitter>();
    const Camera* camera = GetRenderManager().GetCurrentCamera();
    if (!emitter || !camera || emitter->GetParticles().empty()) return;

    ParticleArray& particles = emitter->GetParticles();
    const ParticleView view = GetView(*camera, emitter->GetPrivateInfo().useWorldSpace);
    // This reorders the emitter's own array, so indices into it do not survive a draw.
    if (m_Look.mode == ParticleRenderMode::kSortedBillboard) SortParticlesByDepth(particles, view.toCamera);

    const int count = static_cast<int>(particles.size());
    DynamicVBO& buffer = GetGfxDevice().GetDynamicVBO();
    // Quads need no indices: 100 particles take 400 vertices here and are drawn as 200 triangles
    // below.
    const DynamicVBO::Chunk chunk = buffer.GetChunk(ParticleVertex::kChannels, 4 * count, 0, ChunkMode::kQuads);
    BuildParticleQuads(particles, m_Look, view, chunk.GetVertices<ParticleVertex>());
    buffer.ReleaseChunk(4 * count);

    // The vertices are in camera space already, so this has to be in force until the draw is done.
    const CameraSpaceScope cameraSpace;
    buffer.DrawChunk(bindings, 2 * count);
}

}  // namespace vexil
