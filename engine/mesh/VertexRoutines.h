#pragma once

#include "engine/graphics/device/VertexChannels.h"
#include "engine/mesh/SkinInfluence.h"
#include "engine/mesh/VertexMatrix.h"

/// One loop for each common vertex layout, with nothing left to decide inside
/// it. A vertex is a position, perhaps a normal, a tail of 32-bit words that are only copied (the colour and the UV
/// sets), and perhaps a tangent. A range may be empty.
namespace vexil::VertexRoutines {

/// Which parts of a vertex are transformed: the position, the normal too, or the tangent as well.
enum Family { kXYZ, kXYZN, kXYZNT };

inline constexpr size_t kWordSize = sizeof(uint32_t);

constexpr size_t GetTailOffset(Family family) {
    return (family == kXYZ ? 1 : 2) * sizeof(Vector3f);
}

/// The position and, if the family has one, the normal behind it.
template <Family kFamily>
inline void TransformPrefix(const VertexMatrix& matrix, const uint8_t* in, uint8_t* out) {
    matrix.TransformPoint(in, out);
    if constexpr (kFamily != kXYZ) matrix.TransformDirection(in + sizeof(Vector3f), out + sizeof(Vector3f));
}

/// Skins packed vertices into the same layout, with one record of `skin` for each.
template <class Influence, Family kFamily, size_t kTailWords>
void SkinRange(const Matrix4x4f* palette, const uint8_t* in, const uint8_t* inEnd, const Influence* skin,
               uint8_t* out) {
    constexpr size_t kTailOffset = GetTailOffset(kFamily);
    constexpr size_t kStride = kTailOffset + kTailWords * kWordSize;
    for (; in != inEnd; in += kStride, out += kStride, ++skin) {
        TransformPrefix<kFamily>(VertexMatrix(palette, *skin), in, out);
        std::memcpy(out + kTailOffset, in + kTailOffset, kTailWords * kWordSize);
    }
}

/// Transforms vertices that lie `stride` bytes apart, and packs them. A pointer to a part that is not wanted is not
/// used.
template <Family kFamily, size_t kTailWords>
void TransformRange(const uint8_t* positions, const uint8_t* positionsEnd, const uint8_t* tail,
                    const Matrix4x4f& transform, uint8_t* out, size_t stride, const uint8_t* tangents) {
    const VertexMatrix matrix(transform);
    for (size_t offset = 0; positions + offset != positionsEnd; offset += stride) {
        TransformPrefix<kFamily>(matrix, positions + offset, out);
        out += GetTailOffset(kFamily);
        if constexpr (kTailWords != 0) {
            std::memcpy(out, tail + offset, kTailWords * kWordSize);
            out += kTailWords * kWordSize;
        }
        if constexpr (kFamily == kXYZNT) {
            matrix.TransformTangent(tangents + offset, out);
            out += kChannelByteSizes[kChannelTangent];
        }
    }
}

}  // namespace vexil::VertexRoutines
