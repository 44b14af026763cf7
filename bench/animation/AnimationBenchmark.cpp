/*
 * Measures engine frames in which 100 animated figures each blend two looping clips. MakeClip
 * builds curves keyed by transform path, and SpawnFigure builds the matching hierarchy, so the
 * names and depth in the two must agree. The figures are created and given their clips before
 * timing starts, and the measured loop only runs frames.
 */
#include <benchmark/benchmark.h>

#include "engine/animation/Animation.h"
#include "engine/animation/AnimationClasses.h"
#include "engine/animation/AnimationClip.h"
#include "engine/animation/AnimationManager.h"
#include "tests/support/TestEngine.h"

namespace vexil {
namespace {

constexpr int kFigureCount = 100;
constexpr int kLimbCount = 5;
constexpr int kBonesPerLimb = 6;
constexpr int kKeyCount = 31;

/// A loop of one second that turns and moves every bone.
AnimationClip& MakeClip(std::string_view name, const Vector3f& axis) {
    std::vector<KeyframeQuat> rotations;
    std::vector<KeyframeVec3> positions;
    for (int key = 0; key < kKeyCount; ++key) {
        // 31 keys make 30 intervals, from 0 to exactly 1. The sine is back near zero at the last
        // key, so the loop has no visible jump.
        const float time = key / (kKeyCount - 1.0f);
        const float swing = std::sin(2 * kPi * time);
        rotations.push_back({time, AngleAxis(swing, axis)});
        positions.push_back({time, axis * swing});
    }

    AnimationClip& clip = CreateObject<AnimationClip>();
    for (int limb = 0; limb < kLimbCount; ++limb) {
        std::string path = std::to_string(limb);
        // The path grows after each bone: "0", "0/Bone", "0/Bone/Bone" and so on, six levels for
        // each limb.
        for (int bone = 0; bone < kBonesPerLimb; ++bone, path += "/Bone") {
            clip.m_RotationCurves.emplace_back(path).curve.Assign(rotations);
            clip.m_PositionCurves.emplace_back(path).curve.Assign(positions);
        }
    }
    clip.SetName(name);
    clip.m_WrapMode = WrapMode::kLoop;
    clip.AwakeAfterLoad(AwakeMode::kCreated);
    return clip;
}

Animation& SpawnFigure(TestEngine& engine) {
    Animation& animation = engine.Spawn<Animation>();
    for (int limb = 0; limb < kLimbCount; ++limb) {
        Transform* joint = &engine.Spawn<Transform>(std::to_string(limb), animation.FindComponent<Transform>());
        // Starts at 1 because the limb's own transform, named by its number, is already the first
        // of the six bones.
        for (int bone = 1; bone < kBonesPerLimb; ++bone) joint = &engine.Spawn<Transform>("Bone", joint);
    }
    return animation;
}

/// The figures share two clips but are all out of step, so that hardly any finds its segment in a curve's cache.
void blend(benchmark::State& state) {
    TestEngine engine(UseAnimationClasses);
    // Hooks the animation update into the frame, so RunFrames includes the work to be measured.
    engine.steps.afterUpdate = [] { GetAnimationManager().Update(); };
    const std::vector<PPtr<AnimationClip>> clips = {&MakeClip("Walk", {1, 0, 0}), &MakeClip("Run", {0, 0, 1})};
    for (int figure = 0; figure < kFigureCount; ++figure) {
        Animation& animation = SpawnFigure(engine);
        animation.SetClips(clips);
        for (const auto& playing : animation.GetStates()) {
            playing->SetEnabled(true);
            // Equal weights on two enabled states keep both clips contributing to the blend.
            playing->SetWeight(0.5f);
            // Figure 1 starts at 0.618 and figure 2 at 1.236, which in a one-second loop is 0.236.
            playing->SetTime(figure * 0.618f);
        }
    }
    // Runs before the timed loop, to keep the work of the first frames out of the result.
    engine.RunFrames(2);
    for (auto _ : state) engine.RunFrames();
}
BENCHMARK(blend)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vexil
