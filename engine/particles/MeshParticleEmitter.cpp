/*
 * Starts particles at a mesh's vertices or at random points on the triangles of its first
 * sub-mesh, and sends them along the surface normal. `InitParticles` first asks `CanEmitFrom`,
 * because the later steps index the mesh without checks of their own. Points are picked in mesh
 * space, then scaled and rotated into the emitter's simulation space. Systematic emission keeps
 * its place in `m_NextVertex` between calls.
 */
#include "engine/particles/MeshParticleEmitter.h"

#include "base/Log.h"
#include "engine/mesh/Mesh.h"
#include "engine/object/DefineTransfer.h"
#include "engine/particles/ParticleRandom.h"
#include "engine/scene/Transform.h"

namespace vexil {
namespace {

using Triangle = std::array<uint32_t, 3>;

/// Three consecutive indices of the first sub-mesh.
Triangle GetCorners(const MeshGeometry& geometry, size_t first) {
    const SubMesh& subMesh = geometry.subMeshes[0];
    return {geometry.GetIndex(subMesh, first), geometry.GetIndex(subMesh, first + 1),
            geometry.GetIndex(subMesh, first + 2)};
}

bool IsDegenerate(const Triangle& corners) {
    return corners[0] == corners[1] || corners[1] == corners[2] || corners[0] == corners[2];
}

/// The first triangle of the strip from `first` on that is not degenerate.
std::optional<Triangle> FindStripTriangle(const MeshGeometry& geometry, size_t first) {
    // Adding to `first` instead of subtracting from the count avoids unsigned wrap-around in
    // strips of fewer than two indices. With 5 indices the last triangle starts at 2.
    for (; first + 2 < geometry.subMeshes[0].indexCount; ++first) {
        if (const Triangle corners = GetCorners(geometry, first); !IsDegenerate(corners)) return corners;
    }
    return std::nullopt;
}

bool HasTriangle(const MeshGeometry& geometry) {
    const SubMesh& subMesh = geometry.subMeshes[0];
    return subMesh.isTriStrip ? FindStripTriangle(geometry, 0).has_value() : subMesh.indexCount >= 3;
}

/// Requires `HasTriangle`.
Triangle ChooseTriangle(XorshiftRandom& random, const MeshGeometry& geometry) {
    const auto indexCount = static_cast<int32_t>(geometry.subMeshes[0].indexCount);
    // A list holds separate triangles, so the start must be a multiple of 3: with 9 indices it is
    // 0, 3 or 6.
    if (!geometry.subMeshes[0].isTriStrip) return GetCorners(geometry, 3 * random.RangeInt(0, indexCount / 3));

    const auto chooseFirstCorner = [&] { return random.RangeInt(0, indexCount - 2); };
    // In a strip any index but the last two starts a triangle. If the draw hits a degenerate one,
    // a new draw searches onward from its place, and an empty result means that only degenerate
    // ones follow, so it draws again. The loop ends only because `HasTriangle` promised a usable
    // triangle.
    std::optional<Triangle> corners = GetCorners(geometry, chooseFirstCorner());
    while (!corners || IsDegenerate(*corners)) corners = FindStripTriangle(geometry, chooseFirstCorner());
    return *corners;
}

}  // namespace

template <class TransferFunction>
void MeshParticleEmitter::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_MeshSettings.interpolateTriangles, "m_InterpolateTriangles");
    transfer.Transfer(m_MeshSettings.systematic, "m_Systematic");
    // Separates the two bools from the floats. The same body reads and writes, so moving this or
    // any field changes the layout for both.
    transfer.Align();
    transfer.Transfer(m_MeshSettings.minNormalVelocity, "m_MinNormalVelocity");
    transfer.Transfer(m_MeshSettings.maxNormalVelocity, "m_MaxNormalVelocity");
    transfer.Transfer(m_Mesh, "m_Mesh");
}
VEXIL_DEFINE_TRANSFER(MeshParticleEmitter)

