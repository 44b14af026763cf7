/*
 * Sweeps balls, boxes and whole actors through scenes and checks how far they get, what they hit
 * and what they pass over. The expected distances follow from simple placements, or from overlap
 * tests along the way that must agree with the sweep. Helpers sweep a ball from the origin or an
 * actor from its place and reduce the hits to shapes. The later tests repeat sweeps from where the
 * last one stopped, and compare sweeps through a cache with fresh ones while the scene changes.
 */
#include "physics/api/heightfield/PhHeightFieldShape.h"
#include "tests/physics/api/meshes/MeshTest.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

using enum PhSweepFlag;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

constexpr PhSweepFlags kAllHits{kAllShapes, kEveryHit};
// Both ends of the segment coincide, which makes the capsule a ball.
constexpr PhCapsule kBall{{}, 0.5f};

struct HitReport final : PhUserEntityReport<PhSweepQueryHit> {
    bool reportBatch(std::span<const PhSweepQueryHit> batch) override {
        hits.insert(hits.end(), batch.begin(), batch.end());
        // Returning false ends the sweep after this batch, whose hits have been kept.
        return onBatch();
    }

    std::vector<PhSweepQueryHit> hits;
    std::function<bool()> onBatch = [] { return true; };
};

class SceneSweepTest : public MeshTest {
protected:
    // A unit box presents its face 0.5 before x, so the ball from the origin stops at x - 1.
    PhShape* addWall(float x, const PhShapeDesc& shape = kUnitBox) {
        return addStatic({x, 0, 0}, shape).getShapes()[0];
    }

    static std::vector<PhShape*> shapesOf(const std::vector<PhSweepQueryHit>& hits) {
        std::vector<PhShape*> shapes;
        for (const PhSweepQueryHit& hit : hits) shapes.push_back(hit.hitShape);
        return shapes;
    }

    std::vector<PhShape*> sweepBall(PhSweepFlags flags, uint32_t groups = kAllGroups,
                                    const PhGroupsMask* mask = nullptr) {
        HitReport report;
        const uint32_t count = scene->linearCapsuleSweep(kBall, {20, 0, 0}, flags, {.report = &report}, groups, mask);
        // The returned count must cover all batches together, not just the last one.
        EXPECT_EQ(count, report.hits.size());
        return shapesOf(report.hits);
    }

    static std::vector<PhSweepQueryHit> sweepActor(const PhActor& actor, const PhVec3& motion, PhSweepFlags flags,
                                                   PhSweepCache* cache = nullptr) {
        // The sweep writes into these 200 slots, and the list is then cut to the returned count; a
        // test that expects more hits needs more room.
        std::vector<PhSweepQueryHit> hits(200);
        hits.resize(actor.linearSweep(motion, flags, {hits}, cache));
        return hits;
    }
};

