/*
 * Plays out small scenes of mechanics and compares them with what the formulas of physics predict:
 * falling, resting, sliding, bouncing, stacking, and being carried or struck by kinematic actors.
 * A typical test sets the friction or restitution of material 0, adds bodies, lets them settle for
 * some steps, acts on them, and then checks speed, place or sleep within a tolerance. Loops repeat
 * a scene with other masses, speeds, step lengths and kinds of friction, and either release the
 * actors or keep them far apart, so that the rounds do not touch each other. Boxes are described
 * by half extents, and resting bodies are often placed 0.05 deep in their support, close to where
 * the solver leaves them.
 */
#include "physics/api/joints/PhJointKinds.h"
#include "tests/physics/api/PhysicsTest.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

using Mechanics = PhysicsTest;

TEST_F(Mechanics, FreeFallDropsAsSemiImplicitEulerPredictsWhateverTheMass) {
    // The mass also serves as the x position, which keeps the two balls far apart.
    for (const auto& [dt, steps, mass] : {std::tuple{0.02f, 50, 1.0f}, {1.0f / 60, 120, 500.0f}}) {
        const PhActor& ball = addBody({mass, 100, 0}, kUnitBall, {.mass = mass});
        run(steps, dt);
        EXPECT_NEAR(ball.getLinearVelocity().y, -kGravity * dt * steps, 1e-3f);
        // The velocity is updated before the position, so n steps add up to g dt² n (n + 1) / 2.
        // For 50 steps of 0.02 s that is 0.51 g, not the 0.5 g of the exact curve.
        EXPECT_NEAR(100 - ball.getGlobalPosition().y, kGravity * dt * dt * steps * (steps + 1) / 2, 1e-3f);
    }
}

TEST_F(Mechanics, DampingEndsAFallAtTheSpeedAtWhichItBearsTheWeight) {
    // With the largest value, damping times step length is 20. A scheme that simply subtracted
    // that share of the speed would overshoot and grow, so the damping has to stay stable for long
    // steps.
    for (const float damping : {2.0f, 10.0f, 45.0f, 1000.0f}) {
        const PhActor& feather = addBody({damping, 100, 0}, kUnitBall, {.linearDamping = damping});
        run(200);
        // At the final speed the damping takes away what gravity adds, so v = g / damping. The
        // slowest case, 2, has 4 s to get there, which leaves e^-8 of the difference.
        EXPECT_NEAR(feather.getLinearVelocity().y, -kGravity / damping, 0.01f) << damping;
    }
}

TEST_F(Mechanics, EveryKindOfShapeComesToRestOnEveryKindOfSupport) {
    PhCapsuleShapeDesc log(0.5f, 2);
    // A capsule stands along y, so the quarter turn about z lays it down. It then rests at the
    // same height as the box and the ball.
    log.localPose.M = PhMat33(PhQuat::fromAxisAngle(kAxisZ, kPi / 2));
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});

    float z = 0;
    for (const PhShapeDesc* shape : std::initializer_list<const PhShapeDesc*>{&kUnitBox, &kUnitBall, &log}) {
        z += 10;
        addStatic({10, 1, z}, PhBoxShapeDesc({3, 1, 3}));
        addKinematic({20, 1, z}, PhBoxShapeDesc({3, 1, 3}));
        // Three supports for each shape: the ground at height 0, and the tops of the static and
        // the kinematic box, both at 1 + 1 = 2. The body falls onto them from about one unit up.
        for (const auto& [x, floor] : {std::pair{0.0f, 0.0f}, {10, 2}, {20, 2}}) {
            const PhActor& body = addBody({x, floor + 1.5f, z}, *shape);
            run(150);
            EXPECT_THAT(body.getGlobalPosition(), IsNear({x, floor + kRestHeight, z}, 0.03f));
            EXPECT_TRUE(body.isSleeping()) << x << ' ' << z;
        }
    }
}

TEST_F(Mechanics, AThinBeamThatLandsOnTheEdgesOfTwoRailsComesToRestOnThem) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    RandomGeometry random;
    const auto turn = [&](const PhVec3& axis) {
        return PhMat33(PhQuat::fromAxisAngle(axis, random.between(0.1f, 1.5f)));
    };
    const PhBoxShapeDesc rail({6, 0.1f, 0.1f});
    std::vector<const PhActor*> beams;
    // Thirty independent copies, each with other random turns, so that edge meets edge at many
    // angles.
    for (float z = 0; z < 300; z += 10) {
        for (const float side : {-1.0f, 1.0f}) {
            scene->createActor({.globalPose = {turn(kAxisX), {0, 5, z + side}}, .shapes = {&rail}});
        }
        // The beam runs along z and crosses both rails, which run along x. It starts just above
        // them and is turned about its own length.
        PhActor& beam = addBody({0, 5.3f, z}, PhBoxShapeDesc({0.1f, 0.1f, 3}));
        beam.setGlobalOrientation(turn(kAxisZ));
        beams.push_back(&beam);
    }
    run(200);
    for (const PhActor* beam : beams) {
        // Depending on the turns, rail and beam each reach 0.1 to 0.14 from their middle, so the
        // beam settles between about 5.2 and 5.28.
        EXPECT_NEAR(beam->getGlobalPosition().y, 5.2f, 0.1f);
        EXPECT_TRUE(beam->isSleeping());
    }
}

TEST_F(Mechanics, ABallRisesToTheSquareOfItsRestitutionTimesItsDrop) {
    scene->getMaterialFromIndex(0)->setRestitution(0.8f);
    const PhActor& ball = addBody({0, 10.5f, 0}, kUnitBall);
    // The ball starts with no speed, so one step has to run before the test for falling makes
    // sense. The first loop ends at the bounce and the second at the top of the rise.
    do {
        run(1, 0.005f);
    } while (ball.getLinearVelocity().y < 0);
    while (ball.getLinearVelocity().y > 0) run(1, 0.005f);
    // Leaving the ground with 0.8 of the speed means rising to 0.64 of the drop. The drop is 10,
    // measured from the lowest point of the ball, so it rises by 6.4.
    EXPECT_NEAR(ball.getGlobalPosition().y - 0.5f, 0.8f * 0.8f * 10, 0.15f);
}

TEST_F(Mechanics, AnElasticBallKeepsItsHeight) {
    scene->getMaterialFromIndex(0)->setRestitution(1);
    const PhActor& ball = addBody({0, 2.5f, 0}, kUnitBall);
    PhActor& other = addBody({5, 2.5f, 0}, kUnitBall);
    other.raiseActorFlag(PhActorFlag::kPerPointFriction);
    // Thirty seconds of bouncing, in which even a small gain or loss at each bounce would add up.
    run(1500);
    PhVec3 tops;
    // A bounce of 2 m lasts 4 / sqrt(g) seconds, less than the two seconds watched here, so the
    // highest point seen is a real top.
    for (int step = 0; step < 100; ++step) {
        run(1);
        tops = maximum(tops, {ball.getGlobalPosition().y, other.getGlobalPosition().y, 0});
    }
    EXPECT_THAT(tops, IsNear({2.5f, 2.5f, 0}, 0.05f));
}

TEST_F(Mechanics, ABodyThatIsLetGoOnAGentleSlopeSetsOff) {
    const PhMat33 slope(PhQuat::fromAxisAngle(kAxisZ, -0.02f));
    const PhBoxShapeDesc ramp({50, 0.5f, 50});
    scene->createActor({.globalPose = {slope, {0, 100, 0}}, .shapes = {&ramp}});
    // The middle is 0.95 from that of the ramp along its normal: half the ramp's 1 plus 0.45. The
    // factor of 9 on z and the like keep the bodies in separate lanes.
    const PhActor& box = addBody(slope * PhVec3(0, 0.95f, 0) + kAxisY * 100, kUnitBox);
    const PhActor& ball = addBody(slope * PhVec3(0, 0.95f, 9) + kAxisY * 100, kUnitBall);
    // Two that touch each other.
    const PhActor& left = addBody(slope * PhVec3(0, 0.95f, 12) + kAxisY * 100, kUnitBall);
    const PhActor& right = addBody(slope * PhVec3(0, 0.95f, 12.98f) + kAxisY * 100, kUnitBall);
    run(100);
    // After two seconds on a slope of 0.02 the speed must be 0.02 g * 2, also for the balls, which
    // would be slower if friction made them roll. The bodies gain only 0.0004 g in a step at
    // first, so they must not be taken for resting ones and put to sleep.
    for (const PhActor* body : {&box, &ball, &left, &right})
        EXPECT_NEAR(body->getLinearVelocity().length(), 0.02f * kGravity * 2, 0.01f);
}

TEST_F(Mechanics, ABodyThatIsKnockedNearlyOverFallsOrStandsUprightAgain) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    addKinematic({0, -0.5f, 150}, PhBoxShapeDesc({50, 1, 200}));
    const PhBoxShapeDesc pillar({0.5f, 3, 0.5f});
    std::vector<const PhActor*> pillars;
    for (int i = 0; i < 100; ++i) {
        const float speed = 0.01f * static_cast<float>(i);
        // The spin of -speed / 3 cancels the speed at the foot, which is 3 below the centre, so
        // the pillar tips about its base instead of sliding. The speeds run from 0 to 0.99 to
        // cover both outcomes.
        pillars.push_back(&addBody({0, 3.45f, 3.0f * static_cast<float>(i)}, pillar,
                                   {.linearVelocity = {speed, 0, 0}, .angularVelocity = {0, 0, -speed / 3}}));
    }
    run(500);
    // A few may balance on their edge.
    for (const PhActor* body : pillars) {
        // Upright, the centre rests near 3.45. Balanced on a lower edge it is at sqrt(3² + 0.5²) +
        // 0.45 = 3.49. A height between the two means that the pillar has stopped halfway, leaning
        // on nothing.
        const float height = body->getGlobalPosition().y;
        EXPECT_TRUE(height < 3.46f || height > 3.49f) << height;
    }
}

TEST_F(Mechanics, ASlidingBallEndsUpRollingAtFiveSeventhsOfItsSpeed) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.4f, .staticFriction = 0.4f});
    PhSphereShapeDesc big(5);
    const PhActor& ball = addBody({0, 4.95f, 0}, big, {.linearVelocity = {7, 0, 0}});
    run(100);
    // Friction slows the ball and spins it up until its lowest point stands still, which for a
    // solid sphere happens at 5 / 7 of the speed, whatever the friction is. So 7 becomes 5, and
    // the next line checks that the point on the ground no longer slips.
    EXPECT_NEAR(ball.getLinearVelocity().x, 5, 0.1f);
    EXPECT_NEAR(ball.getPointVelocity({ball.getGlobalPosition().x, 0, 0}).x, 0, 0.1f);
}

