/*
 * Builds the same worlds at sizes 1, 1/128 and 1024, divides what comes out by the size and
 * expects the numbers of size 1. startAtSize() has to come first in each round: it sets `size`,
 * which the describing helpers and the tests read when they scale their lengths, and it makes the
 * scene. expectTheSame() holds that loop for tests that compare final poses; those that compare
 * queries, events or velocities write their own. Masses, times and angles stay as they are, so
 * inertia grows with the square of the size. The rolling test varies the radius instead and stays
 * at size 1.
 */
#include "physics/api/fields/PhForceField.h"
#include "physics/api/heightfield/PhHeightFieldShape.h"
#include "physics/api/joints/PhJointKinds.h"
#include "physics/api/wheels/PhWheelShape.h"
#include "tests/physics/api/meshes/MeshTest.h"
#include "tests/physics/support/HeightSamples.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

/// Worlds that differ in nothing but their size. As that is a power of two, even their rounding is the same.
class Sizes : public MeshTest {
protected:
    // 1 has to be first: its results are the ones that later rounds are compared with, at index 0
    // or in `ends`.
    static constexpr float kSizes[] = {1, 1.0f / 128, 1024};

    /// Starts a scene in which every length, speed and acceleration is `value` times what it usually is.
    void startAtSize(float value) {
        size = value;
        using enum PhParameter;
        // Lengths and speeds grow with the size, a squared speed and an energy with its square. At
        // 1024 the skin becomes 0.025 * 1024 = 25.6 and the squared sleep velocity 0.0225 * 1024 *
        // 1024, about 23593. The factors apply to the usual values and not to the current ones, so
        // going from one size to the next doesn't pile them up.
        for (const auto& [parameter, usual, power] : {std::tuple{kSkinWidth, 0.025f, 1},
                                                      {kBounceThreshold, -2.0f, 1},
                                                      {kSweepCacheMargin, 5.0f, 1},
                                                      {kContinuousCollisionEpsilon, 0.01f, 1},
                                                      {kDefaultSleepLinearVelocitySquared, 0.0225f, 2},
                                                      {kDefaultSleepEnergy, 0.005f, 2}}) {
            sdk.setParameter(parameter, usual * (power == 1 ? size : size * size));
        }
        SceneDescriptor desc = describeSceneWithoutGround();
        desc.gravity = desc.gravity * size;
        scene = sdk.createScene(desc);
        // Friction is a ratio of forces and has no size.
        scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    }

    MeshData atSize(MeshData data) const {
        for (PhVec3& vertex : data.vertices) vertex = vertex * size;
        return data;
    }

    /// One of every kind, each about 0.8 across, and small ones that lie deeper than they are high.
    std::vector<std::unique_ptr<PhShapeDesc>> describeBodies() {
        std::vector<std::unique_ptr<PhShapeDesc>> shapes;
        shapes.push_back(std::make_unique<PhSphereShapeDesc>(0.4f * size));
        shapes.push_back(std::make_unique<PhCapsuleShapeDesc>(0.3f * size, 0.4f * size));
        shapes.push_back(std::make_unique<PhBoxShapeDesc>(PhVec3(0.4f, 0.2f, 0.3f) * size));
        shapes.push_back(std::make_unique<PhConvexShapeDesc>(makeHull(atSize(icosahedron(0.4f)))));
        // This ball is 0.04 high, while two skins of 0.025 make 0.05.
        shapes.push_back(std::make_unique<PhSphereShapeDesc>(0.02f * size));
        shapes.push_back(std::make_unique<PhCapsuleShapeDesc>(0.02f * size, 0.1f * size));
        return shapes;
    }

    // Rounds to multiples of 1/128 from -0.5 to 0.5. Floats hold these exactly, and so do the
    // whole-number samples of the height field, which gives the meshes and the field the very same
    // hills.
    static float hillsAt(float x, float z) { return std::round(64 * std::sin(x) * std::cos(z)) / 128; }
    static float flatAt(float, float) { return 0.5f; }

