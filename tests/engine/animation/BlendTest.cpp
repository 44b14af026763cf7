/*
 * Tests how the weights, layers and blend modes of several states add up to one pose. Blend makes
 * a new Animation for each call and updates it once, so no result depends on an earlier call. The
 * clips hold still or move in a straight line, which lets the expected values be worked out by
 * hand. The last test steps the fixture's own component instead, to see what builds up over time.
 */
#include "tests/engine/animation/AnimationFixture.h"

namespace vexil {
namespace {

struct Blending : AnimationFixture<TestEngine> {
    struct Part {
        AnimationClip* clip;
        float weight;
        int layer = 0;
        AnimationBlendMode mode = AnimationBlendMode::kBlend;
    };

    /// Poses a new game object with the clips, half a second in.
    const Transform& Blend(const std::vector<Part>& parts) {
        Animation& blended = engine.Spawn<Animation>();
        std::vector<PPtr<AnimationClip>> clips;
        for (const Part& part : parts) clips.push_back(part.clip);
        blended.SetClips(clips);
        for (size_t i = 0; i < parts.size(); ++i) {
            // States are taken by index, in the order of the clips, as the clips here have empty
            // names and could not be told apart.
            AnimationState& state = *blended.GetStates()[i];
            state.SetEnabled(true);
            state.SetWeight(parts[i].weight);
            state.SetLayer(parts[i].layer);
            state.SetBlendMode(parts[i].mode);
        }
        blended.UpdateAnimation(0.5);
        return *blended.FindComponent<Transform>();
    }

    static AnimationClip* At(float x) { return &MakeSlide("", x, x); }

    static AnimationClip* Turning(const Quaternionf& from, const Quaternionf& to) {
        AnimationClip* clip = At(0);
        // Without this the clip would also hold x at 0 and claim weight for the position, while
        // the tests need a state that has no say in it.
        clip->m_PositionCurves.clear();
        clip->m_RotationCurves = {{"", MakeLine<AnimationCurveQuat>(from, to)}};
        return clip;
    }
};

TEST_F(Blending, HigherLayersTakeTheirWeightFirstHoweverManyStatesPlay) {
    // Weights within a layer that exceed 1 are scaled down: 0.8 and 0.8 count as a half each,
    // giving 5 + 50 = 55 and leaving nothing for the layer below. If a sum stays under 1, the
    // result is divided by it, as with 0.875.
    const std::pair<std::vector<Part>, float> cases[] = {
        {{{At(7), 0.3f}}, 7},
        {{{At(1), 1}, {At(10), 0.4f, 1}}, 0.6f * 1 + 0.4f * 10},
        {{{At(1), 1}, {At(10), 0.8f, 1}, {At(100), 0.8f, 1}}, 55},
        {{{At(1), 0.5f}, {At(10), 0.5f, 1}, {At(100), 0.5f, 2}}, (0.125f * 1 + 0.25f * 10 + 0.5f * 100) / 0.875f},
        {{{At(1), 1}, {Turning({}, {}), 1, 1}}, 1},                // A state without the curve takes nothing,
        {{{Turning({}, {}), 1}, {At(1), 1}, {At(10), 1, 1}}, 10},  // nor does it move others to its neighbour's layer.
        {{{At(1), 1}, {Turning({}, {}), 1}, {At(10), 1, 1}}, 10},
    };
    for (auto [parts, x] : cases) {
        EXPECT_NEAR(Blend(parts).GetLocalPosition().x, x, 1e-4);
        // The added states lie on the lowest layer and have no position curve, so x must not
        // change.
        parts.resize(40, {Turning({}, {}), 1, -1});
        EXPECT_NEAR(Blend(parts).GetLocalPosition().x, x, 1e-4) << "with more states than a mask has bits";
    }
}

TEST_F(Blending, OppositeQuaternionsAreOneRotation) {
    const Quaternionf q = AngleAxis(1, {0, 1, 0});
    // A plain average of q and -q would be zero, so one of them has to be flipped before they are
    // added.
    const Transform& blended = Blend({{Turning(q, q), 0.5f}, {Turning(-q, -q), 0.5f}});
    EXPECT_NEAR(std::abs(Dot(blended.GetLocalRotation(), q)), 1, 1e-6);
}

TEST_F(Blending, AnAdditiveStateAddsWhatChangedSinceItsFirstKey) {
    constexpr auto kAdditive = AnimationBlendMode::kAdditive;
    AnimationClip* slide = &MakeSlide("", 50, 54);
    // Half a second in, the slide is at 52, which is 2 past its first key. Half of that makes 11;
    // a weight of 2 counts as 1 and makes 12.
    EXPECT_FLOAT_EQ(Blend({{At(10), 1}, {slide, 0.5f, 1, kAdditive}}).GetLocalPosition().x, 11);
    EXPECT_FLOAT_EQ(Blend({{At(10), 1}, {slide, 2, 1, kAdditive}}).GetLocalPosition().x, 12);

    const Quaternionf lean = AngleAxis(1, {1, 0, 0});
    AnimationClip* twist = Turning(AngleAxis(0.4f, {0, 1, 0}), AngleAxis(1.2f, {0, 1, 0}));
    const Quaternionf result = Blend({{Turning(lean, lean), 1}, {twist, 1, 0, kAdditive}}).GetLocalRotation();
    // The twist has gone from 0.4 to 0.8, so 0.4 is added, on the right of the base rotation.
    EXPECT_LT(Magnitude(result - lean * AngleAxis(0.4f, {0, 1, 0})), 1e-5);
}

TEST_F(Blending, AnAdditiveStateAloneMovesAroundWhereTheObjectStands) {
    const Transform& arm = engine.Spawn<Transform>("Arm", &transform);
    AnimationClip& clip = MakeSlide("", 50, 54);
    clip.m_PositionCurves.push_back({"Arm", clip.m_PositionCurves[0].curve});
    PlayOnly(clip).SetBlendMode(AnimationBlendMode::kAdditive);
    Step(0.5);
    for (const float x : {10.0f, 20.0f}) {
        // A position set from outside becomes the new base. The state must not add to its own last
        // output, or x would drift with each step.
        transform.SetLocalPosition({x, 0, 0});
        // Two whole loops, so the clip ends at the same phase, 2 past its first key.
        for (int frame = 0; frame < 8; ++frame) Step(0.25);
        clip.AwakeAfterLoad(AwakeMode::kDefault);  // It is bound anew.
        Step(1);
        EXPECT_NEAR(GetX(), x + 2, 1e-4);
        EXPECT_NEAR(arm.GetLocalPosition().x, 2, 1e-4);
    }
}

}  // namespace
}  // namespace vexil
