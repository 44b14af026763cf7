/*
 * Checks convex meshes and two helpers, GaussMap and the compressed normals, against answers that
 * can be worked out independently. Meshes are cooked from simple shapes, then compared with a
 * plain scan of their vertices or with the geometry of a box. The old-version test goes the other
 * way: it cuts a current stream down to an older layout and expects the loader to make up the
 * difference.
 */
#include <gmock/gmock.h>

#include "physics/mesh/convex/CompressedNormal.h"
#include "physics/mesh/convex/VertexStamps.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

TEST(GaussMap, FindsTheCellOfADirection) {
    const GaussMap map{16};
    const float nan = std::nanf("");
    const std::pair<PhVec3, uint32_t> cases[] = {
        {kAxisX, 119},
        {-kAxisX, 375},
        {{0, -2, 1}, 3 * 256 + 11 * 16 + 7},
        {{3, 0, -3}, 7 * 16},
        {{0, 1, 1}, 2 * 256 + 15 * 16 + 7},
        {{}, 0},
        {{nan, 1, 0}, 0},
        {{0, INFINITY, 0}, 0},
        {{1e-44f, 0, 0}, 0},
    };
    // The expected cells read as face * 256 + row * 16 + column. For (0, -2, 1), dividing by the
    // largest component leaves 0.5 and 0; (0.5 + 1) * 7.5 = 11.25 gives row 11 and (0 + 1) * 7.5
    // gives column 7. On a tie x wins over z, and y over z. Zero, denormal, NaN and infinite input
    // all give cell 0.
    for (const auto& [direction, cell] : cases) EXPECT_EQ(map.getSampleIndex(direction), cell);
}

TEST(ConvexMesh, ClimbingFromTheSupportMapProjectsAsAScanOfAllVerticesDoes) {
    RandomGeometry random;
    VertexStamps stamps;
    for (const auto& [rings, segments] : {std::pair{2u, 31u}, {7u, 12u}, {12u, 20u}}) {
        const auto mesh = makeConvexMesh(sphereMesh(2, rings, segments).transformed(random.pose()).convexDesc());
        const SupportVertexMap* map = mesh->getSupportMap();
        ASSERT_NE(map, nullptr);
        for (int round = 0; round < 200; ++round) {
            const PhVec3 axis = random.direction();
            const PhMat34 pose = random.pose();
            // Starts as an empty interval, min above max, so that the first vertex sets both ends.
            Projection expected{kMaxFloat, -kMaxFloat};
            for (const PhVec3& vertex : mesh->getVertices()) {
                const float position = dot(pose.transform(vertex), axis);
                expected = {std::min(expected.min, position), std::max(expected.max, position)};
            }
            // The same stamps serve all rounds and all three meshes, so marks left by one query
            // must not disturb the next.
            const Projection found = mesh->projectHull(axis, pose, stamps);
            EXPECT_NEAR(found.min, expected.min, 1e-5f);
            EXPECT_NEAR(found.max, expected.max, 1e-5f);

            // Climbing on a convex hull reaches the extreme vertex from any start, so the checks
            // above would not reveal a bad support map. Here its vertices must themselves lie near
            // the extremes, measured in mesh space without the pose.
            const Projection local = mesh->getHull().projectVertices(axis);
            EXPECT_NEAR(dot(mesh->getVertices()[map->lookUp(axis).highest], axis), local.max, 0.2f) << "a poor start";
            EXPECT_NEAR(dot(mesh->getVertices()[map->lookUp(axis).lowest], axis), local.min, 0.2f) << "a poor start";
        }
    }
}

TEST(ConvexMesh, TellsWhetherAFaceOrAnEdgeFacesADirectionBest) {
    const auto mesh = makeConvexMesh(boxMesh({1, 2, 3}).vertices);
    const ConvexHull& hull = mesh->getHull();
    // Taking an edge's direction as halfway between the normals of its faces, (1, 0.3, 0) has
    // cosine 0.96 with the x face and 0.88 with the x-y edge, so the face wins. For (1, 0.6, 0) it
    // is 0.86 against 0.97, and the edge wins.
    for (const auto& [direction, isEdge] : {std::pair{PhVec3(1, 0.3f, 0), false}, {PhVec3(1, 0.6f, 0), true}}) {
        const ClosestFeature feature = hull.findClosestEdgeOrFace(direction);
        EXPECT_EQ(feature.isEdge, isEdge);
        EXPECT_EQ(hull.polygons[feature.polygon].plane.normal, kAxisX);
    }
    // This point lies on the faces x = 1 and y = -2, so the boundary counts as inside.
    EXPECT_TRUE(mesh->isPointInside({1, -2, 2.9f}));
    EXPECT_FALSE(mesh->isPointInside({0, 0, 3.01f}));
}