TEST_F(Mechanics, CollisionsKeepMomentumAndAddNoEnergy) {
    scene->setGravity({});
    scene->getMaterialFromIndex(0)->loadFromDesc(
        {.dynamicFriction = 0.3f, .staticFriction = 0.3f, .restitution = 0.3f});
    const PhCapsuleShapeDesc capsule(0.3f, 0.6f);
    const std::array<const PhShapeDesc*, 3> shapes{&kUnitBox, &kUnitBall, &capsule};
    RandomGeometry random;
    std::vector<PhActor*> bodies;
    for (int i = 0; i < 27; ++i) {
        // The index is split into three digits of -1, 0 and 1, a grid of 3 x 3 x 3 with a spacing
        // of 2.5. Taking the offset from the velocity sends the bodies towards the middle, where
        // they meet.
        const PhVec3 offset = PhVec3(i % 3 - 1, i / 3 % 3 - 1, i / 9 - 1) * 2.5f;
        const BodyDescriptor body{.mass = random.between(1, 5), .linearVelocity = random.vector(-0.5f, 0.5f) - offset};
        bodies.push_back(&addBody(offset + kAxisY * 100, *shapes[random.below(3)], body));
        bodies.back()->setGlobalOrientation(random.rotation());
        // A body that fell asleep would lose its momentum, and the sums would no longer have to
        // agree.
        bodies.back()->wakeUp(100);
    }
    // Adds up momentum and energy at the time of the call, so the same code gives the values
    // before and after.
    const auto totals = [&bodies] {
        std::pair<PhVec3, float> sum;
        for (const PhActor* body : bodies) {
            sum.first += body->getLinearMomentumVal();
            sum.second += body->computeKineticEnergy();
        }
        return sum;
    };

    const auto [momentum, energy] = totals();
    run(100);
    EXPECT_THAT(totals().first, IsNear(momentum, 1e-2f));
    // The bodies must have lost at least 30 percent of the energy. This also shows that they did
    // collide, which the unchanged momentum alone would not.
    EXPECT_LT(totals().second, 0.7f * energy);
}

TEST_F(Mechanics, ABallThatIsHitFromTheSideLeavesAlongTheLineOfTheirFirstTouch) {
    scene->setGravity({});
    scene->getMaterialFromIndex(0)->setRestitution(1);
    float height = 0;
    for (const float speed : {5.0f, 20.0f, 60.0f}) {
        for (const float degrees : {25.0f, 50.0f}) {
            for (const float partOfStep : {0.0f, 0.35f, 0.65f, 0.95f}) {
                SCOPED_TRACE(testing::Message() << speed << " m/s, " << degrees << " degrees, " << partOfStep);
                const float angle = degrees * kPi / 180;
                const PhVec3 velocity = PhVec3(std::cos(angle), 0, std::sin(angle)) * speed;
                // This is where the centre of the cue is when the balls first touch: one unit,
                // twice the radius, from the target's centre. Raising the height each time gives
                // every pair a level of its own.
                const PhVec3 touch(-1, height += 5, 0);
                const PhActor& target = addBody(touch + kAxisX, kUnitBall);
                // The cue starts 3 steps and a fraction before the touch, so the touch falls
                // inside a step. At 60 m/s one step covers 1.2 m, more than a ball's width, so
                // testing only the places at the end of steps would miss it or get the wrong line.
                const PhActor& cue =
                    addBody(touch - velocity * (kDt * (3 + partOfStep)), kUnitBall, {.linearVelocity = velocity});
                run(20);
                // Between equal masses without loss or friction, the target takes the whole speed
                // along the line of centres, which is x, and the cue keeps the rest.
                EXPECT_THAT(target.getLinearVelocity(), IsNear(PhVec3(velocity.x, 0, 0), 0.01f * speed));
                EXPECT_THAT(cue.getLinearVelocity(), IsNear(PhVec3(0, 0, velocity.z), 0.01f * speed));
                EXPECT_THAT(target.getAngularVelocity(), IsNear(PhVec3(), 0.01f));
            }
        }
    }

    // Friction drags both sideways and spins them alike.
    constexpr float kFriction = 0.1f;
    scene->getMaterialFromIndex(0)->loadFromDesc(
        {.dynamicFriction = kFriction, .staticFriction = kFriction, .restitution = 1});
    const PhActor& dragged = addBody({0, height += 5, 0}, kUnitBall, {.maxAngularVelocity = 100});
    // From (-2.2, -1.2) at 20 m/s along x and z, the striker is at (-1, 0) after 0.06 s, three
    // steps, and then touches along x.
    const PhActor& striker =
        addBody({-2.2f, height, -1.2f}, kUnitBall, {.linearVelocity = {20, 0, 20}, .maxAngularVelocity = 100});
    run(20);
    // The hit along x carries an impulse of 20 per unit of mass, so friction can add 20 * 0.1 = 2
    // sideways.
    EXPECT_THAT(dragged.getLinearVelocity(), IsNear(PhVec3(20, 0, 20 * kFriction), 0.1f));
    for (const PhActor* ball : {&dragged, &striker}) {
        // The sideways 2 at a radius of 0.5, divided by a moment of 0.4 * 0.25 = 0.1, gives a spin
        // of 10. Its sense is the same for both, because the impulse and the arm are both reversed
        // on the other ball. The raised limit of 100 leaves room for it.
        EXPECT_THAT(ball->getAngularVelocity(), IsNear(PhVec3(0, 100 * kFriction, 0), 0.1f));
    }

    // A ball whose centre gets past the other's in one step is still behind it.
    scene->getMaterialFromIndex(0)->setRestitution(0);
    const PhActor& target = addBody({0, height += 5, 0}, kUnitBall);
    // At 1.2 per step the cue would be at -2.3, -1.1 and then 0.1, beyond the middle of the
    // target. Pushed out by the nearest side it would end up in front; the check at the end wants
    // it one unit behind.
    const PhActor& cue = addBody({-3.5f, height, 0}, kUnitBall, {.linearVelocity = {60, 0, 0}});
    run(100);
    EXPECT_NEAR(target.getGlobalPosition().x - cue.getGlobalPosition().x, 1, 0.1f);
}

TEST_F(Mechanics, AFistThatIsSwungStrikesABallAlongTheLineOfTheirFirstTouch) {
    scene->setGravity({});
    scene->getMaterialFromIndex(0)->setRestitution(1);
    constexpr float kSpin = 6;
    // The direction from the fist to the ball at the touch. It has length 1, which is the sum of
    // the two radii.
    const PhVec3 line(-0.6f, 0, -0.8f);
    PhSphereShapeDesc fist(0.5f);
    fist.localPose.t = kAxisX * 3;
    float height = 0;
    for (const float partOfStep : {0.0f, 0.35f, 0.65f, 0.95f}) {
        height += 5;
        const PhActor& target = addBody(fist.localPose.t + line + kAxisY * height, kUnitBall);
        PhActor& arm =
            addBody(kAxisY * height, fist, {.massSpaceInertia = PhVec3(10), .angularVelocity = kAxisY * kSpin});
        // The arm starts turned back by the angle that it covers in 3 steps and a fraction, so
        // that it points along x at the moment of the touch. The fist moves on a circle at 3 * 6 =
        // 18 m/s.
        arm.setGlobalOrientationQuat(PhQuat::fromAxisAngle(kAxisY, -kSpin * kDt * (3 + partOfStep)));
        run(20);
        // Without friction the ball leaves along the line of centres, not along the path of the
        // fist, which goes towards -z at that moment.
        EXPECT_THAT(target.getLinearVelocity().unit(), IsNear(line, 0.02f)) << partOfStep;
    }
}

TEST_F(Mechanics, ABodyOnACatapultFliesOnWhenItsArmStops) {
    PhBoxShapeDesc beam({2, 0.05f, 0.5f});
    // Puts the actor's origin at one end of the beam, so a turn of the actor swings the beam like
    // an arm on a hinge.
    beam.localPose.t.x = 2;
    for (const PhVec3& size : {PhVec3(0.5f, 0.05f, 0.5f), PhVec3(0.1f, 0.05f, 0.6f), PhVec3(0.25f)}) {
        for (const float speed : {3.0f, 4.0f, 5.0f, 6.0f, 7.0f}) {
            PhActor& arm = addKinematic({0, 5, 0}, beam);
            PhActor& load = addBody({3.3f, 5.05f + size.y, 0}, PhBoxShapeDesc(size));
            run(20);
            float angle = 0;
            // The arm reaches its full pace in ten steps and then turns until 0.8 radians. After
            // that no more moves are given and it stands still.
            for (float pace = 0; angle < 0.8f; angle += pace * kDt) {
                pace = std::min(pace + speed / 10, speed);
                arm.moveGlobalOrientationQuat(PhQuat::fromAxisAngle(kAxisZ, angle));
                run(1);
            }
            run(5);
            // The load sits 3.3 from the hinge and is thrown at up to 3.3 times the arm's pace. If
            // the stopping arm held it back through their contact, it would be slower than 3 times
            // the pace.
            EXPECT_GT(load.getLinearVelocity().length(), 3 * speed) << size.x << " " << speed;
            scene->releaseActor(load);
            scene->releaseActor(arm);
        }
    }
}

TEST_F(Mechanics, WallsPyramidsAndTowersStandAndFallAsleepWhetherTheirCratesTouchOrNot) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    // A row one crate shorter than its neighbour is shifted by half a spacing, because each row is
    // centred by its count. So the crates of the wall and the pyramid each straddle a joint below.
    constexpr auto kWall = [](int row) { return 12 - row % 2; };
    constexpr auto kPyramid = [](int row) { return 30 - row; };
    constexpr auto kTower = [](int) { return 1; };
    const std::tuple<const char*, int, int (*)(int)> piles[] = {
        {"wall", 20, kWall}, {"pyramid", 30, kPyramid}, {"tower", 8, kTower}};
    for (const auto& [what, rowCount, countCrates] : piles) {
        // A spacing of 1 makes neighbours in a row touch, and 1.1 leaves gaps, so that the crates
        // only push on those above and below.
        for (const float spacing : {1.0f, 1.1f}) {
            std::vector<std::pair<PhActor*, PhVec3>> crates;
            for (int row = 0; row < rowCount; ++row) {
                const int count = countCrates(row);
                for (int i = 0; i < count; ++i) {
                    const PhVec3 place((i - count / 2.0f) * spacing, 0.5f + row, 0);
                    crates.emplace_back(&addBody(place, kUnitBox), place);
                }
            }
            const auto isAsleep = [](const auto& crate) { return crate.first->isSleeping(); };
            // Stops as soon as the pile sleeps and gives up after 1500 steps. The checks below
            // then name the crates that are still awake.
            for (int step = 0; step < 1500 && !std::ranges::all_of(crates, isAsleep); ++step) run(1);
            for (const auto& [crate, place] : crates) {
                EXPECT_TRUE(crate->isSleeping()) << what << ' ' << spacing << place;
                EXPECT_NEAR(crate->getGlobalPosition().x, place.x, 0.3f) << what << ' ' << spacing << place;
                scene->releaseActor(*crate);
            }
        }
    }
}

