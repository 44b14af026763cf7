/*
 * Holds height field loading and the surface queries to answers found another way: by brute force
 * over plain triangles, or worked out by hand. The surface tests build a TestTerrain, which loads
 * the samples, wraps them in a surface and lists the solid triangles. They then ask the surface
 * for neighbours, active edges, ray hits, closest points, normals or bounds and compare. Several
 * repeat this under mirrored scales, or with the solid on either side of the ground.
 */
#include <map>
#include <set>

#include "physics/collision/heightfield/HeightFieldQueries.h"
#include "physics/collision/heightfield/HeightFieldWalk.h"
#include "physics/geo/Distance.h"
#include "physics/geo/RayTests.h"
#include "tests/physics/collision/heightfield/TestTerrain.h"
#include "tests/physics/support/ReportLog.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {
namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAreArray;

// Copies ids into a vector in the order the range yields them. One caller ignores that order, the
// other compares it exactly.
template <typename Range>
std::vector<uint32_t> listOf(const Range& range) {
    return {range.begin(), range.end()};
}

// A good load comes first, so the heights read at the end show that none of the refused calls
// touched the samples already held.
TEST(HeightField, RefusesAnInvalidDescriptionAndKeepsItsSamples) {
    LoggingFoundation log;
    const HeightSamples samples(2, 2, 7);
    HeightField field;
    ASSERT_TRUE(field.load(samples.describe()));

    using Desc = PhHeightFieldDesc;
    // Each entry spoils one thing in a description that is otherwise valid, so the report can be
    // matched to the field that caused it. The lambdas capture nothing, which lets them convert to
    // plain function pointers.
    const std::pair<void (*)(Desc&), const char*> faults[] = {
        {[](Desc& d) { d.nbRows = 1; }, "nbRows"},
        {[](Desc& d) { d.nbColumns = 1; }, "nbColumns"},
        {[](Desc& d) { d.sampleStride = 3; }, "sampleStride"},
        {[](Desc& d) { d.format = PhHeightFieldFormat{2}; }, "format"},
        {[](Desc& d) { d.samples = nullptr; }, "samples"},
        {[](Desc& d) { d.convexEdgeThreshold = -1; }, "convexEdgeThreshold"},
        {[](Desc& d) { d.flags = PhHeightFieldFlag{2}; }, "flags"},
        {[](Desc& d) { d.verticalExtent = d.thickness = -1; }, "thickness"},
    };
    for (const auto& [spoil, name] : faults) {
        Desc desc = samples.describe();
        spoil(desc);
        EXPECT_FALSE(field.load(desc));
        // Taking the reports also empties the log. Without that, the count of one would fail from
        // the second fault on.
        const std::vector<Report> reports = log.take();
        ASSERT_EQ(reports.size(), 1u) << name;
        EXPECT_THAT(reports[0].message,
                    testing::AllOf(testing::StartsWith("HeightField::load: desc.isValid() failed! "),
                                   testing::HasSubstr(name)));
    }
    // 65536 * 65536 is 2^32, which wraps to 0 in 32 bits. The load has to end in a failed
    // allocation, not in a tiny field or a read beyond the four samples given.
    EXPECT_FALSE(field.load({.nbRows = 65536, .nbColumns = 65536, .samples = samples.samples.data()}));
    EXPECT_THAT(log.take(), ElementsAre(Report{PhErrorCode::kOutOfMemory, "HeightField::load: PH_ALLOC failed!"}));
    EXPECT_FALSE(field.modifySamples({1, 1, UINT32_MAX, 1}, 0, samples.samples.data()));
    EXPECT_EQ(log.take().size(), 1u);

    // The last row and column still belong to the field, so (1, 1) reads its sample. Just past
    // them the height is 0.
    EXPECT_EQ(field.sampleHeight(1, 1), 7);
    EXPECT_EQ(field.sampleHeight(1.0001f, 1), 0);
}

