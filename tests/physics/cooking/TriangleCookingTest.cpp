/*
 * Cooks triangle meshes and compares what is stored with what can be worked out from the input.
 * Small shapes from MeshData are turned into a TriangleMeshCookDesc where options matter, or
 * passed to makeTriangleMesh as they are. The tests then follow triangles back to their originals
 * and check edge flags, mass, height fields and the division into convex and flat parts. The last
 * two use large meshes, one for its counts and one for the time that cooking takes.
 */
#include <gmock/gmock.h>

#include <bit>
#include <ctime>
#include <map>
#include <set>

#include "physics/spatial/VolumeCollider.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/ReportLog.h"

namespace ph::test {
namespace {

using enum TriangleEdgeFlag;

TEST(TriangleCooking, EveryStoredTriangleOfADirtyModelLeadsBackToItsOriginal) {
    // A soup of loose triangles, with unused vertices, slivers, repeats and fins on shared edges.
    RandomGeometry random;
    MeshData source = gridMesh(6, 2, terrainHeight);
    // Fins join vertex 8 to the first row and to any of the 49 grid vertices. Those that draw an
    // index twice have no area.
    for (int fin = 0; fin < 30; ++fin) source.triangles.push_back({random.below(6), 8, random.below(49)});
    source.triangles.push_back(source.triangles[20]);
    // The height of 1e-9 gives the first of these triangles a tiny area, so it must survive. The
    // second lies exactly on a line and must vanish.
    source.append({{{}, kAxisX, {2, 1e-9f, 0}, {3, 0, 0}}, {{0, 1, 2}, {0, 1, 3}}});

    struct Face {
        std::array<uint16_t, 3> indices;
        uint16_t material;
    };
    std::vector<Face> faces;
    std::vector<std::array<float, 4>> points;
    size_t withArea = 0;
    for (size_t index = 0; index < source.triangles.size(); ++index) {
        const auto first = static_cast<uint16_t>(points.size());
        // The last two corners are swapped here and kFlipNormals swaps them back, so stored
        // corners can be compared with the source one by one. The material number repeats the
        // triangle's index, which ties the two tables together.
        faces.push_back({{first, static_cast<uint16_t>(first + 2), static_cast<uint16_t>(first + 1)},
                         static_cast<uint16_t>(1000 + index)});
        // NAN in the fourth place would spread if the stride were ignored. The unused point at 1e6
        // would show in the bounds, which must end at 6 * 2 = 12.
        for (const PhVec3& v : source.triangle(index).verts) points.push_back({v.x, v.y, v.z, NAN});
        points.push_back({1e6f, 0, 0, 0});
        withArea += !source.triangle(index).scaledNormal().isZero();
    }
    TriangleMeshCookDesc desc{{static_cast<uint32_t>(points.size()),
                               static_cast<uint32_t>(faces.size()),
                               sizeof points[0],
                               sizeof(Face),
                               points.data(),
                               faces.data(),
                               {PhMeshFlag::k16BitIndices, PhMeshFlag::kFlipNormals}}};
    desc.materialIndices = &faces[0].material;
    desc.materialIndexStride = sizeof(Face);

    const auto mesh = makeTriangleMesh(desc);
    std::set<uint32_t> originals;
    for (uint32_t triangle = 0; triangle < mesh->getTriangleCount(); ++triangle) {
        const uint32_t original = mesh->getOriginalIndex(triangle);
        originals.insert(original);
        EXPECT_EQ(mesh->getTriangleMaterial(triangle), 1000 + original);
        for (int k = 0; k < 3; ++k)
            EXPECT_LT(distance(mesh->getTriangle(triangle).verts[k], source.triangle(original).verts[k]), 1e-5f);
    }
    // The repeated triangle counts as well: nothing but a lack of area may remove a triangle.
    EXPECT_EQ(originals.size(), withArea);
    EXPECT_LT(mesh->getVertices().size(), 120u);
    EXPECT_EQ(mesh->getBounds().max.x, 12);
    EXPECT_NE(mesh->getAdjacencies(), nullptr);
}

TEST(TriangleCooking, TakesVerticesWithoutIndicesInThrees) {
    const PhVec3 points[] = {{}, kAxisZ, kAxisX, {}, kAxisX, -kAxisZ};
    TriangleMeshCookDesc desc{PhSimpleTriangleMesh::of(points, {})};
    desc.flags = {PhMeshFlag::k16BitIndices, PhMeshFlag::kFlipNormals};
    const auto mesh = makeTriangleMesh(desc);
    EXPECT_EQ(mesh->getVertices().size(), 4u);
    // As given, both triangles face up, since x cross -z is y. The flip must also work where there
    // are no indices to swap.
    EXPECT_EQ(mesh->getTriangle(1).unitNormal(), -kAxisY);
}

TEST(TriangleCooking, ARowOfBlocksHasNoWallsWhereTheyMeet) {
    MeshData row;  // Rounding keeps corners of neighbours apart.
    for (int block = 0; block < 6; ++block)
        row.append(boxMesh(PhVec3(0.35f)).transformed({PhMat33(), kAxisX * (0.7f * static_cast<float>(block))}));
    // At each of the five joints two touching faces of two triangles disappear, which leaves 72 -
    // 20 = 52.
    EXPECT_EQ(makeTriangleMesh(row)->getTriangleCount(), 6 * 12 - 5 * 4u);
}

TEST(TriangleCooking, OnlyEdgesThatStandOutAreOwnedAndActive) {
    MeshData room = boxMesh(PhVec3(1));
    for (TriangleIndices& triangle : room.triangles) swapWinding(triangle);
    struct Case {
        MeshData data;
        float ownedLength;  ///< Of all owned edges together; a diagonal would show.
        float activeLength;
    };
    // A cube of side 2 has edges of 24 in total. One triangle owns an edge, but it is active in
    // both that share it, hence 48. Seen from inside, the same edges are concave and count for
    // nothing. The border of the sheet, 4 * 3 long, has a triangle on one side alone, so both sums
    // are 12.
    for (const auto& [data, ownedLength, activeLength] :
         {Case{boxMesh(PhVec3(1)), 24, 48}, {room, 0, 0}, {gridMesh(3), 12, 12}}) {
        const auto mesh = makeTriangleMesh(data);
        float owned = 0;
        float active = 0;
        for (uint32_t triangle = 0; triangle < mesh->getTriangleCount(); ++triangle) {
            const auto [a, b, c] = mesh->getTriangle(triangle).verts;
            // The lengths follow the order of the flags below: the third is the side between
            // corners 2 and 0, called 02 in one set and 20 in the other.
            const PhVec3 lengths(distance(a, b), distance(b, c), distance(c, a));
            const PhFlags<TriangleEdgeFlag> flags = mesh->getEdgeFlags(triangle);
            owned += dot(lengths, PhVec3(!flags.has(kNotOwned01), !flags.has(kNotOwned12), !flags.has(kNotOwned02)));
            active += dot(lengths, PhVec3(flags.has(kActive01), flags.has(kActive12), flags.has(kActive20)));
        }
        EXPECT_EQ(owned, ownedLength);
        EXPECT_EQ(active, activeLength);
    }
    // The volume of 2 * 2 * 2 comes out positive even though the faces look inward.
    EXPECT_EQ(makeTriangleMesh(room)->getMassInformation()->mass, 8);

    // The user decides how sharp an edge must be.
    const MeshData box = boxMesh(PhVec3(1));
    TriangleMeshCookDesc desc = box.triangleDesc();
    // At this threshold the right angles of a box no longer count as sharp.
    desc.convexEdgeThreshold = 1.5f;
    const auto rounded = makeTriangleMesh(desc);
    for (uint32_t triangle = 0; triangle < rounded->getTriangleCount(); ++triangle)
        EXPECT_TRUE(rounded->getEdgeFlags(triangle).has(kNotOwned01));
}

TEST(TriangleCooking, AnOpenMeshHasTheMassOfItsBounds) {
    // The ramp climbs from 0 to 2 over a square of side 2, so its bounds are a cube around (1, 1,
    // 1), which is where the closed box is moved.
    const auto ramp = makeTriangleMesh(gridMesh(2, 1, [](float x, float) { return x; }));
    MeshData box = boxMesh(PhVec3(1));
    for (PhVec3& vertex : box.vertices) vertex += PhVec3(1);
    const MeshMass expected = makeTriangleMesh(box)->getMassInformation().value();
    const MeshMass mass = ramp->getMassInformation().value();
    EXPECT_NEAR(mass.mass, expected.mass, 1e-4f);
    EXPECT_LT(distance(mass.centerOfMass, expected.centerOfMass), 1e-4f);
    for (int row = 0; row < 3; ++row) EXPECT_LT(distance(mass.inertia.rows[row], expected.inertia.rows[row]), 1e-4f);
}

TEST(TriangleCooking, AHeightFieldReachesToAnExtentOutsideItsHeights) {
    LoggingFoundation log;
    const MeshData ramp = gridMesh(5, 1, [](float x, float) { return 10 + 2 * x; });
    struct Case {
        float extent;
        float bottom;
        float top;
        std::optional<bool> solidAbove;
    };
    // The heights run from 10 to 20. An extent of 0 lies below them, so the solid reaches down to
    // 0, and 25 lies above them, so it reaches up. An extent of 15 falls between the heights and
    // gives no height field: the mesh keeps its plain bounds and parts, and one message is logged.
    for (const auto& [extent, bottom, top, solidAbove] :
         {Case{0, 0, 20, false}, {25, 10, 25, true}, {15, 10, 20, {}}}) {
        TriangleMeshCookDesc desc = ramp.triangleDesc();
        desc.heightFieldVerticalAxis = PhHeightFieldAxis::kY;
        desc.heightFieldVerticalExtent = extent;
        const auto mesh = makeTriangleMesh(desc);
        EXPECT_EQ(mesh->getBounds(), (PhBounds3{{0, bottom, 0}, {5, top, 5}}));
        // This asks whether solidAbove holds a value, not what the value is. In the first case it
        // holds false, which still means a height field.
        EXPECT_EQ(mesh->hasParts(), !solidAbove);
        EXPECT_EQ(log.take().size(), solidAbove ? 0u : 1u);
        ASSERT_EQ(mesh->getHeightFieldMode().has_value(), solidAbove.has_value());
        if (!solidAbove) continue;

        EXPECT_EQ(mesh->getHeightFieldMode()->solidAbove, *solidAbove);
        // At x = 2 the surface is at height 14, far from the sphere at 0 or 25. It can touch only
        // if the solid really extends that far.
        Spatial::SphereCollider collider;
        EXPECT_FALSE(
            collider.Collide({{2, extent, 2}, 0.1f}, mesh->getModel(), Spatial::ColliderFlag::kNoPrimitiveTests)
                .empty());
    }
}

TEST(ConvexParts, OfSimpleShapes) {
    MeshData twoBoxes = boxMesh(PhVec3(1));
    twoBoxes.append(boxMesh(PhVec3(1)).transformed({.t = kAxisX * 5}));
    const MeshData valley = gridMesh(4, 1, [](float x, float) { return std::fabs(x - 2); });
    const MeshData ridge = gridMesh(4, 1, [](float x, float) { return -std::fabs(x - 2); });
    // The ends of a floor with a gap between them are joined only by a slope that falls away from both.
    MeshData forked = gridMesh(3, 1, [](float, float z) { return std::min(0.0f, 1 - z); });
    forked.triangles.erase(forked.triangles.begin() + 2, forked.triangles.begin() + 4);

    // Expected convex parts, then flat parts. The second number is counted within a convex part,
    // as two boxes still give 6 and not 12. A valley breaks at its concave fold, while a ridge
    // stays whole with two flat sides. In the forked floor, the two coplanar ends share one flat
    // part although they do not touch. The ball has 18 * 20 quads and 2 * 20 triangles at its
    // poles, 400 faces.
    const std::tuple<MeshData, uint32_t, uint32_t> cases[] = {
        {boxMesh(PhVec3(1)), 1, 6},
        {twoBoxes, 2, 6},
        {valley, 2, 1},
        {ridge, 1, 2},
        {forked, 1, 2},
        {gridMesh(30), 1, 1},
        {sphereMesh(1, 20, 20), 1, 400},
    };
    for (const auto& [data, convexParts, flatParts] : cases) {
        const auto mesh = makeTriangleMesh(data);
        EXPECT_EQ(mesh->getConvexPartCount(), convexParts);
        EXPECT_EQ(mesh->getFlatPartCount(), flatParts);
    }
}

TEST(ConvexParts, AreConvexAndTheirFlatPartsFlat) {
    // The second is a dome that turns into a bowl too gently for any one edge to be concave. Its parts are large.
    const auto gentle = [](float x, float z) { return 0.5f * std::sin(0.1f * x) * std::sin(0.1f * z); };
    for (const auto& [data, leastSize] :
         {std::pair{gridMesh(12, 1, terrainHeight), 20u}, {gridMesh(36, 0.9f, gentle), 600u}}) {
        const auto mesh = makeTriangleMesh(data);
        std::map<uint16_t, std::vector<uint32_t>> parts;
        for (uint32_t triangle = 0; triangle < mesh->getTriangleCount(); ++triangle)
            parts[mesh->getConvexPart(triangle)].push_back(triangle);

        float highest = 0;
        float leastAlignment = 1;
        size_t largestPart = 0;
        // Checks convexity directly: no vertex of a part may rise above the plane of any triangle
        // in it. This compares all pairs, so neighbours that pass one by one cannot hide a slow
        // bend.
        for (const auto& [_, members] : parts) {
            largestPart = std::max(largestPart, members.size());
            for (const uint32_t a : members) {
                const PhPlane plane = ComputeTrianglePlane(mesh->getTriangle(a));
                for (const uint32_t b : members) {
                    const PhTriangle other = mesh->getTriangle(b);
                    for (const PhVec3& vertex : other.verts) highest = std::max(highest, plane.distance(vertex));
                    // Flat part numbers start again in each convex part, so they can be compared
                    // only between members of one part. The limit of 0.99 below allows about 8
                    // degrees.
                    if (mesh->getFlatPart(a) == mesh->getFlatPart(b))
                        leastAlignment = std::min(leastAlignment, dot(plane.normal, other.unitNormal()));
                }
            }
        }
        EXPECT_LE(highest, 1e-5f * distance(mesh->getBounds().min, mesh->getBounds().max));
        EXPECT_GT(leastAlignment, 0.99f);
        // Parts of a single triangle would pass both checks above, so one part has to be large.
        // More than one part must exist, because neither surface is convex as a whole.
        EXPECT_GT(largestPart, leastSize);
        EXPECT_GT(parts.size(), 1u);
    }
}

TEST(TriangleCooking, CopesWithAFloorOfAHundredThousandTriangles) {
    const auto mesh = makeTriangleMesh(gridMesh(224));
    // 2 * 224 * 224 triangles, more than 16 bits can number.
    EXPECT_EQ(mesh->getTriangleCount(), 100352u);
    EXPECT_EQ(mesh->getConvexPartCount(), 1u);
}

TEST(TriangleCooking, TakesNoLongerOverSliversSheetsAndStoreysThanOverABall) {
    constexpr uint32_t kCount = 16000;
    MeshData fan{{PhVec3()}};
    MeshData pipe;
    for (uint32_t i = 0; i < kCount; ++i) {
        // The angle stays below 6 radians, short of a full turn, so fan and pipe remain open.
        const float angle = 6 * static_cast<float>(i) / kCount;
        const PhVec3 rim = PhVec3(std::cos(angle), 0, std::sin(angle)) * 10;
        fan.vertices.push_back(rim);
        pipe.vertices.push_back(rim + kAxisY * (i % 2 * 20.0f));
        // The centre is vertex 0 of the fan, so rim point i is vertex i + 1 there but vertex i in
        // the pipe. In the pipe, odd steps swap two corners: 0 1 2 is followed by 1 3 2, which
        // keeps the strip facing one way.
        if (i >= 1) fan.triangles.push_back({0, i + 1, i});
        if (i >= 2) pipe.triangles.push_back({i - 2, i - 1 + i % 2, i - i % 2});
    }

    const MeshData bowl =
        withBothSides(gridMesh(80, 1, [](float x, float z) { return 0.002f * (square(x - 40) + square(z - 40)); }));
    MeshData house;
    for (int storey = 0; storey < 4; ++storey)
        house.append(gridMesh(50, 2).transformed({.t = kAxisY * static_cast<float>(storey)}));

    // Processor time, which other programs do not add to. All need less than the ball, unless the work is quadratic.
    const auto timeToCook = [](const MeshData& mesh) {
        const std::clock_t start = std::clock();
        cookTriangles(mesh);
        return std::clock() - start;
    };
    // The ball, with about 16000 triangles, sets the unit, so the limits do not depend on the
    // speed of the machine. The factor of 4 leaves room for the house with its 20000 triangles.
    const std::clock_t ball = timeToCook(sphereMesh(10, 90, 90));
    EXPECT_LT(timeToCook(fan), 4 * ball);
    EXPECT_LT(timeToCook(pipe), 4 * ball);
    EXPECT_LT(timeToCook(bowl), 4 * ball);
    EXPECT_LT(timeToCook(house), 4 * ball);
}

}  // namespace
}  // namespace ph::test
