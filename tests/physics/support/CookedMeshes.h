#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "physics/cooking/Cooking.h"
#include "physics/mesh/convex/ConvexMesh.h"
#include "physics/mesh/stream/MemoryStream.h"
#include "physics/mesh/triangle/TriangleMesh.h"

namespace ph::test {

/// Triangles that face outward or up.
struct MeshData {
    std::vector<PhVec3> vertices{};
    std::vector<TriangleIndices> triangles{};

    PhTriangle triangle(size_t index) const { return triangleAt(triangles[index], vertices); }
    MeshData transformed(const PhMat34& pose) const;
    void append(const MeshData& other);

    // Both point into the data.
    TriangleMeshCookDesc triangleDesc() const { return {PhSimpleTriangleMesh::of(vertices, triangles)}; }
    ConvexMeshCookDesc convexDesc() const;
};

MeshData boxMesh(const PhVec3& extents);
MeshData icosahedron(float circumradius);

/// Two poles and `rings - 1` circles of `segments` vertices.
MeshData sphereMesh(float radius, uint32_t rings, uint32_t segments);

/// Square cells from the origin toward +x and +z, two triangles each, at the heights `heightAt(x, z)` or else flat.
MeshData gridMesh(uint32_t cells, float cellSize = 1, const std::function<float(float, float)>& heightAt = {});

/// Adds the back of each triangle.
MeshData withBothSides(MeshData sheet);

/// The ground of the benchmarks: 128 x 128 cells of size 1, with vertices at `terrainHeight`.
MeshData terrain();
float terrainHeight(float x, float z);

/// Sharp ridges and valleys along z, one to each unit of x, with slopes of 35 degrees.
float furrowHeight(float x, float z);

/// Asks for the hull of the points.
ConvexMeshCookDesc hullDesc(std::span<const PhVec3> points);

// These leave the foundation as it is and need no `PhInitCooking`. They throw when cooking or loading fails.

MemoryStream cookConvex(const ConvexMeshCookDesc& desc, const CookingParameters& parameters = {});
MemoryStream cookTriangles(const TriangleMeshCookDesc& desc, const CookingParameters& parameters = {});
std::unique_ptr<ConvexMesh> makeConvexMesh(const ConvexMeshCookDesc& desc);
std::unique_ptr<TriangleMesh> makeTriangleMesh(const TriangleMeshCookDesc& desc);

inline MemoryStream cookConvex(std::span<const PhVec3> points) {
    return cookConvex(hullDesc(points));
}
inline MemoryStream cookTriangles(const MeshData& mesh) {
    return cookTriangles(mesh.triangleDesc());
}
inline std::unique_ptr<ConvexMesh> makeConvexMesh(std::span<const PhVec3> points) {
    return makeConvexMesh(hullDesc(points));
}
inline std::unique_ptr<TriangleMesh> makeTriangleMesh(const MeshData& mesh) {
    return makeTriangleMesh(mesh.triangleDesc());
}

}  // namespace ph::test
