/*
 * Checks the math types on worked values and on random input from fixed seeds, so a failure
 * repeats. Many expectations reach one result by two routes, such as a quaternion against a
 * matrix, or a moved box against its eight corners. IsNear allows for rounding and accepts a
 * quaternion with either sign.
 */
#include <gtest/gtest.h>

#include "base/math/Color.h"
#include "base/math/Intersection.h"
#include "base/math/Matrix3x3.h"
#include "base/math/Matrix4x4.h"
#include "base/math/Rect.h"
#include "base/math/XorshiftRandom.h"
#include "tests/base/MathMatchers.h"

namespace vexil {
namespace {

constexpr Vector3f kX = Vector3f::kXAxis, kY = Vector3f::kYAxis, kZ = Vector3f::kZAxis;

Quaternionf RandomRotation(XorshiftRandom& random) {
    // The axis is drawn in its own statement because the evaluation order of arguments is
    // unspecified, and the order of the draws decides the rotation.
    const Vector3f axis = random.OnUnitSphere();
    return AngleAxis(random.RangeFloat(-kPi, kPi), axis);
}

TEST(Scalar, ConversionToIntegerSaturates) {
    EXPECT_EQ(SaturatingCast<int32_t>(-2.7f), -2);
    // 2147483648 is one more than INT32_MAX, so a plain cast would be undefined.
    EXPECT_EQ(SaturatingCast<int32_t>(2147483648.0f), INT32_MAX);
    EXPECT_EQ(SaturatingCast<int32_t>(-kInfinity), INT32_MIN);
    EXPECT_EQ(SaturatingCast<int32_t>(std::nanf("")), 0);
    EXPECT_EQ(SaturatingCast<uint32_t>(-5.0), 0u);
}

TEST(Vector3, AnyTwoVectorsCanBeMadeOrthonormal) {
    const std::pair<Vector3f, Vector3f> cases[] = {{{2, 0, 0}, {1, 1, 0}}, {{1, 2, 3}, {2, 4, 6}}, {{}, {}}};
    for (auto [a, b] : cases) {
        const Vector3f direction = a;
        OrthoNormalize(a, b);
        EXPECT_TRUE(IsNear(Vector3f{Magnitude(a), Magnitude(b), Dot(a, b)}, {1, 1, 0})) << direction;
        EXPECT_TRUE(IsNear(a * Magnitude(direction), direction));
    }
}

TEST(Quaternion, EulerAnglesApplyZThenXThenYAndReadBackPositive) {
    EXPECT_TRUE(IsNear(EulerToQuaternion({0, kPi / 2, 0}), {0, 0.70710677f, 0, 0.70710677f}, 1e-6f));
    // x goes to y (about z), then to z (about x), then back to x (about y).
    EXPECT_TRUE(IsNear(RotateVectorByQuat(EulerToQuaternion(Vector3f::kOne * (kPi / 2)), kX), kX));
    // Angles read back as positive: -10 degrees returns as 350, which is 6.1086524 radians.
    EXPECT_TRUE(IsNear(QuaternionToEuler(AngleAxis(Deg2Rad(-10), kX)), {6.1086524f, 0, 0}));
    EXPECT_TRUE(IsNear(QuaternionToEuler(FromToRotation(kZ, kY)), {4.712389f, 0, 0}));

    // With x at 90 or 270 degrees, y and z turn about the same line and cannot be told apart, so
    // those two cases use z = 0, the form that reads back.
    for (const Vector3f euler : {Vector3f{0.3f, 4, 5}, {kPi / 2, 1, 0}, {3 * kPi / 2, 2, 0}}) {
        EXPECT_TRUE(IsNear(QuaternionToEuler(EulerToQuaternion(euler)), euler));
    }
}

TEST(Quaternion, ATurretTiltsToTheVerticalAndBackByItsEulerAngles) {
    for (const float speed : {1.0f, 0.1f, 0.01f}) {
        Quaternionf rotation = EulerToQuaternion({Deg2Rad(85), 1, 0});
        const auto tilt = [&](float degrees) {
            // Going through Euler angles at each step lets rounding errors add up, over as many as
            // 500 steps each way at the lowest speed.
            rotation = EulerToQuaternion(QuaternionToEuler(rotation) + Vector3f{Deg2Rad(degrees), 0, 0});
        };
        const int steps = static_cast<int>(std::lround(5 / speed));
        for (int i = 0; i < steps; ++i) tilt(speed);
        EXPECT_TRUE(IsNear(RotateVectorByQuat(rotation, kZ), {0, -1, 0}, 1e-3f)) << speed;
        for (int i = 0; i < steps; ++i) tilt(-speed);
        EXPECT_TRUE(IsNear(QuaternionToEuler(rotation), {Deg2Rad(85), 1, 0}, 3e-3f)) << speed;
    }
}

TEST(Quaternion, AgreesWithMatrices) {
    XorshiftRandom random(1);
    for (int i = 0; i < 200; ++i) {
        const Vector3f axis = random.OnUnitSphere(), v = random.OnUnitSphere();
        const float angle = random.RangeFloat(-kPi, kPi);
        const Quaternionf a = AngleAxis(angle, axis), b = RandomRotation(random);
        const Matrix3x3f m = Matrix3x3f().SetAxisAngle(axis, angle);

        EXPECT_TRUE(IsNear(MatrixToQuaternion(m), a));
        EXPECT_TRUE(IsNear(RotateVectorByQuat(a * b, v), m.MultiplyVector3(RotateVectorByQuat(b, v))));
        // Besides a random target, this tries one almost along the axis and one almost opposite,
        // where the plane of the turn is hard to determine. The factor 3 shows that the input need
        // not have unit length.
        for (const Vector3f& to : {v, axis + v * 1e-3f, v * 1e-3f - axis}) {
            EXPECT_TRUE(IsNear(RotateVectorByQuat(FromToRotation(axis * 3, to), axis), Normalize(to), 2e-5f)) << to;
        }

        Quaternionf look;
        ASSERT_TRUE(LookRotation(m.GetColumn(2) * 2, m.GetColumn(1), look));
        EXPECT_TRUE(IsNear(look, a));
    }
}

TEST(Quaternion, DegenerateInputsHaveFallBacks) {
    for (const Vector3f v : {kX, kY, kZ}) EXPECT_TRUE(IsNear(RotateVectorByQuat(FromToRotation(v, -v), v), -v));
    EXPECT_EQ(FromToRotation({}, kX), Quaternionf::kIdentity);
    EXPECT_EQ(AxisAngleToQuaternionSafe({}, 1), Quaternionf::kIdentity);
    EXPECT_EQ(NormalizeQuaternionSafe({0, 0, 0, 0}), Quaternionf::kIdentity);
    Quaternionf untouched;
    EXPECT_FALSE(LookRotation(kY, kY, untouched));
}

TEST(Slerp, TurnsSteadilyTheShortWay) {
    // A negated quaternion is the same rotation, so the short way leads to 2 radians about y, and
    // a quarter of that is 0.5.
    EXPECT_TRUE(IsNear(Slerp(Quaternionf::kIdentity, -AngleAxis(2, kY), 0.25f), AngleAxis(0.5f, kY)));
    // Angle and length are interpolated separately: a third of 90 degrees is 30, and a third of
    // the way from 1 to 4 is 2, which gives 2 cos 30 = sqrt(3) and 2 sin 30 = 1.
    EXPECT_TRUE(IsNear(Slerp(kX, kY * 4, 1.0f / 3), {std::sqrt(3.0f), 1, 0}));
    EXPECT_TRUE(IsNear(Slerp(kX, -kX, 0.5f), -kZ));
}

TEST(Matrix4x4, InversesUndoTheirTransforms) {
    XorshiftRandom random(2);
    for (int i = 0; i < 100; ++i) {
        const Vector3f t = random.InsideUnitSphere() * 10, s = random.InsideUnitSphere() + Vector3f::kOne * 2;
        const Quaternionf q = RandomRotation(random);
        const Matrix4x4f trs = Matrix4x4f().SetTRS(t, q, s);
        EXPECT_TRUE(IsNear(trs.MultiplyPoint3(Vector3f::kOne), t + RotateVectorByQuat(q, s)));
        Vector3f points[] = {t, s};
        trs.MultiplyPoint3Array(points, points, std::size(points));
        EXPECT_TRUE(IsNear(points[1], trs.MultiplyPoint3(s)));

        Matrix4x4f inverse = trs;
        ASSERT_TRUE(InvertMatrix4x4_Full(inverse, inverse));
        EXPECT_TRUE(CompareApproximately(inverse * trs, Matrix4x4f::kIdentity, 1e-4f));
        EXPECT_TRUE(CompareApproximately(Matrix4x4f().SetTRInverse(t, q) * trs, Matrix4x4f().SetScale(s), 1e-4f));
    }

    Matrix4x4f singular = Matrix4x4f().SetScale({1, 0, 1});
    // Input and output are the same matrix, and a failed inversion still overwrites it, with
    // zeros.
    EXPECT_FALSE(InvertMatrix4x4_Full(singular, singular));
    EXPECT_EQ(singular, Matrix4x4f{{0}});
}

TEST(Matrix4x4, ProjectionsMapTheViewVolumeToTheUnitCube) {
    // At 90 degrees the half height equals the distance, and the aspect of 2 doubles the width: 2
    // by 1 at the near plane, 6 by 3 at the far one. The view looks along -z, and near maps to -1,
    // far to 1.
    const Matrix4x4f perspective = Matrix4x4f().SetPerspective(90, 2, 1, 3);
    Vector3f p;
    EXPECT_TRUE(perspective.PerspectiveMultiplyPoint3({-2, 1, -1}, p) && IsNear(p, {-1, 1, -1}));
    EXPECT_TRUE(perspective.PerspectiveMultiplyPoint3({6, -3, -3}, p) && IsNear(p, {1, -1, 1}));
    EXPECT_FALSE(perspective.PerspectiveMultiplyPoint3({1, 1, 0}, p));
    EXPECT_TRUE(IsNear(Matrix4x4f().SetOrtho(0, 480, 10, 320, 1, 9).MultiplyPoint3({480, 10, -9}), {1, -1, 1}));
}

TEST(Matrix4x4, TheTilesOfAFloorMeetInACameraFarFromTheOrigin) {
    const Matrix4x4f camera = Matrix4x4f().SetTRInverse({300.3f, 5, -150.7f}, EulerToQuaternion({1.2f, 0.7f, 0}));
    for (int x = 290; x < 310; ++x) {
        const Matrix4x4f tile = camera * Matrix4x4f().SetTranslate({static_cast<float>(x), 0, -150});
        const Matrix4x4f next = camera * Matrix4x4f().SetTranslate({static_cast<float>(x + 1), 0, -150});
        // The right edge of one tile and the left edge of the next are the same world point, so a
        // larger difference would open a gap.
        EXPECT_LT(Magnitude(tile.MultiplyPoint3({0.5f, 0, 0}) - next.MultiplyPoint3({-0.5f, 0, 0})), 5e-6f) << x;
    }
}

TEST(AABB, ATransformedBoxIsTightAroundItsCorners) {
    XorshiftRandom random(3);
    const AABB box{{1, 2, 3}, {0.5f, 2, 4}};
    const Vector3f position{5, -6, 7};
    const Quaternionf rotation = RandomRotation(random);

    MinMaxBox corners;
    for (int i = 0; i < 8; ++i) {
        const Vector3f signs{i & 1 ? 1.0f : -1.0f, i & 2 ? 1.0f : -1.0f, i & 4 ? 1.0f : -1.0f};
        corners.Encapsulate(position + RotateVectorByQuat(rotation, box.m_Center + Scale(signs, box.m_Extent)));
    }
    const AABB moved = box.TransformByPose(rotation, position);
    EXPECT_TRUE(IsNear(moved.ToMinMax().m_Min, corners.m_Min));
    EXPECT_TRUE(IsNear(moved.ToMinMax().m_Max, corners.m_Max));
    // The extent is left out because boxing a rotated box twice can enlarge it.
    EXPECT_TRUE(IsNear(moved.InverseTransformByPose(rotation, position).m_Center, box.m_Center));
}

TEST(Intersection, TouchingCountsOnlyForPlanes) {
    const AABB box{{}, Vector3f::kOne};
    // The point is 2 outside in x, 1 in y and 0 in z: 4 + 1 + 0 = 5.
    EXPECT_EQ(SqrDistancePointAABB({3, -2, 0.5f}, box), 5);
    for (const auto& [x, overlaps] : {std::pair{2.0f, false}, {1.999f, true}}) {
        EXPECT_EQ(IntersectSphereAABB(box, {x, 0, 0}, 1), overlaps);
        EXPECT_EQ(IntersectAABBAABB(box, {{-x, 0, 0}, Vector3f::kOne}), overlaps);
    }
    EXPECT_TRUE(IntersectAABBPlanes(box, std::array{Plane{kX, -1}}));
    // The box reaches 1 along each normal. Above, 1 - 1 = 0 still counts as touching; here 1 -
    // 1.01 is negative, so the second plane rejects it.
    EXPECT_FALSE(IntersectAABBPlanes(box, std::array{Plane{kX, 0}, Plane{-kY, -1.01f}}));

    Rectf rect{0, 0, 10, 10};
    // The x ranges do not meet, so the width becomes 0 and not negative, while y keeps 5 to 10.
    rect.Clip({20, 5, 5, 20});
    EXPECT_EQ(rect, (Rectf{20, 5, 0, 5}));
}

TEST(Color, PacksWithClampingAndSurvivesTheRoundTrip) {
    EXPECT_EQ((ColorRGBAf{0.5f, 1.2f, -0.3f, 1}.ToColorRGBA32()), (ColorRGBA32{128, 255, 0, 255}));
    for (int i = 0; i < 256; ++i) {
        const ColorRGBA32 color{.g = static_cast<uint8_t>(i)};
        EXPECT_EQ(ColorRGBAf::FromColorRGBA32(color).ToColorRGBA32(), color);
    }
}

TEST(XorshiftRandom, FollowsThePublishedSequence) {
    EXPECT_EQ(XorshiftRandom(0).GetState(), (XorshiftRandom::State{0, 1, 1812433254, 1900727103}));

    XorshiftRandom random({123456789, 362436069, 521288629, 88675123});
    EXPECT_EQ(random.Next(), 3701687786u);
    // With reversed bounds the next output, modulo the distance 17, is subtracted from the first
    // bound.
    EXPECT_EQ(random.RangeInt(10, -7), 10 - 458299110 % 17);
    // The low 23 bits over 2^23 - 1 give a fraction that weights the first bound, so the bounds 1
    // and 0 return the fraction itself.
    EXPECT_FLOAT_EQ(random.RangeFloat(1, 0), static_cast<float>(2500872618u & 0x7FFFFF) / 8388607);
}

TEST(XorshiftRandom, SpreadsPointsEvenlyOverTheBall) {
    XorshiftRandom random(4);
    // The counts should be near 1250 and 1562 with a standard deviation of about 35, so the margin
    // of 150 is roughly four of those.
    constexpr int kCount = 10000;
    int inner = 0, upper = 0;
    for (int i = 0; i < kCount; ++i) {
        const Vector3f point = random.InsideUnitSphere();
        inner += Magnitude(point) < 0.5f;
        upper += point.y > 0.5f;
    }
    // A ball of half the radius has an eighth of the volume, and the cap above half the height 5 / 32.
    EXPECT_NEAR(inner, kCount / 8, 150);
    EXPECT_NEAR(upper, kCount * 5 / 32, 150);
}

}  // namespace
}  // namespace vexil
