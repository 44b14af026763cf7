/*
 * Builds smooth vertex normals in passes over an indexed mesh. All indices are checked first, then
 * each face adds its angle-weighted normal to its three corners, and a last pass normalises the
 * sums.
 */
#include "physics/foundation/math/VertexNormals.h"

#include "physics/foundation/Allocator.h"

namespace ph {

float PhTriangleVertexAngle(const PhTriangle& triangle, int corner) {
    const PhVec3 a = triangle.verts[(corner + 1) % 3] - triangle.verts[corner];
    const PhVec3 b = triangle.verts[(corner + 2) % 3] - triangle.verts[corner];
    // The edges need no normalising, since sine and cosine carry the same factor of both lengths.
    // A collapsed edge gives atan2(0, 0) = 0, hence no weight.
    return std::atan2(cross(a, b).length(), dot(a, b));
}

bool PhSmoothVertexNormals(const PhSimpleTriangleMesh& mesh, std::span<PhVec3> normals) {
    if (mesh.points == nullptr || mesh.triangles == nullptr || mesh.numVertices == 0 || mesh.numTriangles == 0 ||
        normals.size() < mesh.numVertices) {
        return false;
    }
    // This pass runs before the output is cleared, so a bad index leaves `normals` untouched.
    for (uint32_t face = 0; face < mesh.numTriangles; ++face) {
        for (const uint32_t vertex : mesh.getIndices(face)) {
            if (vertex >= mesh.numVertices) return false;
        }
    }

    // Where the faces cancel, as on a two-sided sheet, the first one decides.
    PhArray<PhVec3, PhMemoryTag::kNormalScratch> firstNormals(mesh.numVertices);
    std::ranges::fill(normals.first(mesh.numVertices), PhVec3());
    for (uint32_t face = 0; face < mesh.numTriangles; ++face) {
        const TriangleIndices indices = mesh.getIndices(face);
        const PhTriangle triangle = mesh.getTriangle(face);
        // getTriangle has already applied any flip, so the negation acts on the flipped winding.
        const PhVec3 faceNormal = -triangle.unitNormal();
        for (int corner = 0; corner < 3; ++corner) {
            const uint32_t vertex = indices[corner];
            // A face without area has a zero normal and leaves the slot open for the next face.
            if (firstNormals[vertex].isZero()) firstNormals[vertex] = faceNormal;
            normals[vertex] += faceNormal * PhTriangleVertexAngle(triangle, corner);
        }
    }

    for (uint32_t vertex = 0; vertex < mesh.numVertices; ++vertex) {
        PhVec3& normal = normals[vertex];
        if (normal.isZero()) normal = firstNormals[vertex].isZero() ? kAxisY : firstNormals[vertex];
        normal.unitize();
    }
    return true;
}

}  // namespace ph
