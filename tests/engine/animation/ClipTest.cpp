/*
 * Tests clips as data: the time range they cover, the layout they are stored in, what compression
 * loses, and how they behave when sampled, replaced or deleted. Many tests go through Copy, which
 * serialises a clip into a new one, so they see what a load would produce. The compressed curve is
 * also tested directly, without a clip around it.
 */
#include "engine/animation/SampleAnimation.h"
#include "engine/animation/curves/CompressedAnimationCurve.h"
#include "engine/assets/TransferUtility.h"
#include "tests/engine/animation/AnimationFixture.h"

namespace vexil {
namespace {

struct Clips : AnimationFixture<TestEngine> {
    AnimationClip& Copy(AnimationClip& source) {
        AnimationClip& copy = CreateObject<AnimationClip>();
        CopySerialized(source, copy);
        return copy;
    }
};

QuaternionCurve MakeTurn(std::initializer_list<float> times) {
    std::vector<KeyframeQuat> keys;
    for (const float time : times) {
        // The slopes differ from key to key, but the in and out slope of a key are the same. The
        // test of the stored slopes relies on that.
        const Quaternionf slope = {time, 0, -time, 1};
        keys.push_back({time, AngleAxis(2 * time, {0.6f, 0, 0.8f}), slope, slope});
    }
    QuaternionCurve record = {"Arm"};
    record.curve.Assign(keys);
    return record;
}

TEST_F(Clips, SpanTheirKeysAndEvents) {
    AnimationClip& clip = CreateObject<AnimationClip>();
    // A curve without keys has no range to give, so the clip falls back to 0 to 1.
    clip.m_FloatCurves.resize(1);
    EXPECT_EQ(Copy(clip).GetRange(), (TimeRange{0, 1}));

    clip.m_RotationCurves = {MakeTurn({0.2f, 1})};
    // The start comes from the first key at 0.2 and the end from the last event at 1.5, which lies
    // beyond the last key.
    clip.m_Events = {{0.5f}, {1.5f}};
    EXPECT_EQ(Copy(clip).GetRange(), (TimeRange{0.2f, 1.5f}));
}

TEST_F(Clips, AreStoredInAFixedLayout) {
    AnimationClip& clip = CreateObject<AnimationClip>();
    clip.m_WrapMode = WrapMode::kLoop;
    clip.m_FloatCurves = {{.path = "p", .attribute = "a", .classID = ClassID::kLight}};
    clip.m_FloatCurves[0].curve.AddKey({0, 1, 0, 2});
    clip.m_Events = {{.time = 1, .functionName = "f", .floatParameter = 2, .intParameter = 7}};

    std::vector<uint8_t> bytes;
    WriteObjectToVector(clip, bytes);
    const auto* words = reinterpret_cast<const int32_t*>(bytes.data());
    const auto real = [](float value) { return std::bit_cast<int32_t>(value); };
    std::vector<int32_t> expected(6, 0);  // No name, no compression and four empty lists of curves.
    const auto append = [&](std::initializer_list<int32_t> more) { expected.insert(expected.end(), more); };
    append({1, 1, 0, real(1), 0, real(2), 2, 2});  // One float curve: its key and infinity modes,
    // A string is its length followed by its bytes, padded to a whole word. One letter thus fills
    // one word, which reads as its character code on a little-endian machine. The attribute comes
    // before the path, and the empty script reference takes two words.
    append({1, 'a', 1, 'p', 108, 0, 0});           // and what it drives.
    append({real(60), 2});
    append({1, real(1), 1, 'f', 0, 0, 0, real(2), 7, 0});  // One event.
    EXPECT_EQ(std::vector(words, words + bytes.size() / 4), expected);
}

TEST_F(Clips, CompressionKeepsHundredthsOfSecondsAndNearlyTheRotations) {
    AnimationClip& clip = CreateObject<AnimationClip>();
    clip.m_Compressed = true;
    // The second and third curves have keys before 0, and the fourth has none at all. It must
    // still come back as a fourth record.
    clip.m_RotationCurves = {MakeTurn({0, 0.333f, 1}), MakeTurn({-0.5f, 0.5f}), MakeTurn({-1, 0}), {}};

    const std::vector<QuaternionCurve>& restored = Copy(clip).m_RotationCurves;
    ASSERT_EQ(restored.size(), 4u);
    EXPECT_EQ(restored[0].path, "Arm");
    // Times are rounded to hundredths, so 0.333 comes back as 0.33.
    for (const auto& [index, time] : {std::pair{0, 0.0f}, {1, 0.33f}, {2, 1.0f}}) {
        const KeyframeQuat& key = restored[0].curve.GetKey(index);
        const KeyframeQuat& source = clip.m_RotationCurves[0].curve.GetKey(index);
        EXPECT_EQ(key.time, time);
        EXPECT_LT(Magnitude(key.value - source.value), 0.01f);
        EXPECT_LT(Magnitude(key.outSlope - source.outSlope), 0.06f);
    }
    // The keys at -0.5 and 0.5 come back within 0 to 1, so the curve keeps its length of one
    // second.
    EXPECT_EQ(restored[1].curve.GetRange(), (TimeRange{0, 1}));
    // Two curves have negative times, but the warning comes once.
    EXPECT_EQ(engine.log.Count("contains negative time keys"), 1);

    const Quaternionf step = {kInfinity, kInfinity, kInfinity, kInfinity};
    clip.m_RotationCurves[0].curve.Assign({{{0}, {.time = 1, .inSlope = step}}});
    EXPECT_EQ(Copy(clip).m_RotationCurves[0].curve.GetKey(1).inSlope, step) << "a step is kept as it is";
}

TEST(CompressedAnimationCurve, StoresOutSlopesOnlyIfTheyDifferAndRefusesArraysThatDisagree) {
    CompressedAnimationCurve packed;
    QuaternionCurve record = MakeTurn({0, 1});
    packed.CompressQuaternionCurve(record);
    // Two keys of four components make 8 numbers: equal in and out slopes are stored once.
    EXPECT_EQ(packed.m_Slopes.m_NumItems, 8u);

    record.curve.Assign({{{0}, {.time = 1, .outSlope = {1, 1, 1, 1}}}});
    packed.CompressQuaternionCurve(record);
    ASSERT_TRUE(packed.DecompressQuaternionCurve(record));
    EXPECT_EQ(std::pair(record.curve.GetKey(1).inSlope.x, record.curve.GetKey(1).outSlope.x), std::pair(0.0f, 1.0f));

    // One time no longer matches the values of two keys. The call must fail and also empty the
    // record, which still holds the keys of the last success.
    packed.m_Times.m_NumItems = 1;
    EXPECT_FALSE(packed.DecompressQuaternionCurve(record));
    EXPECT_EQ(record.curve.GetKeyCount(), 0);
}

TEST_F(Clips, CanBeSampledWithoutAComponent) {
    Transform& other = engine.Spawn<Transform>();
    other.GetLocalToWorldMatrixCopy();
    // Ping-pong turns 1.25 into 0.75 on the way back, and 0.75 * 8 = 6.
    SampleAnimation(*other.GetGameObject(), MakeSlide("Slide", 0, 8), 1.25f, WrapMode::kPingPong);
    EXPECT_EQ(other.GetLocalToWorldMatrixCopy().Get(0, 3), 6);
}

TEST_F(Clips, MayChangeOrEndWhileTheyPlay) {
    AnimationClip& clip = MakeSlide("Slide", 0, 1, WrapMode::kOnce);
    const AnimationState& state = PlayOnly(clip);
    Step(0.25);
    // The clip is overwritten in place while its state is at 0.25. At 1.25 the new slide has
    // covered 1.25 / 2 * 20 = 12.5. With the old length of 1 the state would already have ended.
    CopySerialized(MakeSlide("Slide", 0, 20, WrapMode::kOnce, 2), clip);
    Step(1);
    EXPECT_FLOAT_EQ(GetX(), 12.5f);
    EXPECT_TRUE(state.GetEnabled());

    // The state outlives its clip. The next step finds none, and the object stays where it was.
    Object::DeleteObject(&clip);
    Step(0.25);
    EXPECT_EQ(state.GetClip(), nullptr);
    EXPECT_FLOAT_EQ(GetX(), 12.5f);
}

}  // namespace
}  // namespace vexil
