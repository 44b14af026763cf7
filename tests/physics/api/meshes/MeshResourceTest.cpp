/*
 * Follows cooked meshes through their life: creation from a stream, use by shapes, refused and
 * granted release, loading of new data into the same mesh, and the masses that bodies get from
 * them. Shapes raise a mesh's reference count, and as long as it isn't zero the mesh and its data
 * can't be released. Most refusals are checked twice, by the result or the state left behind and
 * by the report in the log. Reports are checked soon after the call that causes them, so the order
 * of calls and checks matters.
 */
#include <cstring>
#include <thread>

#include "tests/physics/api/meshes/MeshTest.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

using MeshResources = MeshTest;
constexpr PhErrorCode kRefused = PhErrorCode::kInvalidOperation;

TEST_F(MeshResources, StayForAsLongAsAShapeUsesThem) {
    PhTriangleMesh& mesh = *makeMesh(gridMesh(2));
    PhConvexMesh& hull = *makeHull(icosahedron(1));
    PhActor* actors[] = {&addStatic({}, PhTriangleMeshShapeDesc(&mesh)), &addStatic({}, PhConvexShapeDesc(&hull)),
                         &addBody({0, 9, 0}, PhConvexShapeDesc(&hull))};
    EXPECT_EQ(mesh.getReferenceCount(), 1u);
    // The hull is used by a static actor and by a body, and each counts once.
    EXPECT_EQ(hull.getReferenceCount(), 2u);

    sdk.releaseTriangleMesh(mesh);
    expectReport("PhysicsSDK::releaseTriangleMesh: instances of this mesh still exist!", kRefused);
    sdk.releaseConvexMesh(hull);
    expectReport("PhysicsSDK::releaseConvexMesh: instances of this mesh still exist!", kRefused);
    EXPECT_EQ(sdk.getNbTriangleMeshes() + sdk.getNbConvexMeshes(), 2u);

    // The refused releases must have left both meshes fit for a step. Only when the actors are
    // gone do the same calls succeed.
    run(1);
    for (PhActor* actor : actors) scene->releaseActor(*actor);
    sdk.releaseTriangleMesh(mesh);
    sdk.releaseConvexMesh(hull);
    EXPECT_EQ(sdk.getNbTriangleMeshes() + sdk.getNbConvexMeshes(), 0u);
    run(1);

    sdk.releaseTriangleMesh(mesh);
    // A second release is reported too, with a different text for each kind of mesh.
    expectReport("PhysicsSDK::releaseTriangleMesh: double deletion detected!", kRefused);
    sdk.releaseConvexMesh(hull);
    expectReport("PhysicsSDK::releaseConvexMesh: can't delete mesh: shape instances still exist or already deleted!",
                 kRefused);
}

TEST_F(MeshResources, AMeshWithoutItsDataMakesNoShapeUntilItIsLoadedAgain) {
    PhTriangleMesh& mesh = *makeMesh(gridMesh(2));
    const PhTriangleMeshShapeDesc shape(&mesh);
    PhActor& user = addStatic({}, shape);
    mesh.releaseMeshData();
    expectReport("PhTriangleMesh::releaseMeshData: instances of this mesh still exist!", kRefused);
    // The refusal left the data alone: 2 by 2 cells with two triangles each make 8.
    EXPECT_EQ(mesh.getCount(0, PhInternalArray::kTriangles), 8u);

    scene->releaseActor(user);
    const int blocks = allocator.liveBlocks;
    mesh.releaseMeshData();
    // Releasing the data must give memory back, though the mesh itself stays and the descriptor
    // still points to it.
    EXPECT_LT(allocator.liveBlocks, blocks);
    run(1);
    EXPECT_EQ(mesh.getCount(0, PhInternalArray::kNormals), 0u);
    PhPMap map;
    EXPECT_FALSE(PhCreatePMap(map, *mesh.getInternal(), 8, &log));
    expectReport("PenetrationMap::Create: no triangle mesh");
    // The descriptor is unchanged, but no actor can be made from it while its mesh is empty.
    EXPECT_EQ(scene->createActor({.shapes = {&shape}}), nullptr);
    EXPECT_EQ(log.take().front().message, "PhTriangleMeshShape::loadFromDesc: the data of the mesh has been released!");

    MemoryStream stream = cookTriangles(gridMesh(3));
    ASSERT_TRUE(mesh.load(stream));
    addStatic({}, shape);
    // The first grid ended at 2, so only the new one of 3 by 3 cells lies below (2.6, 2.7).
    EXPECT_TRUE(scene->raycastAnyShape({{2.6f, 1, 2.7f}, -kAxisY}));
}

