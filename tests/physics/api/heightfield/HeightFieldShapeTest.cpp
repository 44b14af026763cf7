
/*
 * Tests the height field shape and the field behind it through the public interface: sharing and
 * release, setters, queries, live changes, debug lines and mass. The field is made in the SDK and
 * shapes hold references to it, so its release depends on theirs. Heights, scales and cells are
 * chosen so that the expected numbers can be worked out by hand. Refused calls are judged by their
 * reports in the log, which log.take() empties for the next check.
 */
#include "physics/scene/DebugGeometryBuffer.h"
#include "tests/physics/api/heightfield/TerrainTest.h"

namespace ph::test {
namespace {

using testing::ElementsAre;
using HeightFieldShapeTest = TerrainTest;

// A turn by a third of a circle about a diagonal of space, plus a shift. It swaps the axes among
// themselves, so a box along the axes stays one and the overlap tests below remain exact.
const PhMat34 kTurnedPose{PhMat33(PhQuat(0.5f, 0.5f, -0.5f, 0.5f)), {10, 20, 30}};

TEST_F(HeightFieldShapeTest, AFieldIsSharedAndOutlivesItsShapes) {
    const HeightSamples samples(3, 2, 5);
    EXPECT_EQ(sdk.createHeightField({}), nullptr);
    expectFault("HeightField::load: desc.isValid() failed!", "nbRows");

    PhHeightFieldDesc desc = samples.describe();
    desc.verticalExtent = -4;
    PhHeightField& field = *sdk.createHeightField(desc);
    expectReport("HeightField::load: vertical extent is deprecated. Use thickness!", PhErrorCode::kWarning);
    field.saveToDesc(desc);
    EXPECT_EQ(desc.samples, nullptr);
    std::array<std::byte, 30> bytes;
    // 3 x 2 samples of 4 bytes make 24, even if the buffer is larger. A smaller one gets as much
    // as fits.
    EXPECT_EQ(field.saveCells(bytes), 24u);
    EXPECT_EQ(field.saveCells(std::span(bytes).first(5)), 5u);

    PhHeightFieldShapeDesc shapeDesc(&field);
    PhHeightFieldShape& first = addTerrain(shapeDesc);
    PhHeightFieldShape& second = addTerrain(shapeDesc);
    shapeDesc.rowScale = 0;
    EXPECT_EQ(first.getActor().createShape(shapeDesc), nullptr);
    EXPECT_EQ(log.take().size(), 1u);
    // The refused shape must leave no reference behind, so only the two real shapes count.
    EXPECT_EQ(field.getReferenceCount(), 2u);

    scene->releaseActor(first.getActor());
    sdk.releaseHeightField(field);
    expectReport("PhysicsSDK::releaseHeightField: instances of this heightfield still exist!",
                 PhErrorCode::kInvalidOperation);
    scene->releaseActor(second.getActor());
    // The last shape is gone but the field still exists: releasing actors does not free it, this
    // call does.
    sdk.releaseHeightField(field);
    EXPECT_EQ(sdk.getNbHeightFields(), 0u);
    sdk.releaseHeightField(field);
    expectReport(
        "PhysicsSDK::releaseHeightField: can't delete heightfield: shape instances still exist or already deleted!",
        PhErrorCode::kInvalidOperation);
}

TEST_F(HeightFieldShapeTest, SettersReportWhatTheyCannotUseAndKeepIt) {
    PhHeightFieldShape& shape = addTerrain(describeTerrain(HeightSamples(3, 3)));
    expectRefusals({
        {[&] { shape.setMaterialIndexHighBits(0x81); },
         "HeightFieldShape::setMaterialIndexHighBits: Only the upper nine bits may be set!"},
        {[&] { shape.setMeshFlags(PhMeshShapeFlag::kDoubleSided); },
         "HeightFieldShape::setMeshFlags: The only allowed flag is PH_MESH_SMOOTH_SPHERE_COLLISIONS!"},
    });
    // These reach the low-level layer, which has its own say.
    const Refusal passedOn[] = {
        {[&] { shape.setHoleMaterial(128); }, "::setHoleMaterial: Only the lower seven bits may be set!"},
        {[&] { shape.setHeightScale(-1); }, "::setHeightScale: Height scale must be positive!"},
        {[&] { shape.setRowScale(0); }, "::setRowScale: Row scale must be non-zero!"},
        {[&] { shape.setColumnScale(0); }, "::setColumnScale: Column scale must be non-zero!"},
    };
    // Each call leaves two reports, first that of the shape and then that of the low-level layer.
    for (const auto& [call, message] : passedOn) {
        call();

        EXPECT_THAT(log.take(), ElementsAre(Report{PhErrorCode::kInvalidParameter, "HeightFieldShape" + message},
                                            Report{PhErrorCode::kInternalError,
                                                   "Internal error: LowHeightField" + message + ": \n"}));
    }
    shape.setRowScale(0);

    PhHeightFieldShapeDesc saved;
    shape.saveToDesc(saved);
    // The refused values were stored all the same: -1, 128 and 0x81 come back.
    EXPECT_EQ(std::tuple(saved.heightField, saved.heightScale, saved.holeMaterial, saved.materialIndexHighBits),
              std::tuple(&shape.getHeightField(), -1.0f, 128, 0x81));
    EXPECT_FALSE(shape.isShapePointOnHeightField(1, 1));

    // Row and column scale are both 0 by now. The bodies overlap the field from above and below,
    // and a division by such a scale would show as a pose that is not finite.
    const PhActor& ball = addBody({0, 0.4f, 0}, kUnitBall);
    const PhActor& box = addBody({0, -0.4f, 0}, kUnitBox);
    run(3);
    EXPECT_TRUE(ball.getGlobalPose().isFinite() && box.getGlobalPose().isFinite());
}

TEST_F(HeightFieldShapeTest, RaysPointsAndVolumesFindTheSurfaceOfATurnedShape) {
    // Flat at height 1 up to row 1, then rising by 1 for every 2 along -x.
    HeightSamples samples(4, 3, 100);
    // Row 2 gets 200 and row 3 gets 300, while rows 0 and 1 keep 100. With a row scale of -2, row
    // r lies at x = -2r, so the heights are 1 at x = -2, 2 at -4 and 3 at -6.
    for (uint32_t i = 0; i < 6; ++i) samples.at(2 + i / 3, i % 3).height = i < 3 ? 200 : 300;
    samples.setCellMaterial(1, 0, 5);
    samples.setCellMaterial(1, 1, HeightSamples::kHole);
    PhHeightFieldShapeDesc desc = describeTerrain(samples);
    desc.rowScale = -2;
    desc.materialIndexHighBits = 0x100;
    PhHeightFieldShape& shape = addTerrain(desc, kTurnedPose);
    const PhVec3 slope = PhVec3(1, 2, 0).unit();

    // A quarter of the way from row 1 to row 2: 1 + 0.25 = 1.25. The ray below starts at 5 and so
    // travels 3.75.
    EXPECT_FLOAT_EQ(shape.getHeightAtShapePoint(-2.5f, 0.25f), 1.25f);
    // The cell's own index without the high bits, while the ray reports 0x100 + 5 = 0x105. A hole
    // gives 0xffff.
    EXPECT_EQ(shape.getMaterialAtShapePoint(-2.5f, 0.25f), 5);
    EXPECT_EQ(shape.getMaterialAtShapePoint(-2.5f, 1.25f), 0xffff);
    EXPECT_THAT(shape.getNormalAtShapePoint(-2.5f, 0.25f).unit(), IsNear(slope));
    // A point on the far edge, row 3, counts as outside: the answer is 0 and not the height 3.
    EXPECT_EQ(shape.getHeightAtShapePoint(-6, 1), 0);
    EXPECT_TRUE(shape.getSmoothNormalAtShapePoint(1, 1).isZero());

    using enum PhRaycastBit;
    const PhRay ray = PhRay{{-2.5f, 5, 0.25f}, -kAxisY}.transformed(kTurnedPose);
    PhRaycastHit hit;
    ASSERT_EQ(scene->raycastClosestShape(ray, hit), &shape);
    EXPECT_NEAR(hit.distance, 3.75f, 1e-4f);
    EXPECT_THAT(hit.normal, IsNear(kTurnedPose.rotate(slope)));
    // Cells are numbered by samples, 3 to a row, with two triangles each. Cell (1, 0) is number 1
    // * 3 + 0 = 3 and has the faces 6 and 7.
    EXPECT_EQ(std::tuple(hit.faceIndex, hit.materialIndex), std::tuple(6u, 0x105));
    EXPECT_EQ(hit.flags, (PhRaycastFlags{kShape, kPoint, kDistance, kFaceIndex, kFaceNormal, kMaterial}));
    ASSERT_TRUE(shape.raycast(ray, 4, kNormal, hit));
    EXPECT_THAT(hit.normal, IsNear(kTurnedPose.rotate(shape.getSmoothNormalAtShapePoint(-2.5f, 0.25f).unit())));
    EXPECT_FALSE(shape.raycast(ray, 3.7f, kNormal, hit));

    // The slope is at 1.25 here. A centre at 1.4 is less than 0.2 from it, while one at 1.8 is
    // about 0.55 * 0.894 = 0.49 away.
    for (const float height : {1.4f, 1.8f}) {
        const PhVec3 center = kTurnedPose.transform({-2.5f, height, 0.25f});
        EXPECT_EQ(shape.checkOverlapSphere({center, 0.2f}), height < 1.5f);
        EXPECT_EQ(shape.checkOverlapCapsule({{center, center}, 0.2f}), height < 1.5f);
        EXPECT_EQ(shape.checkOverlapAABB(PhSphere{center, 0.2f}.bounds()), height < 1.5f);
    }

    PhTriangle triangle;
    PhTriangle edgeNormals;
    PhTriangleFlags flags;
    ASSERT_TRUE(shape.getTriangle(triangle, &edgeNormals, &flags, 6));
    EXPECT_THAT(triangle.verts[0], IsNear(kTurnedPose.transform({-2, 1, 0})));
    EXPECT_THAT(triangle.unitNormal(), IsNear(kTurnedPose.rotate(slope)));
    // This edge lies along x = -2, where the slope meets the flat part. Its normal is the plain
    // mean of the two face normals, not brought to length 1.
    EXPECT_THAT(edgeNormals.verts[2], IsNear(kTurnedPose.rotate(slope + kAxisY) / 2));
    EXPECT_EQ(flags, PhTriangleFlags(PhTriangleFlag::kBoundaryEdge01));
    // Face 8 is in the hole of cell (1, 1). The answer is false, yet the triangle is filled in,
    // here in the space of the shape.
    EXPECT_FALSE(shape.getTriangle(triangle, nullptr, nullptr, 8, false, false));
    EXPECT_THAT(triangle.verts[0], IsNear({-2, 1, 1}));
    // 4 would mean cell (0, 2), but column 2 is the last line of samples and starts no cell.
    EXPECT_FALSE(shape.getTriangle(triangle, nullptr, nullptr, 4));
    expectReport("HeightFieldShape::getTriangle: Invalid triangle index!");

    // Between the heights 1.5 and 1.9 there is only the slope of row 1: row 0 is flat at 1, and
    // row 2 begins at 2. The cell in column 1 is a hole, which leaves 6 and 7.
    const PhBounds3 bounds{{-4.5f, 1.5f, 0.5f}, {-0.5f, 1.9f, 1.5f}};
    const auto listed = [&](const PhBounds3& where, PhTriangleQueryFlags how) {
        const std::span<const uint32_t> found = shape.overlapAABBTriangles(where, how);
        return std::vector(found.begin(), found.end());
    };
    EXPECT_THAT(listed(bounds.transformed(kTurnedPose), PhTriangleQueryFlag::kWorldSpace), ElementsAre(6, 7));
    EXPECT_THAT(listed(bounds, PhTriangleQueryFlag::kFirstContact), ElementsAre(6));
}

TEST_F(HeightFieldShapeTest, ATriangleReportMayReleaseTheShapeAndItsField) {
    struct Releaser final : PhUserEntityReport<uint32_t> {
        bool reportBatch(std::span<const uint32_t> batch) override {
            // Releases once, at the first batch, so the second batch has to arrive with shape and
            // field already gone.
            if (sizes.empty()) release();
            sizes.push_back(batch.size());
            return true;
        }

        std::function<void()> release;
        std::vector<size_t> sizes;
    } report;

    PhHeightFieldShape& shape = addTerrain(describeTerrain(HeightSamples(11, 11)));
    // The field is captured while the shape lives, because the shape cannot be asked for it after
    // releaseActor.
    report.release = [&, field = &shape.getHeightField()] {
        scene->releaseActor(shape.getActor());
        sdk.releaseHeightField(*field);
    };
    EXPECT_FALSE(shape.overlapAABBTriangles({PhVec3(99), PhVec3(100)}, {}, report)) << "there are none";
    EXPECT_TRUE(shape.overlapAABBTriangles(PhBounds3::everything(), {}, report));
    // 10 x 10 cells of two triangles make 200, handed over as 128 and 72.
    EXPECT_THAT(report.sizes, ElementsAre(128, 72));
}

TEST_F(HeightFieldShapeTest, EveryChangeReachesRaysAndRestingBodies) {
    PhHeightFieldShape& shape = addTerrain(describeTerrain(HeightSamples(3, 3, 100), -3));
    PhHeightField& field = shape.getHeightField();
    const PhActor& box = addBody({1, 1.5f, 1}, kUnitBox);
    // The box sleeps after each round, so a change that does not wake it leaves it at the old
    // height and fails here. A failed ASSERT leaves only the lambda, and the test goes on.
    const auto expectGroundAt = [&](float height) {
        run(120);
        EXPECT_TRUE(box.isSleeping());
        PhRaycastHit hit;
        ASSERT_EQ(scene->raycastClosestShape({{0.1f, 50, 0.1f}, -kAxisY}, hit), &shape);
        EXPECT_NEAR(hit.point.y, height, 1e-3f);
        EXPECT_NEAR(box.getGlobalPosition().y, height + kRestHeight, 0.01f);
    };
    expectGroundAt(1);

    const HeightSamples higher(3, 3, 120);
    ASSERT_TRUE(field.modifySamples({.nbRows = 3, .nbColumns = 3}, 12, higher.samples.data()));
    expectGroundAt(1.2f);
    ASSERT_TRUE(field.loadFromDesc(HeightSamples(4, 5, -200).describe(-1)));
    expectGroundAt(-2);
    // -200 * 0.01 * 1.02 = -2.04.
    shape.setHeightScale(1.02f * kHeightScale);
    expectGroundAt(-2.04f);

    // The material of the cells now stands for a hole, so the ground under the sleeping box is
    // gone and it has to fall.
    shape.setHoleMaterial(HeightSamples::kSoil);
    run(40);
    EXPECT_LT(box.getGlobalPosition().y, -4);
}

TEST_F(HeightFieldShapeTest, DrawsItsSolidTrianglesAndActiveFeatures) {
    HeightSamples samples(2, 3);
    samples.at(0, 1).material1 = HeightSamples::kHole;
    addTerrain(describeTerrain(samples));
    sdk.setParameter(PhParameter::kVisualizationScale, 1);

    using enum PhParameter;
    // Three of the four triangles are solid and form a strip with 3 * 3 = 9 sides and 5 corners.
    // Its 2 inner edges are flat and not active, which leaves 9 - 2 * 2 = 5 edges.
    for (const auto& [parameter, lines] : {std::pair{kVisualizeShapes, 9u},
                                           {kVisualizeActiveEdges, 5u},
                                           {kVisualizeFaceNormals, 3u},
                                           {kVisualizeVertexNormals, 5u}}) {
        sdk.setParameter(parameter, 1);
        run(1);
        EXPECT_EQ(scene->getDebugRenderable()->lines.size(), lines);
        sdk.setParameter(parameter, 0);
    }
}

TEST_F(HeightFieldShapeTest, WeighsAsTheBoxAroundAllPossibleHeights) {
    PhHeightFieldShapeDesc desc = describeTerrain(HeightSamples(4, 2));
    desc.rowScale = -0.5f;
    const BodyDescriptor body;
    const PhActor& actor = *scene->createActor({.body = &body, .density = 1, .shapes = {&desc}});
    // The box counts samples, not cells: 4 rows of 0.5 by 2 columns of 1 is 2 x 2. Its height is
    // the full 16-bit range, 65535 * 0.01 = 655.35, whatever the samples hold.
    EXPECT_NEAR(actor.getMass(), 2 * 655.35f * 2, 0.01f);
    EXPECT_THAT(actor.getCMassLocalPosition(), IsNear({-1, 0, 1}));
}

}  // namespace
}  // namespace ph::test
