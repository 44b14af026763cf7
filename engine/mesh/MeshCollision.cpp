// What a mesh hands to the physics engine.

#include <algorithm>
#include <utility>

#include "engine/mesh/Mesh.h"
#include "engine/scene/Transform.h"

namespace vexil {
namespace {

// One cooker serves every mesh. It is not owned here, and while it is null `CookCollisionMesh`
// returns false.
CollisionCooker* gCooker = nullptr;

}  // namespace

void SetCollisionCooker(CollisionCooker* cooker) {
    gCooker = cooker;
}

void Mesh::RebuildCollisionTriangles() {
    std::vector<uint32_t>& triangles = m_Geometry.collisionTriangles;
    GetAllTriangles(triangles);
    // Indices 0, 2 and 5 give a count of 6: the cooker gets the first six vertices, used or not.
    // `max` needs a non-empty range, hence the test.
    m_Geometry.collisionVertexCount = triangles.empty() ? 0 : static_cast<int32_t>(std::ranges::max(triangles) + 1);
    MarkCollisionDirty();
}

bool Mesh::CookCollisionMesh(CollisionMeshKind kind, const Matrix4x4f& matrix, uint32_t scaleKind,
                             std::vector<uint8_t>& stream) const {
    const size_t pointCount = m_Geometry.collisionVertexCount;
    const size_t triangleCount = m_Geometry.collisionTriangles.size() / 3;
    // The vertices may have become fewer since the triangles were collected, and
    // `first(pointCount)` below must stay within them. A negative count becomes a huge `size_t`
    // and fails here too.
    if (!gCooker || triangleCount == 0 || pointCount == 0 || pointCount > GetVertexCount()) return false;

    CollisionCooker::Source source{
        .kind = kind,
        .points = std::span(m_Geometry.vertices).first(pointCount),
        .triangles = std::span(m_Geometry.collisionTriangles).first(3 * triangleCount),
        .flipNormals = (scaleKind & kScaleNegative) != 0,
    };

    // Declared outside the `if` because `source.points` refers to it until `Cook` returns. Without
    // a uniform or non-uniform scale flag the matrix is not applied.
    std::vector<Vector3f> scaledPoints;
    if (scaleKind & (kScaleUniform | kScaleNonUniform)) {
        scaledPoints.resize(pointCount);
        matrix.MultiplyVector3Array(source.points.data(), scaledPoints.data(), pointCount);
        source.points = scaledPoints;
    }

    // A collision tree needs two leaves.
    const std::span<const uint32_t> first = source.triangles;
    const std::array twice = {first[0], first[1], first[2], first[0], first[1], first[2]};
    if (triangleCount == 1) source.triangles = twice;

    return gCooker->Cook(source, stream);
}

std::unique_ptr<CollisionMesh> Mesh::CreateCollisionMesh(CollisionMeshKind kind, const Matrix4x4f& matrix,
                                                         uint32_t scaleKind) const {
    std::vector<uint8_t> stream;
    // A successful cook implies that `gCooker` is set, so it needs no second test.
    return CookCollisionMesh(kind, matrix, scaleKind, stream) ? gCooker->CreateMesh(kind, stream) : nullptr;
}

std::shared_ptr<CollisionMesh> Mesh::GetSharedCollisionMesh(SharedCollisionMesh& shared) {
    if (!shared.mesh) shared.mesh = CreateCollisionMesh(shared.kind, Matrix4x4f::kIdentity, kScaleNone);
    return shared.mesh;
}

// Produces only the cooked bytes. `CreatePrecookedCollisionMeshes` turns them into physics meshes
// later and takes an empty stream to mean that there is nothing to create, so a failed cook must
// not leave partial output behind.
void Mesh::AwakeAfterThreadedLoad() {
    const auto precook = [this](SharedCollisionMesh& shared) {
        if (!CookCollisionMesh(shared.kind, Matrix4x4f::kIdentity, kScaleNone, shared.stream)) shared.stream.clear();
    };
    if (m_MeshUsageFlags & kMeshCookTriangles) precook(m_SharedTriangleMesh);
    if (m_MeshUsageFlags & kMeshCookConvex) precook(m_SharedConvexMesh);
}

void Mesh::CreatePrecookedCollisionMeshes() {
    for (SharedCollisionMesh* shared : {&m_SharedTriangleMesh, &m_SharedConvexMesh}) {
        // Taking the stream out frees its bytes after this pass, even without a cooker, and makes
        // a second call do nothing.
        const std::vector<uint8_t> stream = std::exchange(shared->stream, {});
        if (!stream.empty() && gCooker) shared->mesh = gCooker->CreateMesh(shared->kind, stream);
    }
}

void Mesh::MarkCollisionDirty() {
    // Without a cooked mesh nothing is out of date: the next request cooks from the current
    // geometry.
    if (m_SharedTriangleMesh.mesh || m_SharedConvexMesh.mesh) m_IsCollisionDirty = true;
}

}  // namespace vexil
