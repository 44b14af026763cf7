/*
 * Tests that islands kept from step to step give the same simulation as islands rebuilt in each
 * step. Two worlds with equal seeds undergo the same random changes, but one has its islands
 * invalidated before it runs; poses, sleep and island membership must then match exactly. A second
 * test covers a lone body that turns from kinematic to dynamic in the middle of a move.
 */
#include <random>

#include "physics/dynamics/context/DynRegistry.h"
#include "physics/scene/joints/kinds/DistanceJoint.h"
#include "tests/physics/scene/CoreWorld.h"

namespace ph {
namespace {

/// A few bodies that seeded random calls bring together, part, tie, put to sleep and replace.
class ChangingWorld : public CoreWorld {
public:
    ChangingWorld() {
        addGround();
        for (PhActor*& actor : slots) actor = &addBody(anyPlace(), {.geometry = kUnitBox});
    }

    // Some branches draw further numbers depending on the state of the bodies. Two worlds
    // therefore make the same changes only as long as their states agree, and a first difference
    // soon spreads.
    void changeSomething() {
        PhActor*& actor = slots[below(slots.size())];
        Body& body = actor->body();
        Body& other = slots[below(slots.size())]->body();
        std::optional<DistanceJoint>& joint = joints[below(joints.size())];
        switch (below(9)) {
            case 0:
                body.release();
                // The slot gets a new actor; the old one stays in the deque. The wake counter
                // starts at 0 or 0.2.
                actor = &addBody(anyPlace(), {.geometry = kUnitBox}, {.wakeCounter = 0.2f * below(2)});
                break;
            case 1: body.setGlobalPosition(anyPlace()); break;
            case 2: body.setWakeCounter(-1); break;
            case 3: body.setWakeCounter(0.3f * below(4)); break;
            case 4: body.setKinematic(below(3) == 0); break;
            case 5:
                // Goes a fiftieth of the way to a random place, so that the body moves gradually
                // instead of jumping.
                if (body.isKinematic()) body.moveGlobalPosition(lerp(body.getGlobalPosition(), anyPlace(), 0.02f));
                break;
            case 6: actor->shape().setFlags(below(4) == 0 ? PhShapeFlag::kDisableResponse : PhShapeFlags()); break;
            case 7: joint.reset(); break;
            case 8:
                if (&body == &other) break;
                joint.emplace(*scene, CoreJointDesc{.bodies = {&body, &other}});
                // A tenth shorter than the present distance, so that the joint pulls from the
                // start.
                joint->setSettings({.maxDistance = 0.9f * distance(body.getGlobalPosition(), other.getGlobalPosition()),
                                    .flags = PhDistanceFlag::kMaximum});
                break;
        }
    }

    void forgetIslands() {
        // Both the scene and the dynamics context keep islands, so both have to be told.
        scene->getFwScene().invalidateIslands();
        DynContextOfHandle(scene->getFwScene().getContext())->changes.islandsAreStale = true;
    }

    /// For each body where it is, whether it sleeps, and with which others it shares an island.
    std::vector<std::tuple<PhPose, bool, uint32_t>> state() const {
        std::vector<std::tuple<PhPose, bool, uint32_t>> bodies;
        for (const PhActor* actor : slots) {
            uint32_t company = 0;
            for (const PhActor* other : slots) {
                // Builds a bit mask with the first slot in the highest bit: for seven slots, the
                // first stands for 64 and the last for 1.
                company = 2 * company + scene->getFwScene().shareIsland(actor->body(), other->body());
            }
            bodies.emplace_back(actor->body().getGlobalPose(), actor->body().isSleeping(), company);
        }
        return bodies;
    }

private:
    uint32_t below(size_t count) { return static_cast<uint32_t>(random() % count); }
    // Places are 0.7 apart in x, so unit boxes side by side overlap. Levels 1.1 apart leave a gap
    // of 0.1 to fall through, and rows 3 apart in z don't touch.
    PhVec3 anyPlace() { return {0.7f * below(5), 0.45f + 1.1f * below(3), 3.0f * below(2)}; }

    // The fixed seed gives two worlds the same sequence.
    std::mt19937 random{7};
    std::array<PhActor*, 7> slots{};
    std::array<std::optional<DistanceJoint>, 3> joints;
};

TEST(Islands, KeptOnesGiveTheSameWorldAsOnesFoundAnewInEveryStep) {
    ChangingWorld keeping;
    ChangingWorld forgetting;
    int sleepers = 0;
    int inCompany = 0;
    for (int step = 0; step < 12000; ++step) {
        // Changes are rare, or one that is overlooked would be covered by the next.
        if (step % 8 == 0) {
            keeping.changeSomething();
            forgetting.changeSomething();
        }
        forgetting.forgetIslands();
        // Only the first substep of a call puts bodies to sleep.
        const uint32_t substeps = 1 + step / 4 % 2;
        // The substep count switches every four steps, so after a change come four runs with one
        // substep and four with two.
        keeping.run(1, substeps);
        forgetting.run(1, substeps);
        const auto state = keeping.state();
        // Compared without tolerance: equal islands should lead to identical arithmetic.
        ASSERT_TRUE(state == forgetting.state()) << step;
        sleepers += std::get<bool>(state[0]);
        inCompany += std::popcount(std::get<uint32_t>(state[0])) > 1;
    }
    // Make sure that the first body was often asleep and often shared an island, or the comparison
    // would mean little. A body alone accounts for at most one bit of its mask, hence the popcount
    // above 1.
    EXPECT_GT(sleepers, 1000);
    EXPECT_GT(inCompany, 1000);
}

TEST(Islands, ALoneKinematicBodyGetsOneWhenItTurnsDynamicInMidMove) {
    CoreWorld world;
    Body& body = world.addKinematic({}, {.geometry = kUnitBall}).body();
    for (const float x : {1.0f, 2.0f}) {
        body.moveGlobalPosition({x, 0, 0});
        world.run();
    }
    // Follows straight after the last move, with no idle step between.
    body.setKinematic(false);
    body.wakeUp();
    world.run();
    // Exactly one step of gravity, 9.81 * 0.02 = 0.1962 downward. Without an island the body would
    // not be integrated and would show no such velocity.
    EXPECT_FLOAT_EQ(body.getLinearVelocity().y, -kGravity * kDt);
}

}  // namespace
}  // namespace ph