TEST_F(SceneSweepTest, EveryKindOfShapeIsHitWhereAnOverlapBegins) {
    const MeshData hills = gridMesh(10, 1, terrainHeight).transformed({.t = {-5, 0, -5}});
    std::vector<PhHeightFieldSample> samples;
    // Heights are stored as thousandths in integers and scaled back by 0.001, so they lose less
    // than 0.001. Sample 25 is row 2, column 3.
    for (int i = 0; i < 121; ++i) samples.push_back({static_cast<int16_t>(1000 * terrainHeight(i / 11, i % 11))});
    PhHeightFieldShapeDesc field(sdk.createHeightField({.nbRows = 11, .nbColumns = 11, .samples = samples.data()}));
    field.heightScale = 0.001f;
    field.localPose.t = {-5, 0, -5};
    const PhPlaneShapeDesc plane;
    const PhCapsuleShapeDesc capsule(0.5f, 2);
    const PhConvexShapeDesc hull(makeHull(icosahedron(1)));
    const PhTriangleMeshShapeDesc mesh(makeMesh(hills));

    RandomGeometry random(1);
    for (const PhShapeDesc* desc :
         std::initializer_list<const PhShapeDesc*>{&plane, &kUnitBall, &kUnitBox, &capsule, &hull, &mesh, &field}) {
        SCOPED_TRACE(static_cast<int>(desc->getType()));
        // The plane's position comes from its descriptor and not from the actor, so it keeps the
        // identity pose.
        const PhMat34 pose = desc == &plane ? PhMat34() : random.pose();
        PhShape& shape = addStaticShape(pose, *desc);
        int hits = 0;

        // The motion is searched in steps; a hit must lie between the last free one and the first that is not.
        const auto check = [&](const auto& volume, const PhVec3& motion, auto sweep, auto overlaps, float slack) {
            PhSweepQueryHit hit;
            const bool found = std::invoke(sweep, scene, volume, motion, kAllShapes, PhSweepResults{{&hit, 1}},
                                           kAllGroups, nullptr, &hits);
            // Puts the volume where it is after the fraction t of the motion.
            const auto touchesAt = [&](float t) {
                return std::invoke(overlaps, shape, volume.transformed({.t = motion * t}));
            };
            // All of the way up to the hit must be free, or the whole way if there is none. A
            // failed assertion leaves only this lambda, so the other sweeps still run.
            for (float t = 0; t < (found ? hit.fraction - 1e-4f : 1); t += 0.02f) ASSERT_FALSE(touchesAt(t));
            if (!found) return;
            ++hits;
            EXPECT_LE(hit.fraction, 1);
            // Together with the next check this brackets the hit: free just before it, and
            // overlapping once the volume is pushed a little way against the normal.
            EXPECT_FALSE(touchesAt(hit.fraction - 1e-3f));
            EXPECT_TRUE(
                std::invoke(overlaps, shape, volume.transformed({.t = motion * hit.fraction - hit.normal * slack})));
            EXPECT_TRUE(shape.checkOverlapSphere({hit.point, slack}));

            // From there it gets no farther, but back.
            const auto stopped = volume.transformed({.t = motion * hit.fraction});
            PhSweepQueryHit again;
            const auto sweepOn = [&](const PhVec3& way) {
                return std::invoke(sweep, scene, stopped, way, kAllShapes, PhSweepResults{{&again, 1}}, kAllGroups,
                                   nullptr, nullptr);
            };
            EXPECT_EQ(sweepOn(motion), 1u);
            EXPECT_LT(again.fraction, 1e-3f);
            // Touching is no obstacle to moving away.
            EXPECT_EQ(sweepOn(-motion), 0u);
            EXPECT_EQ(hit.hitShape, &shape);
            EXPECT_EQ(hit.userData, &hits);
            // Relies on the order of the shape types: convex shapes and those after them have an
            // internal face, and only those after them a face of the caller's.
            EXPECT_EQ(hit.internalFaceIndex != PhSweepQueryHit::kNoFace, desc->getType() >= PhShapeType::kConvex);
            EXPECT_EQ(hit.faceIndex != PhSweepQueryHit::kNoFace, desc->getType() > PhShapeType::kConvex);
            if (desc == &mesh) {
                // The index must refer to the triangles as the caller gave them, so the hit point,
                // taken back into the mesh's own space, has to lie in the bounds of that triangle.
                EXPECT_TRUE(
                    hills.triangle(hit.faceIndex).bounds().fattened(slack).contains(pose.inverseTransform(hit.point)));
            }
            if (desc == &field) {
                EXPECT_EQ(hit.faceIndex, hit.internalFaceIndex);
            }
        };
        for (int i = 0; i < 40; ++i) {
            // Starts 6 above the shape as seen in its own turned frame, and moves down by 3 to 8
            // with some drift, so that both hits and misses occur.
            const PhMat34 above = pose * PhMat34{.t = {0, 6, 0}};
            const PhVec3 motion = pose.rotate(PhVec3(0, -random.between(3, 8), 0) + random.vector(-1, 1));
            check(random.capsule().transformed(above), motion, &PhScene::linearCapsuleSweep,
                  &PhShape::checkOverlapCapsule, 0.015f);
            check(random.box().transformed(above), motion, &PhScene::linearOBBSweep, &PhShape::checkOverlapOBB, 0.04f);
        }
        // Of 80 sweeps more than 20 must hit, or the checks behind a hit would hardly have been
        // used.
        EXPECT_GT(hits, 20);
        scene->releaseActor(shape.getActor());
    }
}