bool MeshParticleEmitter::CanEmitFrom(const Mesh* mesh) const {
    if (!mesh || mesh->GetSubMeshCount() == 0 || mesh->GetSubMesh(0).indexCount == 0) return false;
    if (!mesh->Uses16BitIndices()) {
        LogError("Mesh particle emitter requires 16 bit index buffers. Please use a mesh with fewer vertices.",
                 GetInstanceID());
        return false;
    }
    // Keeps `ChooseTriangle` from looping forever on a strip whose triangles are all degenerate.
    return !EmitsFromTriangles() || HasTriangle(mesh->GetGeometry());
}

bool MeshParticleEmitter::InitParticles(std::span<Particle> particles, const Emission& emission) {
    const Mesh* mesh = m_Mesh.Dereference();
    if (!CanEmitFrom(mesh)) return false;
    const MeshGeometry& geometry = mesh->GetGeometry();

    Matrix4x4f scale;
    GetTransform().GetScaleMatrix(scale);
    const Matrix3x3f pointMatrix = emission.rotation * Matrix3x3f::FromMatrix4x4f(scale);
    // Normals need the inverse transpose to stay perpendicular to the surface under uneven scale.
    // With scale (2, 1, 1) the normal (1, 1, 0) becomes (0.5, 1, 0), which still meets the
    // stretched tangent (2, -1, 0) at a right angle.
    Matrix3x3f normalMatrix = pointMatrix;
    normalMatrix.InvertTranspose();

    XorshiftRandom& random = gParticleRandom.meshEmitter;
    for (Particle& particle : particles) {
        SurfacePoint point;
        // A random vertex is drawn before the energy, a triangle point after it. Both use the same
        // generator, so changing this order changes which particles a given generator state
        // yields.
        if (!EmitsFromTriangles()) point = GetVertex(geometry, ChooseVertex(random, geometry.vertices.size()));
        InitParticleEnergy(random, particle, emission.deltaTime);
        if (EmitsFromTriangles()) point = ChooseTrianglePoint(random, geometry);

        // Must precede the next step, which adds the mesh point to the position instead of setting
        // it.
        BeginParticle(random, particle, emission);
        particle.position += pointMatrix.MultiplyVector3(point.position);
        const float speed = random.RangeFloat(m_MeshSettings.minNormalVelocity, m_MeshSettings.maxNormalVelocity);
        // Normalized here because blending corner normals and applying the scale both change the
        // length, which would otherwise alter the speed.
        particle.velocity = emission.velocity + NormalizeSafe(normalMatrix.MultiplyVector3(point.normal)) * speed +
                            GetRandomVelocity(random, emission);
        FinishParticle(random, particle);
    }
    return true;
}

uint32_t MeshParticleEmitter::ChooseVertex(XorshiftRandom& random, size_t vertexCount) {
    if (!m_MeshSettings.systematic) return random.RangeInt(0, static_cast<int32_t>(vertexCount));
    // Checked before use, not after the increment, because the mesh may have been replaced by a
    // smaller one since the last call. Four vertices give 0, 1, 2, 3, 0.
    if (m_NextVertex >= vertexCount) m_NextVertex = 0;
    return m_NextVertex++;
}

MeshParticleEmitter::SurfacePoint MeshParticleEmitter::GetVertex(const MeshGeometry& geometry, uint32_t index) {
    return {geometry.vertices[index], geometry.normals.empty() ? Vector3f::kZero : geometry.normals[index]};
}

MeshParticleEmitter::SurfacePoint MeshParticleEmitter::ChooseTrianglePoint(XorshiftRandom& random,
                                                                           const MeshGeometry& geometry) {
    const Triangle corners = ChooseTriangle(random, geometry);

    // A point of the unit square, folded into its lower half.
    float a = random.NextFloat();
    float b = random.NextFloat();
    // Beyond the diagonal the third weight would be negative and the point outside the triangle.
    // For a = 0.75 and b = 0.5 it would be -0.25; folding gives 0.25, 0.5 and 0.25.
    if (a + b > 1) {
        a = 1 - a;
        b = 1 - b;
    }
    const std::array weights = {a, b, 1 - a - b};

    SurfacePoint point;
    for (size_t i = 0; i < corners.size(); ++i) {
        const SurfacePoint corner = GetVertex(geometry, corners[i]);
        point.position += corner.position * weights[i];
        point.normal += corner.normal * weights[i];
    }
    return point;
}

}  // namespace vexil