TEST(ConvexMesh, DescribesItself) {
    const auto mesh = makeConvexMesh(boxMesh({1, 2, 3}).transformed({.t = {-10, -10, -10}}).vertices);
    EXPECT_EQ(mesh->getBounds(), (PhBounds3{{-11, -12, -13}, {-9, -8, -7}}));
    // 13 is the largest absolute coordinate, from z = -10 - 3.
    EXPECT_FLOAT_EQ(mesh->getGeometricEpsilon(), 13 * 0x1p-22f);
    EXPECT_NEAR(mesh->getBoundingSphere().radius, std::sqrt(14.0f), 1e-3f);
    EXPECT_TRUE(mesh->isSmall());
    // The 12 edges of the box and one diagonal for each of its 6 faces.
    EXPECT_EQ(mesh->getEdgeList()->getEdges().size(), 18u);

    const MeshMass mass = mesh->getMassInformation().value();
    EXPECT_FLOAT_EQ(mass.mass, 48);
    EXPECT_FLOAT_EQ(mass.centerOfMass.y, -10);
    // The tensor is about the mesh's origin, not its centre of mass: 208 for the box itself, plus
    // mass times the squared distance to the x axis, 48 * (100 + 100).
    EXPECT_FLOAT_EQ(mass.inertia(0, 0), 48 * (4 + 9) / 3 + 48 * 200);

    EXPECT_EQ(mesh->getInternalArray(0, PhInternalArray::kHullPolygons).count, 6u);
    EXPECT_EQ(mesh->getInternalArray(0, PhInternalArray::kTriangles).base, mesh->getTriangles().data());
    EXPECT_EQ(mesh->getInternalArray(1, PhInternalArray::kVertices).base, nullptr);
    EXPECT_EQ(makeConvexMesh(mesh->saveToDesc())->getBounds(), mesh->getBounds());
}

TEST(ConvexMesh, LoadsHullsFromBeforeThePrecisionSwitch) {
    constexpr size_t kHullVersionAt = 36;
    constexpr size_t kSwitchOfABoxAt = 200;
    // With normals in full precision.
    constexpr size_t kOutlinesAt = 526;
    constexpr size_t kEdgeVerticesAt = 586;
    const MeshData box = boxMesh({1, 2, 3});
    for (const int version : {4, 3, 2, 1, 0}) {
        ConvexMeshCookDesc desc = box.convexDesc();
        desc.flags.set(PhConvexFlag::kFullPrecisionNormals, version < 4);
        const MemoryStream current = cookConvex(desc);
        std::vector<std::byte> bytes(current.getBytes().begin(), current.getBytes().end());
        bytes[kHullVersionAt] = static_cast<std::byte>(version);
        const auto cut = [&](size_t at, size_t count) { bytes.erase(bytes.begin() + at, bytes.begin() + at + count); };
        if (version < 3) {
            // The cuts run from the back of the stream to the front, since each one shifts
            // whatever follows it and would spoil the later offsets.
            cut(kEdgeVerticesAt, 24);
            cut(kOutlinesAt, 52);
        }
        cut(kSwitchOfABoxAt, 2);

        MemoryStream older(bytes);
        ConvexMesh mesh;
        ASSERT_TRUE(mesh.load(older)) << version;
        // The bytes of the normals are left as cooked, so the loader must turn them round for
        // versions 0 and 1.
        const auto asStored = [&](const PhVec3& normal) { return version < 2 ? -normal : normal; };
        EXPECT_TRUE(std::ranges::equal(mesh.getHull().getVertexNormals(),
                                       makeConvexMesh(desc)->getHull().getVertexNormals(), {}, asStored));
    }
}

TEST(CompressedNormal, ComesBackWithinTwoSteps) {
    EXPECT_EQ(decompressNormal(0x0004), kAxisZ);
    EXPECT_EQ(decompressNormal(0x0024), -kAxisZ);

    RandomGeometry random;
    std::vector<PhVec3> normals{kAxisX, -kAxisY, PhVec3(1, 1, 0).unit(), PhVec3(0, -1, 1).unit(),
                                PhVec3(-1, 2, 1).unit()};
    while (normals.size() < 500) normals.push_back(random.direction());
    for (const PhVec3& normal : normals) EXPECT_LT(distance(decompressNormal(compressNormal(normal)), normal), 0.04f);
}

}  // namespace
}  // namespace ph::test