TEST_F(Mechanics, TowersOfTwentyCratesStandAndFallAsleepAtAnyRate) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    for (const int rate : {30, 50, 120}) {
        RandomGeometry random;
        std::vector<PhActor*> crates;
        for (int tower = 0; tower < 20; ++tower) {
            for (int i = 0; i < 20; ++i) {
                const float aside = random.between(-0.02f, 0.02f);
                // The crates are 2 high but only 1.95 apart, so they start slightly pressed
                // together, and up to 0.02 off the line.
                crates.push_back(&addBody({9.0f * tower + aside, 0.95f + 1.95f * i, random.between(-0.02f, 0.02f)},
                                          PhBoxShapeDesc(PhVec3(1))));
            }
        }
        // Ten seconds at each rate, so the number of steps changes and the time to settle does
        // not.
        run(10 * rate, 1.0f / rate);
        EXPECT_EQ(std::ranges::count_if(crates, &PhActor::isSleeping), std::ssize(crates)) << rate;
        for (PhActor* crate : crates) scene->releaseActor(*crate);
    }
}

TEST_F(Mechanics, AHeavyLoadThatIsDroppedOnLightCratesStaysThere) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    // The two hard cases are a thousandfold load on two crates and a hundredfold one on four at a
    // finer step.
    for (const auto& [rate, lightOnes, mass] : {std::tuple{50, 2, 1000.0f}, {120, 4, 100.0f}}) {
        RandomGeometry random;
        std::vector<PhActor*> crates;
        int lostCount = 0;
        for (int tower = 0; tower < 100; ++tower) {
            const PhVec3 place(8.0f * (tower % 10), 0.45f, 8.0f * (tower / 10));
            for (int i = 0; i < lightOnes; ++i) {
                const PhVec3 aside(random.between(-0.03f, 0.03f), 0.95f * i, random.between(-0.03f, 0.03f));
                crates.push_back(&addBody(place + aside, kUnitBox));
            }
            // The heavy crate starts 0.5 above the height where it should rest.
            crates.push_back(&addBody(place + kAxisY * (0.95f * lightOnes + 0.5f), kUnitBox, {.mass = mass}));
        }
        run(10 * rate, 1.0f / rate);
        const float height = 0.45f + 0.95f * lightOnes;
        for (PhActor* crate : crates) {
            // Only the heavy crates weigh more than 1, so the light ones are not counted. For two
            // light crates the heavy one belongs at 0.45 + 2 * 0.95 = 2.35, and it is lost if it
            // is more than 0.15 from there.
            lostCount += crate->getMass() > 1 && std::fabs(crate->getGlobalPosition().y - height) > 0.15f;
            scene->releaseActor(*crate);
        }
        EXPECT_LE(lostCount, 2) << mass << " kg on " << lightOnes;  // Chance decides about a few.
    }
}

TEST_F(Mechanics, WallsAndTowersOfSmallBricksStandAndBearAChain) {
    constexpr int kRows = 10;
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.4f, .staticFriction = 0.4f});
    for (const float height : {0.1f, 0.2f, 0.3f}) {
        // A whole brick is twice as long as it is high, and a half one is a cube.
        const PhBoxShapeDesc half(PhVec3(height / 2));
        const PhBoxShapeDesc whole({height, height / 2, height / 2});
        std::vector<std::pair<const PhActor*, PhVec3>> bricks;
        // Takes x and the row in units of the brick's height and remembers where the brick was
        // put, for the comparison later. The z offset grows with the height, so the walls of
        // different sizes stand apart.
        const auto add = [&](float x, int row, float z, const PhBoxShapeDesc& shape) {
            const PhVec3 place(x * height, (row + 0.5f) * height, 100 * height + z);
            bricks.emplace_back(&addBody(place, shape), place);
        };
        for (int row = 0; row < kRows; ++row) {
            // A single column of cubes beside the wall, with nothing to hold it sideways.
            add(0, row, 5, half);
            const bool isOdd = row % 2 != 0;
            // Even rows have 8 whole bricks at 0, 2 ... 14. Odd ones have 7 at 1, 3 ... 13, and a
            // half brick at each end fills them up to the same length from -1 to 15.
            for (int i = 0; i < 8 - isOdd; ++i) add(2.0f * i + isOdd, row, 0, whole);
            if (!isOdd) continue;
            add(-0.5f, row, 0, half);
            add(14.5f, row, 0, half);
        }
        // Used twice, so the places are compared with the original ones and drift from the first
        // round counts in the second. Only sideways drift is checked, as the bricks sink a little
        // into each other.
        const auto expectToStand = [&](const char* what) {
            run(500);
            for (const auto& [brick, place] : bricks) {
                const PhVec3 way = brick->getGlobalPosition() - place;
                ASSERT_LT(std::hypot(way.x, way.z), height / 2) << what << ' ' << height << " at " << place.y;
                ASSERT_TRUE(brick->isSleeping()) << what << ' ' << height << " at " << place.y;
            }
        };
        expectToStand("alone");

        // The two links lie on the finished wall at 5 and 7 heights along x and meet end to end at
        // 6, where the joint ties them together. They are not in the list of bricks, so only the
        // wall below them is checked.
        const PhVec3 top(6 * height, (kRows + 0.5f) * height, 100 * height);
        PhSphericalJointDesc joint;
        joint.actor = {&addBody(top - PhVec3(height, 0, 0), whole), &addBody(top + PhVec3(height, 0, 0), whole)};
        DynJointDescAnchorFromWorld(joint, top);
        scene->createJoint(joint);
        expectToStand("under a chain");
    }
}

TEST_F(Mechanics, BlocksThatAreStackedCarelesslyFallAsleep) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    for (const float height : {0.15f, 0.3f}) {
        for (int count = 5; count <= 8; ++count) {
            const PhBoxShapeDesc block({0.3f, height, 0.3f});
            const PhVec3 place(5.0f * count, height, 10 * height);
            const PhActor* top = nullptr;
            // The sideways shift repeats 0, 0.02, 0.04, so each block sits a little off the one
            // below. After the loop the pointer is left at the uppermost block.
            for (int i = 0; i < count; ++i) top = &addBody(place + PhVec3(0.02f * (i % 3), 2 * height * i, 0), block);
            run(600, 1.0f / 60);
            EXPECT_TRUE(top->isSleeping()) << count << " of " << height;
        }
    }
    std::vector<const PhActor*> tops;
    for (int tower = 0; tower < 40; ++tower) {
        for (int i = 0; i < 5 + tower % 4; ++i) {
            // The remainders spread the crates by up to 0.05 along x and 0.048 along z in a fixed
            // pattern, which is the same in each run.
            const float x = 0.025f * ((7 * tower + 3 * i * i) % 5 - 2);
            const float z = 0.016f * ((5 * tower + 2 * i * i) % 7 - 3);
            const PhActor& crate = addBody({5.0f * tower + x, 0.5f + i, z - 10}, kUnitBox);
            // Only the crates from the fifth one up are watched. If they sleep, what carries them
            // has come to rest.
            if (i >= 4) tops.push_back(&crate);
        }
    }
    run(600);
    for (const PhActor* top : tops) EXPECT_TRUE(top->isSleeping()) << top->getGlobalPosition().x;
}

TEST_F(Mechanics, LightBoxesCarryAHeavyOneAndAddNothingToItsMass) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    PhBoxShapeDesc ice({9, 0.5f, 2});
    // Friction between two materials is combined by the smaller value here, so the 0.5 of the
    // crates does not count against the ice and the pile can be pushed without drag.
    ice.materialIndex = scene->createMaterial({.frictionCombineMode = PhCombineMode::kMin})->getMaterialIndex();
    const struct {
        float load;
        int lightOnes;
        float fall;
    } cases[] = {{20, 1, 0}, {50, 1, 0}, {1000, 1, 0}, {20, 3, 0}, {50, 1, 1}};
    // Each case gets a lane of its own, since the actors of the earlier ones stay in the scene.
    float z = 0;
    for (const auto& [load, lightOnes, fall] : cases) {
        SCOPED_TRACE(testing::Message() << load << " on " << lightOnes);
        PhActor& ground = addStatic({0, 0.5f, z += 10}, ice);
        PhVec3 forceOnGround;
        ground.setContactReportFlags({PhContactPairFlag::kTouch, PhContactPairFlag::kForces});
        // The callback adds to a variable of this round, so the reports are switched off again at
        // the end of the round, before that variable is gone.
        listener.onContact = [&](const PhContactPair& pair, PhContactPairFlags) {
            forceOnGround += pair.normalForceSum;
        };
        const PhActor& light = addBody({0, 1.45f, z}, kUnitBox);
        for (int i = 1; i < lightOnes; ++i) addBody({0, 1.45f + 0.95f * i, z}, kUnitBox);
        const float height = 1.45f + 0.95f * lightOnes;
        PhActor& heavy = addBody({0.1f, height + 0.05f + fall, z + 0.05f}, kUnitBox, {.mass = load});
        run(400);
        EXPECT_NEAR(heavy.getGlobalPosition().y, height, 0.05f);

        const float mass = load + lightOnes;
        const float start = heavy.getLinearVelocity().x;
        // Forgets the forces from settling, so that the sum covers just the 150 steps of pushing.
        forceOnGround = {};
        for (int step = 0; step < 150; ++step) {
            // A force equal to the total mass gives an acceleration of 1 if the pile moves as one,
            // so 150 steps of 0.02 s bring 3 m/s. Friction with the pushed box has to carry the
            // light ones along.
            heavy.addForce({mass, 0, 0});
            run(1);
        }
        EXPECT_NEAR(heavy.getLinearVelocity().x - start, 3, 0.05f);
        EXPECT_NEAR(light.getLinearVelocity().x, heavy.getLinearVelocity().x, lightOnes == 1 ? 0.03f : 0.4f);
        // The mean force over the 150 steps must be the weight of the whole pile. This fails if a
        // solver makes the lower boxes heavier in order to carry the load.
        EXPECT_NEAR(std::fabs(forceOnGround.y) / 150, mass * kGravity, 0.03f * mass * kGravity);
        ground.setContactReportFlags({});
    }
}

