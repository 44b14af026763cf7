#pragma once

#include "base/math/Matrix4x4.h"
#include "engine/graphics/device/VertexChannels.h"

namespace vexil {

/// Vertices, interleaved in channel order, of which some channels are wanted.
struct StridedVertices {
    std::array<const uint8_t*, kVertexChannelCount> channels{};  ///< In the first vertex; null for one not wanted.
    size_t stride = 0;                                           ///< Bytes from one vertex to the next.
    size_t count = 0;

    /// The `wanted` channels of `count` vertices that hold `layout`, which must include them and the position.
    static StridedVertices Select(const uint8_t* first, VertexChannelMask layout, VertexChannelMask wanted,
                                  size_t count);
};

/// Writes the wanted channels to `output`, packed in channel order. Positions, normals and tangents are transformed
/// and not normalised; the rest is copied. Common layouts go through a loop of their own.
void TransformVerticesStrided(const StridedVertices& input, const Matrix4x4f& matrix, uint8_t* output);

/// The same for any layout, one channel at a time.
void TransformVerticesGeneric(const StridedVertices& input, const Matrix4x4f& matrix, uint8_t* output);

}  // namespace vexil