TEST_F(SceneSweepTest, FindsTheClosestOrEveryShapeThatTheFiltersPass) {
    // The two planes face each other at x = 30 and x = -5. A ball that goes from 0 to 20 touches
    // neither.
    addStatic({}, PhPlaneShapeDesc(-kAxisX, -30));
    addStatic({}, PhPlaneShapeDesc(kAxisX, -5));
    // This trigger and the next wall, whose actor does not collide, stand nearest to the start, so
    // each result below would show it if they counted.
    addWall(2, asTrigger(kUnitBox));
    addWall(3)->getActor().raiseActorFlag(PhActorFlag::kDisableCollision);
    PhShape* far = addWall(15);
    PhShape* grouped = addWall(5);
    grouped->setGroup(3);
    PhShape* body = addKinematic({10, 0, 0}, kUnitBall).getShapes()[0];

    EXPECT_THAT(sweepBall(kAllHits), UnorderedElementsAre(grouped, body, far));
    EXPECT_THAT(sweepBall({kStatic, kEveryHit}), UnorderedElementsAre(grouped, far));
    EXPECT_THAT(sweepBall(kDynamic), ElementsAre(body));
    // Without group 3 the nearest wall at 5 drops out, and the ball at 10 becomes the closest.
    EXPECT_THAT(sweepBall(kAllShapes, ~(1u << 3)), ElementsAre(body));
    // The hints may change how the search is done, but not its result.
    for (const PhSweepFlags hints : {PhSweepFlags(), {kNearestFirst}, {kCheckBounds}, {kNearestFirst, kCheckBounds}}) {
        PhSweepQueryHit hit;
        ASSERT_EQ(scene->linearCapsuleSweep(kBall, {40, 0, 0}, hints | kAllShapes, {{&hit, 1}}), 1u);
        EXPECT_EQ(hit.hitShape, grouped);
        // The face of the wall is at 4.5 and the ball's radius is 0.5, so it stops after 4 of 40.
        EXPECT_FLOAT_EQ(hit.fraction, 0.1f);
    }

    const PhGroupsMask mask{1};
    far->setGroupsMask(mask);
    // With these operations a shape passes if its mask shares a bit with that of the query, and
    // only the far wall has one.
    scene->setFilterOps(PhFilterOp::kOr, PhFilterOp::kOr, PhFilterOp::kAnd);
    scene->setFilterBool(true);
    EXPECT_THAT(sweepBall(kAllHits, kAllGroups, &mask), ElementsAre(far));
}

TEST_F(SceneSweepTest, ACrateSlidesThroughAPassageThatItFillsExactly) {
    // The three rows leave a passage of width 1 for a crate of width 1, so the crate touches the
    // floor and both sides all the way and must not be stopped by them.
    for (int i = 0; i < 10; ++i) {
        for (const PhVec3& side : {-kAxisY, kAxisZ, -kAxisZ})
            addStatic(PhVec3(i, 0.3f, 0.3f) + side, PhBoxShapeDesc(PhVec3(0.5f)));
    }
    addStatic({9, 0.3f, 0.3f}, PhBoxShapeDesc(PhVec3(0.5f)));
    PhSweepQueryHit hit;
    ASSERT_EQ(scene->linearOBBSweep({{0, 0.3f, 0.3f}, PhVec3(0.5f)}, {20, 0, 0}, kAllShapes, {{&hit, 1}}), 1u);
    // The end wall has its face at 8.5 and the crate its front at 0.5, which leaves 8.
    EXPECT_NEAR(hit.fraction * 20, 8, 1e-3f);
}

TEST_F(SceneSweepTest, AWayBeyondTheWorldMissesNothingAtItsStart) {
    addStatic({0, 3, 0}, kUnitBox);
    PhSweepQueryHit hit;
    const PhCapsule ball{{{0, 6, 0}, {0, 6, 0}}, 0.5f};
    ASSERT_EQ(scene->linearCapsuleSweep(ball, {0, -1e9f, 0}, kAllShapes, {{&hit, 1}}), 1u);
    // From the ball's lowest point at 5.5 to the box's top at 3.5 it is 2, a fraction of only
    // 2e-9; rounding over such a long motion must not lose it.
    EXPECT_FLOAT_EQ(hit.fraction * 1e9f, 2);
}

