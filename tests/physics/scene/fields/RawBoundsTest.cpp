/*
 * Checks that volumes report the start and the end of an overlap in matching pairs, whatever
 * happens to the shapes or the volume in between. Two volumes with the same bounds but different
 * interests watch a wall and two balls. Each reports to its own Watcher, which keeps the set of
 * shapes that are inside at the moment.
 */
#include <set>

#include "physics/scene/fields/RawBoundsVolume.h"
#include "physics/scene/pairs/BroadPhaseBridge.h"
#include "tests/physics/scene/CoreWorld.h"

namespace ph {
namespace {

using testing::IsEmpty;
using testing::UnorderedElementsAre;

// A second begin for the same shape fails on insert, and an end without a begin fails on erase.
struct Watcher final : ICoreUserRawBoundsReport {
    void onElementOverlapBegin(RawBoundsVolume&, Shape& shape) override { EXPECT_TRUE(near.insert(&shape).second); }
    void onElementOverlapEnd(RawBoundsVolume&, Shape& shape) override { EXPECT_EQ(near.erase(&shape), 1u); }

    std::set<Shape*> near;
};

TEST(RawBoundsVolume, EveryOverlapThatBeginsEndsOnceWhoeverLeaves) {
    CoreWorld world(SceneDesc{});
    Shape& wall = world.addStatic({.geometry = kUnitBox}).shape();
    PhActor& leaver = world.addBody({2, 0, 0}, {.geometry = kUnitBall});
    PhActor& doomed = world.addBody({-2, 0, 0}, {.geometry = kUnitBall});

    // The watchers are declared before the volumes that point to them, so they outlive them.
    Watcher all;
    Watcher bodies;
    RawBoundsVolume first(*world.scene, RawBoundsVolume::Interest::kAllShapes, &all);
    RawBoundsVolume second(*world.scene, RawBoundsVolume::Interest::kShapesOfBodies, &bodies);
    for (RawBoundsVolume* volume : {&first, &second}) volume->setBounds({PhVec3(-3), PhVec3(3)});
    world.run();
    // Registering the shape anew must not show up as a second begin without an end.
    world.scene->getBroadPhase().reregisterShape(leaver.shape());
    world.run();
    EXPECT_THAT(all.near, UnorderedElementsAre(&wall, &leaver.shape(), &doomed.shape()));
    EXPECT_THAT(bodies.near, UnorderedElementsAre(&leaver.shape(), &doomed.shape()));

    // The end of an overlap is reported a substep after it is found. Here one side goes in between.
    leaver.body().setGlobalPosition({9, 0, 0});
    doomed.body().setGlobalPosition({-9, 0, 0});
    world.run();
    doomed.core->release();
    // Empty bounds must end all overlaps of this volume at once, including that of the body just
    // released, since the set is checked before another step runs.
    second.setBounds({});
    EXPECT_THAT(bodies.near, IsEmpty());
    world.run();
    EXPECT_THAT(all.near, UnorderedElementsAre(&wall));
    EXPECT_THAT(bodies.near, IsEmpty());
}

}  // namespace
}  // namespace ph
