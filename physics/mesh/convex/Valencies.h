#pragma once

#include <optional>
#include <span>

#include "physics/foundation/math/Primitives.h"
#include "physics/geo/GeoContainer.h"

namespace ph {

class ChunkReader;
class ChunkWriter;
class VertexStamps;

/// The neighbours of every vertex of a hull.
class Valencies {
public:
    /// Nothing, with a report, without triangles or with a vertex index that does not fit a byte.
    static std::optional<Valencies> build(uint32_t vertexCount, std::span<const TriangleIndices> triangles);

    /// Nothing unless the stored table is one for `vertexCount` vertices.
    static std::optional<Valencies> load(ChunkReader& reader, uint32_t vertexCount);
    void save(ChunkWriter& writer) const;

    std::span<const uint8_t> getNeighbours(uint32_t vertex) const {
        return std::span(neighbours).subspan(offsets[vertex], offsets[vertex + 1] - offsets[vertex]);
    }

private:
    void computeOffsets(std::span<const uint16_t> counts);

    GeoContainer<uint32_t> offsets;  ///< Where each vertex's neighbours start, and then where they end.
    GeoContainer<uint8_t> neighbours;
};

/// The vertex of a hull that lies farthest along `direction`, found by walking from `start` to ever better neighbours.
uint32_t LowHillClimbSupportVertex(uint32_t start, const PhVec3& direction, std::span<const PhVec3> vertices,
                                   const Valencies& valencies, VertexStamps& stamps);

}  // namespace ph