TEST_F(Mechanics, AHeavyCrateStaysOnALightPalletOnARamp) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    // The slope's tangent of 0.35 is below the friction of 0.5, so neither body has a reason to
    // slide, however heavy the load is.
    const PhMat33 slope(PhQuat::fromAxisAngle(kAxisZ, -std::atan(0.35f)));
    const PhBoxShapeDesc ramp({20, 0.5f, 50});
    scene->createActor({.globalPose = {slope, {0, 100, 0}}, .shapes = {&ramp}});
    float z = -40;
    for (const float load : {7.0f, 10.0f, 20.0f, 50.0f}) {
        // Places a box by its height along the ramp's normal and turns it to lie flat. The lane z
        // is captured by reference, so it must be advanced before the calls.
        const auto put = [&](float height, const PhVec3& size, float mass) -> PhActor& {
            PhActor& box = addBody(slope * PhVec3(-10, height, z) + kAxisY * 100, PhBoxShapeDesc(size), {.mass = mass});
            box.setGlobalOrientation(slope);
            return box;
        };
        z += 10;
        // The heights follow from the half sizes: 0.5 + 0.3 - 0.05 = 0.75 for the pallet, and 0.75
        // + 0.3 + 0.2 - 0.05 = 1.2 for the crate.
        const PhActor& pallet = put(0.75f, {1, 0.3f, 1}, 1);
        const PhActor& crate = put(1.2f, {0.5f, 0.2f, 0.5f}, load);
        const PhVec3 start = crate.getGlobalPosition();
        run(500);
        EXPECT_LT(distance(crate.getGlobalPosition(), start), 0.35f) << load;
        EXPECT_TRUE(pallet.isSleeping()) << load;
    }
}

TEST_F(Mechanics, APalletThatIsPushedTakesItsLoadAlong) {
    constexpr float kFriction = 0.5f;
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = kFriction, .staticFriction = kFriction});
    for (const int stepsPerSecond : {50, 60, 120}) {
        for (const std::vector<float>& loads : {std::vector{1.0f, 1.0f}, {5}, {2, 5}, {20}, {50}}) {
            SCOPED_TRACE(testing::Message() << loads.back() << " kg, " << stepsPerSecond << " steps a second");
            PhActor& pallet = addBody({0, 0.2f, 0}, PhBoxShapeDesc({0.5f, 0.25f, 0.5f}));
            float mass = 1;
            std::vector<PhActor*> crates;
            for (const float load : loads) {
                // The list's size before the insertion is the number of crates below, so the
                // second one starts 0.35 higher.
                const PhVec3 place(0, 0.6f + 0.35f * crates.size(), 0);
                crates.push_back(&addBody(place, PhBoxShapeDesc({0.3f, 0.2f, 0.3f}), {.mass = load}));
                mass += load;
            }
            // It first stands until it falls asleep, and is then pushed with 0.9 times, and with 1.3 times what holds
            // it.
            for (const auto& [share, speed] :
                 {std::pair{0.0f, 0.0f}, {0.9f, 0.0f}, {1.3f, 0.3f * kFriction * kGravity}}) {
                // Each phase lasts one second. In the last one, a push of 1.3 times the limit
                // leaves 0.3 of it for speeding up, which gives 0.3 * 0.5 * g after that second.
                for (int step = 0; step < stepsPerSecond; ++step) {
                    // The limit is the friction of the pallet on the ground under its own weight
                    // and that of its load. If the load's weight did not reach the ground in full,
                    // the pallet would already slip at 0.9.
                    if (share > 0) pallet.addForce({share * kFriction * mass * kGravity, 0, 0});
                    run(1, 1.0f / stepsPerSecond);
                }
                for (const PhActor* body : crates) {
                    EXPECT_NEAR(body->getLinearVelocity().x, speed, 0.07f) << share;
                    // The load must not lag behind: the acceleration of 0.3 * 0.5 * g is well
                    // below the 0.5 * g that friction can pass on to it.
                    EXPECT_NEAR(body->getGlobalPosition().x, pallet.getGlobalPosition().x, 0.02f) << share;
                }
            }
            for (PhActor* crate : crates) scene->releaseActor(*crate);
            scene->releaseActor(pallet);
        }
    }
}

TEST_F(Mechanics, AGentlyPushedBodyStaysWhereItIsLetGo) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    PhActor& pallet = addBody({0, 0.2f, 0}, PhBoxShapeDesc({0.5f, 0.25f, 0.5f}));
    addBody({0, 0.55f, 0}, PhBoxShapeDesc({0.3f, 0.2f, 0.3f}), {.mass = 10});
    run(50);
    for (int step = 0; step < 50; ++step) {
        // The push is 2 percent more than the friction under 11 units of mass holds, so the pallet
        // only creeps.
        pallet.addForce({1.02f * 0.5f * 11 * kGravity, 0, 0});
        run(1);
    }
    const float way = pallet.getGlobalPosition().x;
    EXPECT_GT(way, 0.08f);
    run(100);
    // Friction that holds a body at a remembered place acts like a spring. Once the push ends, it
    // may pull the pallet back by less than 0.04.
    EXPECT_GT(pallet.getGlobalPosition().x, way - 0.04f);
}

TEST_F(Mechanics, ABodyThatIsPutElsewhereIsNotDrawnBack) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    // Runs with the usual friction and with friction for each contact point, as both have to
    // forget where a body stood once it is put elsewhere.
    for (const PhActorFlags flags : {PhActorFlags(), PhActorFlags(PhActorFlag::kPerPointFriction)}) {
        const auto add = [&](const PhVec3& position) -> PhActor& {
            PhActor& crate = addBody(position, kUnitBox);
            if (flags.any()) crate.raiseActorFlag(PhActorFlag::kPerPointFriction);
            return crate;
        };
        PhActor& crate = add({0, kRestHeight, 0});
        // A belt is set back in each step, and moves on again.
        PhActor& belt = addKinematic({10, 0.5f, 5}, PhBoxShapeDesc({10, 0.5f, 1}));
        const PhActor& parcel = add({2, 1 + kRestHeight, 5});
        PhActor& loaded = add({0, kRestHeight, -5});
        run(50);
        // Shifts the mass centre while the body rests. The contacts then have other arms, but the
        // body itself has not moved and must stay where it is. It is woken up so that the solver
        // really works on it.
        loaded.setCMassOffsetLocalPosition({0.02f, 0, 0});
        loaded.wakeUp();
        const PhMat33 turn(PhQuat::fromAxisAngle(kAxisY, 0.01f));
        for (int step = 0; step < 100; ++step) {
            // Setting the pose in small steps adds up to 100 * 0.002 = 0.2 along x and 100 * 0.01
            // = 1 radian. A remembered contact place would draw the crate back a little each time.
            crate.setGlobalPosition(crate.getGlobalPosition() + kAxisX * 0.002f);
            crate.setGlobalOrientation(turn * crate.getGlobalOrientation());
            // The belt is set back and then moved by 0.01 in each step, so it stays in place while
            // its surface runs. The parcel must travel with it, 100 * 0.01 = 1, from 2 to 3.
            belt.setGlobalPosition({10, 0.5f, 5});
            belt.moveGlobalPosition({10.01f, 0.5f, 5});
            run(1);
        }
        EXPECT_THAT(crate.getGlobalPosition(), IsNear({0.2f, kRestHeight, 0}, 0.01f));
        EXPECT_THAT(crate.getGlobalOrientation().column(0), IsNear({std::cos(1.0f), 0, -std::sin(1.0f)}, 0.02f));
        EXPECT_NEAR(parcel.getGlobalPosition().x, 3, 0.05f);
        EXPECT_NEAR(loaded.getGlobalPosition().x, 0, 0.001f);
        while (scene->getNbActors() > 1) scene->releaseActor(*scene->getActors().back());
    }
}

TEST_F(Mechanics, ANewBodyDoesNotGoOnLikeTheOneWhoseMemoryItGets) {
    scene->setGravity({});
    addStatic({0.15f, 0, 0}, PhBoxShapeDesc({0.1f, 3, 3}));
    PhActor& bullet = addBody({0, 50, 0}, kUnitBall, {.linearVelocity = kAxisX * 90});
    run(2);
    scene->releaseActor(bullet);
    // Clears out the released bullet, so that the box can get its place in memory.
    scene->flushPending();
    // The box reaches from 0.1 to 0.7 and so overlaps the wall, whose face is at 0.25, by 0.15. It
    // should be pushed out to about 0.5. If it took over the bullet's speed or last place, it
    // would be treated as having come through the wall.
    const PhActor& box = addBody({0.4f, 1, 0}, PhBoxShapeDesc(PhVec3(0.3f)));
    run(50);
    EXPECT_NEAR(box.getGlobalPosition().x, 0.5f, 0.05f);
}

TEST_F(Mechanics, APlatformMayBeLetGoWithoutAJerk) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    constexpr PhVec3 kSpeed = kAxisX * 2;
    for (const bool isReleased : {false, true}) {
        PhActor& platform = addKinematic({0, 0.5f, 0}, PhBoxShapeDesc({3, 0.2f, 1}));
        // When it is no longer kinematic, the platform has to float on by itself. Its mass of 1000
        // keeps the crate from slowing it noticeably.
        platform.raiseBodyFlag(PhBodyFlag::kDisableGravity);
        platform.setMass(1000);
        platform.setMassSpaceInertiaTensor(PhVec3(1000));
        PhActor& crate = addBody({0, 1.15f, 0}, kUnitBox);
        for (int step = 0; step < 100; ++step) {
            platform.moveGlobalPosition(platform.getGlobalPosition() + kSpeed * kDt);
            run(1);
        }
        if (isReleased) {
            platform.clearBodyFlag(PhBodyFlag::kKinematic);
            // The platform goes on at the speed that it had as a kinematic actor, so the crate
            // should not feel the change.
            platform.setLinearVelocity(kSpeed);
        }
        for (int step = 0; step < 10; ++step) {
            if (!isReleased) platform.moveGlobalPosition(platform.getGlobalPosition() + kSpeed * kDt);
            run(1);
            // Checked after each of the ten steps, because a jerk could be over by the last one.
            EXPECT_THAT(crate.getLinearVelocity(), IsNear(kSpeed, 0.05f)) << step;
        }
        scene->releaseActor(crate);
        scene->releaseActor(platform);
    }
}