TEST_F(MeshResources, AMeshWithThreeTrianglesOnAnEdgeKnowsNothingOfItsEdges) {
    // Cooking would part them, so their indices are changed in the stream, where they follow the nine vertices.
    const MemoryStream cooked = cookTriangles(gridMesh(2));
    std::vector<std::byte> bytes(cooked.getBytes().begin(), cooked.getBytes().end());
    constexpr size_t kIndicesAt = 36 + 9 * sizeof(PhVec3);
    // Each index takes one byte, so nine bytes replace the first three triangles. All three now
    // contain the edge from 0 to 1, which leaves no single neighbour across it.
    std::memcpy(&bytes[kIndicesAt], std::array<uint8_t, 9>{0, 1, 2, 0, 1, 3, 0, 1, 4}.data(), 9);
    MemoryStream fins(bytes);

    const PhTriangleMeshShapeDesc desc(sdk.createTriangleMesh(fins));
    const auto& shape = *addStaticShape({}, desc).is<PhTriangleMeshShape>();
    PhTriangle triangle;
    // The normals and the flags start out as something other than the expected zeros, so the
    // checks prove that getTriangle writes them even when it has nothing to tell.
    PhTriangle edgeNormals{{kAxisX, kAxisX, kAxisX}};
    PhTriangleFlags flags = PhTriangleFlag::kActiveEdge01;
    ASSERT_TRUE(shape.getTriangle(triangle, &edgeNormals, &flags, 0));
    EXPECT_THAT(edgeNormals.verts, testing::Each(PhVec3()));
    EXPECT_FALSE(flags.any());
    EXPECT_FALSE(log.take().empty());
}

TEST_F(MeshResources, BadInputMakesNothing) {
    MemoryStream ofTheOtherKind = cookConvex(icosahedron(1).vertices);
    // This is a hull's stream cut off after 100 bytes: the right kind for createConvexMesh, but
    // too short. The whole stream serves as the wrong kind for createTriangleMesh.
    MemoryStream cut(ofTheOtherKind.getBytes().first(100));
    const char* const reason = ": the stream holds no cooked mesh of this kind!";
    expectRefusals({{[&] { EXPECT_EQ(sdk.createTriangleMesh(ofTheOtherKind), nullptr); },
                     std::string("PhysicsSDK::createTriangleMesh") + reason},
                    {[&] { EXPECT_EQ(sdk.createConvexMesh(cut), nullptr); },
                     std::string("PhysicsSDK::createConvexMesh") + reason}});
    EXPECT_EQ(sdk.getNbTriangleMeshes() + sdk.getNbConvexMeshes(), 0u);
    // A descriptor without a mesh isn't valid.
    EXPECT_FALSE(PhConvexShapeDesc().isValid());
    EXPECT_FALSE(PhTriangleMeshShapeDesc().isValid());
}