TEST(HeightField, ReadsAnOddStrideAndFindsItsRangeAndMaterials) {
    // Five bytes to a sample. Only the first starts a cell, so only its materials count.
    const uint8_t bytes[] = {0x00, 0x80, 0x85, 0x82, 9, 0xff, 0x7f, 7, 8, 9, 3, 0, 7, 8, 9, 4, 0, 7, 8, 9};
    HeightField field;
    ASSERT_TRUE(field.load({.nbRows = 2, .nbColumns = 2, .sampleStride = 5, .samples = bytes}));
    EXPECT_EQ(field.getMaterialPair(), (std::array<uint16_t, 2>{2, 5}));
    EXPECT_EQ(field.sampleHeight(1, 0), 3);

    // Ten bytes hold one row of two samples at the stride of five.
    const uint8_t zeros[10] = {};
    ASSERT_TRUE(field.modifySamples({.nbRows = 1, .nbColumns = 2}, 0, zeros));
    // Halfway between row 0, now 0, and row 1, which holds 3.
    EXPECT_EQ(field.sampleHeight(0.5f, 0), 1.5f);
    // Three of the four samples are now 0, 0 and 3, so at least one of these limits is no longer
    // reached. An overwrite may leave the range wider than the samples need.
    EXPECT_EQ(field.getHeightRange().min, -32768);
    EXPECT_EQ(field.getHeightRange().max, 32767);

    // Loading into a field already in use also replaces the materials found before.
    ASSERT_TRUE(field.load(HeightSamples(3, 3).describe()));
    EXPECT_FALSE(field.getMaterialPair());
}

// Builds the maps from edge to triangles and from vertex to edges by walking the triangles, then
// checks the surface's direct lookups against them. With a thickness of -1 and of 1 the solid lies
// on opposite sides, which swaps ridges and valleys.
TEST(HeightFieldSurface, NeighboursAndActiveEdgesFollowFromTheTriangles) {
    for (const float thickness : {-1.0f, 1.0f}) {
        RandomGeometry random;
        const TestTerrain terrain(HeightSamples::rough(6, 4, random, 3, 0.15f), {}, thickness);
        const LowHeightField& surface = terrain.surface;

        std::map<uint32_t, std::vector<uint32_t>> trianglesOfEdge;
        std::map<uint32_t, std::set<uint32_t>> edgesOfVertex;
        std::set<uint32_t> solidVertices;
        // Two numbers go to each sample, 48 for 6 by 4, but the last row and column start no cell.
        // That leaves 5 * 3 * 2 = 30 valid triangles.
        for (uint32_t triangle = 0; triangle < 2 * 6 * 4; ++triangle) {
            if (!surface.isValidTriangle(triangle)) continue;
            const TriangleIndices vertices = surface.getTriangleVertices(triangle);
            if (surface.isSolid(triangle)) solidVertices.insert(vertices.begin(), vertices.end());
            for (int k = 0; k < 3; ++k) {
                // Edge k joins corner k to the next one round, so edge 2 joins corners 2 and 0.
                // The surface may give the two ends in either order.
                const uint32_t edge = surface.getTriangleEdges(triangle)[k];
                EXPECT_THAT(surface.getEdgeVertices(edge),
                            UnorderedElementsAreArray({vertices[k], vertices[(k + 1) % 3]}));
                trianglesOfEdge[edge].push_back(triangle);
                for (const uint32_t end : surface.getEdgeVertices(edge)) edgesOfVertex[end].insert(edge);
            }
        }
        ASSERT_EQ(edgesOfVertex.size(), 24u);
        for (const auto& [vertex, edges] : edgesOfVertex) {
            EXPECT_THAT(listOf(surface.getVertexEdges(vertex)), UnorderedElementsAreArray(edges));
            // A vertex with holes all around it has no solid triangle to offer.
            EXPECT_EQ(surface.getSolidVertexTriangle(vertex).has_value(), solidVertices.contains(vertex));
        }
        for (const auto& [edge, triangles] : trianglesOfEdge) {
            // The lists were filled by rising triangle number, and the order is compared too: an
            // edge has to name its lower triangle first.
            EXPECT_EQ(listOf(surface.getEdgeTriangles(edge)), triangles);
            const auto solids = std::ranges::count_if(triangles, [&](uint32_t t) { return surface.isSolid(t); });
            // An edge with a single triangle is both front and back here. Its offset is then zero
            // and `solids` alone decides.
            const PhTriangle first = surface.getTriangle(triangles.front());
            const PhVec3 toSecond = surface.getTriangle(triangles.back()).centroid() - first.centroid();
            // Multiplying by the thickness turns the sign round with the solid, so one expression
            // finds the convex folds on both sides. The 0.01 keeps neighbours that are level with
            // each other from counting through rounding.
            const bool fallsAway = dot(first.scaledNormal(), toSecond) * thickness > 0.01f;
            // An edge is active where the solid ends, at the border or beside a hole, or where two
            // solid triangles form a ridge. Between two holes it is not.
            EXPECT_EQ(surface.isEdgeActive(edge), solids == 1 || (solids == 2 && fallsAway)) << edge;
        }
    }
}

