/*
 * Casts downward segments at single shapes and checks the contact found, first for six kinds of
 * shape and then while a mesh shape changes its mesh and flags.
 */
#include "physics/scene/pairs/RayContacts.h"

#include "physics/scene/meshes/TriangleMeshShape.h"
#include "tests/physics/scene/CoreWorld.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph {
namespace {

using test::IsNear;

TEST(RayContacts, ASuspensionFindsTheTopOfEveryKindOfShapeWithinItsLength) {
    const test::MeshData box = test::boxMesh(PhVec3(0.5f));
    const auto hull = test::makeConvexMesh(box.vertices);
    const auto mesh = test::makeTriangleMesh(box);
    CoreWorld world;
    // Each has its top at y = 0.5: the plane by its equation y - 0.5 = 0, the capsule by its
    // radius plus half its height, 0.25 + 0.25. A segment down to 0.4 therefore hits and one down
    // to 0.6 does not.
    const decltype(CoreShapeDesc::geometry) kinds[] = {
        PhPlane{kAxisY, -0.5f},          kUnitBall, kUnitBox, CapsuleGeometry{0.25f, 0.5f}, ConvexGeometry{hull.get()},
        TriangleMeshGeometry{mesh.get()}};
    for (const auto& geometry : kinds) {
        const Shape& shape = world.addStatic({.geometry = geometry, .materialIndex = 7}).shape();
        const RayContact contact = findRayContact({{0, 2, 0}, {0, 0.4f, 0}}, shape).value();
        EXPECT_THAT(contact.point, IsNear({0, 0.5f, 0}));
        EXPECT_THAT(contact.normal, IsNear(kAxisY));
        EXPECT_EQ(contact.materialIndex, 7);
        EXPECT_EQ(contact.feature != kNoFeature, shape.getType() == PhShapeType::kTriangleMesh);
        EXPECT_FALSE(findRayContact({{0, 2, 0}, {0, 0.6f, 0}}, shape));
    }
}

TEST(RayContacts, FollowAShapesMeshAndItsWishForSmoothNormals) {
    const auto small = test::makeTriangleMesh(test::boxMesh(PhVec3(0.5f)));
    const auto large = test::makeTriangleMesh(test::boxMesh(PhVec3(1)));
    CoreWorld world;
    auto& shape =
        static_cast<TriangleMeshShape&>(world.addStatic({.geometry = TriangleMeshGeometry{small.get()}}).shape());
    // At 0.99 this misses the mesh that reaches to 0.5 and hits the one that reaches to 1, just
    // beside its corner.
    const PhSegment nearCorner{{0.99f, 2, 0.99f}, {0.99f, 0, 0.99f}};
    EXPECT_FALSE(findRayContact(nearCorner, shape));

    shape.setMesh(*large);
    EXPECT_THAT(findRayContact(nearCorner, shape).value().normal, IsNear(kAxisY));
    shape.setMeshFlags(PhMeshShapeFlag::kSmoothSphereCollisions);
    // Near the corner the smooth normal leans to the mean of the three faces that meet there.
    EXPECT_THAT(findRayContact(nearCorner, shape).value().normal, IsNear(PhVec3(1).unit(), 0.02f));

    const PhActor& ball = world.addBody({0.8f, 1.5f, 0}, {.geometry = kUnitBall});
    shape.setMeshFlags({});
    world.run(20);
    // The ball rests on the new top at y = 1, so collision uses the new mesh too.
    EXPECT_GT(ball.position().y, 1.4f);
}

}  // namespace
}  // namespace ph