TEST_F(SceneSweepTest, ReportsComeInBatchesAndMayStopTheSweepOrReleaseWhatIsStillToCome) {
    for (int i = 1; i <= 5; ++i) addWall(2.0f * i);
    std::array<PhSweepQueryHit, 2> buffer;
    const auto sweep = [&](HitReport* report) {
        return scene->linearCapsuleSweep(kBall, {20, 0, 0}, kAllHits, {buffer, report});
    };
    HitReport report;
    // Without a report the sweep ends when the buffer of two is full. With one, the same buffer is
    // used again for batches until all five walls have come.
    EXPECT_EQ(sweep(nullptr), 2u);
    EXPECT_EQ(sweep(&report), 5u);
    report.onBatch = [] { return false; };
    EXPECT_EQ(sweep(&report), 2u);
    report.onBatch = [&] {
        while (scene->getNbActors() != 0) scene->releaseActor(*scene->getActors()[0]);
        return true;
    };
    // The first batch had two hits; the other three walls are gone by then and must not be
    // reported.
    EXPECT_EQ(sweep(&report), 2u);
}

TEST_F(SceneSweepTest, OddRequestsAreReported) {
    addWall(3);
    PhActor& actor = addKinematic({}, kUnitBall);
    actor.createShape(PhConvexShapeDesc(makeHull(icosahedron(1))));
    constexpr PhSweepFlags kAtOnce{kStatic, kAsync};
    const std::string unsupported = ": PH_SF_ASYNC not supported! Sweep will be synchronous.";
    // The sweep still runs and counts its hit, although there is neither a buffer nor a report to
    // receive it.
    EXPECT_EQ(scene->linearOBBSweep({{}, PhVec3(1)}, {5, 0, 0}, kAtOnce, {}), 1u);
    expectReport("linearOBBSweep" + unsupported, PhErrorCode::kWarning);
    // A motion of zero length hits nothing, but the unsupported flag is still reported.
    EXPECT_EQ(scene->linearCapsuleSweep(kBall, {}, kAtOnce, {}), 0u);
    expectReport("linearCapsuleSweep" + unsupported, PhErrorCode::kWarning);
    EXPECT_EQ(actor.linearSweep({5, 0, 0}, kAtOnce, {}), 1u);
    expectReport("linearSweep" + unsupported, PhErrorCode::kWarning);
    // The hull is left out with a warning, while the ball of the same actor is swept and finds the
    // wall.
    EXPECT_EQ(actor.linearSweep({5, 0, 0}, kAllHits, {}), 1u);
    expectReport("PhActor::linearSweep: only spheres, boxes and capsules are supported for actor sweeps!",
                 PhErrorCode::kWarning);

    PhSweepCache& cache = *scene->createSweepCache();
    scene->releaseSweepCache(cache);
    // The reference serves only as an address that the scene no longer knows; the second release
    // is refused.
    expectRefusals(
        {{[&] { scene->releaseSweepCache(cache); }, "Scene::releaseSweepCache: The cache is not one of this scene!"},
         {[&] { actor.linearSweep(PhVec3(NAN), kStatic, {}); }, "Actor::linearSweep: The motion must be finite!"}});
}

TEST_F(SceneSweepTest, AnActorSweepsItsSolidShapesByTheirGroupsAndNeverHitsItself) {
    PhShape* near = addWall(5);
    PhShape* far = addWall(8);
    PhActor& actor = addKinematic({}, kUnitBox);
    PhShape* box = actor.getShapes()[0];
    PhShape* nose = actor.createShape(kUnitBall);
    nose->setLocalPosition({2, 0, 0});
    // Swept as well, this trigger would reach the near wall after 1 and win over the nose, which
    // needs 2.
    actor.createShape(asTrigger(kUnitBall))->setLocalPosition({3, 0, 0});

    auto hits = sweepActor(actor, {10, 0, 0}, kAllShapes);
    ASSERT_THAT(shapesOf(hits), ElementsAre(near));
    EXPECT_EQ(hits[0].sweepShape, nose);
    // The nose has its front at 2.5 and the wall begins at 4.5, so it is 2 of 10.
    EXPECT_FLOAT_EQ(hits[0].fraction, 0.2f);

    nose->setGroup(1);
    near->setGroup(2);
    scene->setGroupCollisionFlag(1, 2, false);
    // The nose now passes through the near wall and would meet the far one after 5, but the box
    // reaches the near one after 4.
    EXPECT_EQ(sweepActor(actor, {10, 0, 0}, kAllShapes).at(0).sweepShape, box);
    // The far wall is listed twice, once for the box and once for the nose.
    EXPECT_THAT(shapesOf(sweepActor(actor, {10, 0, 0}, kAllHits)), UnorderedElementsAre(near, far, far));
    EXPECT_THAT(sweepActor(actor, {}, kAllHits), IsEmpty());
}