TEST_F(Mechanics, ABodyPutFartherTogetherWithItsPlatformStaysInPlaceOnIt) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    for (const PhActorFlags flags : {PhActorFlags(), PhActorFlags(PhActorFlag::kPerPointFriction)}) {
        // A slow shift, a fast one of 0.05 a step, and a turn. The shift of 0.05 adds up to 15 m
        // in 300 steps.
        for (const auto& [speed, turning] : {std::pair{0.002f, 0.0f}, {0.05f, 0.0f}, {0.0f, 0.002f}}) {
            PhActor& platform = addKinematic({0, 0.5f, 0}, PhBoxShapeDesc({3, 0.2f, 3}));
            // The second lands when both are already on their way.
            PhActor* const crates[] = {&addBody({0, 1.15f, 0}, kUnitBox), &addBody({2, 2.5f, 0}, kUnitBox)};
            if (flags.any())
                for (PhActor* crate : crates) crate->raiseActorFlag(PhActorFlag::kPerPointFriction);
            run(20);
            const PhMat34 change{PhMat33(PhQuat::fromAxisAngle(kAxisY, turning)), kAxisX * speed};
            for (int step = 0; step < 300; ++step) {
                // Crates and platform get the same change before the step, so to each other they
                // stand still. If friction compared their places in the world, it would take the
                // change for slipping.
                for (PhActor* crate : crates) crate->setGlobalPose(change * crate->getGlobalPose());
                platform.setGlobalPose(change * platform.getGlobalPose());
                run(1);
            }
            for (PhActor* crate : crates) {
                // The crate's pose as seen from the platform, where it should still be at x = 0 or
                // 2 and not turned.
                const PhMat34 place = platform.getGlobalPose().inverse() * crate->getGlobalPose();
                EXPECT_NEAR(place.t.x, crate == crates[0] ? 0 : 2, 0.02f) << speed;
                EXPECT_THAT(place.M.column(0), IsNear(kAxisX, 0.02f)) << speed;
                scene->releaseActor(*crate);
            }
            scene->releaseActor(platform);
        }
    }
}

TEST_F(Mechanics, AFastMalletHitsThePuckAtTheFirstTouch) {
    scene->setGravity({});
    for (const float dt : {1 / 30.0f, kDt, 0.005f}) {
        SCOPED_TRACE(dt);
        PhActor& mallet = addKinematic({-2, 5, 0}, PhBoxShapeDesc(PhVec3(0.2f)));
        PhActor& puck = addBody({0, 5, 0}, PhBoxShapeDesc(PhVec3(0.15f)));
        // The mallet advances 6 * dt per step, that is at 6 m/s for each step length, from -2 to
        // at least 1, and meets the puck on the way.
        for (float way = 0; way < 3; run(1, dt)) mallet.moveGlobalPosition({(way += 6 * dt) - 2, 5, 0});
        EXPECT_NEAR(puck.getLinearVelocity().x, 6, 0.1f);

        // A mallet that is only put elsewhere again and again hits nothing.
        puck.setLinearVelocity({});
        // The mallet is put 5 closer each time and ends 0.3 from the puck, an overlap of 0.05.
        // Read as a motion, these jumps would be a hit at several hundred metres per second, so a
        // set pose must count as having no speed.
        for (int step = 5; step >= 0; --step) {
            mallet.setGlobalPosition(puck.getGlobalPosition() - kAxisX * (0.3f + 5 * step));
            run(1, dt);
        }
        EXPECT_LT(puck.getLinearVelocity().length(), 0.01f);
        scene->releaseActor(mallet);
        scene->releaseActor(puck);
    }
}

TEST_F(Mechanics, AFastTrainDoesNotPassThroughWhatIsOnItsTrack) {
    scene->setGravity({});
    for (const float speed : {25.0f, 35.0f, 60.0f}) {
        SCOPED_TRACE(speed);
        // The front starts at x = -7. At 35 and 60 m/s it moves 0.7 and 1.2 in a step, more than
        // the crate's length of 0.6, so it could jump over the crate between two steps.
        PhActor& train = addKinematic({-12, 5, 0}, PhBoxShapeDesc({5, 1.5f, 1.5f}));
        // It must not press down what it catches with its lower edge.
        PhActor& crate = addBody({0, 3.6f, 0}, PhBoxShapeDesc(PhVec3(0.3f)));
        for (int step = 1; step <= 30; ++step) {
            train.moveGlobalPosition({speed * kDt * step - 12, 5, 0});
            run(1);
        }
        // The crate reaches up to 3.9 and the train down to 3.5, so they overlap by 0.4 in height.
        // The crate must be driven forwards at about the train's speed, not squeezed out below.
        EXPECT_NEAR(crate.getLinearVelocity().x, speed, speed / 5);
        scene->releaseActor(train);
        scene->releaseActor(crate);
    }
}

TEST_F(Mechanics, ABodyThatIsSentElsewhereTwiceStaysThere) {
    addStatic({0, 1, 0}, PhBoxShapeDesc({1.5f, 1, 1.5f}));
    PhActor& crate = addBody({-2, kRestHeight, -16}, kUnitBox);
    // The first place overlaps the block's side at x = -1.5 by 0.1, and the second overlaps its
    // side at z = 1.5 by 0.25. The crate must be pushed out from the second place by the near
    // side, without regard to the path between them, which leads through the block.
    for (const PhVec3& place : {PhVec3(-1.9f, kRestHeight, 1.2f), {0.95f, kRestHeight, 1.75f}}) {
        run(4);
        crate.setGlobalPosition(place);
    }
    run(20);
    EXPECT_THAT(crate.getGlobalPosition(), IsNear({0.95f, kRestHeight, 1.9f}, 0.1f));
}

TEST_F(Mechanics, ABoardThatTurnsSwingsThePlankBesideIt) {
    scene->setGravity({});
    PhActor& board = addKinematic({0, 5, 0}, PhBoxShapeDesc({2, 0.2f, 0.2f}));
    const PhActor& plank = addBody({1.2f, 5, 0.36f}, PhBoxShapeDesc({0.7f, 0.2f, 0.2f}));
    for (int step = 1; step <= 20; ++step) {
        // A turn of 0.04 in each step of 0.02 s is 2 radians per second, and the sign gives the
        // expected -2.
        board.moveGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisY, -0.04f * step)));
        run(1);
    }
    // The plank lies along the board's outer half, so it is pushed harder at its far end. Taking
    // one speed for the whole contact would shift the plank without turning it.
    EXPECT_NEAR(plank.getAngularVelocity().y, -2, 0.3f);
}

TEST_F(Mechanics, ATowerDoesNotHopWhenSlowMotionBegins) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    std::vector<PhActor*> tower;
    for (int i = 0; i < 8; ++i) tower.push_back(&addBody({0, 0.45f + 0.95f * i, 0}, kUnitBox));
    run(100);
    // A sleeping tower would pass without being solved at all.
    for (PhActor* box : tower) box->wakeUp(1);
    const float height = tower.back()->getGlobalPosition().y;
    for (int step = 0; step < 500; ++step) {
        // The step shrinks from 0.02 to 0.002 at once. A correction speed taken as depth divided
        // by step length would be ten times as high and throw the upper boxes up.
        run(1, 0.002f);
        ASSERT_LT(tower.back()->getGlobalPosition().y, height + 0.04f) << step;
    }
}

TEST_F(Mechanics, FrictionHoldsWhatAScriptKeepsInOnePlaneOrUpright) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    const PhMat34 slope{PhMat33(PhQuat::fromAxisAngle(kAxisZ, -0.15f)), {0, 100, 0}};
    const PhBoxShapeDesc ramp({50, 0.5f, 50});
    scene->createActor({.globalPose = slope, .shapes = {&ramp}});
    std::vector<PhActor*> crates;
    // Two equal stacks of three on the slope; the one at z = 5 uses friction for each contact
    // point.
    for (const float z : {0.0f, 5.0f}) {
        for (const float height : {0.95f, 1.9f, 2.85f}) {
            crates.push_back(&addBody(slope.transform({0, height, z}), kUnitBox));
            crates.back()->setGlobalOrientation(slope.M);
            if (z > 0) crates.back()->raiseActorFlag(PhActorFlag::kPerPointFriction);
        }
    }
    PhActor& statue = addBody({0, 0.45f, 60}, PhBoxShapeDesc({0.1f, 0.5f, 0.3f}));
    const auto runScript = [&](int steps) {
        for (int step = 0; step < steps; ++step) {
            for (PhActor* crate : crates) {
                const PhVec3 place = crate->getGlobalPosition();
                // Puts back only z, as a game does that plays in a plane. The crate stays in its
                // own lane, and x and y keep what the solver gave them, so any slow creep down the
                // slope remains visible.
                crate->setGlobalPosition({place.x, place.y, place.z < 2.5f ? 0.0f : 5.0f});
            }
            statue.setGlobalOrientation(PhMat33());
            run(1);
        }
    };
    // The stacks settle first, so the comparison over the next 1000 steps sees only creeping.
    // Entries 2 and 5 are the top crates, where the creep of the lower ones adds up.
    runScript(100);
    const PhVec3 places[] = {crates[2]->getGlobalPosition(), crates[5]->getGlobalPosition(),
                             statue.getGlobalPosition()};
    runScript(1000);
    EXPECT_THAT(crates[2]->getGlobalPosition(), IsNear(places[0], 0.01f));
    EXPECT_THAT(crates[5]->getGlobalPosition(), IsNear(places[1], 0.01f));
    EXPECT_THAT(statue.getGlobalPosition(), IsNear(places[2], 0.01f));
}

TEST_F(Mechanics, ATankStandsWithItsLoadWhileItsTurretTurns) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    const PhMat34 slope{PhMat33(PhQuat::fromAxisAngle(kAxisZ, -0.2f)), {0, 100, 0}};
    const PhBoxShapeDesc ramp({50, 0.5f, 50});
    scene->createActor({.globalPose = slope, .shapes = {&ramp}});
    const PhBoxShapeDesc hull({1, 0.25f, 0.5f});
    const PhBoxShapeDesc gun({0.6f, 0.1f, 0.1f});
    const BodyDescriptor body{.mass = 5};
    for (const PhActorFlags flags : {PhActorFlags(), PhActorFlags(PhActorFlag::kPerPointFriction)}) {
        const PhMat34 place{slope.M, slope.transform({0, 0.7f, 0})};
        PhActor& tank = *scene->createActor({.globalPose = place, .body = &body, .shapes = {&hull, &gun}});
        const PhActor& load = addBody(slope.transform({-0.8f, 1.1f, 0}), PhBoxShapeDesc(PhVec3(0.15f)));
        if (flags.any()) tank.raiseActorFlag(PhActorFlag::kPerPointFriction);
        const auto turnGun = [&](int steps) {
            for (int step = 0; step < steps; ++step) {
                const PhMat33 turn(PhQuat::fromAxisAngle(kAxisY, std::sin(0.02f * static_cast<float>(step))));
                // The gun swings to and fro by up to one radian, 0.6 above the hull. The shape's
                // centre moves with the turn, which keeps the rear end near the pivot.
                tank.getShapes()[1]->setLocalPose({turn, turn * PhVec3(0.5f, 0, 0) + kAxisY * 0.6f});
                // Weighs the shapes anew at the same total of 5, so the mass centre and the
                // inertia change in each step. Friction must hold the hull where it is although
                // the frame it is computed in moves.
                tank.updateMassFromShapes(0, 5);
                tank.wakeUp();
                run(1);
            }
        };
        // Each call starts with the gun straight ahead again. The first call only settles the tank
        // and its load.
        turnGun(50);
        const PhVec3 tankPlace = tank.getGlobalPosition();
        const PhVec3 loadPlace = load.getGlobalPosition();
        turnGun(1000);
        EXPECT_THAT(tank.getGlobalPosition(), IsNear(tankPlace, 0.01f));
        EXPECT_THAT(load.getGlobalPosition(), IsNear(loadPlace, 0.01f));
        while (scene->getNbActors() > 2) scene->releaseActor(*scene->getActors().back());
    }
}