TEST(HeightFieldSurface, PeaksAndBordersAreActiveVertices) {
    HeightSamples samples(5, 9);
    samples.at(1, 1).height = 5;
    samples.at(3, 1).height = -5;
    samples.setCellMaterial(2, 6, HeightSamples::kHole);
    TestTerrain terrain(samples);
    LowHeightField& surface = terrain.surface;
    const auto isActive = [&](uint32_t row, uint32_t column) {
        return surface.isVertexActive(surface.vertexAt(row, column));
    };

    // In turn: the peak, a corner of the hole, the last row and the last column. The inactive ones
    // are the pit, level ground and a neighbour on the peak's own slope.
    EXPECT_TRUE(isActive(1, 1) && isActive(2, 6) && isActive(4, 4) && isActive(1, 8));
    EXPECT_FALSE(isActive(3, 1) || isActive(2, 4) || isActive(1, 2));

    // The flag silences the outer border and the threshold of 20 the peak of 5. The rim of the
    // hole is no outer border, so (2, 6) stays active.
    surface.setFlags(LowHeightFieldFlag::kNoBoundaryEdges);
    surface.setConvexEdgeThreshold(20);
    EXPECT_TRUE(isActive(2, 6));
    EXPECT_FALSE(isActive(1, 1) || isActive(4, 4) || isActive(1, 8) || isActive(0, 3) || surface.isEdgeActive(0));

    // A pass between two hills stands out on one axis only.
    HeightSamples pass(3, 3);
    // The middle vertex, 1 * 3 + 1 = 4, stays at 0. Its four neighbours average (-9 - 9 + 3 + 3) /
    // 4 = -3, so judging by the mean alone would wrongly take it for a peak.
    pass.at(0, 1).height = pass.at(2, 1).height = -9;
    pass.at(1, 0).height = pass.at(1, 2).height = 3;
    EXPECT_FALSE(TestTerrain(pass).surface.isVertexActive(4));
}

// Tries each ray on all solid triangles and keeps the nearest hit, which the walk over the field
// has to reproduce. The hit point then serves to check the height and normal queries as well.
TEST(HeightFieldSurface, RaysHeightsAndNormalsAgreeWithTheTriangles) {
    RandomGeometry random;
    int hits = 0;
    for (const LowHeightFieldDesc& scales : kTestScales) {
        const TestTerrain terrain(HeightSamples::rough(7, 5, random, 100, 0.2f), scales);
        for (int i = 0; i < 600; ++i) {
            // Rays along a row, a column, a diagonal and the vertical are the walk's special cases.
            const PhVec3 masks[] = {{1, 1, 1}, {1, 1, 1}, {1, 1, 0}, {0, 1, 1}, {0, 1, 0}};
            PhRay ray{terrain.randomPoint(random, 1), multiply(random.direction(), masks[i % 5])};
            // One column for each row makes a true diagonal in cells whatever the scales: with
            // -0.7 and 1.3, a step of -0.7 in x goes with 1.3 in z.
            if (i % 5 == 1) ray.dir.z = ray.dir.x * scales.columnScale / scales.rowScale;
            ray.dir.unitize();
            // Alternating by two against masks that repeat by five gives each kind of ray both
            // lengths.
            const float length = i % 2 == 0 ? kMaxFloat : 3;

            float nearest = length;
            const TestTerrain::Face* struck = nullptr;
            for (const TestTerrain::Face& face : terrain.faces) {
                const auto hit = PhIntersectRayWithTriangle(ray, face.triangle, TriangleSides::kBoth);
                if (hit && hit->distance >= 0 && hit->distance < nearest) nearest = hit->distance, struck = &face;
            }
            const auto hit = IntersectRayWithHeightField(ray, length, terrain.surface);
            // Checked before the hit is used, so a miss on both sides simply moves on to the next
            // ray.
            ASSERT_EQ(hit.has_value(), struck != nullptr) << i;
            if (!hit) continue;

            ++hits;
            const PhVec3 normal = struck->triangle.unitNormal();
            EXPECT_THAT(hit->point, IsNear(ray.pointAt(nearest), 1e-3f));
            EXPECT_EQ(hit->triangle, struck->index);
            EXPECT_NEAR(terrain.surface.getSurfaceHeight(hit->point), hit->point.y, 1e-3f);
            // Mirroring one axis reverses a triangle's winding, and with it the normal, while the
            // surface's normal points up throughout. Hence the flip.
            EXPECT_THAT(terrain.surface.getSurfaceNormal(hit->point).unit(), IsNear(normal.y > 0 ? normal : -normal));
        }
    }
    // Without a floor on the hits, a generator that mostly missed would let the loop pass having
    // compared little.
    EXPECT_GT(hits, 300);
}