TEST_F(SceneSweepTest, ABodyAtRestFindsItsGroundAndNoSeamsInIt) {
    // The floor is a row of boxes with their tops at y = 0, so there is a seam at each half unit
    // along the way.
    for (int i = 0; i < 20; ++i) addStatic({1.0f * i, -0.5f, 0}, kUnitBox);
    const PhShape* wall = addWall(20);
    const PhBoxShapeDesc pebble(PhVec3(0.03f));
    for (const auto& [shape, halfWidth] : std::initializer_list<std::pair<const PhShapeDesc*, float>>{
             {&kUnitBox, 0.5f}, {&kUnitBall, 0.5f}, {&pebble, 0.03f}}) {
        PhActor& body = addBody({1, halfWidth, 0}, *shape);
        run(50);
        // Moving down, the body meets the floor at once, so the floor is not just ignored.
        EXPECT_LT(sweepActor(body, {0, -0.1f, 0}, kAllShapes).at(0).fraction, 1e-3f);
        const auto ahead = sweepActor(body, {25, 0, 0}, kAllShapes);
        ASSERT_THAT(shapesOf(ahead), ElementsAre(wall));
        // The wall's face is at 19.5 and the body starts at 1, so the unit box goes 18.
        EXPECT_NEAR(ahead[0].fraction * 25, 18.5f - halfWidth, 0.01f);
        EXPECT_THAT(sweepActor(body, {0, 1, 0}, kAllShapes), IsEmpty());
        scene->releaseActor(body);
    }

    // A body that its user moves stands on the ground, and so meets a low kerb.
    const PhShape* kerb = addStatic({5, -0.46f, 0}, kUnitBox).getShapes()[0];
    // The kerb's top is at 0.04, just above the ground, which is enough to stop a kinematic box
    // that stands at 0.
    const PhActor& guard = addKinematic({1, 0.5f, 0}, kUnitBox);
    EXPECT_THAT(shapesOf(sweepActor(guard, {25, 0, 0}, kAllShapes)), ElementsAre(kerb));
}

