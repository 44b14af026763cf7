/*
 * Turns channel bindings and a vertex layout into GL client array calls. Setup visits the targets
 * wanted now and those left enabled by the previous draw, so that stale arrays are switched off,
 * and m_Enabled spares repeated enabling. Reset brings GL and that mask back into agreement.
 */
#include "engine/graphics/device/VertexArrays.h"

#include <bit>

#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "platform/GL.h"

namespace vexil {
namespace {

/// The targets that have an array in GL.
uint32_t GetArrayTargets() {
    // Two units give (1 << 2) - 1 = 3, that is, the first two texture coordinate targets.
    const uint32_t units = (1u << gGraphicsCaps.textureUnitCount) - 1;
    return 1u << kTargetVertex | 1u << kTargetColor | 1u << kTargetNormal | units << kTargetTexCoord0;
}

/// Makes the array of `target` the one that the following calls mean, and returns its name.
GLenum SelectArray(int target) {
    if (target == kTargetVertex) return GL_VERTEX_ARRAY;
    if (target == kTargetColor) return GL_COLOR_ARRAY;
    if (target == kTargetNormal) return GL_NORMAL_ARRAY;
    gl.ClientActiveTexture(GL_TEXTURE0 + target - kTargetTexCoord0);
    return GL_TEXTURE_COORD_ARRAY;
}

void PointArray(GLenum array, VertexChannel channel, const VertexLayout& layout) {
    // With position, normal and one UV set, the UVs lie at base + 24 with a stride of 32.
    const auto* data = reinterpret_cast<const void*>(layout.base + GetChannelOffset(layout.channels, channel));
    const int stride = GetVertexByteSize(layout.channels);
    // Gives 3 for positions and normals and 2 for UVs. Colours are bytes and ignore it.
    const int floats = kChannelByteSizes[channel] / static_cast<int>(sizeof(float));
    switch (array) {
        case GL_VERTEX_ARRAY: gl.VertexPointer(floats, GL_FLOAT, stride, data); break;
        case GL_COLOR_ARRAY: gl.ColorPointer(4, GL_UNSIGNED_BYTE, stride, data); break;
        case GL_NORMAL_ARRAY: gl.NormalPointer(GL_FLOAT, stride, data); break;
        default: gl.TexCoordPointer(floats, GL_FLOAT, stride, data); break;
    }
}

}  // namespace

void VertexArrays::Setup(const ChannelAssigns& bindings, const VertexLayout& layout) {
    const uint32_t fromPositions = GetGfxDevice().GetPositionTexGenUnits() << kTargetTexCoord0;
    const uint32_t fromNormals = GetGfxDevice().GetNormalTexGenUnits() << kTargetTexCoord0;
    const uint32_t targets = (bindings.GetTargetMask() | fromPositions | fromNormals | m_Enabled) & GetArrayTargets();

    // Each step clears the lowest set bit.
    for (uint32_t left = targets; left != 0; left &= left - 1) {
        const int target = std::countr_zero(left);
        const uint32_t bit = 1u << target;
        VertexChannel channel = bindings.GetSource(target);
        // Generated coordinates replace the bound channel; if a unit is in both masks, normals
        // win.
        if (fromPositions & bit) channel = kChannelPosition;
        if (fromNormals & bit) channel = kChannelNormal;

        if (channel != kChannelNone && (layout.channels & ChannelBit(channel))) {
            const GLenum array = SelectArray(target);
            if (!(m_Enabled & bit)) gl.EnableClientState(array);
            // Sent even when the array was already enabled, since the layout or buffer may differ
            // from the last draw.
            PointArray(array, channel, layout);
            m_Enabled |= bit;
        } else if (m_Enabled & bit) {
            gl.DisableClientState(SelectArray(target));
            m_Enabled &= ~bit;
        }
    }
}

void VertexArrays::Reset() {
    // Comes first, or the disabling below would change the bound array object instead of the
    // default arrays.
    if (gGraphicsCaps.hasVertexArrayObjects) gl.BindVertexArray(0);
    for (uint32_t left = GetArrayTargets(); left != 0; left &= left - 1) {
        gl.DisableClientState(SelectArray(std::countr_zero(left)));
    }
    m_Enabled = 0;
}

}  // namespace vexil