    /// Each covers 0 to 16 along x and z, at heights of up to 0.5.
    std::vector<std::unique_ptr<PhShapeDesc>> describeGrounds(float (*heightAt)(float x, float z) = hillsAt) {
        const MeshData hills = atSize(gridMesh(16, 1, heightAt));
        std::vector<std::unique_ptr<PhShapeDesc>> shapes;
        shapes.push_back(std::make_unique<PhPlaneShapeDesc>());
        shapes.push_back(std::make_unique<PhBoxShapeDesc>(PhVec3(16, 0.5f, 16) * size));
        shapes.push_back(std::make_unique<PhConvexShapeDesc>(makeHull(atSize(boxMesh({16, 0.5f, 16})))));
        shapes.push_back(std::make_unique<PhTriangleMeshShapeDesc>(makeMesh(hills)));
        TriangleMeshCookDesc terrain = describeGround(hills, Ground::kHeightFieldMesh);
        // The vertices of `hills` are scaled already; this extent is a length of its own and has
        // to follow.
        terrain.heightFieldVerticalExtent *= size;
        shapes.push_back(std::make_unique<PhTriangleMeshShapeDesc>(makeMesh(terrain)));

        HeightSamples samples(17, 17);
        // The row is x and the column is z: i = 20 is row 1, column 3. There hillsAt(1, 3) is
        // -53/128, the sample becomes -53, and the heightScale of size / 128 turns it back into
        // the height at this size. The product is a whole number between -64 and 64, so the cast
        // loses nothing.
        for (uint32_t i = 0; i < 17 * 17; ++i)
            samples.samples[i].height = static_cast<int16_t>(128 * heightAt(float(i / 17), float(i % 17)));
        auto field = std::make_unique<PhHeightFieldShapeDesc>(sdk.createHeightField(samples.describe()));
        field->heightScale = size / 128;
        field->rowScale = field->columnScale = size;
        shapes.push_back(std::move(field));
        return shapes;
    }

    /// Runs the bodies that `populate` makes, in a scene of each size, and compares where and how they end.
    void expectTheSame(int steps, const std::function<std::vector<PhActor*>()>& populate) {
        std::vector<PhMat34> ends;
        for (const float value : kSizes) {
            startAtSize(value);
            const std::vector<PhActor*> actors = populate();
            run(steps);
            for (size_t i = 0; i < actors.size(); ++i) {
                PhMat34 end = actors[i]->getGlobalPose();
                end.t = end.t / size;
                if (value == 1) ends.push_back(end);
                EXPECT_THAT(end.t, IsNear(ends[i].t, 1e-3f)) << "body " << i << " at size " << size;
                EXPECT_THAT(end.M, IsNear(ends[i].M, 1e-3f)) << "body " << i << " at size " << size;
            }
        }
    }

    float size = 1;
};

TEST_F(Sizes, EveryShapeFallsOnEveryGroundAlike) {
    std::vector<std::vector<PhVec3>> ends;
    for (const float value : kSizes) {
        startAtSize(value);
        // This reference lasts until `ends` grows again, which happens at the start of the next
        // round, where it is taken anew.
        std::vector<PhVec3>& places = ends.emplace_back();
        const auto bodies = describeBodies();
        for (const auto& ground : describeGrounds()) {
            // Made anew for each ground, so that the same rotations are drawn at every size.
            RandomGeometry random;
            PhActor& floor = addStatic({}, *ground);
            std::vector<PhActor*> actors;
            for (size_t i = 0; i < 2 * bodies.size(); ++i) {
                // Twelve bodies, two of each description, in four columns and three rows: i = 5
                // starts at x = 6.3, z = 7.2. They are 2 and 3 apart, well clear of each other,
                // and over the part from 0 to 16 that all grounds cover.
                const PhVec3 start(4.3f + 2 * float(i % 4), 1.5f, 4.2f + 3 * float(i / 4));
                actors.push_back(&addBody(start * size, *bodies[i % bodies.size()]));
                actors.back()->setGlobalOrientation(random.rotation());
            }
            run(100);
            for (PhActor* actor : actors) {
                places.push_back(actor->getGlobalPosition() / size);
                // The deepest valley is at -0.5; anything below -0.6 has fallen through.
                EXPECT_GT(places.back().y, -0.6f) << int(ground->getType());
                scene->releaseActor(*actor);
            }
            scene->releaseActor(floor);
        }
    }
    for (size_t i = 0; i < ends[0].size(); ++i) {
        for (const size_t other : {1, 2}) EXPECT_THAT(ends[other][i], IsNear(ends[0][i], 1e-3f)) << i;
    }
}