TEST_F(Mechanics, ABodyWithFrozenAxesStandsOnASlopeAndTurnsAboutTheOthersAsIfBearingsHeldIt) {
    using enum PhBodyFlag;
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    const PhMat34 slope{PhMat33(PhQuat::fromAxisAngle(kAxisZ, -0.2f)), {0, 100, 0}};
    const PhBoxShapeDesc ramp({50, 0.5f, 50});
    scene->createActor({.globalPose = slope, .shapes = {&ramp}});
    const PhBoxShapeDesc pillar({0.5f, 1, 0.5f});
    const PhFlags upright{kFrozenRotationX, kFrozenRotationZ};
    // Once with no rotation at all, and once free to turn about the vertical. In the second case
    // friction alone has to keep the figure from turning slowly on the slope.
    for (const PhBodyFlags flags : {PhBodyFlags(kFrozenRotation), upright}) {
        for (const PhShapeDesc* shape : std::initializer_list<const PhShapeDesc*>{&pillar, &kUnitBox}) {
            PhActor& figure = addBody(slope.transform({0, 1.7f, 0}), *shape);
            figure.setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisY, 0.6f)));
            figure.raiseBodyFlag(flags);
            run(100);
            const PhVec3 place = figure.getGlobalPosition();
            run(300);
            EXPECT_THAT(figure.getGlobalPosition(), IsNear(place, 0.01f));
            scene->releaseActor(figure);
        }
    }

    // None of the door's own axes is that of its hinges.
    scene->setGravity({});
    PhBoxShapeDesc plank({1, 0.1f, 0.3f});
    plank.localPose.M = PhMat33(PhQuat::fromAxisAngle(kAxisZ, 0.7f));
    PhActor& door = addBody({0, 10, 0}, plank, {.flags = upright});
    // A function rather than a value, because the moment about the vertical changes when the door
    // is turned below.
    const auto inertia = [&] { return door.getGlobalInertiaTensorVal()(1, 1); };
    door.setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisX, 0.5f)));
    door.addTorque({0, 1, 0});
    run(1);
    // Held by bearings, the door gains torque * time / moment, with the tensor's own entry for y.
    // Using the entry of the full inverse tensor would let it turn about the frozen axes in the
    // calculation and give another spin.
    EXPECT_THAT(door.getAngularVelocity(), IsNear(PhVec3(0, kDt / inertia(), 0), 1e-4f));
    door.setGlobalOrientation(PhMat33());
    door.setAngularVelocity({});
    const PhActor& ball =
        addBody({0.7f, 10.7f, 2}, PhSphereShapeDesc(0.1f), {.mass = 0.2f, .linearVelocity = {0, 0, -4}});
    run(60);
    // The momentum that the ball gave up, which the door received along -z. The ball hits 0.7 from
    // the axis, so the door's angular momentum must be 0.7 times this.
    const float lost = 0.2f * (ball.getLinearVelocity().z + 4);
    // Makes sure that the ball did hit. Otherwise both sides of the next check would be zero.
    EXPECT_GT(lost, 0.1f);
    EXPECT_THAT(door.getAngularVelocity(), IsNear(PhVec3(0, 0.7f * lost / inertia(), 0), 0.05f));
}

TEST_F(Mechanics, ALoadGoesOnWhenItsSlipperyTrayIsStopped) {
    PhBoxShapeDesc tray({0.8f, 0.1f, 0.5f});
    tray.materialIndex = scene->createMaterial({.frictionCombineMode = PhCombineMode::kMin})->getMaterialIndex();
    for (const float load : {1.0f, 10.0f, 100.0f}) {
        // The post reaches up to 0.2, so it stops the tray. Its face is at x = 1.3, half a metre
        // in front of the tray.
        addStatic({1.5f, 0.1f, load}, PhBoxShapeDesc({0.2f, 0.1f, 0.4f}));
        PhActor& light = addBody({0, 0.05f, load}, tray);
        PhActor& heavy = addBody({-0.3f, 0.35f, load}, PhBoxShapeDesc(PhVec3(0.2f)), {.mass = load});
        run(50);
        for (PhActor* body : {&light, &heavy}) body->setLinearVelocity({2, 0, 0});
        // At 2 m/s the tray needs 0.25 s to the post. After 22 steps, 0.44 s, it has been stopped
        // while the load is still sliding on it and has not met the post itself.
        run(22);
        EXPECT_LT(light.getLinearVelocity().x, 0.1f) << load;
        EXPECT_NEAR(heavy.getLinearVelocity().x, 2, 0.1f) << load;
    }
}

TEST_F(Mechanics, AHeavyLoadAddsNothingToTheSpinOrTheTorqueOfWhatItStandsOn) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    PhBoxShapeDesc ice({5, 0.5f, 5});
    ice.materialIndex = scene->createMaterial({.frictionCombineMode = PhCombineMode::kMin})->getMaterialIndex();
    addStatic({0, 0.5f, 0}, ice);
    PhActor& light = addBody({0, 1.45f, 0}, kUnitBox);
    PhActor& heavy = addBody({0, 2.4f, 0}, kUnitBox, {.mass = 20});
    run(20);
    heavy.setAngularVelocity({0, 4, 0});
    run(50);
    // A cube with edge 1 has the moment m / 6. When the light crate has taken on the same spin,
    // the angular momentum of 20 parts is shared by 21, with nothing lost to the ice.
    EXPECT_NEAR(heavy.getAngularVelocity().y, 4 * 20.0f / 21, 0.02f);
    for (int step = 0; step < 50; ++step) {
        // The torque of 21 / 6 equals the moment of both crates together, so in one second it adds
        // 1 to the spin. It acts on the light one and has to reach the heavy one by friction.
        light.addTorque({0, 21 / 6.0f, 0});
        run(1);
    }
    EXPECT_NEAR(heavy.getAngularVelocity().y, 4 * 20.0f / 21 + 1, 0.05f);
}

TEST_F(Mechanics, ALightPlateThatIsPushedUpLiftsAHeavyLoad) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    for (const float load : {10.0f, 200.0f}) {
        PhActor& plate = addBody({load, 0.15f, 0}, PhBoxShapeDesc({1, 0.2f, 1}));
        const PhActor& crate = addBody({load, 0.8f, 0}, kUnitBox, {.mass = load});
        run(100);
        for (int step = 0; step < 50; ++step) {
            // Lifts the total weight and leaves 2 per unit of mass, so both should rise at 2 m/s
            // after one second.
            plate.addForce({0, (load + 1) * (kGravity + 2), 0});
            run(1);
        }
        EXPECT_NEAR(crate.getLinearVelocity().y, 2, 0.3f) << load;
        EXPECT_NEAR(crate.getGlobalPosition().y - plate.getGlobalPosition().y, 0.65f, 0.3f) << load;
    }
}

TEST_F(Mechanics, MostHeapsOfThinSticksFallAsleep) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    RandomGeometry random;
    for (int i = 0; i < 180; ++i) {
        // Six heaps of thirty sticks. Each stick starts a little higher than the one before, so
        // they fall in turn and pile up.
        const PhVec3 place(10.0f * (i % 6), 0.5f + 0.025f * i, 0);
        PhActor& stick = addBody(place + random.vector(-0.3f, 0.3f), PhBoxShapeDesc({0.05f, 0.05f, 0.6f}));
        stick.setGlobalOrientation(random.rotation());
    }
    run(1000);
    // Thin sticks can roll and shift for long, so it is enough that more than half of the 180
    // sleep after twenty seconds.
    EXPECT_GT(std::ranges::count_if(scene->getActors(), &PhActor::isSleeping), 90);
}

TEST_F(Mechanics, EveryBodyFeelsItsWholeWeightHoweverManyShapesItTouches) {
    const PhMat33 slope(PhQuat::fromAxisAngle(kAxisZ, -kPi / 6));
    const PhBoxShapeDesc ramp({50, 0.5f, 5});
    scene->createActor({.globalPose = {slope, {0, 100, 0}}, .shapes = {&ramp}});

    std::array<PhBoxShapeDesc, 4> feet{kUnitBox, kUnitBox, kUnitBox, kUnitBox};
    // Puts the four boxes at the corners of a square with sides of 2, so the one body has four
    // separate contacts with the ramp.
    for (int i = 0; i < 4; ++i) feet[i].localPose.t = {i % 2 * 2.0f, 0, i / 2 * 2.0f};
    const BodyDescriptor body{.mass = 1};
    const PhActor& sledge = *scene->createActor({.globalPose = {slope, slope * PhVec3(-40, 0.96f, -1) + kAxisY * 100},
                                                 .body = &body,
                                                 .shapes = {&feet[0], &feet[1], &feet[2], &feet[3]}});
    run(20);
    const float start = sledge.getLinearVelocity().length();
    run(50);
    // On a slope of 30 degrees without friction the body gains g * sin(30°) = g / 2 in one second.
    // If its mass were shared out among the contacts and not fully counted, the gain would be
    // different.
    EXPECT_NEAR(sledge.getLinearVelocity().length() - start, kGravity / 2, 0.02f);
}

TEST_F(Mechanics, FrictionIsTheLoadTimesItsCoefficient) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    PhActor& crate = addBody({0, kRestHeight, 0}, kUnitBox);
    PhActor& beam = addBody({0, kRestHeight, 20}, PhBoxShapeDesc({3, 0.5f, 0.5f}));
    run(20);
    for (PhActor* actor : {&crate, &beam}) actor->setLinearVelocity({10, 0, 0});
    run(50);
    // In one second friction takes away 0.5 g, from the long beam as much as from the crate: the
    // size of the contact must not matter.
    for (PhActor* actor : {&crate, &beam}) EXPECT_NEAR(actor->getLinearVelocity().x, 10 - 0.5f * kGravity, 0.3f);

    // The two slopes lie just below and just above the coefficient of 0.5. The ramps are put at
    // heights of 45 and 55, so they do not meet.
    for (const auto& [tangent, slides] : {std::pair{0.45f, false}, {0.55f, true}}) {
        const PhMat33 slope(PhQuat::fromAxisAngle(kAxisZ, -std::atan(tangent)));
        const PhBoxShapeDesc ramp({50, 0.5f, 5});
        const PhVec3 place{0, 100 * tangent, -50};
        scene->createActor({.globalPose = {slope, place}, .shapes = {&ramp}});
        PhActor& load = addBody(place + slope * kAxisY * (0.5f + kRestHeight), kUnitBox);
        load.setGlobalOrientation(slope);
        run(200);
        EXPECT_EQ(load.getGlobalPosition().x > 1, slides) << tangent;
    }
}

