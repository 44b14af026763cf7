/*
 * Checks the vertex transform and skinning loops against a plain reference computed in double
 * precision. Input vertices are packed floats in a layout given by a channel mask; the reference
 * builds the expected output in the same packing and moves just points and directions. Outputs
 * start filled with a marker and carry a few extra floats, so a comparison also reveals writes
 * past the end. The skinning tests repeat this for different numbers of bones per vertex.
 */
#include "engine/mesh/Skinning.h"

#include <gtest/gtest.h>

#include "base/math/XorshiftRandom.h"
#include "engine/mesh/TransformVertices.h"
#include "tests/base/MathMatchers.h"

namespace vexil {
namespace {

// An odd number, so a loop that works in pairs or fours has a vertex left over.
constexpr size_t kVertexCount = 5;
constexpr int kBoneCount = 4;
// Floats behind the last vertex that must still hold `kUntouched` after a run.
constexpr size_t kGuardFloats = 4;
constexpr float kUntouched = 777;
// One less than the bit after the last channel sets all bits below it.
constexpr VertexChannelMask kAllChannels = ChannelBit(kVertexChannelCount) - 1;

using Floats = std::vector<float>;
using Triple = std::array<double, 3>;

/// `w` is 1 for a point and 0 for a direction.
Triple Apply(const Matrix4x4f& matrix, const Triple& v, double w) {
    Triple result;
    for (int row = 0; row < 3; ++row) {
        // The translation in column 3 is multiplied by `w`, so a direction is turned and scaled
        // but not shifted.
        result[row] =
            matrix.Get(row, 0) * v[0] + matrix.Get(row, 1) * v[1] + matrix.Get(row, 2) * v[2] + matrix.Get(row, 3) * w;
    }
    return result;
}

class VertexLoops : public testing::Test {
protected:
    static size_t CountFloats(VertexChannelMask channels) { return GetVertexByteSize(channels) / sizeof(float); }
    static uint8_t* AsBytes(Floats& floats) { return reinterpret_cast<uint8_t*>(floats.data()); }
    static Floats MakeOutput(VertexChannelMask channels) {
        return Floats(kVertexCount * CountFloats(channels) + kGuardFloats, kUntouched);
    }

    Matrix4x4f RandomMatrix() {
        const Quaternionf rotation = AngleAxis(random.RangeFloat(0, 6), random.OnUnitSphere());
        // The scale lies between 0.5 and 1.5 on an axis and may differ between axes, but it does
        // not reach zero or mirror.
        return Matrix4x4f().SetTRS(random.InsideUnitSphere(), rotation, Vector3f::kOne + random.InsideUnitSphere() / 2);
    }

    Floats RandomVertices(VertexChannelMask channels) {
        Floats floats(kVertexCount * CountFloats(channels));
        for (float& value : floats) value = random.RangeFloat(-2, 2);
        return floats;
    }

    /// The `wanted` channels of `input`, with points and directions passed through `move(vertex, xyz, w)`.
    static Floats Expect(const Floats& input, VertexChannelMask layout, VertexChannelMask wanted, auto move) {
        Floats expected;
        for (size_t vertex = 0; vertex < kVertexCount; ++vertex) {
            for (int channel = 0; channel < kVertexChannelCount; ++channel) {
                if (!(wanted & ChannelBit(channel))) continue;
                const float* in =
                    &input[vertex * CountFloats(layout) + GetChannelOffset(layout, channel) / sizeof(float)];
                // Copies the whole channel first and keeps an iterator to its start.
                const auto out = expected.insert(expected.end(), in, in + CountFloats(ChannelBit(channel)));
                if (channel == kChannelPosition || channel == kChannelNormal || channel == kChannelTangent) {
                    // Replaces the first three floats; the fourth component of a tangent stays as
                    // it was in the input.
                    std::ranges::copy(move(vertex, Triple{in[0], in[1], in[2]}, channel == kChannelPosition), out);
                }
            }
        }
        // Appending the guard makes the sizes match the output and puts the guard into the
        // comparison.
        expected.insert(expected.end(), kGuardFloats, kUntouched);
        return expected;
    }

