#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace vexil {

/// The attributes a vertex can have, in the order in which they lie inside an interleaved vertex.
enum VertexChannel : int8_t {
    kChannelNone = -1,
    kChannelPosition,   ///< Three floats.
    kChannelNormal,     ///< Three floats.
    kChannelColor,      ///< Bytes r, g, b, a.
    kChannelTexCoord0,  ///< Two floats.
    kChannelTexCoord1,  ///< Two floats.
    kChannelTangent,    ///< Four floats; the device has no use for them.
    kVertexChannelCount,
};

/// A set of channels, one ChannelBit each.
using VertexChannelMask = uint32_t;

constexpr VertexChannelMask ChannelBit(int channel) {
    return 1u << channel;
}

inline constexpr std::array<int, kVertexChannelCount> kChannelByteSizes = {12, 12, 4, 8, 8, 16};

/// Bytes of one interleaved vertex.
constexpr int GetVertexByteSize(VertexChannelMask channels) {
    int size = 0;
    for (int channel = 0; channel < kVertexChannelCount; ++channel) {
        if (channels & ChannelBit(channel)) size += kChannelByteSizes[channel];
    }
    return size;
}

/// Where a channel lies in an interleaved vertex.
constexpr int GetChannelOffset(VertexChannelMask channels, int channel) {
    return GetVertexByteSize(channels & (ChannelBit(channel) - 1));
}

/// Vertex and index arrays that belong to someone else, as handed to and from a vertex buffer.
struct VertexStreamData {
    std::array<const void*, kVertexChannelCount> channels{};  ///< Null: the channel is absent.
    std::array<uint16_t, kVertexChannelCount> strides{};      ///< 0: the channel is tightly packed.
    const void* indices = nullptr;
    int indexSize = 2;  ///< 2 or 4 bytes.
    int vertexCount = 0;
    int indexCount = 0;

    VertexChannelMask GetChannelMask() const;
    int GetStride(int channel) const { return strides[channel] != 0 ? strides[channel] : kChannelByteSizes[channel]; }
};

/// Bytes that the interleaved form of `source` takes.
size_t GetVertexChannelsByteSize(const VertexStreamData& source);

/// Packs the channels of `source` vertex by vertex into `destination` and returns the size of a packed vertex.
int InterleaveVertexChannels(const VertexStreamData& source, void* destination);

}  // namespace vexil