TEST_F(MeshResources, AreMadeDuringAStepOnlyWhenThatIsAllowed) {
    addStatic({}, kUnitBox);
    // The centres are 0.9 apart and the boxes 1 high, so they overlap by 0.1 from the start and
    // the first step has a contact to pass to onModify.
    addBody({0, 0.9f, 0}, kUnitBox).raiseActorFlag(PhActorFlag::kContactModification);
    for (const bool asynchronous : {false, true}) {
        sdk.setParameter(PhParameter::kAsynchronousMeshCreation, asynchronous);
        PhConvexMesh* made = nullptr;
        // The callback runs within the step, and the mesh is made on another thread meanwhile.
        // Joining that thread keeps the step waiting until the attempt is over, so made can be
        // read afterwards without a lock.
        listener.onModify = [&] { std::thread([&] { made = makeHull(icosahedron(1)); }).join(); };
        run(1);
        EXPECT_EQ(made != nullptr, asynchronous);
        // Creation that is allowed must be silent, and creation that isn't must leave a report.
        EXPECT_EQ(log.take().empty(), asynchronous);
    }
}

TEST_F(MeshResources, DescribeThemselvesAndTheirShapes) {
    const MeshData box = boxMesh({1, 2, 3});
    PhTriangleMeshShapeDesc meshShape(makeMesh(box));
    meshShape.meshFlags = PhMeshShapeFlag::kDoubleSided;
    meshShape.meshPagingMode = PhMeshPagingMode::kAutomatic;
    meshShape.shapeFlags |= PhShapeFlag::kFluidDrain;
    auto& shape = *addStaticShape({}, meshShape).is<PhTriangleMeshShape>();
    // The unsupported flag brings only a warning; the shape is made all the same.
    expectReport("PhTriangleMeshShape::loadFromDesc: PH_SF_FLUID_DRAIN not supported for triangle meshes!",
                 PhErrorCode::kWarning);
    PhTriangleMeshShapeDesc saved;
    shape.saveToDesc(saved);
    EXPECT_EQ(std::tie(saved.meshData, saved.meshFlags, saved.meshPagingMode),
              std::tie(meshShape.meshData, meshShape.meshFlags, meshShape.meshPagingMode));
    // Mapping a page reports failure, even though the shape was given the automatic paging mode.
    EXPECT_FALSE(shape.mapPageInstance(0) || shape.isPageInstanceMapped(0));

    const PhConvexShapeDesc hullShape(makeHull(box));
    PhConvexShapeDesc savedHull;
    addStaticShape({}, hullShape).is<PhConvexShape>()->saveToDesc(savedHull);
    EXPECT_EQ(savedHull.meshData, hullShape.meshData);

    const PhTriangleMesh& mesh = shape.getTriangleMesh();
    TriangleMeshCookDesc arrays;
    mesh.saveToDesc(arrays);
    EXPECT_EQ(mesh.getCount(0, PhInternalArray::kTriangles), 12u);
    // The saved descriptor points at the same vertex array that getBase returns, so it holds no
    // copy of its own.
    EXPECT_EQ(mesh.getBase(0, PhInternalArray::kVertices), arrays.points);
    EXPECT_EQ(mesh.getStride(0, PhInternalArray::kVertices), sizeof(PhVec3));
    // An index other than 0 gives an empty answer along with a warning, here and for the hull
    // below.
    EXPECT_EQ(mesh.getFormat(1, PhInternalArray::kVertices), PhInternalFormat::kNoData);
    expectReport("PhTriangleMesh::getFormat: submeshIndex parameter is not used and should be left 0",
                 PhErrorCode::kWarning);
    EXPECT_EQ(hullShape.meshData->getCount(1, PhInternalArray::kVertices), 0u);
    expectReport("PhConvexMesh::getCount: submeshIndex parameter is not used and should be left 0",
                 PhErrorCode::kWarning);
}

