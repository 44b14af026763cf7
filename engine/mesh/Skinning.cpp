#include "engine/mesh/Skinning.h"

#include "engine/mesh/VertexRoutines.h"

// Everything but the arithmetic is decided once for each job, when its loop is picked.

namespace vexil {
namespace {

using namespace VertexRoutines;

template <class Influence>
using SkinRoutine = void (*)(const Matrix4x4f*, const uint8_t*, const uint8_t*, const Influence*, uint8_t*);

/// For tails of two and of four words.
template <class Influence>
struct FastRoutines {
    SkinRoutine<Influence> noNormals, noNormalsCopy4, normals, normalsCopy4;
};

constexpr FastRoutines<int32_t> GetFastRoutines(const int32_t*) {
    return {s_SkinVertices_NoNormals_VFP, s_SkinVertices_NoNormals_Copy4Ints_VFP, s_SkinVertices_VFP,
            s_SkinVertices_Copy4Ints_VFP};
}

constexpr FastRoutines<TwoBoneInfluence> GetFastRoutines(const TwoBoneInfluence*) {
    return {s_SkinVertices2Bones_NoNormals_VFP, s_SkinVertices2Bones_NoNormals_Copy4Ints_VFP, s_SkinVertices2Bones_VFP,
            s_SkinVertices2Bones_Copy4Ints_VFP};
}

constexpr FastRoutines<BoneInfluence> GetFastRoutines(const BoneInfluence*) {
    return {s_SkinVertices4Bones_NoNormals_VFP, s_SkinVertices4Bones_NoNormals_Copy4Ints_VFP, s_SkinVertices4Bones_VFP,
            s_SkinVertices4Bones_Copy4Ints_VFP};
}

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

    const auto [noNormals, noNormalsCopy4, normals, normalsCopy4] = GetFastRoutines(skin);
    const auto copy2 = HasChannel(job, kChannelNormal) ? normals : noNormals;
    const auto copy4 = HasChannel(job, kChannelNormal) ? normalsCopy4 : noNormalsCopy4;
    const uint8_t* inputEnd = job.input + job.vertexCount * GetVertexByteSize(job.channels);
    (tailWords == 2 ? copy2 : copy4)(palette, job.input, inputEnd, skin, job.output);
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
