/*
 * Holds the overlap tests of convex hulls to box tests. The hulls are boxes themselves, so an
 * exact answer is at hand for solids, for a second hull and, triangle by triangle, for a mesh.
 * Counters make sure that the random cases include enough of the rare kinds.
 */
#include "physics/collision/overlap/ConvexOverlap.h"

#include <gtest/gtest.h>

#include <map>

#include "physics/collision/convex/LowConvexInterface.h"
#include "physics/geo/Overlap.h"
#include "physics/mesh/convex/VertexStamps.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/ReportLog.h"

namespace ph::test {
namespace {

/// Moves a solid in small steps through and around a hull that is a box, so that the cache is used in all its modes.
template <typename Solid, typename Oracle>
void expectAgreementAlongPaths(const Solid& atOrigin, const Oracle& overlapsBox) {
    const PhBox box{{0.5f, 0, -0.3f}, {1, 0.7f, 1.4f}};
    const auto hull = makeConvexMesh(box.corners());
    RandomGeometry random(2.5f);
    VertexStamps stamps;
    // Lives through all the legs, so the jump from one leg to the next also tests a cache left
    // over from a distant pose.
    TriggerOverlapCache cache;
    std::map<TriggerOverlapCache::Mode, int> uses;
    for (int leg = 0; leg < 60; ++leg) {
        const PhMat34 from = random.pose();
        const PhVec3 to = random.point();
        for (int step = 0; step < 20; ++step) {
            const Solid solid = atOrigin.transformed({from.M, lerp(from.t, to, static_cast<float>(step) / 20)});
            // Counted before the call, because this is the mode the test starts from. The call may
            // change it.
            ++uses[cache.mode];
            ASSERT_EQ(OverlapSolidConvex(solid, *hull, cache, stamps), overlapsBox(solid, box)) << leg << ' ' << step;
        }
    }
    ASSERT_EQ(uses.size(), 3u);
    for (const auto& [mode, count] : uses) EXPECT_GT(count, 50);
}

TEST(ConvexOverlap, CachedTestsAgreeWithThoseOfABox) {
    expectAgreementAlongPaths(PhSphere{{}, 0.4f}, SphereBoxOverlapTest);
    expectAgreementAlongPaths(PhBox{{}, {0.1f, 0.9f, 0.3f}},
                              [](const PhBox& a, const PhBox& b) { return PhBoxBoxOverlapTest(a, b); });
    expectAgreementAlongPaths(PhCapsule{{-kAxisY, kAxisY}, 0.2f},
                              [](const PhCapsule& a, const PhBox& b) { return BoxCapsuleOverlapTest(b, a); });
}

TEST(ConvexOverlap, TwoHullsAgreeWithTwoBoxes) {
    RandomGeometry random(1.5f);
    VertexStamps stamps;
    int overlapping = 0;
    int partedByEdges = 0;
    for (int i = 0; i < 3000; ++i) {
        // Every third is small enough to lie wholly inside the other.
        const PhBox a{.extents = random.vector(0.05f, 1.5f)};
        // `a` stays at the origin without rotation, so b's pose is also its pose relative to `a`.
        const PhBox b{random.point(), random.vector(0.05f, 1.5f) * (i % 3 == 0 ? 0.1f : 1), random.rotation()};
        const LowConvexBox hullA(a.extents);
        const LowConvexBox hullB(b.extents);
        const bool expected = PhBoxBoxOverlapTest(a, b);
        ASSERT_EQ(ConvexConvexOverlap(hullA, hullB, b.pose(), stamps), expected) << i;
        // Swapping the hulls calls for the inverse pose, and the answer may not depend on which
        // comes first.
        ASSERT_EQ(ConvexConvexOverlap(hullB, hullA, b.pose().inverse(), stamps), expected) << i;
        overlapping += expected;
        // Counts pairs that the full box test parts but the one passed `false` does not. Such
        // pairs are rare, hence the low bar of 20.
        partedByEdges += !expected && PhBoxBoxOverlapTest(a, b, false);
    }
    EXPECT_GT(overlapping, 500);
    EXPECT_GT(partedByEdges, 20);

    const LowConvexBox cube(PhVec3(0.5f));
    // The cubes are 1 wide, so a shift of exactly 1 leaves them touching, which counts as an
    // overlap. A shift of 1.0001 parts them.
    EXPECT_TRUE(ConvexConvexOverlap(cube, cube, {}, stamps));
    EXPECT_TRUE(ConvexConvexOverlap(cube, cube, {.t = kAxisX}, stamps));
    EXPECT_FALSE(ConvexConvexOverlap(cube, cube, {.t = kAxisX * 1.0001f}, stamps));

    LoggingFoundation foundation;
    // Only the report matters here, not the result: NaN fails d0 >= 0 as it fails any comparison
    // of order.
    ConvexConvexOverlap(cube, cube, {.t = PhVec3(NAN)}, stamps);
    EXPECT_EQ(foundation.take(), std::vector{(Report{PhErrorCode::kInvalidOperation, "d0>=0.0f"})});
}

TEST(ConvexOverlap, AHullAndAMeshAgreeWithABoxAndItsTriangles) {
    const MeshData ground = gridMesh(8, 0.25f, [](float x, float z) { return 0.4f * std::sin(5 * x + 3 * z); });
    RandomGeometry random(1);
    int overlapping = 0;
    for (int i = 0; i < 3000; ++i) {
        // Alone, a triangle shows more kinds of near misses. A ground has a tree.
        const PhTriangle alone = random.triangle();
        const MeshData data =
            i % 3 == 0 ? ground : MeshData{{std::begin(alone.verts), std::end(alone.verts)}, {{0, 1, 2}}};
        const PhBox box{random.point(), random.vector(0.02f, 0.8f), random.rotation()};
        bool expected = false;
        for (size_t k = 0; k < data.triangles.size(); ++k) {
            // Seen from the box's own frame, the box is centered at the origin and aligned with
            // the axes, which is what the triangle test takes.
            const PhTriangle seen = data.triangle(k).transformed(box.pose().inverse());
            expected |= PhTriangleAABBOverlap(seen, {}, box.extents);
        }
        ASSERT_EQ(OverlapConvexMesh(LowConvexBox(box.extents), box.pose(), *makeTriangleMesh(data)), expected) << i;
        overlapping += expected;
    }
    EXPECT_GT(overlapping, 300);
}

}  // namespace
}  // namespace ph::test