TEST_F(MeshResources, ABoxWeighsTheSameAsAHullAndAsTriangles) {
    const PhMat34 offset = RandomGeometry().pose();
    const MeshData data = boxMesh({1, 2, 3}).transformed(offset);
    PhBoxShapeDesc box({1, 2, 3});
    // The box is moved by its local pose, while the hull and the mesh have the same offset in
    // their vertices. All three describe one solid.
    box.localPose = offset;
    const auto weigh = [&](const PhShapeDesc& shape) {
        const BodyDescriptor body;
        return scene->createActor({.body = &body, .density = 2, .shapes = {&shape}});
    };

    const PhActor& expected = *weigh(box);
    for (const PhActor* actor :
         {weigh(PhConvexShapeDesc(makeHull(data))), weigh(PhTriangleMeshShapeDesc(makeMesh(data)))}) {
        // The sides are 2, 4 and 6, so the volume is 48 and a density of 2 gives a mass of 96.
        EXPECT_NEAR(actor->getMass(), 96, 1e-3f);
        EXPECT_THAT(actor->getCMassLocalPosition(), IsNear(offset.t, 1e-4f));
        for (int row = 0; row < 3; ++row) {
            EXPECT_THAT(actor->getGlobalInertiaTensorVal().rows[row],
                        IsNear(expected.getGlobalInertiaTensorVal().rows[row], 0.05f));
        }
    }
    expectReport(kDynamicMeshWarning, PhErrorCode::kWarning);

    PhTriangleMesh* sheet = makeMesh(gridMesh(2));
    // An open, flat sheet encloses no volume to take a mass from, so no actor is made, and the
    // failed attempt must not keep a reference to the mesh.
    EXPECT_EQ(weigh(PhTriangleMeshShapeDesc(sheet)), nullptr);
    EXPECT_EQ(sheet->getReferenceCount(), 0u);
    EXPECT_EQ(log.take().size(), 3u);
}

TEST_F(MeshResources, AThinHullFarFromItsOriginHasPositiveMoments) {
    RandomGeometry random(60);
    const BodyDescriptor body;
    for (int i = 0; i < 20; ++i) {
        const PhConvexShapeDesc rod(makeHull(boxMesh({1, 0.01f, 0.01f}).transformed(random.pose())));
        const PhActor* actor = scene->createActor({.body = &body, .density = 1, .shapes = {&rod}});
        const auto [x, y, z] = actor->getMassSpaceInertiaTensorVal() / actor->getMass();
        // About the long axis the moment per mass is only (0.01² + 0.01²) / 3, or about 0.00007.
        // At an offset of 60, terms about the origin are near 60² = 3600, where a float can't
        // resolve so small a value, and a difference of such terms could come out as zero or
        // negative.
        EXPECT_GT(std::min({x, y, z}), 0) << i;
        // About the other two axes it is (1² + 0.01²) / 3, close to a third.
        EXPECT_NEAR(std::max({x, y, z}), 1.0f / 3, 0.01f) << i;
    }
}

TEST_F(MeshResources, LoadingAgainReachesQueriesAndRestingBodies) {
    for (const Ground kind : kGrounds) {
        const MeshData fine = gridMesh(16, 0.25f);
        // The reference stays good across the load, because new data goes into the same mesh and
        // the shape keeps using it.
        PhTriangleMesh& mesh = startOn(describeGround(fine, kind)).is<PhTriangleMeshShape>()->getTriangleMesh();
        PhActor& crate = addBody({3, 0.5f, 3}, kUnitBox);
        crate.setContactReportFlags(PhContactPairFlag::kAnyReport);
        run(10);

        const MeshData lower = gridMesh(1, 20).transformed({.t = {0, -2, 0}});
        MemoryStream stream = cookTriangles(describeGround(lower, kind));
        ASSERT_TRUE(mesh.load(stream));
        // The old ground was 16 * 0.25 = 4 wide, so at (15, 12) only the new one, 20 wide and 2
        // lower, can be hit.
        EXPECT_TRUE(scene->raycastAnyShape({{15, 0, 12}, -kAxisY}));
        run(100);
        // The crate had 10 steps to settle on the old ground. It must notice that this is gone,
        // fall by 2 and come to rest again, even if it was no longer moving.
        EXPECT_NEAR(crate.getGlobalPosition().y, kRestHeight - 2, 0.02f);
    }
}

}  // namespace
}  // namespace ph::test
