#include "engine/mesh/Skinning.h"

#include "engine/mesh/VertexMatrix.h"

// Everything but the arithmetic is decided once for each job: a job picks one instance of `SkinVertices`.

namespace vexil {
namespace {

constexpr size_t kDirectionSize = kChannelByteSizes[kChannelNormal];
constexpr size_t kWordSize = sizeof(uint32_t);
constexpr VertexChannelMask kTailChannels =
    ChannelBit(kChannelColor) | ChannelBit(kChannelTexCoord0) | ChannelBit(kChannelTexCoord1);

enum class Skinned { kPosition, kWithNormal, kWithNormalAndTangent };

/// Stands for a tail whose length is known only at run time.
constexpr int kAnyTail = -1;

/// The tail is the colour and the UV sets, which are copied.
size_t GetTailWords(const SkinningJob& job) {
    return GetVertexByteSize(job.channels & kTailChannels) / kWordSize;
}

template <Skinned kSkinned, int kTailWords, bool kGrowsBounds, class Influence>
MinMaxBox SkinVertices(const SkinningJob& job, const Matrix4x4f* palette, const Influence* skin) {
    constexpr size_t kTailOffset = kSkinned == Skinned::kPosition ? kDirectionSize : 2 * kDirectionSize;
    const size_t tailEnd = kTailOffset + (kTailWords == kAnyTail ? GetTailWords(job) : kTailWords) * kWordSize;
    const size_t stride = GetVertexByteSize(job.channels);

    MinMaxBox box;
    const uint8_t* in = job.input;
    uint8_t* out = job.output;
    for (const Influence& influence : std::span(skin, job.vertexCount)) {
        const VertexMatrix matrix(palette, influence);
        matrix.TransformPoint(in, out);
        if constexpr (kSkinned != Skinned::kPosition) {
            matrix.TransformDirection(in + kDirectionSize, out + kDirectionSize);
        }
        for (size_t word = kTailOffset; word < tailEnd; word += kWordSize)
            std::memcpy(out + word, in + word, kWordSize);
        if constexpr (kSkinned == Skinned::kWithNormalAndTangent) matrix.TransformTangent(in + tailEnd, out + tailEnd);
        if constexpr (kGrowsBounds) box.Encapsulate(*reinterpret_cast<const Vector3f*>(out));
        in += stride;
        out += stride;
    }
    return box;
}

/// Gives the common layouts, when no bounds are asked for, a loop whose tail is copied without counting.
template <Skinned kSkinned, class Influence>
MinMaxBox SkinWithBestLoop(const SkinningJob& job, const Matrix4x4f* palette, const Influence* skin) {
    if (job.bounds) return SkinVertices<kSkinned, kAnyTail, true>(job, palette, skin);
    if constexpr (kSkinned != Skinned::kWithNormalAndTangent) {
        switch (GetTailWords(job)) {
            case 1: return SkinVertices<kSkinned, 1, false>(job, palette, skin);
            case 2: return SkinVertices<kSkinned, 2, false>(job, palette, skin);
            case 4: return SkinVertices<kSkinned, 4, false>(job, palette, skin);
        }
    }
    return SkinVertices<kSkinned, kAnyTail, false>(job, palette, skin);
}

template <class Influence>
MinMaxBox Skin(const SkinningJob& job, const Matrix4x4f* palette, const Influence* skin) {
    if (!(job.channels & ChannelBit(kChannelNormal))) return SkinWithBestLoop<Skinned::kPosition>(job, palette, skin);
    if (job.channels & ChannelBit(kChannelTangent)) {
        return SkinWithBestLoop<Skinned::kWithNormalAndTangent>(job, palette, skin);
    }
    return SkinWithBestLoop<Skinned::kWithNormal>(job, palette, skin);
}

MinMaxBox Skin(const SkinningJob&, const Matrix4x4f*, std::monostate) {
    return {};
}

}  // namespace

void RunSkinningJob(const SkinningJob& job) {
    // Root, bone and bind pose folded into one matrix a bone. Kept between jobs, so that a steady frame allocates
    // nothing.
    static std::vector<Matrix4x4f> palette;
    palette.resize(job.boneMatrices.size());
    MultiplyMatrixArrayWithBase(job.rootMatrix, job.boneMatrices.data(), job.bindPoses.data(), palette.data(),
                                palette.size());

    const MinMaxBox box = std::visit([&](auto skin) { return Skin(job, palette.data(), skin); }, job.skin);
    if (job.bounds) *job.bounds = box.IsEmpty() ? AABB{} : AABB::FromMinMaxBox(box);
}

}  // namespace vexil