TEST_F(Sizes, RoundThingsOfAnySizeRollDownEveryGround) {
    constexpr float kSlope = 0.17f;
    startAtSize(1);
    // Gravity leans by the slope's angle, so the grounds can stay level and be used as they are
    // described.
    scene->setGravity(PhVec3(std::sin(kSlope), -std::cos(kSlope), 0) * kGravity);
    for (const auto& ground : describeGrounds(flatAt)) {
        PhActor& floor = addStatic({}, *ground);
        const float top = ground->getType() == PhShapeType::kPlane ? 0 : 0.5f;
        for (const float radius : {0.5f, 0.1f, 0.05f, 0.03f}) {
            const PhSphereShapeDesc ball(radius);
            const PhCapsuleShapeDesc can(radius, 4 * radius);
            for (const PhShapeDesc* shape :
                 {static_cast<const PhShapeDesc*>(&ball), static_cast<const PhShapeDesc*>(&can)}) {
                // Starts at resting depth, 0.05 into the ground, so that no bounce disturbs the
                // rolling. With radius 0.03 the centre is then 0.02 below the surface. A small
                // ball also spins fast: about 0.12 * kGravity / 0.03, or 4 * kGravity radians per
                // second, hence the high limit.
                PhActor& body = addBody({5, top + radius - 0.05f, 8.3f}, *shape, {.maxAngularVelocity = 1000});
                // A quarter turn about x lays the can's y axis along z, across the slope. It has
                // to come before the inertia about z is read.
                if (shape == &can) body.setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisX, kPi / 2)));
                const float inertia = body.getGlobalInertiaTensorVal()(2, 2) / square(radius);
                run(50);
                // Rolling without slipping divides the acceleration by 1 + I / (m r²), which is
                // 1.4 for a solid ball. Neither mass nor time appears here, so the formula counts
                // on a mass of 1 and on 50 steps making one second.
                EXPECT_NEAR(body.getLinearVelocity().x, kGravity * std::sin(kSlope) / (1 + inertia), 0.02f)
                    << "ground " << static_cast<int>(ground->getType()) << ", radius " << radius << ", can "
                    << (shape == &can);
                scene->releaseActor(body);
            }
        }
        scene->releaseActor(floor);
    }
}

TEST_F(Sizes, ABulletStopsAtAThinWallAndLeavesItAlike) {
    sdk.setParameter(PhParameter::kContinuousCollision, 1);
    std::vector<std::pair<PhVec3, PhVec3>> ends;
    for (const float value : kSizes) {
        startAtSize(value);
        // The wall's near face is at 5 - 0.02 = 4.98, so a cube of half width 0.1 has to stop with
        // its centre near 4.88. At 500 per second and 50 steps per second it would go 10 in one
        // step and pass the wall between two positions. The bounds of 4 and 4.9 below show that it
        // got there and did not get through.
        addStatic(kAxisX * (5 * size), PhTriangleMeshShapeDesc(makeMesh(atSize(boxMesh({0.02f, 9, 9})))));
        PhBoxShapeDesc cube(PhVec3(0.1f) * size);
        cube.ccdSkeleton = sdk.createCCDSkeleton(atSize(boxMesh(PhVec3(0.1f))).triangleDesc());
        // The 3 along z lets the bullet slide along the wall after the impact, so there is a
        // motion left to compare.
        const PhActor& bullet = addBody({}, cube, {.linearVelocity = PhVec3(500, 0, 3) * size});
        run(10);
        ends.emplace_back(bullet.getGlobalPosition() / size, bullet.getLinearVelocity() / size);
        EXPECT_THAT(ends.back().first, IsNear(ends[0].first, 1e-3f));
        EXPECT_THAT(ends.back().second, IsNear(ends[0].second, 1e-3f));
    }
    EXPECT_GT(ends[0].first.x, 4);
    EXPECT_LT(ends[0].first.x, 4.9f);
}