TEST_F(Mechanics, FrictionWithoutALoadLetsNothingVanishHoweverSlowItIs) {
    scene->setGravity({});
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.4f, .staticFriction = 0.4f});
    for (const bool perPoint : {false, true}) {
        // The squares of these speeds go down to 1e-60, far below what a float can hold. A
        // direction found by dividing by the root of such a square would be infinite or no number,
        // and would spread to the position.
        for (float speed = 1e-15f; speed > 1e-30f; speed *= 0.1f) {
            PhActor& ball = addBody({0, 0.48f, 0}, kUnitBall, {.linearVelocity = {speed, 0, 0}});
            if (perPoint) ball.raiseActorFlag(PhActorFlag::kPerPointFriction);
            run(3);
            // The ball overlaps the ground by 0.02 but has no weight, so it should practically
            // stay in place.
            ASSERT_THAT(ball.getGlobalPosition(), IsNear({0, 0.48f, 0}, 0.01f)) << speed << " " << perPoint;
            scene->releaseActor(ball);
        }
    }
}

TEST_F(Mechanics, FrictionOpposesTheMotionOfEachPointSquarely) {
    for (const PhActorFlags flags : {PhActorFlags(), PhActorFlags(PhActorFlag::kPerPointFriction)}) {
        scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
        const PhVec3 size(0.3f, 0.2f, 0.6f);
        for (float turn = 0; turn < kPi; turn += 0.3f) {
            SCOPED_TRACE(turn);
            PhActor& brick = addBody({0, size.y - 0.05f, 0}, PhBoxShapeDesc(size));
            if (flags.any()) brick.raiseActorFlag(PhActorFlag::kPerPointFriction);
            brick.setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisY, turn)));
            run(5);
            brick.setLinearVelocity({6, 0, 0});
            run(100);
            // Slowed by 0.5 g, a body at 6 m/s slides v² / (2 * 0.5 g) = 36 / g. The way must be
            // the same for each turn of the brick, and without drifting to the side.
            EXPECT_THAT(brick.getGlobalPosition(), IsNear({36 / kGravity, size.y - 0.05f, 0}, 0.12f));

            brick.setAngularVelocity({0, 6, 0});
            run(5);
            // Four corners, all at one distance from the axis.
            const float arm = std::hypot(size.x, size.z);
            // The four corners carry the weight at the distance arm, so the torque is 0.5 m g *
            // arm. The moment is m * arm² / 3, which makes the loss 3 * 0.5 g / arm per second,
            // here over 0.1 s.
            EXPECT_NEAR(brick.getAngularVelocity().y, 6 - 0.1f * 0.5f * kGravity * 3 / arm, 0.1f);

            // A brick that slides fast spends its friction on that, and goes on spinning.
            brick.setLinearVelocity({10, 0, 0});
            brick.setAngularVelocity({0, 4, 0});
            run(10);
            // The corners move at about 2.7 m/s from the spin and at 10 from the slide, so
            // friction mostly points against the slide and little of it is left to stop the spin.
            EXPECT_GT(brick.getAngularVelocity().y, 2.5f);
            scene->releaseActor(brick);
        }
    }
}

TEST_F(Mechanics, FrictionActsWhereTheLoadIs) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    // A sledge that is loaded on one side slides straight on.
    PhActor& sledge = addBody({0, 0.15f, 0}, PhBoxShapeDesc({0.5f, 0.2f, 0.5f}),
                              {.massLocalPose = {.t = {0, 0, 0.3f}}, .massSpaceInertia = {0.1f, 0.15f, 0.1f}});
    run(5);
    sledge.setLinearVelocity({4, 0, 0});
    run(100);
    // The weight rests on one side, so friction acts there too, in line with the mass centre.
    // Shared evenly over the base, it would turn the sledge.
    EXPECT_THAT(sledge.getGlobalOrientation().column(0), IsNear(kAxisX, 0.02f));

    // And a plank that is pushed at one end turns about the other, where a crate stands on it.
    PhActor& plank = addBody({0, 0.05f, 5}, PhBoxShapeDesc({1, 0.05f, 0.1f}), {.mass = 2});
    const PhActor& crate = addBody({-0.9f, 0.2f, 5}, PhBoxShapeDesc(PhVec3(0.1f)), {.mass = 20});
    run(50);
    for (int step = 0; step < 25; ++step) {
        // This is 0.8 of the friction that the crate's weight gives, so the loaded end holds while
        // the free end gives way. The point is local and therefore stays at the plank's end as it
        // turns.
        plank.addForceAtLocalPos({0, 0, 0.8f * 0.5f * 20 * kGravity}, {1, 0, 0});
        run(1);
    }
    EXPECT_GT(plank.getGlobalPosition().z, 5.3f);
    EXPECT_THAT(crate.getGlobalPosition(), IsNear({-0.9f, 0.15f, 5}, 0.3f));
}

TEST_F(Mechanics, ABodyThatIsShovedSlowlyAtItsEndsTurnsAndStaysSo) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    // One hand turns a plank about its other end, and two turn it about its middle.
    for (const auto& [speed, handCount, expectedTurn] :
         {std::tuple{0.02f, 1, 0.16f}, {0.1f, 1, 0.16f}, {0.02f, 2, 0.33f}, {0.1f, 2, 0.33f}}) {
        SCOPED_TRACE(testing::Message() << handCount << " at " << speed);
        PhActor& plank = addBody({0, 0.05f, 0}, PhBoxShapeDesc({0.8f, 0.1f, 0.1f}), {.mass = 2});
        std::vector<PhActor*> hands;
        for (const float side : {1.0f, -1.0f}) {
            if (std::ssize(hands) == handCount) break;
            hands.push_back(
                &addKinematic(PhVec3(0.75f, 0, -0.25f) * side + kAxisY * 0.15f, PhBoxShapeDesc({0.05f, 0.1f, 0.1f})));
        }
        run(50);
        const auto moveHands = [&](float way) {
            // The way is divided into steps of the hand's speed, so 0.3 takes 750 steps at 0.02
            // m/s and 150 at 0.1.
            const int steps = static_cast<int>(std::lround(std::fabs(way) / (speed * kDt)));
            for (int step = 0; step < steps; ++step) {
                for (PhActor* hand : hands) {
                    const PhVec3 place = hand->getGlobalPosition();
                    // The sign of x sends the hands at the two ends in opposite directions, and a
                    // negative way takes both back.
                    hand->moveGlobalPosition(place + kAxisZ * std::copysign(speed * kDt, way * place.x));
                }
                run(1);
            }
        };
        moveHands(0.3f);
        const PhMat34 pose = plank.getGlobalPose();
        EXPECT_NEAR(pose.M.column(0).z, expectedTurn, 0.04f);
        // The hands withdraw without touching the plank, which must not turn back as if friction
        // had been stretched.
        moveHands(-0.2f);
        EXPECT_THAT(plank.getGlobalPosition(), IsNear(pose.t, 0.01f));
        EXPECT_THAT(plank.getGlobalOrientation().column(0), IsNear(pose.M.column(0), 0.01f));
        for (PhActor* hand : hands) scene->releaseActor(*hand);
        scene->releaseActor(plank);
    }
}

TEST_F(Mechanics, ABodyThatHoldsOnASlopeHoldsHoweverSlipperyASlideWouldBe) {
    for (const bool perPoint : {false, true}) {
        // The anisotropic material has the same values along both directions, so it has to behave
        // like the plain one.
        for (const PhMaterialFlags flags : {PhMaterialFlags(), PhMaterialFlags(PhMaterialFlag::kAnisotropic)}) {
            scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.1f,
                                                          .staticFriction = 0.6f,
                                                          .dynamicFrictionV = 0.1f,
                                                          .staticFrictionV = 0.6f,
                                                          .flags = flags});
            // A tangent of 0.48 lies between the dynamic friction of 0.1 and the static one of
            // 0.6, so a crate that is wrongly taken for sliding would keep on sliding. At 0.7 even
            // the static friction is too little, and all 20 must go.
            for (const auto& [tangent, slides] : {std::pair{0.48f, 0}, {0.7f, 20}}) {
                const PhMat33 slope(PhQuat::fromAxisAngle(kAxisZ, -std::atan(tangent)));
                const PhBoxShapeDesc ground({50, 0.5f, 50});
                PhActor& hill = *scene->createActor({.globalPose = {slope, {0, 100, 0}}, .shapes = {&ground}});
                std::vector<PhActor*> crates;
                for (int i = 0; i < 20; ++i) {
                    crates.push_back(&addBody(slope * PhVec3(-20, 0.95f, 4.0f * i - 40) + kAxisY * 100, kUnitBox));
                    // Each crate is turned a little further on the ramp, since holding must not
                    // depend on how its corners lie to the slope.
                    crates.back()->setGlobalOrientation(slope * PhMat33(PhQuat::fromAxisAngle(kAxisY, 0.08f * i)));
                    if (perPoint) crates.back()->raiseActorFlag(PhActorFlag::kPerPointFriction);
                }
                run(150);
                const float startX = (slope * PhVec3(-20, 0.95f, 0)).x;
                const auto hasSlid = [&](const PhActor* crate) { return crate->getGlobalPosition().x > startX + 0.1f; };
                EXPECT_EQ(std::ranges::count_if(crates, hasSlid), slides) << perPoint << flags.any();
                for (PhActor* crate : crates) scene->releaseActor(*crate);
                scene->releaseActor(hill);
            }
        }
    }
}

