#pragma once

#include "physics/foundation/FunctionRef.h"
#include "physics/foundation/math/Primitives.h"
#include "physics/geo/Chunk.h"
#include "physics/mesh/stream/PhStream.h"

// What the stored forms of the two kinds of mesh share.

namespace ph {

struct OuterChunk {
    std::string_view id;
    uint32_t oldestVersion;
    const char* meshKind;  ///< For the report on an older one.
};

/// Reads the header and has `loadBody` read the rest. False for another chunk, an outdated one, a cut stream, a false
/// from `loadBody`, or when memory runs out.
bool loadOuterChunk(PhStream& stream, const OuterChunk& chunk, FunctionRef<bool(ChunkReader&)> loadBody);

/// The indices of triangles as the one array in which they are stored.
inline std::span<uint32_t> flatIndices(std::span<TriangleIndices> triangles) {
    return {reinterpret_cast<uint32_t*>(triangles.data()), 3 * triangles.size()};
}

inline std::span<const uint32_t> flatIndices(std::span<const TriangleIndices> triangles) {
    return {reinterpret_cast<const uint32_t*>(triangles.data()), 3 * triangles.size()};
}

template <std::ranges::input_range Indices>
bool allBelow(const Indices& indices, size_t count) {
    return std::ranges::all_of(indices, [count](size_t index) { return index < count; });
}

/// Whether every triangle names three different vertices that exist.
bool areTrianglesSound(std::span<const TriangleIndices> triangles, size_t vertexCount);

}  // namespace ph