TEST_F(Sizes, EveryQueryFindsEveryShapeAlike) {
    std::vector<std::vector<float>> answers;
    for (const float value : kSizes) {
        startAtSize(value);
        std::vector<float>& found = answers.emplace_back();
        auto shapes = describeBodies();
        for (auto& ground : describeGrounds()) shapes.push_back(std::move(ground));
        shapes.push_back(std::make_unique<PhTriangleMeshShapeDesc>(makeMesh(atSize(sphereMesh(0.4f, 60, 120)))));
        shapes.push_back(std::make_unique<PhWheelShapeDesc>(
            PhWheelSettings{.radius = 0.4f * size, .suspensionTravel = 0.3f * size}));
        for (const auto& shape : shapes) {
            PhActor& actor = addStatic({}, *shape);
            RandomGeometry random(0.5f);
            for (int trial = 0; trial < 60; ++trial) {
                const PhVec3 target = random.point() * size;
                // Taking the y axis from a unit vector leaves no upward part, so the queries come
                // from above or from the side.
                const PhVec3 direction = (random.direction() - kAxisY).unit();
                const PhVec3 start = target - direction * (4 * size);
                // The way is twice the distance from start to target, so the target lies halfway:
                // a shape met right there would give a fraction of 0.5.
                const PhVec3 way = direction * (8 * size);

                PhRaycastHit ray;
                // A miss is -1, far from any distance or fraction, so a hit at one size and a miss
                // at another can't pass as nearly equal. Distances are divided by the size;
                // fractions and yes-or-no answers need no scaling.
                found.push_back(scene->raycastClosestShape({start, direction}, ray) ? ray.distance / size : -1);
                PhSweepQueryHit sweep;
                const PhBox box{start, PhVec3(0.1f, 0.2f, 0.15f) * size, random.rotation()};
                const PhCapsule capsule{{start, start + random.vector(-0.2f, 0.2f) * size}, 0.1f * size};
                found.push_back(scene->linearOBBSweep(box, way, PhSweepFlag::kAllShapes, {{&sweep, 1}}) ? sweep.fraction
                                                                                                        : -1);
                found.push_back(scene->linearCapsuleSweep(capsule, way, PhSweepFlag::kAllShapes, {{&sweep, 1}})
                                    ? sweep.fraction
                                    : -1);
                // Both volumes were placed at the start for their sweeps; this carries them to the
                // target for the overlaps.
                const PhMat34 toTarget{.t = target - start};
                found.push_back(scene->checkOverlapOBB(box.transformed(toTarget)));
                found.push_back(scene->checkOverlapCapsule(capsule.transformed(toTarget)));
                found.push_back(scene->checkOverlapSphere({target, 0.1f * size}));
            }
            scene->releaseActor(actor);
        }
    }
    // There are 14 shapes, 60 trials and 6 answers per trial, 5040 in all. This guards against a
    // comparison of nothing but misses.
    EXPECT_GT(std::ranges::count_if(answers[0], [](float answer) { return answer > 0; }), 1000);
    for (size_t i = 0; i < answers[0].size(); ++i) {
        for (const size_t other : {1, 2}) EXPECT_NEAR(answers[other][i], answers[0][i], 1e-4f) << i;
    }
}

