#pragma once

#include "engine/particles/ParticleQuads.h"
#include "engine/render/renderers/Renderer.h"

namespace vexil {

class Camera;
class ParticleEmitter;

/// Draws the particles of the emitter beside it, one quad each, in a single draw. It is in the scene only while there
/// are any.
class ParticleRenderer final : public Renderer {
    VEXIL_CLASS(ParticleRenderer, Renderer)
    VEXIL_DECLARE_TRANSFER()

public:
    ParticleRenderer() : Renderer(/*hasSomethingToDraw=*/false) {}

    void Reset() override { m_Look = {}; }
    void CheckConsistency() override;

    ParticleLook& GetLook() { return m_Look; }
    /// The particles have changed; takes effect with the next `UpdateAllRenderers`.
    void UpdateRenderer() { SetInUpdateList(true); }

    void Render(int subMeshIndex, const ChannelAssigns& bindings) override;
    AABB GetLocalAABB() override;
    AABB GetWorldAABB() override;

private:
    void UpdateSceneState() override;
    /// Around the quads, in the simulation space.
    AABB GetSimulationBounds(ParticleEmitter& emitter) const;
    ParticleView GetView(const Camera& camera, bool useWorldSpace) const;

    ParticleLook m_Look;
};

}  // namespace vexil
