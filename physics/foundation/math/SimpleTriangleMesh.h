#pragma once

#include <cstdint>
#include <span>

#include "physics/foundation/Flags.h"
#include "physics/foundation/math/Primitives.h"

namespace ph {

enum class PhMeshFlag : uint32_t {
    kFlipNormals = 1,  ///< The second and third index of every triangle are swapped.
    k16BitIndices = 2,
    kPaged = 4,  ///< Asks for a mesh in pages. Cooking only records the wish.
};

/// A view of an indexed mesh in the caller's memory, in whatever layout the caller keeps it.
struct PhSimpleTriangleMesh {
    uint32_t numVertices = 0;
    uint32_t numTriangles = 0;
    uint32_t pointStrideBytes = sizeof(PhVec3);
    uint32_t triangleStrideBytes = sizeof(TriangleIndices);
    const void* points = nullptr;
    const void* triangles = nullptr;
    PhFlags<PhMeshFlag> flags{};

    /// The view of two packed arrays.
    static PhSimpleTriangleMesh of(std::span<const PhVec3> vertices, std::span<const TriangleIndices> indices) {
        return {.numVertices = static_cast<uint32_t>(vertices.size()),
                .numTriangles = static_cast<uint32_t>(indices.size()),
                .points = vertices.data(),
                .triangles = indices.data()};
    }

    PhVec3 getVertex(uint32_t index) const;

    /// The indices of a triangle, with the flip applied.
    TriangleIndices getIndices(uint32_t triangle) const;
    PhTriangle getTriangle(uint32_t triangle) const;
};

}  // namespace ph
