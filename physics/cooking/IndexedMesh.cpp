/*
 * Brings a user's mesh into the indexed form that cooking works on, and measures its extent and
 * mass. `import` checks vertices and indices once, so that the other functions can use them as
 * subscripts without checking again.
 */
#include "physics/cooking/IndexedMesh.h"

#include "physics/foundation/Report.h"
#include "physics/foundation/math/BoundingVolumes.h"
#include "physics/foundation/math/MassProperties.h"
#include "physics/mesh/stream/CookedChunk.h"

namespace ph {

std::optional<IndexedMesh> IndexedMesh::import(const PhSimpleTriangleMesh& source) {
    IndexedMesh mesh;
    mesh.vertices.resize(source.numVertices);
    for (uint32_t index = 0; index < source.numVertices; ++index) mesh.vertices[index] = source.getVertex(index);
    // Without a triangle array the count is ignored, and the mesh has vertices only.
    mesh.triangles.resize(source.triangles != nullptr ? source.numTriangles : 0);
    for (uint32_t index = 0; index < mesh.triangles.size(); ++index) mesh.triangles[index] = source.getIndices(index);

    if (!std::ranges::all_of(mesh.vertices, isCookable)) {
        PhFoundationReport(PhErrorCode::kInvalidParameter,
                           "Cooking failed: a vertex of the mesh is huge or not a number.");
        return std::nullopt;
    }
    if (!allBelow(flatIndices(std::span(mesh.triangles)), mesh.vertices.size())) {
        PhFoundationReport(PhErrorCode::kInvalidParameter,
                           "Cooking failed: a vertex index of the mesh is out of range.");
        return std::nullopt;
    }
    return mesh;
}

void IndexedMesh::dropUnusedVertices() {
    constexpr uint32_t kUnused = UINT32_MAX;
    GeoScratch<uint32_t> numbers(vertices.size(), kUnused);
    GeoScratch<PhVec3> used;
    // Indices are rewritten in place while the vertices are collected. Triangles (4, 2, 7) and (7,
    // 2, 9) become (0, 1, 2) and (2, 1, 3), and the vertices kept are 4, 2, 7, 9 in that order.
    for (uint32_t& index : flatIndices(std::span(triangles))) {
        if (numbers[index] == kUnused) {
            numbers[index] = static_cast<uint32_t>(used.size());
            used.push_back(vertices[index]);
        }
        index = numbers[index];
    }
    vertices = std::move(used);
}

MeshMeasures measureVertices(std::span<const PhVec3> vertices) {
    const PhBounds3 bounds = PhPointsAABB(vertices);
    // The sphere is dereferenced without a test, so `vertices` must not be empty.
    return {geometricEpsilonOf(bounds), PhBestBoundingSphere(vertices)->sphere, bounds};
}

float geometricEpsilonOf(const PhBounds3& bounds) {
    const PhVec3 reach = maximum(absolute(bounds.min), absolute(bounds.max));
    // This depends on the distance from the origin, not on the size of the mesh. For a reach of 8
    // it gives 2^-19, twice the step between floats there.
    return reach[largestAxis(reach)] * 0x1p-22f;
}

std::optional<SurfaceMass> measureMass(std::span<const PhVec3> vertices, std::span<const TriangleIndices> triangles) {
    const PhMassRecord record = PhMeshMassProperties(PhSimpleTriangleMesh::of(vertices, triangles), 1);
    // A negative mass means that the triangles face inward. Mass and inertia then change sign
    // together, while the center of mass, a quotient of two such values, stays as it is.
    const double sign = record.mass < 0 ? -1 : 1;
    MeshMass mass{.mass = static_cast<float>(sign * record.mass), .centerOfMass = record.centerOfMass};
    for (int row = 0; row < 3; ++row) {
        for (int col = 0; col < 3; ++col)
            mass.inertia(row, col) = static_cast<float>(sign * record.inertiaAboutOrigin[row][col]);
    }
    // The test follows the conversion to float, because a finite double may overflow there.
    if (!std::isfinite(mass.mass) || !mass.inertia.isFinite() || !mass.centerOfMass.isFinite()) return std::nullopt;
    return SurfaceMass{mass, sign < 0};
}

}  // namespace ph
