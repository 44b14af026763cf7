#pragma once

#include "engine/mesh/MeshFilter.h"
#include "engine/particles/ParticleEmitter.h"

namespace vexil {

struct MeshGeometry;

/// Where on a mesh particles start, and how fast they leave it.
struct MeshEmissionSettings {
    bool interpolateTriangles = false;  ///< Anywhere on the first sub-mesh's triangles, not only at vertices.
    bool systematic = false;            ///< At each vertex in turn. Overrides `interpolateTriangles`.
    float minNormalVelocity = 0, maxNormalVelocity = 0;
};

/// Emits from the surface of a mesh.
class MeshParticleEmitter final : public ParticleEmitter, public MeshConsumer {
    VEXIL_CLASS(MeshParticleEmitter, ParticleEmitter)
    VEXIL_DECLARE_TRANSFER()

public:
    void Reset() override { m_MeshSettings = {}; }

    MeshEmissionSettings& GetMeshSettings() { return m_MeshSettings; }
    PPtr<Mesh> GetSharedMesh() const override { return m_Mesh; }
    void SetSharedMesh(PPtr<Mesh> mesh) override { m_Mesh = mesh; }

private:
    struct SurfacePoint {
        Vector3f position;
        Vector3f normal;  ///< Zero on a mesh without normals.
    };

    bool InitParticles(std::span<Particle> particles, const Emission& emission) override;
    bool EmitsFromTriangles() const { return m_MeshSettings.interpolateTriangles && !m_MeshSettings.systematic; }
    bool CanEmitFrom(const Mesh* mesh) const;
    uint32_t ChooseVertex(XorshiftRandom& random, size_t vertexCount);
    static SurfacePoint GetVertex(const MeshGeometry& geometry, uint32_t index);
    static SurfacePoint ChooseTrianglePoint(XorshiftRandom& random, const MeshGeometry& geometry);

    MeshEmissionSettings m_MeshSettings;
    PPtr<Mesh> m_Mesh;
    uint32_t m_NextVertex = 0;  ///< Of systematic emission.
};

}  // namespace vexil
