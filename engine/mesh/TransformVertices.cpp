#include "engine/mesh/TransformVertices.h"

#include "engine/mesh/VertexRoutines.h"

namespace vexil {
namespace {

using namespace VertexRoutines;

// By the number of tail words.
constexpr std::array kXYZRoutines = {s_TransformVertices_Strided_XYZ_0_VFP, s_TransformVertices_Strided_XYZ_1_VFP,
                                     s_TransformVertices_Strided_XYZ_2_VFP, s_TransformVertices_Strided_XYZ_3_VFP,
                                     s_TransformVertices_Strided_XYZ_4_VFP, s_TransformVertices_Strided_XYZ_5_VFP};
constexpr std::array kXYZNRoutines = {s_TransformVertices_Strided_XYZN_0_VFP, s_TransformVertices_Strided_XYZN_1_VFP,
                                      s_TransformVertices_Strided_XYZN_2_VFP, s_TransformVertices_Strided_XYZN_3_VFP,
                                      s_TransformVertices_Strided_XYZN_4_VFP, s_TransformVertices_Strided_XYZN_5_VFP};
constexpr std::array kXYZNTRoutines = {
    s_TransformVertices_Strided_XYZNT_0_VFP, s_TransformVertices_Strided_XYZNT_1_VFP,
    s_TransformVertices_Strided_XYZNT_2_VFP, s_TransformVertices_Strided_XYZNT_3_VFP,
    s_TransformVertices_Strided_XYZNT_4_VFP, s_TransformVertices_Strided_XYZNT_5_VFP};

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
    const uint8_t* positions = input.channels[kChannelPosition];
    const uint8_t* normals = input.channels[kChannelNormal];
    const uint8_t* tangents = input.channels[kChannelTangent];
    const Tail tail = FindTail(input);
    if (!positions || tail.hasGap || (tangents && !normals)) return TransformVerticesGeneric(input, matrix, output);

    const auto& routines = tangents ? kXYZNTRoutines : normals ? kXYZNRoutines : kXYZRoutines;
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
