/*
 * Swaps the scene of the base fixture for one without a ground plane and turns grids of samples
 * into ground: describeTerrain makes a new field on each call, and addTerrain puts a shape of it
 * into an actor without a body.
 */
#pragma once

#include "physics/api/heightfield/PhHeightFieldShape.h"
#include "tests/physics/api/PhysicsTest.h"
#include "tests/physics/support/HeightSamples.h"

namespace ph::test {

/// A scene whose only ground is the height fields that a test lays in it.
class TerrainTest : public PhysicsTest {
protected:
    static constexpr float kHeightScale = 0.01f;

    TerrainTest() { replaceScene(); }

    // Actors and shapes of the old scene are gone afterwards. Height fields and cooked meshes
    // belong to the SDK and can be used in the new one.
    void replaceScene(uint32_t workers = 0) {
        SceneDescriptor desc = describeScene();
        desc.groundPlane = false;
        desc.internalThreadCount = workers;
        desc.flags.set(PhSceneFlag::kParallelStep, workers != 0);
        sdk.releaseScene(*scene);
        scene = sdk.createScene(desc);
    }

    PhHeightFieldShapeDesc describeTerrain(const HeightSamples& samples, float thickness = -1) {
        PhHeightFieldShapeDesc desc(sdk.createHeightField(samples.describe(thickness)));
        desc.heightScale = kHeightScale;
        desc.holeMaterial = HeightSamples::kHole;
        return desc;
    }

    PhHeightFieldShape& addTerrain(const PhHeightFieldShapeDesc& desc, const PhMat34& pose = {}) {
        return *scene->createActor({.globalPose = pose, .shapes = {&desc}})->getShapes()[0]->is<PhHeightFieldShape>();
    }
};

}  // namespace ph::test