TEST_F(Sizes, EveryJointHoldsAndGivesAlike) {
    expectTheSame(100, [this] {
        const PhBoxShapeDesc box(PhVec3(0.4f, 0.2f, 0.3f) * size);
        std::vector<PhActor*> links;
        // Each hangs one body from the world, and another from that.
        const auto addChain = [&](auto desc) {
            // Two links per chain make the chains 1 apart along z, which leaves 0.4 between boxes
            // that are 0.6 wide. The bodies sit at x = 0.5 and 1.5, their anchors at 0 and 1.
            const PhVec3 start = kAxisZ * (0.5f * float(links.size())) + PhVec3(0.5f, 0, 0);
            for (int i = 0; i < 2; ++i) {
                // Taken before the new body is added, as links.back() changes then.
                PhActor* former = i == 0 ? nullptr : links.back();
                links.push_back(&addBody((start + kAxisX * float(i)) * size, box));
                // `desc` is a copy, so these actors don't carry over when the caller goes on with
                // its description, as it does with `cage`.
                desc.actor = {former, links.back()};
                DynJointDescAnchorFromWorld(desc, (start + kAxisX * (float(i) - 0.5f)) * size);
                DynJointDescAxisFromWorld(desc, PhVec3(1, 2, 3));
                scene->createJoint(desc);
            }
        };
        addChain(PhPrismaticJointDesc());
        addChain(PhCylindricalJointDesc());
        addChain(PhPointOnLineJointDesc());
        addChain(PhPointInPlaneJointDesc());
        addChain(PhFixedJointDesc());

        PhRevoluteJointDesc hinge;
        // Limits on angles stay the same at every size; the distances of the rope and the cage
        // below are scaled.
        hinge.limit = {{-0.3f}, {0.3f}};
        hinge.flags = PhRevoluteFlag::kLimit;
        addChain(hinge);

        PhSphericalJointDesc ball;
        ball.swingLimit.value = 0.5f;
        ball.flags = PhSphericalFlag::kSwingLimit;
        addChain(ball);

        PhDistanceJointDesc rope;
        rope.maxDistance = 0.5f * size;
        rope.flags = PhDistanceFlag::kMaximum;
        addChain(rope);

        PhD6JointDesc cage;
        cage.xMotion = cage.yMotion = cage.zMotion = PhD6Motion::kLimited;
        cage.linearLimit.value = 0.5f * size;
        addChain(cage);
        cage.xMotion = cage.yMotion = cage.zMotion = PhD6Motion::kLocked;
        addChain(cage);
        return links;
    });
}

TEST_F(Sizes, EveryCarDrivesAlike) {
    expectTheSame(300, [this] {
        addStatic({}, PhPlaneShapeDesc());
        std::vector<PhActor*> cars;
        for (const PhWheelFlags flags : {PhWheelFlags(), PhWheelFlags(PhWheelFlag::kClampedFriction)}) {
            // Forces grow with the size, as mass times acceleration does. A spring's force does so
            // by its travel alone, so the suspension numbers below stay unscaled.
            const BodyDescriptor body{.massSpaceInertia = PhVec3(300) * square(size), .mass = 400, .wakeUpCounter = 99};
            PhWheelShapeDesc wheel({.radius = 0.4f * size,
                                    .suspensionTravel = 0.3f * size,
                                    .suspension = {10000, 1500},
                                    .wheelFlags = flags});
            wheel.lateralTireForceFunction.stiffnessFactor /= size;
            wheel.longitudalTireForceFunction.stiffnessFactor /= size;
            // Replaces both functions whole, along with the factors just divided, so it has to
            // come after the division.
            if (flags.any()) wheel.lateralTireForceFunction = wheel.longitudalTireForceFunction = {1, 1, 2, 0.8f, 0};
            // All four exist from the start, so the pointers collected below stay valid; adding
            // wheels one by one could move them.
            std::vector<PhWheelShapeDesc> wheels(4, wheel);
            std::vector<const PhShapeDesc*> shapes;
            for (int i = 0; i < 4; ++i) {
                // i = 0 and 1 are at z = -1 and run free; 2 and 3, at z = 1, are both driven and
                // steered.
                wheels[i].localPose.t = PhVec3(i % 2 ? 1.0f : -1.0f, 0, i / 2 ? 1.0f : -1.0f) * size;
                wheels[i].motorTorque = i / 2 ? 3.0f : 0.0f;
                wheels[i].steerAngle = i / 2 ? 0.1f : 0.0f;
                shapes.push_back(&wheels[i]);
            }
            const PhVec3 start(5 * float(cars.size()), 0.6f, 0);
            cars.push_back(
                scene->createActor({.globalPose = {.t = start * size}, .body = &body, .shapes = std::move(shapes)}));
        }
        return cars;
    });
}

