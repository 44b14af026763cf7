/*
 * Checks when a moving solid must stop before it meets a fixed one, for straight motions and for
 * turns. Helpers turn meshes into posed skeletons, the impact functions return a fraction of the
 * motion and a normal, and the tests compare these with hand-computed values or with a brute-force
 * search. That search, findTouch, steps the mover along and measures the gap with distanceBetween.
 * Impacts are expected about kEpsilon before contact, so the same constant goes into the skeletons
 * and the tolerances.
 */
#include <numeric>

#include "physics/collision/ccd/LinearImpact.h"
#include "physics/collision/ccd/MeshSkeleton.h"
#include "physics/collision/ccd/RotationalImpact.h"
#include "physics/geo/Distance.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/ReportLog.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {
namespace {

constexpr float kEpsilon = 0.01f;

/// With a motion, only what leads.
CCDPosedSkeleton skeletonOf(const MeshData& data, const std::optional<PhVec3>& motion = {}) {
    SourceCCDSkeleton source;
    EXPECT_TRUE(source.build(data.triangleDesc()));
    CCDPosedSkeleton posed;
    posed.reset(kEpsilon);
    motion ? posed.appendSwept(source, {}, *motion) : posed.appendPosed(source, {});
    return posed;
}

CCDPosedSkeleton meshSkeletonOf(MeshData data, const PhVec3& motion = {}) {
    // The builder works on a selection of triangles; here it is given all of them.
    std::vector<uint32_t> all(data.triangles.size());
    std::iota(all.begin(), all.end(), 0);
    CCDPosedSkeleton posed;
    posed.reset(kEpsilon);
    buildMeshSkeleton(posed, {data.triangles, data.vertices}, *EdgeList::Build(data.triangles), all, {}, motion);
    return posed;
}

MeshData boxAt(const PhVec3& center, const PhVec3& extents) {
    return boxMesh(extents).transformed({.t = center});
}

// The direction of `rotation` is the axis and its length the angle in radians. At time 0,
// findTouch passes a zero vector.
MeshData turned(const MeshData& data, const PhVec3& rotation) {
    return data.transformed({PhMat33(PhQuat::fromAxisAngle(rotation.unit(), rotation.length()))});
}

/// Between the two surfaces, by brute force.
float distanceBetween(const MeshData& a, const MeshData& b) {
    float least = kMaxFloat;
    // Two separate surfaces are nearest either at two edges or at a vertex and a face. Edges
    // against faces cover both, but only if each mesh takes its turn at supplying the edges.
    for (const auto& [edges, faces] : {std::pair{&a, &b}, {&b, &a}}) {
        for (const TriangleIndices& triangle : edges->triangles) {
            for (size_t k = 0; k < 3; ++k) {
                // In a closed mesh with consistent winding, two triangles run along an edge in
                // opposite directions, so taking the ascending one tests it once. An open mesh
                // could lose border edges here.
                if (triangle[k] > triangle[(k + 1) % 3]) continue;
                const PhSegment edge{edges->vertices[triangle[k]], edges->vertices[triangle[(k + 1) % 3]]};
                for (size_t i = 0; i < faces->triangles.size(); ++i) {
                    least = std::min(least, SegmentTriangleDistSq(edge, faces->triangle(i)).distanceSquared);
                }
            }
        }
    }
    return std::sqrt(least);
}

/// When they touch, in steps too short to miss that: no point moves faster than `speed`. 1 if they never do.
float findTouch(const std::function<MeshData(float)>& moverAt, const MeshData& fixed, float speed) {
    constexpr float kTouching = 1e-4f;
    for (float time = 0; time < 1;) {
        const float gap = distanceBetween(moverAt(time), fixed);
        if (gap < kTouching) return time;
        // A gap of 2 at speed 10 allows a step of 0.2 without passing the touch. The least
        // distance of 0.001 keeps the steps from shrinking forever as the gap closes.
        time += std::max(gap, 10 * kTouching) / speed;
    }
    return 1;
}

// The corners lie at most 1.2 * sqrt(3), about 2.08, from the origin. The tests rely on this reach
// when they place solids and bound their speed.
MeshData randomTetrahedron(RandomGeometry& random) {
    const PhVec3 size = random.vector(0.2f, 1.2f);
    MeshData data{{{1, 1, 1}, {1, -1, -1}, {-1, 1, -1}, {-1, -1, 1}}, {{0, 1, 2}, {0, 3, 1}, {0, 2, 3}, {1, 3, 2}}};
    for (PhVec3& vertex : data.vertices) vertex = multiply(vertex, size);
    return data.transformed({random.rotation()});
}

TEST(LinearImpact, LeavesTheEpsilonAndIgnoresWhatIsBehindOrBeside) {
    const MeshData cube = boxMesh(PhVec3(0.5f));
    // The cube's front is at x = 0.5 and the first wall's face at 5.5, so the impact comes after 5
    // - 0.01 = 4.99 of 10, or 0.499. A motion of 4.98 therefore ends just short of it. In the
    // half-through case the front has already passed the face at 0.35, and the rear at -0.5
    // travels 0.85 - 0.01 = 0.84, or 0.084.
    const struct {
        const char* name;
        MeshData fixed;
        PhVec3 motion;
        std::optional<float> fraction;
    } cases[] = {
        {"its vertices on a wall's diagonal", boxAt({5.55f, 0, 0}, {0.05f, 9, 9}), {10, 0, 0}, 0.499f},
        {"a needle into its face", boxAt({6.5f, 0.2f, 0.1f}, {1, 0.01f, 0.01f}), {10, 0, 0}, 0.499f},
        {"a bar across its face", boxAt({6, 0.1f, 0}, {0.5f, 0.01f, 9}), {10, 0, 0}, 0.499f},
        {"nearer than the epsilon", boxAt({0.555f, 0, 0}, {0.05f, 9, 9}), {10, 0, 0}, 0.0f},
        {"too short", boxAt({5.55f, 0, 0}, {0.05f, 9, 9}), {4.98f, 0, 0}, {}},
        {"leaving", boxAt({0.555f, 0, 0}, {0.05f, 9, 9}), {-10, 0, 0}, {}},
        {"sliding along", boxAt({0.555f, 0, 0}, {0.05f, 9, 9}), {0, 5, 3}, {}},
        {"half through: only its rear counts", boxAt({0.4f, 4, 0}, {0.05f, 9, 9}), {10, 0, 0}, 0.084f},
        {"passing by", boxAt({6, 1.1f, 0}, PhVec3(0.5f)), {10, 0, 0}, {}},
    };
    for (const auto& [name, fixed, motion, fraction] : cases) {
        SCOPED_TRACE(name);
        const CCDPosedSkeleton moving = skeletonOf(cube, motion);
        for (const auto& impact : {linearTimeOfImpact(moving, skeletonOf(fixed), motion),
                                   linearMeshTimeOfImpact(moving, meshSkeletonOf(fixed, motion), motion)}) {
            ASSERT_EQ(impact.has_value(), fraction.has_value());
            if (!impact) continue;
            EXPECT_NEAR(impact->fraction, *fraction, 1e-6f);
            EXPECT_THAT(impact->normal, IsNear(-kAxisX));
        }
    }
}

TEST(LinearImpact, TwinsMeetEvenCornerOnCorner) {
    const PhVec3 motion{10, 0, 0};
    // Seen along the motion, the corners and edges of the two boxes coincide, so every hit lies on
    // the border of a feature. The tolerance is half the epsilon in distance.
    const auto impact = linearTimeOfImpact(skeletonOf(boxMesh(PhVec3(0.5f)), motion),
                                           skeletonOf(boxAt({6, 0, 0}, PhVec3(0.5f))), motion);
    ASSERT_TRUE(impact);
    EXPECT_NEAR(impact->fraction, 0.499f, 0.0005f);
}

TEST(LinearImpact, StopsRandomSolidsWithinTheEpsilonOfWhereTheyTouch) {
    RandomGeometry random;
    int touches = 0;
    for (int i = 0; i < 300; ++i) {
        const MeshData mover = randomTetrahedron(random);
        const PhVec3 center = random.direction() * 4.5f;
        const MeshData fixed = randomTetrahedron(random).transformed({.t = center});
        // The motion goes about twice as far as the fixed solid's center, with enough scatter that
        // some movers miss.
        const PhVec3 motion = (center + random.vector(-2, 2)) * 2;
        const float touch =
            findTouch([&](float t) { return mover.transformed({.t = motion * t}); }, fixed, motion.length());
        const auto impact = linearTimeOfImpact(skeletonOf(mover, motion), skeletonOf(fixed), motion);
        ASSERT_EQ(impact.has_value(), touch < 1) << i;
        if (!impact) continue;
        ++touches;
        EXPECT_LT(impact->fraction, touch) << i;
        // Only the part of the remaining way along the normal is comparable with the epsilon: at
        // 60 degrees to the normal, 0.02 of travel brings the solids just 0.01 closer. The extra
        // tenth matches findTouch's least step of 0.001.
        const float spared = (touch - impact->fraction) * -dot(motion, impact->normal);
        EXPECT_THAT(spared, testing::AllOf(testing::Gt(0), testing::Lt(1.1f * kEpsilon))) << i;
    }
    EXPECT_GT(touches, 100);
}

TEST(LinearImpact, APointFindsNoHoleAtTheVerticesOfARoughMesh) {
    RandomGeometry random;
    const MeshData ground = gridMesh(4, 1, [&](float, float) { return random.between(-0.5f, 0.5f); });
    const PhVec3 motion{0, -10, 0};
    const CCDPosedSkeleton mesh = meshSkeletonOf(ground, motion);
    for (int i = 0; i < 3000; ++i) {
        // Runs through nine places with x and z in 1 to 3; i = 5 gives x = 3 and z = 2.
        const PhVec3 above = PhVec3(1.0f + i % 3, 5, 1.0f + i / 3 % 3) + random.vector(-kEpsilon, kEpsilon);
        ASSERT_TRUE(linearMeshTimeOfImpact(skeletonOf({{above}}, motion), mesh, motion)) << above;
    }
}

TEST(RotationalImpact, APointStopsWhenItComesNearAndNotWhileItParts) {
    // The point circles the z axis at a radius of 1, and meets a solid whose face is the plane y = level.
    const auto near = [](float sine) { return std::asin(sine); };
    // The point's height is the sine of its angle, so under a ceiling at 0.5 it stops at a sine of
    // 0.49, and above a floor at 0.9 it stops at 0.91 on the way down. Starting at 0.997 over a
    // floor at 0.995, it never gets 0.01 clear, and stops at the top of the circle, where it
    // begins to approach.
    const struct {
        const char* name;
        float startAngle;
        float level;
        bool isCeiling;
        std::optional<float> stopAngle;
    } cases[] = {
        {"from afar", 0, 0.5f, true, near(0.49f)},
        {"beyond the turn", -1, 0.5f, true, {}},
        {"near and approaching", near(0.495f), 0.5f, true, near(0.495f)},
        {"near and parting", near(0.505f), 0.5f, false, {}},
        {"parting and coming back", near(0.905f), 0.9f, false, kPi - near(0.91f)},
        {"never getting clear", near(0.997f), 0.995f, false, kPi / 2},
        {"coming out and back", near(0.85f), 0.9f, false, kPi - near(0.91f)},
        {"going on behind", near(0.52f), 0.5f, true, {}},
    };
    constexpr float kAngle = 1.4f;
    for (const auto& [name, startAngle, level, isCeiling, stopAngle] : cases) {
        SCOPED_TRACE(name);
        const MeshData point{{{std::cos(startAngle), std::sin(startAngle), 0.3f}}};
        const MeshData solid = boxAt({0, level + (isCeiling ? 5 : -5), 0}, PhVec3(5));
        const auto impact = rotationalTimeOfImpact(skeletonOf(point), skeletonOf(solid), CCDTurn(kAxisZ * kAngle));
        ASSERT_EQ(impact.has_value(), stopAngle.has_value());
        if (!impact) continue;
        EXPECT_NEAR(startAngle + impact->fraction * kAngle, *stopAngle, 1e-4f);
        EXPECT_THAT(impact->normal, IsNear(isCeiling ? -kAxisY : kAxisY));
    }
}

TEST(RotationalImpact, ParallelEdgesThatPassFarApartDoNotMeet) {
    RandomGeometry random;
    for (int i = 0; i < 200; ++i) {
        const PhMat34 frame{random.rotation()};
        const MeshData bar = boxMesh({2, 0.1f, 0.1f}).transformed(frame);
        // The gap is 0.25 - 0.2 = 0.05, five epsilons. Turning about the axis that separates the
        // bars keeps it constant.
        const MeshData beside = boxAt({0, 0, 0.25f}, {2, 0.1f, 0.1f}).transformed(frame);
        ASSERT_FALSE(rotationalTimeOfImpact(skeletonOf(bar), skeletonOf(beside), CCDTurn(frame.rotate(kAxisZ)))) << i;
    }
}

TEST(RotationalImpact, StopsRandomSolidsShortlyBeforeTheyTouch) {
    // The arm of 1.5 plus a tetrahedron's reach of 2.08, rounded up. Times the angle, it bounds
    // the speed of any point of the mover.
    constexpr float kReach = 3.6f;
    RandomGeometry random;
    int touches = 0;
    for (int i = 0; i < 400; ++i) {
        const float angle = random.between(0.5f, 1.5f);
        const PhVec3 rotation = random.direction() * angle;
        const MeshData arm{{random.direction() * 1.5f}};
        const MeshData mover = randomTetrahedron(random).transformed({.t = arm.vertices[0]});
        // Placed beyond the spot where the mover's center ends its turn, so that many pairs meet.
        const MeshData fixed = randomTetrahedron(random).transformed({.t = turned(arm, rotation).vertices[0] * 1.5f});
        if (distanceBetween(mover, fixed) < 2 * kEpsilon) continue;

        const auto moverAt = [&](float t) { return turned(mover, rotation * t); };
        const float touch = findTouch(moverAt, fixed, kReach * rotation.length());
        const auto impact = rotationalMeshTimeOfImpact(skeletonOf(mover), meshSkeletonOf(fixed), CCDTurn(rotation));
        touches += touch < 1;
        // No impact counts as 1, which passes only if the search found no touch either. An impact
        // without a touch is allowed, since the solids may pass within the epsilon.
        ASSERT_LE(impact ? impact->fraction : 1, touch) << i;
        if (!impact) continue;
        // At a grazing angle, the epsilon is reached well before the face.
        const MeshData stopped = moverAt(impact->fraction);
        const float gap = distanceBetween(stopped, fixed);
        EXPECT_LT(gap, 10 * kEpsilon) << i;
        EXPECT_GT(distanceBetween(stopped.transformed({.t = impact->normal * kEpsilon}), fixed), gap) << i;
    }
    EXPECT_GT(touches, 80);
}

TEST(CCDImpact, AnOversizedSkeletonIsWarnedOfAndStillTestedWhole) {
    LoggingFoundation log;
    const Report warning{PhErrorCode::kInternalError,
                         "CCD skeleton with more than 64 vertices. Continuous Collision Detection may fail!"};
    MeshData cloud{std::vector<PhVec3>(64, {0, -9, 0})};
    // Only this 65th vertex can meet the plate, whose top is at 0.1; the other 64 are far below.
    // Dropping whatever exceeds the limit would lose both impacts.
    cloud.vertices.push_back({1, 0.5f, 0});
    const MeshData plate = boxMesh({2, 0.1f, 2});

    const PhVec3 down{0, -1, 0};
    EXPECT_TRUE(linearMeshTimeOfImpact(skeletonOf(cloud, down), meshSkeletonOf(plate, down), down));
    EXPECT_TRUE(rotationalTimeOfImpact(skeletonOf(plate), skeletonOf(cloud), CCDTurn(kAxisZ)));
    EXPECT_THAT(log.take(), testing::ElementsAre(warning, warning));
}

}  // namespace
}  // namespace ph::test
