/*
 * Decodes single vertices and triangles from raw strided memory. A triangle goes through
 * getIndices, which widens and reorders, and then each index goes through getVertex. Callers keep
 * every index within the mesh's counts.
 */
#include "physics/foundation/math/SimpleTriangleMesh.h"

#include <cstddef>
#include <cstring>
#include <utility>

namespace ph {
namespace {

/// Copies bytes, because the caller's stride need not keep the elements aligned.
template <typename T>
T readStrided(const void* first, size_t stride, size_t index) {
    T value;
    // The size_t parameters widen the 32-bit stride and index before the product is taken.
    std::memcpy(&value, static_cast<const std::byte*>(first) + stride * index, sizeof(T));
    return value;
}

}  // namespace

PhVec3 PhSimpleTriangleMesh::getVertex(uint32_t index) const {
    return readStrided<PhVec3>(points, pointStrideBytes, index);
}

TriangleIndices PhSimpleTriangleMesh::getIndices(uint32_t triangle) const {
    TriangleIndices indices;
    if (flags.has(PhMeshFlag::k16BitIndices)) {
        const auto narrow = readStrided<std::array<uint16_t, 3>>(triangles, triangleStrideBytes, triangle);
        indices = {narrow[0], narrow[1], narrow[2]};
    } else {
        indices = readStrided<TriangleIndices>(triangles, triangleStrideBytes, triangle);
    }
    // Indices (0, 1, 2) become (0, 2, 1), which reverses the winding and so the sign of
    // scaledNormal for getTriangle too.
    if (flags.has(PhMeshFlag::kFlipNormals)) std::swap(indices[1], indices[2]);
    return indices;
}

PhTriangle PhSimpleTriangleMesh::getTriangle(uint32_t triangle) const {
    const TriangleIndices indices = getIndices(triangle);
    return {{getVertex(indices[0]), getVertex(indices[1]), getVertex(indices[2])}};
}

}  // namespace ph
