/*
 * Tests the evaluation and editing of animation curves. Random curves are compared with
 * EvaluateExactly, a separate spline that keeps nothing between calls, so that an error in the
 * curve's own caching shows up as a difference. The other tests use small curves with known
 * answers for odd ranges, steps and edits.
 */
#include <gtest/gtest.h>

#include <random>

#include "engine/animation/curves/AnimationCurve.h"

namespace vexil {
namespace {

AnimationCurve MakeCurve(const std::vector<Keyframe>& keys, WrapMode mode = WrapMode::kClampForever) {
    AnimationCurve curve;
    curve.Assign(keys);
    curve.SetPreInfinity(mode);
    curve.SetPostInfinity(mode);
    return curve;
}

/// The textbook spline, in double precision and without any cache.
double EvaluateExactly(const std::vector<Keyframe>& keys, WrapMode mode, double time) {
    // Needs at least two keys and a length above 0, as it divides by the length and by the gap
    // between keys.
    const double start = keys.front().time, length = keys.back().time - start;
    const double period = mode == WrapMode::kPingPong ? 2 * length : length;
    double local = time - start;
    // Rounding down also brings times before the start into the period: -0.25 with a period of 1
    // becomes 0.75.
    if (mode != WrapMode::kClampForever) local -= period * std::floor(local / period);
    // The second half of a ping-pong period runs backwards: with a length of 1, 1.25 becomes 0.75.
    if (mode == WrapMode::kPingPong && local > length) local = period - local;
    time = start + std::clamp(local, 0.0, length);

    // Stops at the last pair of keys, so that the key after `i` exists even at the very end.
    size_t i = 0;
    while (i + 2 < keys.size() && time >= keys[i + 1].time) ++i;
    const Keyframe &a = keys[i], &b = keys[i + 1];
    const double dx = b.time - a.time, s = (time - a.time) / dx;
    return (1 - s) * (1 - s) * ((1 + 2 * s) * a.value + s * dx * a.outSlope) +
           s * s * ((3 - 2 * s) * b.value + (s - 1) * dx * b.inSlope);
}

TEST(AnimationCurve, MatchesAnExactSplineInAnyOrderOfQueries) {
    // The fixed seed gives the same curves on each run, so a failure can be repeated.
    std::mt19937 random(5);
    const auto between = [&](float low, float high) { return std::uniform_real_distribution(low, high)(random); };
    for (const WrapMode mode : {WrapMode::kClampForever, WrapMode::kLoop, WrapMode::kPingPong}) {
        for (int keyCount = 2; keyCount < 20; ++keyCount) {
            std::vector<Keyframe> keys;
            // The gap of at least 0.1 keeps the keys in order and well apart.
            for (float time = between(-2, 2); std::ssize(keys) < keyCount; time += between(0.1f, 1)) {
                keys.push_back({time, between(-1, 1), between(-3, 3), between(-3, 3)});
            }
            const AnimationCurve curve = MakeCurve(keys, mode);
            float time = 0;
            for (int query = 0; query < 300; ++query) {
                // Every tenth query jumps anywhere, also far outside the keys. The others move a
                // little forwards or back, so a remembered segment is both reused and left.
                time = query % 10 == 0 ? between(-15, 25) : time + between(-0.5f, 0.6f);
                ASSERT_NEAR(curve.Evaluate(time), EvaluateExactly(keys, mode, time), 1e-3) << time;
                ASSERT_NEAR(curve.EvaluateClamp(time), EvaluateExactly(keys, WrapMode::kClampForever, time), 1e-4);
            }
        }
    }
}

TEST(AnimationCurve, StaysFiniteWhereWrappingIsAwkward) {
    EXPECT_EQ(MakeCurve({}).Evaluate(1), 0);
    for (const WrapMode mode : {WrapMode::kLoop, WrapMode::kPingPong}) {
        EXPECT_EQ(MakeCurve({{3, 7}}, mode).Evaluate(-1), 7);
        EXPECT_EQ(MakeCurve({{1, 4}, {1, 4}}, mode).Evaluate(9), 4) << "a range without length";
        EXPECT_NEAR(MakeCurve({{0, 2}, {0.1f, 2}}, mode).Evaluate(0.9f), 2, 1e-5) << "a remainder just below 0";
    }
    EXPECT_EQ(MakeCurve({{0, 0}, {1, 5}}).Evaluate(kInfinity), 5);
}

TEST(AnimationCurve, APositiveInfiniteSlopeMakesAStep) {
    const AnimationCurve curve = MakeCurve({{0, 1, 0, kInfinity}, {1, 2}}, WrapMode::kPingPong);
    // The infinite out slope holds the first value right up to the next key. At 1.5 the ping-pong
    // is back at 0.5 and so shows 1 again.
    EXPECT_EQ(curve.Evaluate(0.99f), 1);
    EXPECT_EQ(curve.Evaluate(1), 2);
    EXPECT_EQ(curve.Evaluate(1.5f), 1);

    AnimationCurveVec3 vectors;
    // Only x has the infinite slope and stays at 1. The other axes have flat ends and are halfway
    // from 1 to 3.
    vectors.Assign({{{0, {1, 1, 1}, {}, {kInfinity, 0, 0}}, {1, {3, 3, 3}}}});
    EXPECT_EQ(vectors.EvaluateClamp(0.5f), (Vector3f{1, 2, 2})) << "each axis steps by itself";

    AnimationCurveQuat rotations;
    // One infinite component, here in the in slope of the later key, is enough to hold the earlier
    // rotation.
    rotations.Assign({{{0, {0, 0, 0, 1}}, {1, {1, 0, 0, 0}, {0, 0, kInfinity, 0}}}});
    EXPECT_EQ(rotations.EvaluateClamp(0.5f), Quaternionf::kIdentity) << "a rotation steps as a whole";
}

TEST(AnimationCurve, EditsKeepTheKeysInOrderAndShowAtOnce) {
    AnimationCurve curve = MakeCurve({{0, 0}, {2, 2}});
    // Evaluating before an edit fills whatever the curve remembers, so the checks after it show
    // whether the edit has cleared that.
    EXPECT_EQ(curve.Evaluate(1), 1);

    EXPECT_EQ(curve.AddKeySmoothed(1, 5), 1);
    EXPECT_EQ(curve.Evaluate(1), 5);
    // The end keys take the slope to their neighbour, 5 and 2 - 5 = -3, and the middle key takes
    // the mean, 1.
    EXPECT_EQ(std::tuple(curve.GetKey(0).outSlope, curve.GetKey(1).inSlope, curve.GetKey(2).inSlope),
              std::tuple(5, 1, -3));
    EXPECT_EQ(curve.AddKey({1, 9}), AnimationCurve::kNoKey);
    // The answer is the last key strictly before the time, so a time that falls on a key gives the
    // one before it, and -1 if there is none.
    EXPECT_EQ(std::tuple(curve.FindIndex(0), curve.FindIndex(1), curve.FindIndex(1.5f)), std::tuple(-1, 0, 1));

    EXPECT_EQ(curve.MoveKey(1, {2.000005f, 8}), 1) << "too near another key: only the value moves";
    EXPECT_EQ(curve.Evaluate(1), 8);
    // The key moves past the others and gets a new index. The remaining times are 1, 2 and 3.
    EXPECT_EQ(curve.MoveKey(0, {3, 4}), 2);
    EXPECT_EQ(curve.GetRange(), (TimeRange{1, 3}));

    curve = MakeCurve({{0, 0}, {2, 2}});
    EXPECT_EQ(curve.Evaluate(1), 1);
    curve.Assign({{{0, 0}, {2, 6}}});
    EXPECT_EQ(curve.Evaluate(1), 3);
    curve.SmoothTangents(0, 0);
    // The first key now has a slope of 3, which adds 0.25 * 0.5 * 2 * 3 = 0.75 to the 3 from
    // before.
    EXPECT_EQ(curve.Evaluate(1), 3.75f);
    EXPECT_EQ(curve.Evaluate(3), 6);
    curve.SetPostInfinity(WrapMode::kLoop);
    // Time 3 wraps to 1. The clamped answer 6 from just before must not be reused once the mode
    // has changed.
    EXPECT_EQ(curve.Evaluate(3), 3.75f);
}

}  // namespace
}  // namespace vexil