TEST(HeightFieldSurface, RaysThroughVerticesAndOntoTheHighestLevelHit) {
    // The three peaks reach the largest height a sample can hold. A hundred steps of 0.01 put the
    // ground exactly 1 below them, so a level ray at top - 0.5 meets a flank halfway between two
    // samples.
    HeightSamples samples(5, 5, INT16_MAX - 100);
    samples.at(2, 2).height = samples.at(0, 0).height = samples.at(4, 4).height = INT16_MAX;
    const TestTerrain terrain(samples, {.heightScale = 0.01f});
    const float top = 327.67f;

    // Two rays drop onto an inner and a corner vertex. The level ones run along a row of vertices,
    // along the cells' diagonals and along the field's last row, where a cell could easily be
    // skipped.
    const std::pair<PhRay, PhVec3> cases[] = {
        {{{2, 1000, 2}, -kAxisY}, {2, top, 2}},
        {{{4, 1000, 4}, -kAxisY}, {4, top, 4}},
        {{{-9, top - 0.5f, 2}, kAxisX}, {1.5f, top - 0.5f, 2}},
        {{{4, top - 0.5f, 0}, {-1, 0, 1}}, {2.5f, top - 0.5f, 1.5f}},
        {{{4, top - 0.5f, 0}, kAxisZ}, {4, top - 0.5f, 3.5f}},
    };
    for (const auto& [ray, expected] : cases) {
        const auto hit = IntersectRayWithHeightField(ray, kMaxFloat, terrain.surface);
        ASSERT_TRUE(hit) << expected;
        EXPECT_THAT(hit->point, IsNear(expected, 1e-3f));
    }
    // A flat field has bounds without any height, so nothing absorbs rounding when a ray is
    // clipped to them.
    const TestTerrain plain(HeightSamples(5, 5, 7), {.heightScale = 0.123f});
    RandomGeometry random;
    for (int i = 0; i < 100; ++i) {
        const PhVec3 target(random.between(0, 4), 7 * 0.123f, random.between(0, 4));
        const PhVec3 eye = target + PhVec3(random.between(-9, 9), random.between(0.1f, 50), random.between(-9, 9));
        EXPECT_TRUE(IntersectRayWithHeightField({eye, (target - eye).unit()}, kMaxFloat, plain.surface)) << eye;
    }
    // What matters is that the walk comes to an end: NaN fails comparisons of order, and the other
    // values lie far beyond any cell index.
    for (const float wild : {NAN, INFINITY, 1e30f}) {
        EXPECT_TRUE(
            LowWalkHeightFieldSegment(terrain.surface, {{-wild, 0, 1}, {wild, 0, wild}}, [](auto&) { return true; }));
    }
}

// Gathers candidates cell by cell and keeps those that are locally closest. The nearest of them
// has to match the distance to the solid triangles, and if none qualified, `nearest` would stay at
// kMaxFloat and fail.
TEST(HeightFieldSurface, CellsTogetherFindTheClosestPointAndNoFeatureTwice) {
    RandomGeometry random;
    for (const LowHeightFieldDesc& scales : kTestScales) {
        const TestTerrain terrain(HeightSamples::rough(4, 5, random, 100, 0.2f), scales);
        for (int i = 0; i < 150; ++i) {
            const PhVec3 point = terrain.randomPoint(random, 1.5f);
            float expected = kMaxFloat;
            for (const auto& face : terrain.faces) {
                expected = std::min(expected, PointTriangleDistSq(point, face.triangle).distanceSquared);
            }
            float nearest = kMaxFloat;
            std::set<std::pair<SurfaceFeature::Kind, uint32_t>> seen;
            terrain.surface.getWholeRange().forEachCell([&](uint32_t row, uint32_t column) {
                for (const auto& [feature, at, triangle] :
                     terrain.surface.findClosestFeatures(row, column, point, true)) {
                    // Neighbouring cells share edges and vertices. The insertion fails on a
                    // repeat, so just one cell may report a shared feature.
                    EXPECT_TRUE(seen.emplace(feature.kind, feature.index).second);
                    EXPECT_TRUE(terrain.surface.isSolid(triangle));
                    if (terrain.surface.isLocallyClosest(feature, point - at))
                        nearest = std::min(nearest, distance(point, at));
                }
            });
            EXPECT_NEAR(nearest, std::sqrt(expected), 1e-4f) << point;
        }
    }
}

