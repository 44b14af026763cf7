/*
 * Holds the overlap tests of spheres, capsules and boxes against a height field to the field's
 * triangles, and to hand-made cases where triangles alone cannot tell. The random cases start each
 * solid on the free side, where reaching the ground means touching a triangle. The last test
 * covers the rest: solids buried in the thickness, below it, beside the field or in a hole.
 */
#include "physics/collision/overlap/HeightFieldOverlap.h"

#include "physics/spatial/VolumeTests.h"
#include "tests/physics/collision/heightfield/TestTerrain.h"

namespace ph::test {
namespace {

/// Compares a test with the solid's triangles, for solids whose first point is in the open: that leaves out those
/// which are buried, or down in a hole.
template <typename Make, typename Test>
void expectAgreementWithTriangles(const Make& makeAt, const Test& overlaps) {
    RandomGeometry random(0);
    int touching = 0;
    int apart = 0;
    for (const LowHeightFieldDesc& scales : kTestScales) {
        for (const float thickness : {0.0f, -0.05f, 0.05f}) {
            const TestTerrain terrain(HeightSamples::rough(6, 5, random, 60), scales, thickness);
            for (int i = 0; i < 120; ++i) {
                PhVec3 center = terrain.surface.getBounds().center() + random.vector(-0.3f, 0.3f);
                // A positive thickness puts the solid above the surface, so the open side is then
                // below and the offset has to be negative.
                center.y =
                    terrain.surface.getSurfaceHeight(center) + random.between(0, 1) * (thickness > 0 ? -1.0f : 1.0f);
                const auto solid = makeAt(center, random);
                const bool expected = std::ranges::any_of(
                    terrain.faces, [&](const auto& face) { return Spatial::touchesTriangle(solid, face.triangle); });
                EXPECT_EQ(overlaps(solid, terrain.surface), expected) << thickness << ' ' << i;
                // The conditional yields the counter itself, so one increment serves both. The
                // smaller of the two is checked at the end, as either answer alone would prove
                // little.
                ++(expected ? touching : apart);
            }
        }
    }
    EXPECT_GT(std::min(touching, apart), 200);
}

TEST(HeightFieldOverlap, AgreesWithTheTriangles) {
    expectAgreementWithTriangles(
        [](const PhVec3& at, RandomGeometry& random) { return PhSphere{at, random.between(0.05f, 0.6f)}; },
        OverlapSphereHeightField);
    expectAgreementWithTriangles(
        [](const PhVec3& at, RandomGeometry& random) {
            return PhCapsule{{at, at + random.vector(-0.6f, 0.6f)}, random.between(0.02f, 0.3f)};
        },
        OverlapCapsuleHeightField);
    expectAgreementWithTriangles(
        [](const PhVec3& at, RandomGeometry& random) {
            return PhBox{at, random.vector(0.02f, 0.4f), random.rotation()};
        },
        OverlapBoxHeightField);
}

TEST(HeightFieldOverlap, APeakCanTouchABoxInTheMiddleOfItsFace) {
    HeightSamples samples(5, 5);
    // The box spans 0.5 to 3.5 in x and z, so the peak at (2, 2) meets the middle of its bottom,
    // far from its corners and edges. At 0.95 the peak of 1 reaches 0.05 into it; at 1.05 it stays
    // clear.
    samples.at(2, 2).height = 1;
    const TestTerrain terrain(samples);
    for (const auto& [bottom, expected] : {std::pair{0.95f, true}, {1.05f, false}})
        EXPECT_EQ(OverlapBoxHeightField({{2, bottom + 0.5f, 2}, {1.5f, 0.5f, 1.5f}}, terrain.surface), expected);
}

TEST(HeightFieldOverlap, TheSolidReachesAsFarAsTheThicknessAndHolesAreEmpty) {
    HeightSamples samples(5, 5, -10);
    samples.setCellMaterial(3, 3, HeightSamples::kHole);
    // The ground fills -12 to -10, except for the hole from 3 to 4 in x and z.
    const TestTerrain terrain(samples, {}, -2);
    // The first solid touches no triangle yet is inside. At -12.5 a reach of 0.2 ends below the
    // bottom. At x = 3.1 the hole's wall at 3 is within reach. Beside the corner, the capsule's
    // far end is 0.19 out on both axes: within 0.2 on each, but about 0.27 away in all.
    for (const auto& [at, expected] : {std::pair{PhVec3(1.3f, -11, 1.4f), true},
                                       {{1.3f, -12.5f, 1.4f}, false},
                                       {{3.5f, -11, 3.5f}, false},
                                       {{3.5f, -9.9f, 3.5f}, false},
                                       {{3.1f, -11, 3.5f}, true},
                                       {{3.1f, -10.05f, 3.5f}, true},
                                       {{-1, -11, 1}, false},
                                       {{-0.19f, -11, -0.29f}, false},
                                       {{-0.1f, -9.9f, 1.5f}, true}}) {
        // The capsule is barely longer than the sphere and the box has the same reach along the
        // axes, so one answer fits all three.
        EXPECT_EQ(OverlapSphereHeightField({at, 0.2f}, terrain.surface), expected);
        EXPECT_EQ(OverlapCapsuleHeightField({{at, at + kAxisZ * 0.1f}, 0.2f}, terrain.surface), expected);
        EXPECT_EQ(OverlapBoxHeightField({at, PhVec3(0.2f)}, terrain.surface), expected);
    }
}

}  // namespace
}  // namespace ph::test
