/*
 * Cooks meshes into a memory stream, loads them back and compares them with shapes whose size and
 * mass are known, through both the free functions and the interface object. Openings of the
 * library nest: a new level starts with default parameters and may bring its own report stream,
 * and closing it returns to the level below. The fixture opens the first level before a test and
 * closes it afterwards, with its log as the report stream. Taking the reports empties a log, so
 * each check sees only what came since the last one.
 */
#include <gmock/gmock.h>

#include "physics/cooking/CookingInterface.h"
#include "physics/spatial/VolumeCollider.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/CountingAllocator.h"
#include "tests/physics/support/ReportLog.h"

namespace ph::test {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;

const MeshData kBox = boxMesh(PhVec3(0.5f));

class Cooking : public testing::Test {
protected:
    Cooking() { PhInitCooking(&allocator, &log); }

    // This body runs after the meshes local to the test are gone, but while the allocator and log
    // still exist. A block still counted here was not given back.
    ~Cooking() override {
        PhCloseCooking();
        EXPECT_EQ(allocator.liveBlocks, 0);
    }

    CountingAllocator allocator;
    ReportLog log;
    MemoryStream stream;
};

TEST_F(Cooking, WorksOnlyWhileOpen) {
    EXPECT_TRUE(CookConvexMeshToStream(kBox.convexDesc(), stream));
    EXPECT_TRUE(CookTriangleMeshToStream(kBox.triangleDesc(), stream));
    EXPECT_TRUE(ConvexMesh().load(stream));
    EXPECT_TRUE(TriangleMesh().load(stream)) << "each load ends where its mesh does";

    // The fixture's destructor closes once more after this, so closing with no level open has to
    // be harmless.
    PhCloseCooking();
    EXPECT_FALSE(CookConvexMeshToStream(kBox.convexDesc(), stream));
    EXPECT_FALSE(CookTriangleMeshToStream(kBox.triangleDesc(), stream));
}

TEST_F(Cooking, TheInterfaceObjectDrivesTheSameLibrary) {
    PhCookingInterface& cooking = PhGetCookingInterface();
    ASSERT_TRUE(cooking.PhInitCooking());
    cooking.SetCookingParameters({.targetPlatform = 2});
    EXPECT_TRUE(TargetPlatformDiffers() && cooking.TargetPlatformDiffers());

    MemoryStream hull;
    TriangleMesh triangles;
    ASSERT_TRUE(cooking.CookConvexMeshToStream(kBox.convexDesc(), hull));
    ASSERT_TRUE(cooking.ScaleCookedConvexMesh(hull, 2, stream) && ConvexMesh().load(stream));
    ASSERT_TRUE(cooking.CookTriangleMeshToStream(kBox.triangleDesc(), stream) && triangles.load(stream));
    PhPMap map;
    EXPECT_TRUE(cooking.PhCreatePMap(map, triangles, 4) && cooking.PhReleasePMap(map));

    cooking.PhCloseCooking();
    EXPECT_EQ(cooking.GetCookingParameters().targetPlatform, 0u);
}

TEST_F(Cooking, ANestedLevelResetsTheParametersAndGivesTheStreamBack) {
    SetCookingParameters({.targetPlatform = 2, .skinWidth = 1});
    EXPECT_TRUE(TargetPlatformDiffers());
    ReportLog inner;
    // No allocator is passed, so the outer one stays in use, while reports go to inner until this
    // level closes.
    PhInitCooking(nullptr, &inner);
    EXPECT_FALSE(TargetPlatformDiffers());
    EXPECT_EQ(GetCookingParameters().skinWidth, 0.025f);
    EXPECT_EQ(&userAllocator(), &allocator);

    PhFoundationReport(PhErrorCode::kNotice, "inner");
    PhCloseCooking();
    PhFoundationReport(PhErrorCode::kNotice, "outer");
    EXPECT_THAT(inner.take(), testing::ElementsAre(Report{PhErrorCode::kNotice, "inner"}));
    EXPECT_THAT(log.take(), testing::ElementsAre(Report{PhErrorCode::kNotice, "outer"}));
}

// This test does without the fixture, whose log would take the reports that are meant to reach the
// SDK's stream.
TEST(CookingBesideTheSdk, LeavesItsStreamInPlace) {
    using testing::ElementsAre;
    LoggingFoundation sdk;
    const Report report{PhErrorCode::kInvalidParameter, "refused"};
    const auto refuse = [&] { PhFoundationReport(report.code, "refused"); };
    PhInitCooking();
    refuse();
    EXPECT_THAT(sdk.take(), ElementsAre(report));
    PhCloseCooking();
    {
        ReportLog own;
        PhInitCooking(nullptr, &own);
        refuse();
        EXPECT_THAT(own.take(), ElementsAre(report));
        PhCloseCooking();
    }
    refuse();
    // Finding a single report shows that the one sent while own was in place did not reach the SDK
    // as well.
    EXPECT_THAT(sdk.take(), ElementsAre(report));
}

TEST_F(Cooking, ReportsTheThirtySecondLevel) {
    for (int level = 2; level <= 31; ++level) PhInitCooking();
    EXPECT_THAT(log.take(), IsEmpty());
    EXPECT_TRUE(PhInitCooking());
    EXPECT_THAT(log.take().at(0).message, HasSubstr("state stack overflow"));
    // Thirty closings match the thirty openings of the loop above and leave the fixture's level,
    // where cooking must still work.
    for (int level = 31; level > 1; --level) PhCloseCooking();
    EXPECT_TRUE(CookConvexMeshToStream(kBox.convexDesc(), stream));
}

TEST_F(Cooking, RefusesBadTriangleMeshesAndStoresNothing) {
    // The box has corners 0 to 7, so 8 is the first index out of range. These are static because
    // the lambdas below must do without captures to convert to function pointers.
    static const TriangleIndices kOutOfRange{0, 1, 8};
    static const TriangleIndices kNoArea{0, 1, 1};
    static const PhVec3 kNotANumber[] = {{}, kAxisX, PhVec3(NAN)};
    // Each entry spoils a valid description and gives part of the one report expected. Without
    // indices, the eight points of the box are refused for their number, while the three of the
    // last entry pass that check and fail on their values.
    const std::pair<void (*)(TriangleMeshCookDesc&), const char*> cases[] = {
        {[](auto& desc) { desc.numVertices = 2; }, "numVertices"},
        {[](auto& desc) { desc.pointStrideBytes = 8; }, "pointStrideBytes"},
        {[](auto& desc) { desc.triangleStrideBytes = 6; }, "triangleStrideBytes"},
        {[](auto& desc) { desc.triangles = nullptr; }, "numVertices"},
        {[](auto& desc) { desc.heightFieldVerticalAxis = PhHeightFieldAxis{3}; }, "heightFieldVerticalAxis"},
        {[](auto& desc) { desc.numTriangles = 1, desc.triangles = &kOutOfRange; }, "out of range"},
        {[](auto& desc) { desc.numTriangles = 1, desc.triangles = &kNoArea; }, "no triangle"},
        {[](auto& desc) { desc = {PhSimpleTriangleMesh::of(kNotANumber, {})}; }, "not a number"},
    };
    for (const auto& [spoil, message] : cases) {
        TriangleMeshCookDesc desc = kBox.triangleDesc();
        spoil(desc);
        EXPECT_FALSE(CookTriangleMeshToStream(desc, stream));
        const std::vector<Report> reports = log.take();
        ASSERT_EQ(reports.size(), 1u) << message;
        EXPECT_THAT(reports[0].message, HasSubstr(message));
    }
    EXPECT_THAT(stream.getBytes(), IsEmpty());
}

TEST_F(Cooking, RefusesMorePartsThanItCanNumber) {
    MeshData confetti;
    // The loop ends with 65537 triangles, one more than the limit. They lie one unit apart, so no
    // two touch and could count as one part.
    while (confetti.triangles.size() <= 65536) {
        const PhVec3 place = kAxisY * static_cast<float>(confetti.triangles.size());
        confetti.append({{place, place + kAxisZ, place + kAxisX}, {{0, 1, 2}}});
    }
    EXPECT_FALSE(CookTriangleMeshToStream(confetti.triangleDesc(), stream));
    EXPECT_THAT(log.take().at(0).message, HasSubstr("more than 65536 convex parts"));
}

TEST_F(Cooking, RefusesBadConvexMeshesAndStoresNothing) {
    MeshData open = kBox;
    open.triangles.pop_back();
    // Two bands of 128 make 256 polygons, one over the limit, and 17 bands of 16 make 272.
    const std::pair<MeshData, const char*> cases[] = {
        {open, "ConvexMesh::loadConvexHull: convex hull init failed!"},
        {sphereMesh(1, 2, 128), "The hull has more than 255 polygons. This is invalid."},
        {sphereMesh(1, 17, 16), "The hull has more than 255 polygons. This is invalid."},
    };
    for (const auto& [mesh, message] : cases) {
        EXPECT_FALSE(CookConvexMeshToStream(mesh.convexDesc(), stream));
        EXPECT_THAT(log.take(), testing::ElementsAre(Report{PhErrorCode::kInternalError, message}));
    }
    ConvexMeshCookDesc onlyPoints = hullDesc(kBox.vertices);
    onlyPoints.flags = {};
    EXPECT_FALSE(CookConvexMeshToStream(onlyPoints, stream));
    EXPECT_THAT(log.take().at(0).message, HasSubstr("desc.isValid() failed! triangles must not be null"));
    EXPECT_THAT(stream.getBytes(), IsEmpty());
}

TEST_F(Cooking, ComputesAHullWhateverTheWidthOfTheIndicesGiven) {
    const uint16_t triangles[] = {0, 1, 2, 0, 2, 3};
    // These two triangles cover one side of the cube at most, yet the hull below has all 8 corners
    // and 6 sides, so it comes from the points and not from the list.
    ConvexMeshCookDesc desc = hullDesc(kBox.vertices);
    desc.numTriangles = 2;
    desc.triangleStrideBytes = 6;
    desc.triangles = triangles;
    desc.flags |= {PhConvexFlag::k16BitIndices, PhConvexFlag::kInflateHull};
    SetCookingParameters({.skinWidth = 0.1f});
    ASSERT_TRUE(CookConvexMeshToStream(desc, stream));

    ConvexMesh mesh;
    ASSERT_TRUE(mesh.load(stream));
    EXPECT_EQ(mesh.getVertices().size(), 8u);
    EXPECT_EQ(mesh.getHull().polygons.size(), 6u);
    // Inflating moves each side out by the skin width, so an edge grows from 1 to 1 + 2 * 0.1 =
    // 1.2. The mass is the volume at a density of 1.
    EXPECT_NEAR(mesh.getMassInformation()->mass, 1.2f * 1.2f * 1.2f, 1e-5f);
}

TEST_F(Cooking, MakesTheHullOfASmoothBallCoarserSoThatItFits) {
    ASSERT_TRUE(CookConvexMeshToStream(hullDesc(sphereMesh(1, 24, 48).vertices), stream));
    ConvexMesh mesh;
    ASSERT_TRUE(mesh.load(stream));
    EXPECT_NEAR(mesh.getMassInformation()->mass, 4 * kPi / 3, 0.25f);
}

TEST_F(Cooking, ScalesAHullWithItsTreeAndKeepsItsMass) {
    for (const bool speedHint : {false, true}) {
        SetCookingParameters({.collisionSpeedHint = speedHint});
        MemoryStream source = cookConvex(sphereMesh(1, 6, 8).vertices);
        // The refusal must leave both streams as they were: the next call reads source without a
        // rewind, and the later load expects the scaled mesh next in stream.
        EXPECT_FALSE(ScaleCookedConvexMesh(source, 0, stream));
        EXPECT_EQ(log.take().size(), 1u);
        ASSERT_TRUE(ScaleCookedConvexMesh(source, 2, stream));
        source.rewind();
        ConvexMesh small;
        ConvexMesh large;
        ASSERT_TRUE(small.load(source) && large.load(stream));

        EXPECT_EQ(large.getBounds().max, small.getBounds().max * 2);
        EXPECT_EQ(large.getMassInformation()->mass, small.getMassInformation()->mass);
        // With the mass unchanged, inertia grows with the square of the length, 2 * 2 = 4.
        EXPECT_EQ(large.getMassInformation()->inertia, small.getMassInformation()->inertia * 4);
        EXPECT_TRUE(large.isPointInside({0, 1.9f, 0}));
        // The sphere touches the scaled pole, where eight triangles meet. A tree left at the old
        // size would end at y = 1 and find none of them.
        EXPECT_EQ(Spatial::SphereCollider().Collide({{0, 2, 0}, 0.1f}, large.getModel()).size(), 8u);
    }
}

}  // namespace
}  // namespace ph::test
