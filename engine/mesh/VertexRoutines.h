#pragma once

#include "engine/graphics/device/VertexChannels.h"
#include "engine/mesh/SkinInfluence.h"
#include "engine/mesh/VertexMatrix.h"

/// The vector floating-point (VFP) routines: one loop for each common vertex layout, with nothing left to decide inside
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

inline constexpr auto s_SkinVertices_VFP = SkinRange<int32_t, kXYZN, 2>;
inline constexpr auto s_SkinVertices_Copy4Ints_VFP = SkinRange<int32_t, kXYZN, 4>;
inline constexpr auto s_SkinVertices_NoNormals_VFP = SkinRange<int32_t, kXYZ, 2>;
inline constexpr auto s_SkinVertices_NoNormals_Copy4Ints_VFP = SkinRange<int32_t, kXYZ, 4>;

inline constexpr auto s_SkinVertices2Bones_VFP = SkinRange<TwoBoneInfluence, kXYZN, 2>;
inline constexpr auto s_SkinVertices2Bones_Copy4Ints_VFP = SkinRange<TwoBoneInfluence, kXYZN, 4>;
inline constexpr auto s_SkinVertices2Bones_NoNormals_VFP = SkinRange<TwoBoneInfluence, kXYZ, 2>;
inline constexpr auto s_SkinVertices2Bones_NoNormals_Copy4Ints_VFP = SkinRange<TwoBoneInfluence, kXYZ, 4>;

inline constexpr auto s_SkinVertices4Bones_VFP = SkinRange<BoneInfluence, kXYZN, 2>;
inline constexpr auto s_SkinVertices4Bones_Copy4Ints_VFP = SkinRange<BoneInfluence, kXYZN, 4>;
inline constexpr auto s_SkinVertices4Bones_NoNormals_VFP = SkinRange<BoneInfluence, kXYZ, 2>;
inline constexpr auto s_SkinVertices4Bones_NoNormals_Copy4Ints_VFP = SkinRange<BoneInfluence, kXYZ, 4>;

inline constexpr auto s_TransformVertices_Strided_XYZ_0_VFP = TransformRange<kXYZ, 0>;
inline constexpr auto s_TransformVertices_Strided_XYZ_1_VFP = TransformRange<kXYZ, 1>;
inline constexpr auto s_TransformVertices_Strided_XYZ_2_VFP = TransformRange<kXYZ, 2>;
inline constexpr auto s_TransformVertices_Strided_XYZ_3_VFP = TransformRange<kXYZ, 3>;
inline constexpr auto s_TransformVertices_Strided_XYZ_4_VFP = TransformRange<kXYZ, 4>;
inline constexpr auto s_TransformVertices_Strided_XYZ_5_VFP = TransformRange<kXYZ, 5>;

inline constexpr auto s_TransformVertices_Strided_XYZN_0_VFP = TransformRange<kXYZN, 0>;
inline constexpr auto s_TransformVertices_Strided_XYZN_1_VFP = TransformRange<kXYZN, 1>;
inline constexpr auto s_TransformVertices_Strided_XYZN_2_VFP = TransformRange<kXYZN, 2>;
inline constexpr auto s_TransformVertices_Strided_XYZN_3_VFP = TransformRange<kXYZN, 3>;
inline constexpr auto s_TransformVertices_Strided_XYZN_4_VFP = TransformRange<kXYZN, 4>;
inline constexpr auto s_TransformVertices_Strided_XYZN_5_VFP = TransformRange<kXYZN, 5>;

inline constexpr auto s_TransformVertices_Strided_XYZNT_0_VFP = TransformRange<kXYZNT, 0>;
inline constexpr auto s_TransformVertices_Strided_XYZNT_1_VFP = TransformRange<kXYZNT, 1>;
inline constexpr auto s_TransformVertices_Strided_XYZNT_2_VFP = TransformRange<kXYZNT, 2>;
inline constexpr auto s_TransformVertices_Strided_XYZNT_3_VFP = TransformRange<kXYZNT, 3>;
inline constexpr auto s_TransformVertices_Strided_XYZNT_4_VFP = TransformRange<kXYZNT, 4>;
inline constexpr auto s_TransformVertices_Strided_XYZNT_5_VFP = TransformRange<kXYZNT, 5>;

}  // namespace vexil::VertexRoutines
