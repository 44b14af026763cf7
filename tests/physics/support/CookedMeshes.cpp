/*
 * Generates test meshes and turns them into cooked streams or loaded mesh objects. The shape
 * functions fill a `MeshData` with vertices and indexed triangles, mostly through `addQuad`, and
 * keep a consistent winding. A descriptor then views that data without owning it, a builder cooks
 * it into a memory stream, and the make functions load that stream again, so their meshes have
 * been through the saved format. Cooking and loading failures become exceptions, so callers need
 * not check for null.
 */
#include "tests/physics/support/CookedMeshes.h"

#include <numbers>
#include <stdexcept>

#include "physics/cooking/convex/ConvexMeshBuilder.h"
#include "physics/cooking/triangle/TriangleMeshBuilder.h"

namespace ph::test {
namespace {

// Splits along the diagonal from a to c and keeps the winding of the corners. A quad with two
// equal neighbouring corners gives one triangle, since the half that repeats an index is dropped.
void addQuad(MeshData& mesh, uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
    for (const TriangleIndices& half : {TriangleIndices{a, b, c}, TriangleIndices{a, c, d}}) {
        if (!hasRepeatedIndex(half)) mesh.triangles.push_back(half);
    }
}

template <typename Mesh>
std::unique_ptr<Mesh> loaded(MemoryStream stream) {
    auto mesh = std::make_unique<Mesh>();
    if (!mesh->load(stream)) throw std::runtime_error("a cooked mesh does not load");
    return mesh;
}

}  // namespace

// Moves vertices only. The winding stays as it was, so a pose that mirrored would turn the faces
// inward.
MeshData MeshData::transformed(const PhMat34& pose) const {
    MeshData moved = *this;
    for (PhVec3& vertex : moved.vertices) vertex = pose.transform(vertex);
    return moved;
}

void MeshData::append(const MeshData& other) {
    // Taken before the insertion, because the other mesh's indices must be shifted by the old
    // vertex count.
    const auto first = static_cast<uint32_t>(vertices.size());
    vertices.insert(vertices.end(), other.vertices.begin(), other.vertices.end());
    for (const auto& [a, b, c] : other.triangles) triangles.push_back({first + a, first + b, first + c});
}

// Passes the triangles along and leaves the hull flag unset, unlike `hullDesc`.
ConvexMeshCookDesc MeshData::convexDesc() const {
    return {.numVertices = static_cast<uint32_t>(vertices.size()),
            .numTriangles = static_cast<uint32_t>(triangles.size()),
            .points = vertices.data(),
            .triangles = triangles.data()};
}

MeshData boxMesh(const PhVec3& extents) {
    const std::array<PhVec3, 8> corners = PhBox{{}, extents}.corners();
    MeshData mesh{{corners.begin(), corners.end()}};
    addQuad(mesh, 0, 3, 2, 1);
    addQuad(mesh, 4, 5, 6, 7);
    // The four sides join the two rings of corners; the last one, k = 3, wraps round to 3, 0, 4,
    // 7.
    for (uint32_t k = 0; k < 4; ++k) addQuad(mesh, k, (k + 1) % 4, 4 + (k + 1) % 4, 4 + k);
    return mesh;
}

MeshData icosahedron(float circumradius) {
    MeshData mesh;
    for (const float a : {-1.0f, 1.0f}) {
        for (const float b : {-std::numbers::phi_v<float>, std::numbers::phi_v<float>}) {
            // The corners of three golden rectangles at right angles, 2 x 2 x 3 = 12 vertices,
            // each scaled onto the sphere.
            for (const PhVec3& v : {PhVec3(0, a, b), PhVec3(a, b, 0), PhVec3(b, 0, a)})
                mesh.vertices.push_back(v.unit() * circumradius);
        }
    }
    // Neighbours on an icosahedron have a cosine of about 0.447 and other pairs have -0.447 or -1,
    // so the sign alone tells them apart. A vertex has a positive product with itself and must be
    // ruled out.
    const auto joined = [&](uint32_t a, uint32_t b) { return a != b && dot(mesh.vertices[a], mesh.vertices[b]) > 0; };
    for (uint32_t a = 0; a < 12; ++a) {
        for (uint32_t b = a + 1; b < 12; ++b) {
            // Starts at a + 1 and not b + 1, so each triple comes up in both windings and the
            // outward test keeps one. Keeping a the smallest prevents rotated copies, which leaves
            // 20 faces.
            for (uint32_t c = a + 1; c < 12; ++c) {
                const bool outward = !facesPoint(triangleAt({a, b, c}, mesh.vertices), {});
                if (joined(a, b) && joined(b, c) && joined(c, a) && outward) mesh.triangles.push_back({a, b, c});
            }
        }
    }
    return mesh;
}

MeshData sphereMesh(float radius, uint32_t rings, uint32_t segments) {
    // The poles are vertices 0 and 1, so the circles start at index 2. At least 2 rings and 3
    // segments are needed for a closed solid.
    MeshData mesh{{kAxisY * radius, kAxisY * -radius}};
    for (uint32_t ring = 1; ring < rings; ++ring) {
        const float polar = kPi * static_cast<float>(ring) / static_cast<float>(rings);
        for (uint32_t segment = 0; segment < segments; ++segment) {
            const float turn = 2 * kPi * static_cast<float>(segment) / static_cast<float>(segments);
            mesh.vertices.push_back(
                PhVec3(std::sin(polar) * std::cos(turn), std::cos(polar), std::sin(polar) * std::sin(turn)) * radius);
        }
    }
    const auto at = [&](uint32_t ring, uint32_t segment) {
        // The remainder closes each circle: with 8 segments, at(2, 8) is 2 + 8 + 0 = 10, the same
        // as at(2, 0). Every segment of a pole ring gives the one pole vertex.
        return ring == 0 ? 0 : (ring == rings ? 1 : 2 + (ring - 1) * segments + segment % segments);
    };
    for (uint32_t ring = 0; ring < rings; ++ring) {
        // Quads at the poles collapse to single triangles in `addQuad`. With 4 rings and 8
        // segments that makes 8 + 16 + 16 + 8 = 48 triangles.
        for (uint32_t k = 0; k < segments; ++k)
            addQuad(mesh, at(ring, k), at(ring, k + 1), at(ring + 1, k + 1), at(ring + 1, k));
    }
    return mesh;
}

MeshData gridMesh(uint32_t cells, float cellSize, const std::function<float(float, float)>& heightAt) {
    MeshData mesh;
    for (uint32_t row = 0; row <= cells; ++row) {
        for (uint32_t column = 0; column <= cells; ++column) {
            const float x = static_cast<float>(column) * cellSize;
            const float z = static_cast<float>(row) * cellSize;
            mesh.vertices.emplace_back(x, heightAt ? heightAt(x, z) : 0, z);
            const uint32_t here = row * (cells + 1) + column;
            // Vertices lie row by row, cells + 1 to a row, and the last row and column start no
            // cell. With 2 cells the first quad is 0, 3, 4, 1, which faces up. Some of these
            // vertices are added only later, which is fine as only indices are stored.
            if (row < cells && column < cells) addQuad(mesh, here, here + cells + 1, here + cells + 2, here + 1);
        }
    }
    return mesh;
}

MeshData withBothSides(MeshData sheet) {
    // The count is fixed beforehand, or the loop would go on to the triangles it adds. The back of
    // triangle i ends up at count + i and shares its vertices.
    for (size_t i = 0, count = sheet.triangles.size(); i < count; ++i) {
        // A copy, since adding to the vector can move its elements.
        const auto [a, b, c] = sheet.triangles[i];
        sheet.triangles.push_back({a, c, b});
    }
    return sheet;
}

MeshData terrain() {
    // Gives 129 x 129 = 16641 vertices and 32768 triangles.
    return gridMesh(128, 1, terrainHeight);
}

float terrainHeight(float x, float z) {
    return std::sin(0.3f * x) * std::cos(0.3f * z);
}

float furrowHeight(float x, float) {
    // Measures the distance to the nearest even x: 0 at x = 2, and 0.7 at x = 3, where the
    // rounding gives 4. A grid from the origin needs cells of size 1, or a whole fraction of it,
    // to have an edge on every fold; cells of size 2 would come out flat.
    return 0.7f * std::fabs(x - 2 * std::round(x / 2));
}

// The descriptor borrows the points, so they must outlive the cooking.
ConvexMeshCookDesc hullDesc(std::span<const PhVec3> points) {
    return {.numVertices = static_cast<uint32_t>(points.size()),
            .points = points.data(),
            .flags = PhConvexFlag::kComputeHull};
}

MemoryStream cookConvex(const ConvexMeshCookDesc& desc, const CookingParameters& parameters) {
    ConvexMeshBuilder builder(parameters);
    if (!builder.loadFromDesc(desc)) throw std::runtime_error("a convex mesh does not cook");
    MemoryStream stream;
    // The precision of the normals is chosen on saving, so the flag is handed over here as well as
    // in the descriptor.
    builder.save(stream, desc.flags.has(PhConvexFlag::kFullPrecisionNormals));
    return stream;
}

MemoryStream cookTriangles(const TriangleMeshCookDesc& desc, const CookingParameters& parameters) {
    TriangleMeshBuilder builder(parameters);
    if (!builder.loadFromDesc(desc)) throw std::runtime_error("a triangle mesh does not cook");
    MemoryStream stream;
    builder.save(stream);
    return stream;
}

std::unique_ptr<ConvexMesh> makeConvexMesh(const ConvexMeshCookDesc& desc) {
    return loaded<ConvexMesh>(cookConvex(desc));
}

std::unique_ptr<TriangleMesh> makeTriangleMesh(const TriangleMeshCookDesc& desc) {
    return loaded<TriangleMesh>(cookTriangles(desc));
}

}  // namespace ph::test