TEST_F(SceneSweepTest, ABodyMeetsEdgesWhereItTouchesThemAndMissesNoneInFlight) {
    const auto distanceTo = [&](float side, const PhShapeDesc& obstacle, const PhActor& body) {
        // Places the post so that its near edge runs along z = side and its face lies at x = 4.5.
        PhActor& post = addStatic({5, body.getGlobalPosition().y, side + 0.5f}, obstacle);
        const auto hits = sweepActor(body, {9, 0, 0}, kAllShapes);
        scene->releaseActor(post);
        // A miss gives 0, which none of the expected distances comes near.
        return hits.empty() ? 0 : hits[0].fraction * 9;
    };
    const PhTriangleMeshShapeDesc mesh(makeMesh(boxMesh(PhVec3(0.5f))));
    MeshData ground = gridMesh(30);
    // With the offset of the ground's actor this post stands at (-4, 0.5, 0.92), so its edge
    // facing the ball is at x = -3.5, z = 0.42.
    ground.append(boxMesh(PhVec3(0.5f)).transformed(PhBox{{1, 0.5f, 5.92f}, PhVec3(0.5f)}.pose()));
    addStatic({-5, 0, -5}, PhTriangleMeshShapeDesc(makeMesh(ground)));
    PhActor& ball = addBody({0, 0.5f, 0}, kUnitBall);
    PhActor& crate = addBody({0, 0.5f, 20}, kUnitBox);
    // Turned by 45 degrees, the crate goes ahead with an upright edge, sqrt(0.5) in front of its
    // centre.
    crate.setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisY, kPi / 4)));
    run(50);
    for (const PhShapeDesc* post : std::initializer_list<const PhShapeDesc*>{&kUnitBox, &mesh}) {
        // The post's edge passes the ball's centre at 0.42, so they touch when the centre is
        // sqrt(0.25 - 0.1764) = 0.27 before it, after 4.23. A stop at the flat face would come at
        // 4.
        EXPECT_NEAR(distanceTo(0.42f, *post, ball), 4.5f - std::sqrt(0.25f - 0.42f * 0.42f), 0.01f);
        EXPECT_NEAR(distanceTo(19.7f, *post, crate), 4.5f - std::sqrt(0.5f), 0.01f);
    }
    // A post of the ground's own mesh is as far away as any other, and out of reach until then.
    const float toPost = 3.5f - std::sqrt(0.25f - 0.42f * 0.42f);
    // The way dips slightly into the ground the ball rests on; the post must still be what stops
    // it.
    EXPECT_NEAR(sweepActor(ball, {-4, -0.005f, 0}, kAllShapes).at(0).fraction * 4, toPost, 0.01f);
    // This way ends 0.03 before the post, so neither the post nor the ground may be reported.
    EXPECT_THAT(sweepActor(ball, {0.03f - toPost, 0, 0}, kAllShapes), IsEmpty());
    EXPECT_LT(sweepActor(crate, {2, -0.2f, 0.3f}, kAllShapes).at(0).fraction, 1e-3f);  // No seam is before the ground.
    const PhActor& pebble = addBody({0, 5, 0}, PhSphereShapeDesc(0.1f));
    // A small ball that has not been stepped yet: sqrt(0.01 - 0.0036) = 0.08 before the edge, so
    // 4.5 - 0.08 = 4.42.
    EXPECT_NEAR(distanceTo(0.06f, kUnitBox, pebble), 4.42f, 0.01f);
}

TEST_F(SceneSweepTest, ABodyThatWalksBySweepsStaysOnASlope) {
    // Far from the origin, where coordinates are coarser, so that small errors have a chance to
    // add up.
    const PhMat34 slope{PhMat33(PhQuat::fromAxisAngle(kAxisZ, 0.05f)), {900, 300, 500}};
    addStaticShape(slope, PhBoxShapeDesc({400, 1, 400}));
    PhCapsule ball{{slope.t + kAxisY * 2, slope.t + kAxisY * 2}, 0.4f};
    const auto move = [&](PhVec3 way) {
        PhSweepQueryHit hit;
        const bool isStopped = scene->linearCapsuleSweep(ball, way, kAllShapes, {{&hit, 1}}) != 0;
        // On a hit the ball stops 0.001 off the surface, so that the next sweep does not begin in
        // contact.
        ball = ball.transformed({.t = isStopped ? way * hit.fraction + hit.normal * 0.001f : way});
    };
    for (int step = 0; step < 6000; ++step) {
        move({0, -0.05f, 0});
        // The integer division keeps one direction for 300 steps, then turns by one radian: steps
        // 0 to 299 go one way, 300 to 599 the next.
        move(PhQuat::fromAxisAngle(kAxisY, step / 300 * 1.0f).rotate(PhVec3(0.1f, 0, 0)));
    }
    // The slope's surface is at 1 in its own space and the ball's radius is 0.4. After 6000 steps
    // it may neither have sunk in nor have drifted off.
    EXPECT_NEAR(slope.inverseTransform(ball.segment.p0).y, 1.4f, 0.02f);
}

TEST_F(SceneSweepTest, FarOutAsWellASweepStopsWhereTheLastOneDid) {
    RandomGeometry random(3);
    for (int i = 0; i < 100; ++i) {
        const PhVec3 at = random.point() * 500;
        PhShape& ground = addStaticShape({PhMat33(random.rotation()), at}, kUnitBox);
        const PhVec3 way = random.direction() * 5;
        // Starts 5 from the middle of the box and heads straight for it, so the first sweep must
        // hit, whatever the rotation.
        PhCapsule ball{{at - way, at - way}, 0.4f};
        for (int k = 0; k < 3; ++k) {
            PhSweepQueryHit hit;
            ASSERT_EQ(scene->linearCapsuleSweep(ball, way, kAllShapes, {{&hit, 1}}), 1u) << i;
            // No gap is left here, so the second and third sweeps begin right at the contact and
            // must find the box again instead of slipping through it.
            ball = ball.transformed({.t = way * hit.fraction});
        }
        scene->releaseActor(ground.getActor());
    }
}