    static void ExpectNear(const Floats& actual, const Floats& expected) {
        ASSERT_EQ(actual.size(), expected.size());
        for (size_t i = 0; i < actual.size(); ++i) ASSERT_NEAR(actual[i], expected[i], 1e-4f) << "float " << i;
    }

    XorshiftRandom random{11};
};

TEST_F(VertexLoops, EveryChannelSetIsTransformedAndPacked) {
    const Matrix4x4f matrix = RandomMatrix();
    Floats input = RandomVertices(kAllChannels);
    // Steps by two, so bit 0 is set in all the masks and the positions are always part of the
    // output.
    for (VertexChannelMask wanted = 1; wanted <= kAllChannels; wanted += 2) {
        SCOPED_TRACE(wanted);
        const Floats expected =
            Expect(input, kAllChannels, wanted, [&](size_t, const Triple& v, double w) { return Apply(matrix, v, w); });
        // Both routines must agree with the same expectation, the strided one and the generic one.
        for (const auto routine : {TransformVerticesStrided, TransformVerticesGeneric}) {
            Floats output = MakeOutput(wanted);
            routine(StridedVertices::Select(AsBytes(input), kAllChannels, wanted, 0), matrix, AsBytes(output));
            // A run over zero vertices must not write at all, not even the first float.
            EXPECT_EQ(output, MakeOutput(wanted));
            routine(StridedVertices::Select(AsBytes(input), kAllChannels, wanted, kVertexCount), matrix,
                    AsBytes(output));
            ExpectNear(output, expected);
        }
    }
}

class Skinning : public VertexLoops, public testing::WithParamInterface<int> {
protected:
    Skinning() {
        for (Matrix4x4f& bone : bones) bone = RandomPose();
        for (Matrix4x4f& pose : bindPoses) pose = RandomPose();
        for (BoneInfluence& influence : skin) {
            // The weights do not add up to 1, which makes the scaling of fewer than four visible.
            for (float& weight : influence.weight) weight = random.RangeFloat(0.1f, 0.4f);
            // `Blend` uses this to index the bone arrays, so it has to stay below `kBoneCount`.
            for (int32_t& index : influence.boneIndex) index = random.RangeInt(0, kBoneCount);
        }
    }

    /// Scales evenly.
    Matrix4x4f RandomPose() {
        // An uneven scale would turn normals differently from `Blend`, which moves them like other
        // directions. That case has its own test below.
        const Quaternionf rotation = AngleAxis(random.RangeFloat(0, 6), random.OnUnitSphere());
        return Matrix4x4f().SetTRS(random.InsideUnitSphere(), rotation, Vector3f::kOne * random.RangeFloat(0.5f, 1.5f));
    }

    /// Four weights count as they are; fewer are scaled to add up to 1.
    Triple Blend(size_t vertex, const Triple& v, double w) const {
        const BoneInfluence& influence = skin[vertex];
        Triple sum{};
        double total = 0;
        for (int k = 0; k < GetParam(); ++k) {
            const int bone = influence.boneIndex[k];
            // From the bind pose to the bone and then to the root; the order matters, as matrices
            // do not commute.
            const Triple moved = Apply(root, Apply(bones[bone], Apply(bindPoses[bone], v, w), w), w);
            for (int axis = 0; axis < 3; ++axis) sum[axis] += moved[axis] * influence.weight[k];
            total += influence.weight[k];
        }
        // With two bones weighted 0.3 and 0.1 the sum is divided by 0.4, so they count 0.75 and
        // 0.25. A single bone counts fully whatever its weight.
        for (double& value : sum) value /= GetParam() == 4 ? 1 : total;
        return sum;
    }

