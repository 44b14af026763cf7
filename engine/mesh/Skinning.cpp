/*
 * Deforms interleaved vertices by blending bone matrices. A job first folds its matrices into a
 * palette, then `std::visit` picks the loop for its kind of influence, and the layout and the wish
 * for bounds pick the rest. Plain layouts go to ready-made routines and the others to a generic
 * loop. If any bone stretches, a second pass reads the input normals again and overwrites the ones
 * just written, so the input must still be intact after the first pass.
 */
#include "engine/mesh/Skinning.h"

#include <algorithm>
#include <cmath>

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
    // The tail is what is copied unchanged: colours and texture coordinates. Its length in words
    // selects the routine.
    constexpr VertexChannelMask kTailChannels =
        ChannelBit(kChannelColor) | ChannelBit(kChannelTexCoord0) | ChannelBit(kChannelTexCoord1);
    return GetVertexByteSize(job.channels & kTailChannels) / kWordSize;
}

/// False if there is no routine for the job's layout.
template <class Influence>
bool TrySkinVerticesFast(const SkinningJob& job, const Matrix4x4f* palette, const Influence* skin) {
    const size_t tailWords = GetTailWords(job);
    // The routines exist for just these two tail lengths and have no tangent; everything else
    // takes the generic loop.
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
    // A vertex is laid out as transformed prefix, copied tail, then tangent, so the end of the
    // tail is also where a tangent starts.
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
        // The position is the first thing in a vertex, so `out` can be read as one once the prefix
        // is written.
        if constexpr (kGrowsBounds) box.Encapsulate(*reinterpret_cast<const Vector3f*>(out));
        in += stride;
        out += stride;
    }
    return box;
}

template <bool kGrowsBounds, class Influence>
MinMaxBox SkinAnyLayout(const SkinningJob& job, const Matrix4x4f* palette, const Influence* skin) {
    // A tangent without a normal also lands here. The stride still counts it, so the loop steps
    // over it without writing it.
    if (!HasChannel(job, kChannelNormal)) return SkinVerticesGeneric<kXYZ, kGrowsBounds>(job, palette, skin);
    if (!HasChannel(job, kChannelTangent)) return SkinVerticesGeneric<kXYZN, kGrowsBounds>(job, palette, skin);
    return SkinVerticesGeneric<kXYZNT, kGrowsBounds>(job, palette, skin);
}

/// The box is empty unless the job asks for bounds.
template <class Influence>
MinMaxBox Skin(const SkinningJob& job, const Matrix4x4f* palette, const Influence* skin) {
    // The fast routines return no box, so a job that wants bounds must take the generic loop.
    if (job.bounds) return SkinAnyLayout<true>(job, palette, skin);
    return TrySkinVerticesFast(job, palette, skin) ? MinMaxBox() : SkinAnyLayout<false>(job, palette, skin);
}

MinMaxBox Skin(const SkinningJob&, const Matrix4x4f*, std::monostate) {
    return {};
}

/// Whether it does more than turn, move, mirror and scale.
bool IsStretching(const Matrix4x4f& matrix) {
    constexpr float kTolerance = 1e-3f;
    const Vector3f x = matrix.GetAxisX(), y = matrix.GetAxisY(), z = matrix.GetAxisZ();
    // Squared lengths are compared, relative to the first axis, so size alone does not matter. A
    // scale of 2 on all axes gives 4 - 4 = 0 and passes; a scale of (1, 1, 2) gives 4 - 1 = 3 and
    // counts as stretching. Mirroring changes no squared length.
    const float size = Dot(x, x);
    const float faults[] = {Dot(y, y) - size, Dot(z, z) - size, Dot(x, y), Dot(y, z), Dot(z, x)};
    return std::ranges::any_of(faults, [=](float fault) { return std::abs(fault) > kTolerance * size; });
}

/// Carries the normals of a surface that `matrix` stretches or flattens, but for their length.
Matrix4x4f GetNormalMatrix(const Matrix4x4f& matrix) {
    const Vector3f x = matrix.GetAxisX(), y = matrix.GetAxisY(), z = matrix.GetAxisZ();
    const float side = Dot(Cross(x, y), z) < 0 ? -1 : 1;
    // Cross products of the axes give the inverse transpose up to a factor, without a division
    // that would fail for a flattened matrix. Scale (1, 1, 2) gives the diagonal (2, 2, 1): normal
    // (0, 1, 1) becomes (0, 2, 1), still square to the surface direction (0, 1, -1), which becomes
    // (0, 1, -2). `side` undoes the flip that a mirroring matrix would cause.
    const Vector3f columns[] = {Cross(y, z) * side, Cross(z, x) * side, Cross(x, y) * side};
    Matrix4x4f result;
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) result.Get(row, column) = columns[column][row];
    }
    return result;
}

template <class Influence>
void SkinNormals(const SkinningJob& job, const Matrix4x4f* palette, const Influence* skin) {
    const size_t stride = GetVertexByteSize(job.channels);
    size_t offset = GetChannelOffset(job.channels, kChannelNormal);
    for (const Influence& influence : std::span(skin, job.vertexCount)) {
        // Only the normal is written; positions, tail and tangents keep the results of the first
        // pass.
        VertexMatrix(palette, influence).TransformDirection(job.input + offset, job.output + offset);
        offset += stride;
    }
}

void SkinNormals(const SkinningJob&, const Matrix4x4f*, std::monostate) {}

}  // namespace

void RunSkinningJob(const SkinningJob& job) {
    // Root, bone and bind pose folded into one matrix a bone.
    FrameVector<Matrix4x4f> palette(job.boneMatrices.size());
    MultiplyMatrixArrayWithBase(job.rootMatrix, job.boneMatrices.data(), job.bindPoses.data(), palette.data(),
                                palette.size());

    const MinMaxBox box = std::visit([&](auto skin) { return Skin(job, palette.data(), skin); }, job.skin);
    // Without vertices or influences the box stays empty, and the caller gets a zero box instead
    // of an inverted one.
    if (job.bounds) *job.bounds = box.IsEmpty() ? AABB{} : AABB::FromMinMaxBox(box);

    // Few figures are stretched, so these pay for it in a loop of their own.
    if (!HasChannel(job, kChannelNormal) || std::ranges::none_of(palette, IsStretching)) return;
    // The palette is overwritten in place, so this must come after the positions are done. All
    // matrices are replaced, even if only one stretches, because a vertex may blend several of
    // them.
    std::ranges::transform(palette, palette.begin(), GetNormalMatrix);
    std::visit([&](auto skin) { SkinNormals(job, palette.data(), skin); }, job.skin);
}

}  // namespace vexil
