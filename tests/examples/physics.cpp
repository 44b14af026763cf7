/*
 * Drops a ball into a bowl and prints where it settles after 1500 * 0.02 = 30 simulated seconds.
 * The bowl has no body and stays in place.
 */
#include <cstdio>

#include "physics/api/PhPhysicsSDK.h"
#include "physics/api/PhScene.h"
#include "physics/api/actors/PhActor.h"
#include "physics/api/meshes/PhMeshShape.h"
#include "physics/cooking/Cooking.h"
#include "physics/mesh/stream/MemoryStream.h"

int main() {
    using namespace ph;
    PhPhysicsSDK* sdk = PhysicsSDKCreate(kPhSdkVersion);
    SceneDescriptor world;
    world.gravity = {0, -9.81f, 0};
    PhScene* scene = sdk->createScene(world);

    // A mesh is cooked once, and the bytes could be kept in a file.
    const PhVec3 corners[] = {{0, 0, 0}, {-4, 2, -4}, {-4, 2, 4}, {4, 2, 4}, {4, 2, -4}};
    // Corner 0 is the bottom, shared by all four sides. Their winding turns the normals up, into
    // the bowl.
    const TriangleIndices sides[] = {{0, 1, 2}, {0, 2, 3}, {0, 3, 4}, {0, 4, 1}};
    MemoryStream cooked;
    PhInitCooking();
    CookTriangleMeshToStream({PhSimpleTriangleMesh::of(corners, sides)}, cooked);
    PhCloseCooking();
    const PhTriangleMeshShapeDesc bowl(sdk->createTriangleMesh(cooked));
    scene->createActor({.shapes = {&bowl}});

    const PhSphereShapeDesc sphere(0.5f);
    const BodyDescriptor body{.mass = 1};
    PhActor* ball = scene->createActor({.body = &body, .shapes = {&sphere}});
    ball->setGlobalPosition({2, 5, 1});

    for (int step = 0; step < 1500; ++step) {
        scene->simulate(0.02f);
        scene->fetchResults(PhSimulationStatus::kAllFinished, /*block=*/true);
    }
    // The sides rise 2 over 4, so a ball of radius 0.5 touching all four has its centre at 0.5 *
    // sqrt(5) / 2, about 0.56.
    std::printf("The ball rests at a height of %.1f.\n", ball->getGlobalPosition().y);
    sdk->release();
}