TEST(HeightFieldSurface, FacesAreWoundTowardTheFreeSideAndKeepTheirEdges) {
    // One cell, folded along its diagonal into a ridge as seen from the free side.
    for (const LowHeightFieldDesc& scales : kTestScales) {
        for (const float thickness : {-1.0f, 1.0f}) {
            HeightSamples samples(2, 2);
            // With thickness -1 the corner sinks to -100 and is seen from above. With 1 it rises
            // to 100 and is seen from below. Either way it falls away from the viewer.
            samples.at(0, 0).height = static_cast<int16_t>(100 * thickness);
            const TestTerrain terrain(samples, scales, thickness);
            const PhVec3 free = kAxisY * -thickness;
            const auto [triangle, edges] = GetHeightFieldFace(terrain.surface, 0);
            EXPECT_GT(dot(triangle.scaledNormal(), free), 0);
            for (int k = 0; k < 3; ++k) {
                // The fold is the diagonal, whose two ends lie at height 0. The other two edges
                // start or end at the displaced corner.
                const bool isFold = triangle.verts[k].y == 0 && triangle.verts[(k + 1) % 3].y == 0;
                EXPECT_EQ(edges[k].isConvex, isFold);
                EXPECT_EQ(edges[k].isBoundary, !isFold);
                // The triangle across the fold is level, so its normal is `free`. The edge takes
                // the plain mean of both normals, not brought back to unit length, while a border
                // edge takes its own triangle's.
                EXPECT_THAT(edges[k].normal,
                            IsNear(isFold ? (triangle.unitNormal() + free) / 2 : triangle.unitNormal()));
            }
        }
    }
}

TEST(HeightFieldSurface, AVertexLeansHalfwayBetweenTheGroundOnItsTwoSidesAtAnyScale) {
    // Flat up to row 2, then rising by 45 degrees.
    for (const int16_t rise : {1, 1000}) {
        HeightSamples samples(5, 5);
        // With five columns, samples 15 to 19 are row 3 and 20 to 24 are row 4.
        for (uint32_t i = 15; i < 25; ++i) samples.samples[i].height = rise * (i < 20 ? 1 : 2);
        // Each row climbs rise * 2 / rise = 2 over a width of 2, which is 45 degrees. Both rises
        // give the same ground in world units, so the normal may not depend on the size of the raw
        // samples.
        const TestTerrain terrain(samples, {.heightScale = 2.0f / rise, .rowScale = -2, .columnScale = 3});
        const PhVec3 middle(std::sin(kPi / 8), std::cos(kPi / 8), 0);
        // This is row 2, column 2. Level on one side and 45 degrees on the other make 22.5, or kPi
        // / 8. The ground climbs toward -x, so the normal leans toward +x.
        EXPECT_THAT(terrain.surface.getSmoothNormal({-4, 0, 6}).unit(), IsNear(middle)) << rise;
    }
}

TEST(HeightFieldSurface, BoundsFollowTheScalesAndReachThroughTheSolid) {
    HeightSamples samples(3, 4, 10);
    samples.at(2, 3).height = 20;
    TestTerrain terrain(samples, {.heightScale = 0.5f, .rowScale = -2, .columnScale = 4}, -1);
    LowHeightField& surface = terrain.surface;
    // Heights 10 to 20 scale to 5 to 10, and the thickness of -1 lowers the bottom to 4. Two row
    // steps of -2 end at x = -4, so the lower bound comes from the far end.
    EXPECT_EQ(surface.getBounds(), (PhBounds3{{-4, 4, 0}, {0, 10, 12}}));

    surface.setThickness(0);
    // The extent is a level to reach, not a length to add: the top goes to 30, not to 40.
    surface.setVerticalExtent(30);
    EXPECT_EQ(surface.getBounds(), (PhBounds3{{-4, 5, 0}, {0, 30, 12}}));

    const HeightSamples lower(2, 4, -6);
    // The row count changes first because `lower` holds just 2 * 4 = 8 samples, where three rows
    // would span 12.
    surface.setNbRows(2);
    surface.setSamples(lower.samples.data());
    surface.setVerticalExtent(-1);
    // The new samples lie at -6 * 0.5 = -3, and the box is flat at that height.
    EXPECT_EQ(surface.getBounds(), (PhBounds3{{-2, -3, 0}, {0, -3, 12}}));
}

}  // namespace
}  // namespace ph::test