TEST_F(SceneSweepTest, OverlappingBallsMayPart) {
    addStatic({}, kUnitBall);
    // The centres are 0.7 apart and the radii add up to 1, so the balls overlap from the start,
    // but the motion leads apart.
    EXPECT_EQ(scene->linearCapsuleSweep({{kAxisY * 0.7f, kAxisY * 0.7f}, 0.5f}, kAxisY, kAllShapes, {}), 0u);
}

TEST_F(SceneSweepTest, ACacheChangesNoHitWhileTheActorAndTheSceneChange) {
    RandomGeometry random(6);
    std::vector<PhActor*> others;
    const auto addOther = [&] {
        others.push_back(random.below(2) ? &addStatic(random.point(), kUnitBox)
                                         : &addKinematic(random.point(), kUnitBall));
        // About one in four goes into group 1, which is kept from colliding with group 0 below, so
        // the cache has shapes to pass over.
        others.back()->getShapes()[0]->setGroup(random.below(4) == 0);
    };
    for (int i = 0; i < 100; ++i) addOther();
    scene->setGroupCollisionFlag(0, 1, false);
    PhActor& actor = addKinematic({}, PhCapsuleShapeDesc(0.5f, 1));
    PhSweepCache* cache = scene->createSweepCache();

    size_t found = 0;
    for (int i = 0; i < 600; ++i) {
        PhActor*& other = others[random.below(others.size())];
        PhShape& shape = *other->getShapes()[0];
        // Only 5 of 25 numbers change something, so most rounds use the cache again as it is, and
        // the others test that it notices a change.
        switch (random.below(25)) {
            case 0: actor.setGlobalPosition(random.point()); break;
            case 1: actor.setGlobalPosition(actor.getGlobalPosition() + random.direction()); break;
            case 2: other->setGlobalPosition(actor.getGlobalPosition() + random.direction() * 2); break;
            case 3: shape.setFlag(PhShapeFlag::kTrigger, !shape.getFlag(PhShapeFlag::kTrigger).any()); break;
            case 4:
                scene->releaseActor(*std::exchange(other, others.back()));
                others.pop_back();
                // Keeps the number of actors at 100. The shape taken above has gone with its
                // actor, so nothing after the switch may use it.
                addOther();
                break;
        }
        const PhVec3 motion = random.direction() * random.between(1, 6);
        // The sweep without a cache is the measure. Both run in the same state of the scene, and
        // only the order of their hits may differ.
        const auto expected = shapesOf(sweepActor(actor, motion, kAllHits));
        ASSERT_THAT(shapesOf(sweepActor(actor, motion, kAllHits, cache)), testing::UnorderedElementsAreArray(expected))
            << i;
        found += expected.size();
    }
    // Without hits the comparison would be empty, so the rounds together must find more than 200.
    EXPECT_GT(found, 200u);
    // Case 2 also moves static actors, which brings this warning; no other report is allowed.
    EXPECT_THAT(log.take(), testing::Each(Report{PhErrorCode::kWarning, "Static actor moved"}));
}

TEST_F(SceneSweepTest, AFixedCacheKeepsItsShapesUntilTheyAreReleased) {
    PhShape* inside = addWall(4);
    addWall(9);
    PhActor& actor = addKinematic({}, kUnitBall);
    PhSweepCache* cache = scene->createSweepCache();
    // Fixes the contents now: the wall at 4 lies within 5 of the origin, the one at 9 does not.
    cache->setVolume({{}, PhVec3(5)});
    // Comes after the volume was set, so it is not in the cache, although it stands in the way
    // first.
    addWall(2);
    EXPECT_THAT(shapesOf(sweepActor(actor, {20, 0, 0}, kAllHits, cache)), ElementsAre(inside));
    scene->releaseActor(inside->getActor());
    run(1);
    // The released shape has left the cache, and the walls at 2 and 9 have not taken its place.
    EXPECT_THAT(sweepActor(actor, {20, 0, 0}, kAllHits, cache), IsEmpty());
}

}  // namespace
}  // namespace ph::test