TEST_F(Mechanics, BodiesThatStartInsideEachOtherPartGently) {
    for (const PhSceneFlags flags : {PhSceneFlags(), PhSceneFlags(PhSceneFlag::kPerPointFriction)}) {
        SceneDescriptor desc = describeScene();
        desc.gravity = {};
        desc.flags = flags;
        // The flag belongs to the scene, so each round needs a new one. It takes the place of the
        // fixture's scene, and addBody uses it from then on.
        scene = sdk.createScene(desc);
        RandomGeometry random;
        for (int i = 0; i < 5; ++i) {
            // Two groups overlap: boxes thrown together within 0.7 of one point, and a row with
            // spacing 0.7 for boxes of length 1.
            PhActor& box = addBody(random.vector(-0.7f, 0.7f) + kAxisY * 50, kUnitBox);
            box.setGlobalOrientation(random.rotation());
            addBody({0.7f * i, 90, 0}, kUnitBox);
        }
        std::vector<PhVec3> places;
        for (int step = 0; step < 100; ++step) {
            places.clear();
            // The places are stored in the order of the scene's actors. No actor comes or goes
            // during the step, so the same index finds the same actor afterwards.
            for (const PhActor* actor : scene->getActors()) places.push_back(actor->getGlobalPosition());
            run(1);
            for (size_t i = 0; i < places.size(); ++i) {
                const PhActor& actor = *scene->getActors()[i];
                ASSERT_TRUE(!actor.isDynamic() || actor.getLinearVelocity().length() < 0.5f);
                // A body may be shifted by up to 0.05 in a step while its velocity stays below
                // 0.5, so the push that parts them must not remain as speed.
                ASSERT_LT(distance(actor.getGlobalPosition(), places[i]), 2.5f * kDt);
            }
        }
        const auto& actors = scene->getActors();
        // Bodies were added in turn to the heap and to the row, so the last and the third from
        // last are neighbours in the row. They began 0.7 apart and must now be nearly a full edge
        // apart.
        EXPECT_GT(
            distance(actors[actors.size() - 1]->getGlobalPosition(), actors[actors.size() - 3]->getGlobalPosition()),
            0.9f);
    }
}

TEST_F(Mechanics, ABodyStaysAwakeUntilItIsOutOfAnother) {
    const PhBoxShapeDesc large({2, 2, 2});
    addStatic({0, 100, 0}, large);
    // The boxes are 4 high and their centres only 2.5 apart, so they start 1.5 deep in each other.
    // They part slowly, and a body judged by its speed alone could fall asleep before it is out.
    const PhActor& onGround = addBody({0, 102.5f, 0}, large);
    scene->setGravity({});
    const PhActor& lower = addBody({0, 200, 0}, large);
    const PhActor& upper = addBody({0, 202.5f, 0}, large);
    run(200);
    EXPECT_NEAR(onGround.getGlobalPosition().y, 104, 0.1f);
    // Here both are free to move, so only their distance is known and not where each of them ends.
    EXPECT_NEAR(upper.getGlobalPosition().y - lower.getGlobalPosition().y, 4, 0.1f);
    EXPECT_TRUE(onGround.isSleeping() && upper.isSleeping());
}

TEST_F(Mechanics, AForceGivesAMomentumThatTheFrameRateDoesNotChange) {
    // The scene now works in fixed steps of 1 / 60 s whatever the frame lasts: a frame at 30 per
    // second holds two of them, and at 240 four frames share one.
    scene->setTiming(1.0f / 60, 8, PhTimeStepMethod::kFixed);
    scene->setGravity({});
    for (const int framesPerSecond : {30, 60, 144, 240}) {
        PhActor& crate = addBody({0, 100, 0}, kUnitBox, {.mass = 2});
        for (int frame = 0; frame < 2 * framesPerSecond; ++frame) {
            // The force is given once per frame and must count for the frame's length. Two seconds
            // of 10 on a mass of 2 give 10 m/s, and the torque of 1 gives an angular momentum of
            // 2.
            crate.addForce({10, 0, 0});
            crate.addTorque({0, 1, 0});
            run(1, 1.0f / framesPerSecond);
        }
        EXPECT_NEAR(crate.getLinearVelocity().x, 10, 0.1f) << framesPerSecond;
        EXPECT_NEAR(crate.getAngularMomentumVal().y, 2, 0.02f) << framesPerSecond;
        scene->releaseActor(crate);
    }
}

TEST_F(Mechanics, AKinematicPusherMovesWhatIsInItsWay) {
    PhActor& pusher = addKinematic({0, 0.5f, 0}, kUnitBox);
    const PhActor& crate = addBody({2, kRestHeight, 0}, kUnitBox, {.linearDamping = 5});
    run(50);
    // The crate has to be asleep first, because the test also shows that the approaching pusher
    // wakes it.
    ASSERT_TRUE(crate.isSleeping());
    for (int step = 1; step <= 100; ++step) {
        pusher.moveGlobalPosition({0.04f * step, 0.5f, 0});
        run(1);
    }
    // A kinematic actor lands exactly on its target, so this is compared without a tolerance.
    EXPECT_EQ(pusher.getGlobalPosition(), PhVec3(0.04f * 100, 0.5f, 0));
    // The strong damping keeps the crate from running ahead, so it ends in contact: 4 plus the two
    // halves, less the usual overlap of 0.05.
    EXPECT_NEAR(crate.getGlobalPosition().x, 4.95f, 0.05f);
}

TEST_F(Mechanics, ABallOnTheGroundRollsOnWhenTheFootThatKickedItStops) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.4f, .staticFriction = 0.4f});
    for (const float speed : {4.0f, 8.0f, 16.0f, 24.0f}) {
        SCOPED_TRACE(speed);
        PhActor& foot = addKinematic({0, 0.2f, 0}, PhBoxShapeDesc({0.05f, 0.15f, 0.15f}));
        PhActor& ball = addBody({1.5f, 0.1f, 0}, PhSphereShapeDesc(0.15f));
        // The foot moves on until it is past 2 and then gets no more targets, so it stops at once
        // while still close to the ball.
        for (float way = 0; way < 2; run(1)) foot.moveGlobalPosition({way += speed * kDt, 0.2f, 0});
        run(5);
        // The foot meets the ball above its middle and presses it towards the ground. This and the
        // sudden stop may cost at most 1 m/s.
        EXPECT_NEAR(ball.getLinearVelocity().x, speed, 1);
        scene->releaseActor(foot);
        scene->releaseActor(ball);
    }
}

TEST_F(Mechanics, ABodyThatSleepsOnABallFallsWhenThatIsKickedAway) {
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.4f, .staticFriction = 0.4f});
    // The post and the ball are both 1 high, so the plank lies level on them, one at each end,
    // with the crate on its middle.
    addStatic({-1, 0.5f, 0}, PhBoxShapeDesc({0.3f, 0.5f, 0.5f}));
    for (const float speed : {5.0f, 10.0f, 30.0f}) {
        SCOPED_TRACE(speed);
        PhActor& ball = addBody({1, 0.5f, 0}, PhSphereShapeDesc(0.5f));
        PhActor& plank = addBody({0, 1.1f, 0}, PhBoxShapeDesc({1.4f, 0.1f, 0.3f}));
        PhActor& crate = addBody({0, 1.4f, 0}, PhBoxShapeDesc(PhVec3(0.2f)));
        run(200);
        ASSERT_TRUE(plank.isSleeping());
        // The ball leaves along z, across the plank. The sleeping plank and the crate on it must
        // wake up although only the ball was touched.
        ball.setLinearVelocity({0, 0, speed});
        run(200);
        EXPECT_LT(plank.getGlobalPosition().y, 0.8f);  // It leans on the post.
        EXPECT_LT(crate.getGlobalPosition().y, 0.8f);
        for (PhActor* actor : {&ball, &plank, &crate}) scene->releaseActor(*actor);
    }
}

TEST_F(Mechanics, APlatformCarriesItsRiderAtEveryFrameRate) {
    scene->setTiming(1.0f / 60, 8, PhTimeStepMethod::kFixed);
    scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.8f, .staticFriction = 0.8f});
    // None of these rates fits the fixed steps of 1 / 60 s evenly except 120, so frames with no
    // step, one step or more take turns.
    for (const float frameRate : {120.0f, 50.0f, 75.0f, 144.0f}) {
        SCOPED_TRACE(frameRate);
        PhActor& platform = addKinematic({0, 5, 0}, PhBoxShapeDesc({2, 0.5f, 2}));
        PhActor& rider = addBody({0, 5.95f, 0}, kUnitBox);
        float speed = 0;
        float way = 0;
        for (float time = 0; time < 4.93f; time += 1 / frameRate) {
            speed = std::min(speed + 2 / frameRate, 3.0f);
            way += speed / frameRate;
            // The target is built from the position that the platform shows now, as a game would
            // do it, and not from the sum of the way. If that position lagged behind more and
            // more, the error would grow with time.
            platform.moveGlobalPosition(platform.getGlobalPosition() + kAxisX * (speed / frameRate));
            run(1, 1 / frameRate);
        }
        // The platform may be behind by what it covers in two frames, no matter how long it has
        // been moving.
        EXPECT_NEAR(platform.getGlobalPosition().x, way, 2 * speed / frameRate);
        EXPECT_NEAR(platform.getLinearVelocity().x, speed, 0.01f);
        EXPECT_NEAR(rider.getGlobalPosition().x, way, 0.1f);

        // Whatever happens to it now, it ends where it was seen.
        const PhVec3 end = platform.getGlobalPosition();
        // Two ways to interrupt a movement that may still be under way between two fixed steps:
        // setting an orientation, and switching the kinematic flag off and on. The rest of the
        // movement must not be carried out afterwards, so the position is compared exactly.
        if (frameRate == 50) {
            platform.setGlobalOrientationQuat(PhQuat::fromAxisAngle(kAxisY, 0.1f));
        } else {
            platform.clearBodyFlag(PhBodyFlag::kKinematic);
            platform.raiseBodyFlag(PhBodyFlag::kKinematic);
        }
        run(30);
        EXPECT_EQ(platform.getGlobalPosition(), end);
        EXPECT_TRUE(platform.isSleeping());
        scene->releaseActor(platform);
        scene->releaseActor(rider);
    }
}

TEST_F(Mechanics, TheBoundsPlanesKeepEverythingInAndAreHiddenFromRays) {
    const PhBounds3 room{{-3, -2, -1}, {4, 5, 6}};
    SceneDescriptor desc = describeScene();
    desc.maxBounds = &room;
    desc.boundsPlanes = true;
    desc.groundPlane = false;
    scene = sdk.createScene(desc);
    scene->getMaterialFromIndex(0)->setRestitution(1);
    // With the ground switched off, the six planes of the bounds are the only actors.
    EXPECT_EQ(scene->getStats().actors.current, 6);
    // The ray starts inside and must cross the plane at x = 4, yet it may not report it.
    EXPECT_FALSE(scene->raycastAnyShape({{}, kAxisX}));

    const PhActor& ball = addBody({1, 1, 1}, kUnitBall, {.linearVelocity = {9, 14, -11}});
    PhBounds3 visited;
    for (int step = 0; step < 300; ++step) {
        run(1);
        // Collects the places of the ball's centre, so the box grows to the space that the ball
        // has really used.
        visited.include(ball.getGlobalPosition());
    }
    EXPECT_TRUE(room.contains(visited));
    // The centre can get to within 0.5 of a wall. Reaching the room shrunk by 0.6 on each side
    // shows that the ball came close to all six planes and was not stopped earlier.
    EXPECT_TRUE(visited.contains(room.fattened(-0.6f)));
}

}  // namespace
}  // namespace ph::test
