/*
 * Times skinning 10,000 vertices, each with a position, a normal and a texture coordinate, to 30
 * bones. The random generator has a fixed seed, so runs work on the same input and can be
 * compared.
 */
#include <benchmark/benchmark.h>

#include "base/math/XorshiftRandom.h"
#include "engine/mesh/Skinning.h"

namespace vexil {
namespace {

constexpr size_t kVertexCount = 10000;
constexpr int kBoneCount = 30;
constexpr VertexChannelMask kChannels =
    ChannelBit(kChannelPosition) | ChannelBit(kChannelNormal) | ChannelBit(kChannelTexCoord0);

void Skinning(benchmark::State& state) {
    XorshiftRandom random(1);
    std::vector<Matrix4x4f> bones(kBoneCount), bindPoses(kBoneCount);
    for (Matrix4x4f& bone : bones) bone.SetTR(random.InsideUnitSphere(), AngleAxis(1, random.OnUnitSphere()));

    // The four weights add up to 1 and none is zero, so no influence can be skipped.
    std::vector<BoneInfluence> skin(kVertexCount, {.weight = {0.4f, 0.3f, 0.2f, 0.1f}});
    for (BoneInfluence& influence : skin) {
        for (int32_t& bone : influence.boneIndex) bone = random.RangeInt(0, kBoneCount);
    }
    // Filled as floats but handed to the job as raw bytes, hence the division by the size of a
    // float.
    std::vector<float> input(kVertexCount * GetVertexByteSize(kChannels) / sizeof(float));
    for (float& value : input) value = random.NextFloat();
    std::vector<uint8_t> output(input.size() * sizeof(float));

    for (auto _ : state) {
        RunSkinningJob({Matrix4x4f::kIdentity, bones, bindPoses, skin.data(), kChannels,
                        reinterpret_cast<const uint8_t*>(input.data()), output.data(), kVertexCount});
        benchmark::ClobberMemory();
    }
}
BENCHMARK(Skinning)->Name("skinning")->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace vexil