TEST_F(Sizes, EveryForceFieldPushesAlike) {
    expectTheSame(50, [this] {
        // With gravity off, the fields are what sets the beads moving.
        scene->setGravity({});
        const PhSphereForceFieldShapeDesc ball(2 * size);
        const PhBoxForceFieldShapeDesc box(PhVec3(2 * size));
        const PhCapsuleForceFieldShapeDesc pill(size, 2 * size);
        const PhConvexForceFieldShapeDesc hull(makeHull(atSize(icosahedron(2))));
        const PhSphereShapeDesc bead(0.1f * size);
        std::vector<PhActor*> beads;
        RandomGeometry random;
        for (uint32_t coordinates = 0; coordinates < 4; ++coordinates) {
            for (const PhForceFieldShapeDesc* extent :
                 std::initializer_list<const PhForceFieldShapeDesc*>{&ball, &box, &pill, &hull}) {
                PhForceFieldDesc desc;
                // Five beads per field put the fields 5 apart. Their shapes reach 2 from the
                // centre, so 1 stays free between neighbours and no field pushes another's beads.
                desc.pose.t = kAxisX * (float(beads.size()) * size);
                desc.coordinates = PhForceFieldCoordinates{coordinates};
                desc.includeGroupShapes = {extent};
                // The constant is an acceleration and grows with the size. The multiplier turns a
                // position into an acceleration, both of which grow, so it stays. The linear
                // falloff is multiplied by a distance and has to shrink.
                desc.kernel = scene->createForceFieldLinearKernel({.constant = PhVec3(3, 2, 1) * size,
                                                                   .positionMultiplier = PhMat33(),
                                                                   .torusRadius = size,
                                                                   .falloffLinear = kAxisX / size});
                scene->createForceField(desc);
                for (int i = 0; i < 5; ++i) beads.push_back(&addBody(desc.pose.t + random.vector(-1, 1) * size, bead));
            }
        }
        return beads;
    });
}

TEST_F(Sizes, EveryTriggerFiresAlike) {
    using Event = std::tuple<int, PhTriggerStatus, PhShapeType, PhShapeType>;
    std::vector<std::vector<Event>> events;
    for (const float value : kSizes) {
        startAtSize(value);
        std::vector<Event>& fired = events.emplace_back();
        int step = 0;
        // Set anew in each round, because it holds references to that round's `fired` and `step`.
        listener.onTrigger = [&](PhShape& trigger, PhShape& other, PhTriggerStatus status) {
            if (status != PhTriggerStatus::kStay) fired.emplace_back(step, status, trigger.getType(), other.getType());
        };
        auto zones = describeBodies();
        for (auto& ground : describeGrounds()) zones.push_back(std::move(ground));
        const auto bodies = describeBodies();
        for (const auto& zone : zones) {
            zone->shapeFlags.set(PhShapeFlag::kTrigger);
            PhActor& area = addStatic({}, *zone);
            RandomGeometry random(0.5f);
            std::vector<PhActor*> visitors;
            for (size_t i = 0; i < 4 * bodies.size(); ++i) {
                // Visitors start 3 above the zones' middle and fall into or past them.
                visitors.push_back(&addBody((random.point() + kAxisY * 3) * size, *bodies[i % bodies.size()]));
                visitors.back()->setGlobalOrientation(random.rotation());
            }
            // Runs 59 steps per zone: the first zone has numbers 0 to 58, and the extra increment
            // goes on to 60. Events raised by the releases below would thus carry the next zone's
            // first number, not the last one of this zone.
            for (; step % 60 != 59; ++step) run(1);
            ++step;
            for (PhActor* visitor : visitors) scene->releaseActor(*visitor);
            scene->releaseActor(area);
        }
        std::ranges::sort(fired);  // Those of one step come in any order.
        // Step numbers have to match exactly, so a trigger that fires even one step later at
        // another size fails.
        EXPECT_EQ(fired, events[0]);
    }
    EXPECT_GT(events[0].size(), 100u);
}

}  // namespace
}  // namespace ph::test
