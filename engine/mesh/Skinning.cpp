#include "engine/mesh/Skinning.h"

#include "base/memory/FrameVector.h"
#include "engine/mesh/VertexRoutines.h"

// Everything but the arithmetic is decided once for each job, when its loop is picked.

namespace vexil {
namespace {

using namespace VertexRoutines;

bool HasChannel(const SkinningJob& job, VertexChannel channel) {
    return job.channels & ChannelBit(channel);
}

size_t GetTailWords(const SkinningJob& job) {
    constexpr VertexChannelMask kTailChannels =
        ChannelBit(kChannelColor) | ChannelBit(kChannelTexCoord0) | ChannelBit(kChannelTexCoord1);
    return GetVertexByteSize(job.channels & kTailChannels) / kWordSize;
}

/// False if there is no routine for the job's layout.
template <class Influence>
bool TrySkinVerticesFast(const SkinningJob& job, const Matrix4x4f* palette, const Influence* skin) {
    const size_t tailWords = GetTailWords(job);
    if (HasChannel(job, kChannelTangent) || (tailWords != 2 && tailWords != 4)) return false;

    // Without and with a normal; for tails of two and of four words.
    static constexpr decltype(&SkinRange<Influence, kXYZ, 2>) kRoutines[2][2] = {
        {SkinRange<Influence, kXYZ, 2>, SkinRange<Influence, kXYZ, 4>},
        {SkinRange<Influence, kXYZN, 2>, SkinRange<Influence, kXYZN, 4>},
    };
    const uint8_t* inputEnd = job.input + job.vertexCount * GetVertexByteSize(job.channels);
    kRoutines[HasChannel(job, kChannelNormal)][tailWords == 4](palette, job.input, inputEnd, skin, job.output);
    return true;
}

template <Family kFamily, bool kGrowsBounds, class Influence>
MinMaxBox SkinVerticesGeneric(const SkinningJob& job, const Matrix4x4f* palette, const Influence* skin) {
    const size_t tailEnd = GetTailOffset(kFamily) + GetTailWords(job) * kWordSize;
    const size_t stride = GetVertexByteSize(job.channels);

    MinMaxBox box;
    const uint8_t* in = job.input;
    uint8_t* out = job.output;
    for (const Influence& influence : std::span(skin, job.vertexCount)) {
        const VertexMatrix matrix(palette, influence);
        TransformPrefix<kFamily>(matrix, in, out);
        for (size_t word = GetTailOffset(kFamily); word < tailEnd; word += kWordSize) {
            std::memcpy(out + word, in + word, kWordSize);
        }
        if constexpr (kFamily == kXYZNT) matrix.TransformTangent(in + tailEnd, out + tailEnd);
        if constexpr (kGrowsBounds) box.Encapsulate(*reinterpret_cast<const Vector3f*>(out));
        in += stride;
        out += stride;
    }
    return box;
}

template <bool kGrowsBounds, class Influence>
MinMaxBox SkinAnyLayout(const SkinningJob& job, const Matrix4x4f* palette, const Influence* skin) {
    if (!HasChannel(job, kChannelNormal)) return SkinVerticesGeneric<kXYZ, kGrowsBounds>(job, palette, skin);
    if (!HasChannel(job, kChannelTangent)) return SkinVerticesGeneric<kXYZN, kGrowsBounds>(job, palette, skin);
    return SkinVerticesGeneric<kXYZNT, kGrowsBounds>(job, palette, skin);
}

/// The box is empty unless the job asks for bounds.
template <class Influence>
MinMaxBox Skin(const SkinningJob& job, const Matrix4x4f* palette, const Influence* skin) {
    if (job.bounds) return SkinAnyLayout<true>(job, palette, skin);
    return TrySkinVerticesFast(job, palette, skin) ? MinMaxBox() : SkinAnyLayout<false>(job, palette, skin);
}

MinMaxBox Skin(const SkinningJob&, const Matrix4x4f*, std::monostate) {
    return {};
}

}  // namespace

void RunSkinningJob(const SkinningJob& job) {
    // Root, bone and bind pose folded into one matrix a bone.
    FrameVector<Matrix4x4f> palette(job.boneMatrices.size());
    MultiplyMatrixArrayWithBase(job.rootMatrix, job.boneMatrices.data(), job.bindPoses.data(), palette.data(),
                                palette.size());

    const MinMaxBox box = std::visit([&](auto skin) { return Skin(job, palette.data(), skin); }, job.skin);
    if (job.bounds) *job.bounds = box.IsEmpty() ? AABB{} : AABB::FromMinMaxBox(box);
}

}  // namespace vexil
