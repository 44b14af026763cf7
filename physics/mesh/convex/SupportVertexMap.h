#pragma once

#include <optional>
#include <span>

#include "physics/foundation/math/Vec3.h"
#include "physics/geo/GeoContainer.h"

namespace ph {

class ChunkReader;
class ChunkWriter;

/// Where a direction meets the cube around the origin.
struct CubeFacePoint {
    uint32_t face;  ///< +x, -x, +y, -y, +z, -z.
    float u;        ///< From -1 to 1 along the axis after the face's.
    float v;        ///< Along the axis after that.
};

/// The coordinates are not finite for the zero vector.
CubeFacePoint ComputeCubeFace(const PhVec3& direction);

/// All directions, divided into the square cells of a cube's six faces.
struct GaussMap {
    uint32_t subdivision = 0;  ///< Cells along the edge of a face.

    uint32_t getSampleCount() const { return 6 * subdivision * subdivision; }

    /// The cell of a direction of any length; 0 for a zero or non-finite one.
    uint32_t getSampleIndex(const PhVec3& direction) const;

    /// The unit direction for which a cell was sampled.
    PhVec3 getSampleDirection(uint32_t index) const;
};

/// For every cell of a Gauss map, the hull vertices that lie farthest along and against its direction: good places to
/// start `LowHillClimbSupportVertex`.
class SupportVertexMap : public GaussMap {
public:
    struct Sample {
        uint8_t highest;
        uint8_t lowest;
    };

    /// Nothing for more than 255 vertices, or a subdivision outside 2 to 256.
    static std::optional<SupportVertexMap> build(std::span<const PhVec3> vertices, uint32_t subdivision);

    /// Nothing when the counts disagree or a sample is not below `vertexCount`.
    static std::optional<SupportVertexMap> load(ChunkReader& reader, uint32_t vertexCount);
    void save(ChunkWriter& writer) const;

    Sample lookUp(const PhVec3& direction) const { return samples[getSampleIndex(direction)]; }

private:
    GeoContainer<Sample> samples;
};

}  // namespace ph
