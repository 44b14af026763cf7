/*
 * Puts a bare volume in the broad phase beside real shapes and checks when it hears of overlaps,
 * and that registering a shape again upsets neither its contacts nor its trigger.
 */
#include "physics/scene/pairs/BroadPhaseBridge.h"
#include "tests/physics/scene/CoreWorld.h"

namespace ph {
namespace {

/// Counts the volumes that it overlaps.
struct Probe final : FwVolume {
    Probe() : FwVolume(VolumeKind::kRawBounds) {}

    void onOverlapCreated(FwVolume&) override { ++overlaps; }
    void onOverlapRemoved(FwVolume&) override { --overlaps; }

    int overlaps = 0;
};

PhBounds3 cubeAt(float x) {
    return PhBounds3::fromCenterExtents({x, 0, 0}, PhVec3(1));
}

TEST(Volumes, HearOfShapesAndMayGoWhileAnOverlapWaitsToEnd) {
    CoreWorld world(SceneDesc{});
    BroadPhaseBridge& broadPhase = world.scene->getBroadPhase();
    world.addStatic({kUnitBox});
    PhActor& ball = world.addBody({10, 0, 0}, {kUnitBall});
    auto probe = std::make_unique<Probe>();
    // The test keeps ownership of the probe, which has to live until destroyVolume has taken it
    // out.
    ASSERT_TRUE(broadPhase.createVolume(*probe, BroadPhaseBridge::kRawBoundsGroup, cubeAt(0)));
    const auto overlapsAt = [&](float x, int steps) {
        broadPhase.setBounds(*probe, cubeAt(x));
        world.run(steps);
        return probe->overlaps;
    };
    // The probe is 2 wide, so at 0 it meets the box, at 10 the ball and at 5, from 4 to 6,
    // neither.
    EXPECT_EQ(overlapsAt(0, 1), 1);
    EXPECT_EQ(overlapsAt(5, 2), 0);
    EXPECT_EQ(overlapsAt(10, 1), 1);

    EXPECT_EQ(overlapsAt(0, 1), 2) << "the end of an overlap is told one step late";
    ball.core->release();
    EXPECT_EQ(overlapsAt(5, 1), 2) << "and never once the other side is gone";
    // The end of the overlap with the box is still waiting here, and the step after the probe is
    // freed must not call it.
    broadPhase.destroyVolume(*probe);
    probe.reset();
    world.run(1);
}

TEST(Volumes, AShapeThatIsRegisteredAgainKeepsCollidingAndStaysInItsTrigger) {
    CoreWorld world;
    world.addGround();
    world.addStatic({.geometry = SphereGeometry{2}, .flags = PhShapeFlag::kTrigger});
    PhActor& box = world.addBody({0, 0.45f, 0}, {kUnitBox});
    world.run(2);
    world.scene->getBroadPhase().reregisterShape(box.shape());
    world.run(3);
    // Three stays alone: registering again must bring neither a leave nor a new enter.
    EXPECT_EQ(world.triggers, std::vector(3, PhTriggerStatus::kStay));
    EXPECT_NEAR(box.position().y, 0.45f, 1e-3f);
}

}  // namespace
}  // namespace ph