    // Drawn from `random`, which as a member of the base class is ready before this one.
    Matrix4x4f root = RandomPose();
    std::array<Matrix4x4f, kBoneCount> bones, bindPoses;
    std::array<BoneInfluence, kVertexCount> skin;
    SkinCache cache;
};

TEST_P(Skinning, EveryLoopEqualsALinearBlend) {
    for (VertexChannelMask channels = 1; channels <= kAllChannels; channels += 2) {
        // Tangents without normals are not a layout that this test asks the skinning for.
        if (channels & ChannelBit(kChannelTangent) && !(channels & ChannelBit(kChannelNormal))) continue;
        SCOPED_TRACE(channels);
        Floats input = RandomVertices(channels);
        const Floats expected =
            Expect(input, channels, channels, [&](auto... arguments) { return Blend(arguments...); });

        AABB bounds;
        // The bounds are optional. Vertices must come out the same with and without them.
        for (AABB* target : {static_cast<AABB*>(nullptr), &bounds}) {
            Floats output = MakeOutput(channels);
            RunSkinningJob({root, bones, bindPoses, cache.Get(skin, GetParam()), channels, AsBytes(input),
                            AsBytes(output), kVertexCount, target});
            ExpectNear(output, expected);
        }

        MinMaxBox box;
        for (size_t vertex = 0; vertex < kVertexCount; ++vertex) {
            // The position is the first channel of a vertex, so its three floats start at the
            // stride.
            const float* position = &expected[vertex * CountFloats(channels)];
            box.Encapsulate(Vector3f{position[0], position[1], position[2]});
        }
        EXPECT_TRUE(IsNear(bounds.ToMinMax().m_Min, box.m_Min));
        EXPECT_TRUE(IsNear(bounds.ToMinMax().m_Max, box.m_Max));
    }
}

TEST_P(Skinning, NormalsStaySquareToAStretchedSurface) {
    // Covers an uneven stretch, a mirrored one and one that is nearly flat.
    for (const Vector3f& stretch : {Vector3f{2, 0.5f, 1}, {-1, 3, 1}, {1, 0.01f, 1}}) {
        bones.fill(Matrix4x4f().SetScale(stretch));
        const Matrix4x4f whole = root * bones[0] * bindPoses[0];
        // With equal bones and equal bind poses all vertices go through `whole`, whichever bones
        // they name. A weight sum other than 1 changes the length of a normal but not its
        // direction.
        bindPoses.fill(bindPoses[0]);

        constexpr VertexChannelMask kChannels = ChannelBit(kChannelPosition) | ChannelBit(kChannelNormal);
        Floats input = RandomVertices(kChannels), output = MakeOutput(kChannels);
        RunSkinningJob({root, bones, bindPoses, cache.Get(skin, GetParam()), kChannels, AsBytes(input), AsBytes(output),
                        kVertexCount});
        // A vertex has six floats and its normal starts at the fourth. The bound is the input
        // size, which leaves out the guard.
        for (size_t normal = 3; normal < input.size(); normal += 6) {
            const Vector3f before = {input[normal], input[normal + 1], input[normal + 2]};
            const Vector3f after = Normalize(Vector3f{output[normal], output[normal + 1], output[normal + 2]});
            // Two directions that span the surface under the normal. Stretched by (2, 0.5, 1), the
            // direction (1, -1, 0) becomes (2, -0.5, 0). The normal (1, 1, 0) must then point
            // along (0.5, 2, 0), for a product of 1 - 1 = 0.
            const Vector3f along = OrthoNormalVector(before), across = Cross(along, before);
            EXPECT_NEAR(Dot(after, Normalize(whole.MultiplyVector3(along))), 0, 1e-4f);
            EXPECT_NEAR(Dot(after, Normalize(whole.MultiplyVector3(across))), 0, 1e-4f);
            // Being perpendicular allows two opposite answers; this rules out the inward one,
            // which matters for the mirrored stretch.
            EXPECT_GT(Dot(after, whole.MultiplyVector3(before)), 0) << "it points outward";
        }
    }
}

// The parameter is the number of influences that `Blend` sums and that the skin cache is asked
// for.
INSTANTIATE_TEST_SUITE_P(BonesPerVertex, Skinning, testing::Values(1, 2, 4));

}  // namespace
}  // namespace vexil
