#include "engine/mesh/TransformVertices.h"

#include "engine/mesh/VertexMatrix.h"

namespace vexil {
namespace {

constexpr size_t kDirectionSize = kChannelByteSizes[kChannelNormal];
constexpr size_t kWordSize = sizeof(uint32_t);

/// Which channels a routine transforms.
enum class Family { kXYZ, kXYZN, kXYZNT };

/// The channels between the normal and the tangent, which are copied as one run of words.
struct Tail {
    const uint8_t* start = nullptr;
    size_t size = 0;
    bool hasGap = false;
};

Tail FindTail(const StridedVertices& input) {
    Tail tail;
    for (const VertexChannel channel : {kChannelColor, kChannelTexCoord0, kChannelTexCoord1}) {
        const uint8_t* start = input.channels[channel];
        if (!start) continue;
        if (!tail.start) tail.start = start;
        tail.hasGap |= start != tail.start + tail.size;
        tail.size += kChannelByteSizes[channel];
    }
    return tail;
}

template <Family kFamily, size_t kTailWords>
void TransformWithLayout(const StridedVertices& input, const uint8_t* tail, VertexMatrix matrix, uint8_t* output) {
    const auto [positions, normals, colors, uv, uv1, tangents] = input.channels;
    const size_t stride = input.stride;
    for (size_t offset = 0, end = stride * input.count; offset != end; offset += stride) {
        matrix.TransformPoint(positions + offset, output);
        output += kDirectionSize;
        if constexpr (kFamily != Family::kXYZ) {
            matrix.TransformDirection(normals + offset, output);
            output += kDirectionSize;
        }
        if constexpr (kTailWords != 0) {
            std::memcpy(output, tail + offset, kTailWords * kWordSize);
            output += kTailWords * kWordSize;
        }
        if constexpr (kFamily == Family::kXYZNT) {
            matrix.TransformTangent(tangents + offset, output);
            output += kChannelByteSizes[kChannelTangent];
        }
    }
}

/// The six routines of a family, by the number of tail words.
template <Family kFamily>
constexpr std::array kRoutines = {TransformWithLayout<kFamily, 0>, TransformWithLayout<kFamily, 1>,
                                  TransformWithLayout<kFamily, 2>, TransformWithLayout<kFamily, 3>,
                                  TransformWithLayout<kFamily, 4>, TransformWithLayout<kFamily, 5>};

void TransformChannel(int channel, const VertexMatrix& matrix, const uint8_t* in, uint8_t* out) {
    switch (channel) {
        case kChannelPosition: return matrix.TransformPoint(in, out);
        case kChannelNormal: return matrix.TransformDirection(in, out);
        case kChannelTangent: return matrix.TransformTangent(in, out);
        default: std::memcpy(out, in, kChannelByteSizes[channel]);
    }
}

}  // namespace

StridedVertices StridedVertices::Select(const uint8_t* first, VertexChannelMask layout, VertexChannelMask wanted,
                                        size_t count) {
    StridedVertices vertices{.stride = static_cast<size_t>(GetVertexByteSize(layout)), .count = count};
    for (int channel = 0; channel < kVertexChannelCount; ++channel) {
        if (wanted & ChannelBit(channel)) vertices.channels[channel] = first + GetChannelOffset(layout, channel);
    }
    return vertices;
}

void TransformVerticesStrided(const StridedVertices& input, const Matrix4x4f& matrix, uint8_t* output) {
    const bool hasNormals = input.channels[kChannelNormal];
    const bool hasTangents = input.channels[kChannelTangent];
    const Tail tail = FindTail(input);
    if (!input.channels[kChannelPosition] || tail.hasGap || (hasTangents && !hasNormals)) {
        return TransformVerticesGeneric(input, matrix, output);
    }
    const auto& routines = hasTangents  ? kRoutines<Family::kXYZNT>
                           : hasNormals ? kRoutines<Family::kXYZN>
                                        : kRoutines<Family::kXYZ>;
    routines[tail.size / kWordSize](input, tail.start, VertexMatrix(matrix), output);
}

void TransformVerticesGeneric(const StridedVertices& input, const Matrix4x4f& matrix, uint8_t* output) {
    const VertexMatrix vertexMatrix(matrix);
    for (size_t vertex = 0; vertex < input.count; ++vertex) {
        for (int channel = 0; channel < kVertexChannelCount; ++channel) {
            if (!input.channels[channel]) continue;
            TransformChannel(channel, vertexMatrix, input.channels[channel] + vertex * input.stride, output);
            output += kChannelByteSizes[channel];
        }
    }
}

}  // namespace vexil
