#pragma once

#include <vector>

#include "base/math/Color.h"
#include "base/math/Vector2.h"
#include "base/math/Vector3.h"
#include "engine/graphics/device/ChannelAssigns.h"

namespace vexil {

/// Interleaved vertices as GL reads them.
struct VertexLayout {
    /// The address of the first vertex or, while a GL buffer is bound, its offset in there. An offset may be 0, so
    /// only the mask says which channels are present.
    uintptr_t base;
    VertexChannelMask channels;
};

/// The vertex of everything that is built for one draw: sprites, text, lines, halos.
struct ColoredVertex {
    static constexpr VertexChannelMask kChannels =
        ChannelBit(kChannelPosition) | ChannelBit(kChannelColor) | ChannelBit(kChannelTexCoord0);

    Vector3f position;
    ColorRGBA32 color;
    Vector2f uv;
};
static_assert(sizeof(ColoredVertex) == GetVertexByteSize(ColoredVertex::kChannels));

enum class Topology { kTriangles, kTriangleStrip, kQuads, kLines };

/// What to draw from the vertex arrays that are set up.
struct DrawCall {
    /// The most quads that 16-bit indices can reach.
    static constexpr int kMaxQuads = 16384;

    Topology topology = Topology::kTriangles;
    const void* indices = nullptr;  ///< Null: the vertices are drawn in order. Quads are never indexed.
    int indexSize = 2;              ///< Bytes.
    int indexCount = 0;
    int vertexCount = 0;
    int triangleCount = 0;  ///< For the frame statistics only.
};

/// The vertices gathered between GfxDevice::ImmediateBegin and ImmediateEnd.
struct ImmediateVertexList {
    Topology topology = Topology::kTriangles;
    ColoredVertex current;
    std::vector<ColoredVertex> vertices;
};

/// GL's client arrays, outside any vertex array object. Remembers which of them are enabled.
class VertexArrays {
public:
    /// Points GL at the channels that `bindings` and the device's texture-coordinate generation ask for. Inputs whose
    /// channel the layout lacks are switched off.
    void Setup(const ChannelAssigns& bindings, const VertexLayout& layout);
    /// Disables every array, whatever was believed of it.
    void Reset();

private:
    uint32_t m_Enabled = 0;  ///< One bit for each BindingTarget.
};

}  // namespace vexil
