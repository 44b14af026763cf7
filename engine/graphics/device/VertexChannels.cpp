/*
 * Packs separate vertex arrays into one interleaved block. The mask of channels present fixes both
 * the size of a vertex and each channel's offset, so sizing and packing must use the same source
 * description.
 */
#include "engine/graphics/device/VertexChannels.h"

#include <cstring>

namespace vexil {
namespace {

template <int Channel>
void PackChannel(const VertexStreamData& source, VertexChannelMask channels, uint8_t* destination) {
    if (!source.channels[Channel]) return;

    // With position, colour and one UV set a vertex takes 24 bytes and colour lies at 12, so the
    // colour of vertex 2 goes to byte 60.
    const auto* from = static_cast<const uint8_t*>(source.channels[Channel]);
    const size_t fromStride = source.GetStride(Channel);
    const size_t toStride = GetVertexByteSize(channels);
    const size_t offset = GetChannelOffset(channels, Channel);
    const size_t count = source.vertexCount;
    for (size_t i = 0; i < count; ++i) {
        std::memcpy(destination + offset + i * toStride, from + i * fromStride, kChannelByteSizes[Channel]);
    }
}

}  // namespace

VertexChannelMask VertexStreamData::GetChannelMask() const {
    VertexChannelMask mask = 0;
    for (int channel = 0; channel < kVertexChannelCount; ++channel) {
        if (channels[channel]) mask |= ChannelBit(channel);
    }
    return mask;
}

size_t GetVertexChannelsByteSize(const VertexStreamData& source) {
    return static_cast<size_t>(source.vertexCount) * GetVertexByteSize(source.GetChannelMask());
}

// The destination needs GetVertexChannelsByteSize(source) bytes. Absent channels leave no gap, and
// a source without channels writes nothing and returns 0.
int InterleaveVertexChannels(const VertexStreamData& source, void* destination) {
    const VertexChannelMask channels = source.GetChannelMask();
    auto* bytes = static_cast<uint8_t*>(destination);
    PackChannel<kChannelPosition>(source, channels, bytes);
    PackChannel<kChannelNormal>(source, channels, bytes);
    PackChannel<kChannelColor>(source, channels, bytes);
    PackChannel<kChannelTexCoord0>(source, channels, bytes);
    PackChannel<kChannelTexCoord1>(source, channels, bytes);
    PackChannel<kChannelTangent>(source, channels, bytes);
    return GetVertexByteSize(channels);
}

}  // namespace vexil
