/*
 * Checks when a trigger reports that a body is inside it, for pairs of shape kinds and for a hull
 * that moves or changes. The listener turns trigger events into one flag, and isInsideWith places
 * a body, runs one step and reads that flag. Bodies float without gravity, so they stay where the
 * test puts them.
 */
#include <set>

#include "physics/api/meshes/PhMeshShape.h"
#include "tests/physics/api/heightfield/TerrainTest.h"
#include "tests/physics/support/CookedMeshes.h"

namespace ph::test {
namespace {

using enum PhShapeType;

class MeshTriggerTest : public TerrainTest {
protected:
    MeshTriggerTest() {
        listener.onTrigger = [this](PhShape&, PhShape&, PhTriggerStatus status) {
            // Entering and staying both count as inside. A step without an event leaves the flag
            // as it was, so a body has to leave before the next one is tried.
            inside = status != PhTriggerStatus::kLeave;
        };
    }

    /// Whether the trigger is occupied after the actor has moved.
    bool isInsideWith(PhActor& actor, const PhMat34& pose) {
        actor.setGlobalPose(pose);
        actor.wakeUp();
        run(1);
        return inside;
    }

    PhActor& addFloating(const PhShapeDesc& shape) {
        PhActor& actor =
            addBody({0, 50, 0}, shape, {.massSpaceInertia = PhVec3(1), .flags = PhBodyFlag::kDisableGravity});
        log.take();  // A triangle mesh on a body is warned of.
        return actor;
    }

    // The streams are declared before the descriptors because members are initialized in order of
    // declaration, and the descriptors read from them.
    MemoryStream cookedHull = cookConvex(boxMesh(PhVec3(0.5f)).vertices);
    MemoryStream cookedMesh = cookTriangles(boxMesh(PhVec3(0.5f)));
    PhConvexShapeDesc hull{sdk.createConvexMesh(cookedHull)};
    PhTriangleMeshShapeDesc mesh{sdk.createTriangleMesh(cookedMesh)};
    bool inside = false;
};

TEST_F(MeshTriggerTest, EveryPairOfKindsThatHasATestMeetsAtTheSurface) {
    // Each of the triggers has its top at y = 0.5, and each of the visitors reaches 0.5 down.
    PhPlaneShapeDesc plane(kAxisY, 0.5f);
    PhSphereShapeDesc ball(0.5f);
    PhBoxShapeDesc box(PhVec3(0.5f));
    PhCapsuleShapeDesc pill(0.25f, 0.5f);
    PhHeightFieldShapeDesc field = describeTerrain(HeightSamples(3, 3, 50));
    field.localPose.t = {-0.9f, 0, -1.2f};
    // A pair is a set, so its order does not matter, and a mesh against a mesh shrinks to a set of
    // one.
    const std::set<std::set<PhShapeType>> untested{{kTriangleMesh}, {kTriangleMesh, kHeightField}};

    // All is tilted, so that the bounds overlap while the shapes are still apart.
    const PhMat34 tilt{PhMat33(PhQuat::fromAxisAngle(PhVec3(1, 0, 2).unit(), 0.7f))};
    // The plane is tilted through its normal, so its actor keeps the identity pose below while the
    // others take the tilt.
    plane.normal = tilt.rotate(kAxisY);
    for (PhShapeDesc* trigger : std::initializer_list<PhShapeDesc*>{&plane, &ball, &box, &pill, &hull, &mesh, &field}) {
        // Most of these descriptors also serve as visitors, so the flag is on only while the zone
        // is created.
        trigger->shapeFlags.set(PhShapeFlag::kTrigger);
        PhActor& zone = *scene->createActor({.globalPose = trigger == &plane ? PhMat34() : tilt, .shapes = {trigger}});
        trigger->shapeFlags.clear(PhShapeFlag::kTrigger);

        for (const PhShapeDesc* shape : std::initializer_list<PhShapeDesc*>{&ball, &box, &pill, &hull, &mesh}) {
            SCOPED_TRACE(testing::Message() << int(trigger->getType()) << " meets " << int(shape->getType()));
            PhActor& visitor = addFloating(*shape);
            // Two reaches of 0.5 meet at a distance of 1: at 1.02 there is a gap of 0.02, and at
            // 0.98 an overlap of 0.02. The last height takes the visitor out again, which also
            // resets the flag for the next one.
            for (const float height : {1.02f, 0.98f, 0.9f, 1.02f}) {
                const bool expected = height < 1 && !untested.contains({trigger->getType(), shape->getType()});
                EXPECT_EQ(isInsideWith(visitor, tilt * PhMat34{.t = {0.01f, height, 0.02f}}), expected) << height;
            }
            scene->releaseActor(visitor);
        }
        scene->releaseActor(zone);
    }
}

TEST_F(MeshTriggerTest, AHullThatMovesOrShrinksLetsGoOfWhatItHeld) {
    addStatic({}, asTrigger(PhSphereShapeDesc(0.05f)));
    PhActor& cube = addFloating(hull);
    const PhMat33 turn(PhQuat::fromAxisAngle(kAxisY, kPi / 4));
    EXPECT_TRUE(isInsideWith(cube, {turn, {}}));
    // The shift is 0.78 long and runs along a face normal of the turned cube, so the face at 0.5
    // stays 0.28 from the center of the trigger, whose radius is 0.05. The world bounds reach 0.71
    // on each axis and still cover it.
    EXPECT_FALSE(isInsideWith(cube, {turn, {0.55f, 0, 0.55f}}));

    const PhMat34 offCenter{turn, {0.2f, 0, 0.2f}};
    EXPECT_TRUE(isInsideWith(cube, offCenter));
    MemoryStream thinner = cookConvex(boxMesh({0.5f, 0.5f, 0.1f}).vertices);
    // The new data goes into the mesh that the cube already uses. Its half thickness along the
    // shift drops from 0.5 to 0.1, and the center is 0.28 away, so the trigger is now outside
    // although the pose is the same.
    ASSERT_TRUE(hull.meshData->load(thinner));
    EXPECT_FALSE(isInsideWith(cube, offCenter));
}

}  // namespace
}  // namespace ph::test
