/*
 * Moves the chosen channels of interleaved vertices through a matrix and into packed output.
 * Select turns channel masks into pointers within the first vertex. TransformVerticesStrided picks
 * a prebuilt loop from those pointers, and hands over to TransformVerticesGeneric when no loop
 * fits. Both routes write the channels in the same order, so callers cannot tell which one ran.
 */
#include "engine/mesh/TransformVertices.h"

#include "engine/mesh/VertexRoutines.h"

namespace vexil {
namespace {

using namespace VertexRoutines;

/// A colour and two sets of UVs.
constexpr size_t kLongestTail = 5;

/// By the number of tail words.
template <Family kFamily>
constexpr std::array kRoutines = []<size_t... kTailWords>(std::index_sequence<kTailWords...>) {
    return std::array{TransformRange<kFamily, kTailWords>...};
}(std::make_index_sequence<kLongestTail + 1>());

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
        // The first channel found always fits, as the size is still 0. With a 4-byte colour at
        // offset 24, UVs at 28 and 36, and only the colour and the second UVs wanted, 24 + 4 is
        // not 36, so there is a gap.
        tail.hasGap |= start != tail.start + tail.size;
        tail.size += kChannelByteSizes[channel];
    }
    return tail;
}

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
    // The stride spans the whole layout, so channels that are not wanted are stepped over.
    StridedVertices vertices{.stride = static_cast<size_t>(GetVertexByteSize(layout)), .count = count};
    for (int channel = 0; channel < kVertexChannelCount; ++channel) {
        if (wanted & ChannelBit(channel)) vertices.channels[channel] = first + GetChannelOffset(layout, channel);
    }
    return vertices;
}

void TransformVerticesStrided(const StridedVertices& input, const Matrix4x4f& matrix, uint8_t* output) {
    const uint8_t* positions = input.channels[kChannelPosition];
    const uint8_t* normals = input.channels[kChannelNormal];
    const uint8_t* tangents = input.channels[kChannelTangent];
    const Tail tail = FindTail(input);
    // Each loop begins with a position, copies its tail in one piece and has a tangent only
    // together with a normal.
    if (!positions || tail.hasGap || (tangents && !normals)) return TransformVerticesGeneric(input, matrix, output);

    const auto& routines = tangents ? kRoutines<kXYZNT> : normals ? kRoutines<kXYZN> : kRoutines<kXYZ>;
    // A colour and one UV set make 12 bytes, hence routine 3. The end must lie a whole number of
    // strides from the start, since the loop tests for equality. A null tail goes with size 0 and
    // is not read.
    routines[tail.size / kWordSize](positions, positions + input.stride * input.count, tail.start, matrix, output,
                                    input.stride, tangents);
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
