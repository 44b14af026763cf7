// The clients that bring a solver of their own. What the zoner needs is tested through the public compartments.

#include "physics/scene/compartments/BufferedManager.h"
#include "physics/scene/compartments/MirrorRules.h"
#include "tests/physics/scene/CoreWorld.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/ReportLog.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph {

// The client interface knows this type only by name, and the client supplies its content. It has
// to stand in ph itself, because inside the unnamed namespace it would be a different type.
class RawMesh {
public:
    size_t triangles;
    PhBounds3 bounds;
};

namespace {

using enum SceneMode;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr PhBounds3 kRegion{{0.5f, -1, 0.5f}, {1.5f, 3, 1.5f}};

// A client that simulates nothing and only writes down what the manager tells it. Its answers
// steer the manager: a quarter of a velocity change goes back to the sources, and the two plain
// fields let a test ask for hull triangles or for copies placed ahead in time.
struct Solver final : ICoreMirrorManagerClient {
    Scene& getScene() const override { return *scene; }
    uint16_t getGroup() const override { return 1; }
    float getTransferFraction() const override { return 0.25f; }
    float getLookAheadTime() const override { return lookAhead; }
    bool wantsConvexTriangles() const override { return takesHulls; }

    // Pointers are only added here, so the list counts the copies ever made and not those still
    // alive.
    void onMirrorCreated(Shape& copy) override { copies.push_back(&copy); }
    void onShapeEnter(Shape&, uint32_t value) override { events.push_back("enter " + std::to_string(value)); }
    void onShapeLeave(Shape&, uint32_t value) override { events.push_back("leave " + std::to_string(value)); }
    void addRegionShape(Shape&, const PhBounds3&) override { events.push_back("add shape"); }
    void removeRegionShape(Shape&) override { events.push_back("remove shape"); }
    void addRegionMesh(RawMesh& mesh, const PhBounds3&) override { handedMeshes.push_back(&mesh); }
    void addShapeMesh(RawMesh& mesh, const Shape&) override { handedMeshes.push_back(&mesh); }
    void releaseRawMesh(RawMesh&) override { ++releasedMeshes; }

    RawMesh* createRawMesh(std::span<const PhTriangle> triangles, const PhBounds3& bounds) override {
        // A deque keeps its elements in place as it grows, so the returned pointers stay valid.
        // Releasing a mesh merely counts it, and a test can still read its contents afterwards.
        return &meshes.emplace_back(RawMesh{triangles.size(), bounds});
    }

    std::vector<std::string> takeEvents() { return std::exchange(events, {}); }
    size_t countActors() const { return scene->getFwScene().getActors().size(); }

    std::unique_ptr<Scene> scene;
    bool takesHulls = false;
    float lookAhead = 0;
    std::vector<Shape*> copies;
    std::vector<std::string> events;
    std::deque<RawMesh> meshes;
    std::vector<RawMesh*> handedMeshes;
    int releasedMeshes = 0;
};

class Mirroring : public testing::Test {
protected:
    // A report that a test does not take out of the log itself makes that test fail here.
    ~Mirroring() override { EXPECT_THAT(log.take(), IsEmpty()); }

    Solver& addSolver(SceneMode mode, bool restricted = false) {
        Solver& solver = solvers.emplace_back();
        solver.scene = world.sdk.createScene({.mode = mode, .restricted = restricted});
        return solver;
    }

    // First the copies hand velocity back to their sources, then the manager updates the copies,
    // and only then does the main scene step. The solvers' own scenes are never stepped, so a copy
    // moves only when the manager or the test moves it.
    void run(int steps) {
        for (int i = 0; i < steps; ++i) {
            manager.transferVelocities();
            manager.beginStep();
            world.run();
        }
    }

    CoreShapeDesc floor() const { return {.geometry = TriangleMeshGeometry{grid.get()}}; }

    // The order of the members matters, as they are destroyed from the last to the first. The
    // manager goes before the solvers it calls, their scenes before the SDK inside the world, and
    // the world before the meshes its shapes use. The log outlives them all.
    test::LoggingFoundation log;
    std::unique_ptr<TriangleMesh> grid = test::makeTriangleMesh(test::gridMesh(40));
    std::unique_ptr<ConvexMesh> cube = test::makeConvexMesh(test::boxMesh(PhVec3(0.5f)).vertices);
    CoreWorld world{SceneDesc{}};
    std::deque<Solver> solvers;
    MirrorManager manager{*world.scene};
};

TEST_F(Mirroring, GivesEachKindOfSceneTheShapesThatItCanUse) {
    const Shape& ball = world.addStatic({.geometry = kUnitBall}).shape();
    const Shape& hull = world.addStatic({.geometry = ConvexGeometry{cube.get()}}).shape();
    const Shape& mesh = world.addStatic(floor()).shape();
    for (const auto& [mode, keepsBall, takesHull, takesMesh] : {std::tuple{kRigidBody, true, true, true},
                                                                {kDeviceFluid, false, false, false},
                                                                {kDeviceCloth, false, true, false},
                                                                {kCpuFluid, true, true, true},
                                                                {kCpuCloth, false, true, false}}) {
        SCOPED_TRACE(static_cast<int>(mode));
        // Where a ball is not kept, its copy is a capsule with the same radius and the default
        // height.
        EXPECT_EQ(describeCopy(ball, mode), keepsBall ? CoreGeometry(kUnitBall) : CapsuleGeometry{.radius = 0.5f});
        EXPECT_EQ(describeCopy(hull, mode).has_value(), takesHull);
        EXPECT_EQ(describeCopy(mesh, mode).has_value(), takesMesh);
    }
}

// Four bodies are near the region, but two of them get no copy: one is in a group that does not
// collide with the solver's group 1, the other refuses fluids. The kinematic wall does get a copy,
// yet takes no velocity from it.
TEST_F(Mirroring, HandsBackAShareOfTheVelocityToWhatIsNotKinematicOrFilteredOut) {
    world.scene->getPairFilter().setGroupCollisionFlag(1, 2, false);
    world.addBody({1, 2.5f, 1}, {.geometry = kUnitBall, .group = 2});
    world.addBody({1, 1.2f, 0}, {.geometry = kUnitBall, .nonInteractingCompartmentTypes = PhCompartmentKind::kFluid});
    const PhActor& wall = world.addKinematic({1, 1.2f, 2}, {.geometry = kUnitBall});
    const PhActor& body = world.addBody({1, 0, 1}, {.geometry = kUnitBall});
    Solver& fluid = addSolver(kDeviceFluid);
    manager.addBounds(fluid, kRegion, 0);
    run(30);
    ASSERT_EQ(fluid.copies.size(), 2u);
    ASSERT_TRUE(body.body().isSleeping());

    // The body's copy gains 4 over its source, and a quarter of that, 1, goes back to the body
    // even though it is asleep. The copy keeps the other 3. The wall takes nothing, so its copy
    // keeps all 4.
    for (Shape* copy : fluid.copies) copy->getBody()->setLinearVelocity({4, 0, 0});
    run(1);
    EXPECT_EQ(body.body().getLinearVelocity().x, 1);
    // The body moved in the step just run, after the copies were placed. Another beginStep is
    // needed before the poses can match.
    manager.beginStep();
    for (const Shape* copy : fluid.copies) {
        EXPECT_EQ(copy->getBody()->getLinearVelocity().x, copy->getMirrorSource() == &wall.shape() ? 4 : 3);
        EXPECT_EQ(copy->getBody()->getGlobalPose(), copy->getMirrorSource()->getBody()->getGlobalPose());
    }
}

TEST_F(Mirroring, PlacesCopiesAheadOfTheirSourcesForAClientThatStepsBesideTheScene) {
    const PhActor& actor = world.addBody({1, 0, 1}, {.geometry = kUnitBall});
    Solver& cloth = addSolver(kDeviceCloth);
    cloth.lookAhead = 0.5f;
    manager.addBounds(cloth, kRegion, 0);
    run(2);
    ASSERT_EQ(cloth.copies.size(), 1u);
    const Shape* askedFor = manager.acquireShapeMirror(cloth, actor.shape());

    const PhPose start{PhQuat::fromAxisAngle(kAxisX, 1), {1, 0, 1}};
    actor.body().setGlobalPose(start);
    actor.body().setLinearVelocity({0, 4, 0});
    actor.body().setAngularVelocity({0, 0, 3});
    // Half a second ahead at speed 4 is 2 units up, and a spin of 3 adds 1.5 radians about z on
    // top of the starting rotation. With looking ahead turned off, the copies must stand at the
    // start pose itself.
    const PhPose ahead{PhQuat::fromAxisAngle(kAxisZ, 1.5f) * start.q, {1, 2, 1}};
    for (const auto& [looksAhead, expected] : {std::pair{true, ahead}, {false, start}}) {
        manager.beginStep(looksAhead);
        for (const Shape* copy : {static_cast<const Shape*>(cloth.copies[0]), askedFor}) {
            EXPECT_THAT(copy->getBody()->getGlobalPose().p, test::IsNear(expected.p));
            // Compares matrices because a quaternion and its negative describe the same rotation.
            EXPECT_THAT(PhMat33(copy->getBody()->getGlobalPose().q), test::IsNear(PhMat33(expected.q)));
        }
    }
}

TEST_F(Mirroring, TellsAFluidOnTheCpuOfEachRegionAndKeepsWhatItCounts) {
    Shape* const ground = &world.addStatic(floor()).shape();
    const PhActor& visitor = world.addKinematic({9, 2, 1}, {.geometry = kUnitBall});
    Solver& fluid = addSolver(kCpuFluid);
    BufferedManager front(manager, true);
    // The number 7 belongs to the region and comes back with the enter and leave events, which
    // tells the client which region is meant.
    front.updateBounds(fluid, {&kRegion, 1}, std::array{7u}, {});
    EXPECT_THAT(fluid.takeEvents(), ElementsAre("enter 7"));
    front.changeShapeCounts(fluid, {&ground, 1}, std::array{1});
    front.applyCommands();
    run(3);
    fluid.takeEvents();

    visitor.body().setGlobalPosition({1, 2, 1});
    run(2);
    EXPECT_EQ(fluid.countActors(), 2u);
    // Counting the visitor keeps its copy alive after it leaves the region. The leave event still
    // arrives, and only the later count of -1 lets the copy go, leaving the ground's.
    front.changeShapeCounts(fluid, std::array{&visitor.shape()}, std::array{1});
    visitor.body().setGlobalPosition({9, 2, 1});
    run(4);
    EXPECT_THAT(fluid.takeEvents(), ElementsAre("enter 7", "leave 7"));
    front.changeShapeCounts(fluid, std::array{&visitor.shape()}, std::array{-1});
    run(2);
    EXPECT_EQ(fluid.countActors(), 1u);

    // A region that was added twice lasts until its second removal.
    front.addBounds(fluid, kRegion, 8);
    fluid.takeEvents();
    // After the first removal one entry is left, so the visitor's return gives one event. When the
    // second entry goes, the visitor is standing inside, and neither that removal nor its later
    // moves may report anything.
    for (const size_t entries : {1, 0}) {
        front.removeBounds(fluid, kRegion);
        front.applyCommands();
        visitor.body().setGlobalPosition({9, 2, 1});
        run(3);
        visitor.body().setGlobalPosition({1, 2, 1});
        run(3);
        EXPECT_EQ(fluid.takeEvents().size(), entries);
    }
}

TEST_F(Mirroring, CountsTheCopiesThatAClientAsksForAndDropsThemWithTheirSource) {
    const PhActor& far = world.addBody({50, 0, 0}, {.geometry = kUnitBox});
    Solver& cloth = addSolver(kCpuCloth);
    // A cloth scene on the CPU cannot use triangle meshes, so there is no copy to hand out.
    EXPECT_EQ(manager.acquireShapeMirror(cloth, world.addStatic(floor()).shape()), nullptr);

    Shape* copy = manager.acquireShapeMirror(cloth, far.shape());
    // Asking twice returns the same copy and counts two holders. The first release therefore
    // leaves it in place, still following its source to x = 60, and the second removes it at once.
    EXPECT_EQ(manager.acquireShapeMirror(cloth, far.shape()), copy);
    manager.releaseShapeMirror(copy);
    far.body().setGlobalPosition({60, 0, 0});
    run(1);
    ASSERT_EQ(manager.findShapeMirror(cloth, far.shape()), copy);
    EXPECT_EQ(copy->getGlobalPose().t.x, 60);
    manager.releaseShapeMirror(copy);
    EXPECT_EQ(cloth.countActors(), 0u);

    manager.acquireShapeMirror(cloth, far.shape());
    // The source takes its copy with it immediately, although the client has not given the copy
    // back and no step has run.
    far.core->release();
    EXPECT_EQ(cloth.countActors(), 0u);
}

TEST_F(Mirroring, GathersTheStaticTrianglesOfARegionAndTakesTheMeshBackUntilItIsReleased) {
    const PhActor& ground = world.addStatic(floor());
    world.addStatic({.geometry = ConvexGeometry{cube.get()}, .localPose = {.p = {1, 2, 1}}});
    // This hull reaches into the region as well, but triggers are left out. Counting it would add
    // 12 triangles and stretch the bounds below zero.
    world.addStatic({.geometry = ConvexGeometry{cube.get()}, .flags = PhShapeFlag::kTrigger});
    Solver& fluid = addSolver(kDeviceFluid);
    fluid.takesHulls = true;
    const PhBounds3 region{{0.1f, -1, 0.1f}, {1.9f, 3, 1.9f}};

    // A region without static triangles produces no mesh at all, and the call says so by returning
    // false.
    EXPECT_FALSE(manager.createStaticMesh(fluid, {PhVec3(-9), PhVec3(-8)}));
    EXPECT_TRUE(manager.createStaticMesh(fluid, region));
    // Adding the region uses the mesh made above, and removing it leaves that mesh pending. The
    // second round must take the pending mesh back rather than build another, so one mesh is
    // handed over twice.
    for (int round = 0; round < 2; ++round) {
        manager.addBounds(fluid, region, 0);
        EXPECT_FALSE(manager.releasePendingMeshes(fluid));
        manager.removeBounds(fluid, region);
    }
    ASSERT_EQ(fluid.meshes.size(), 1u);
    EXPECT_THAT(fluid.handedMeshes, ElementsAre(&fluid.meshes[0], &fluid.meshes[0]));
    // The region touches 2 by 2 cells of the grid with two triangles each, plus the 12 of the
    // cube. Triangles are kept whole, so the bounds run from 0 to 2, past the region, and up to
    // the cube's top at 2.5.
    EXPECT_EQ(fluid.meshes[0].triangles, 4 * 2 + 12u);
    EXPECT_EQ(fluid.meshes[0].bounds, PhBounds3({0, 0, 0}, {2, 2.5f, 2}));

    // This region takes in the whole grid, which holds more triangles than one mesh may have. The
    // mesh is cut off at 2730 and a single warning is given.
    manager.createStaticMesh(fluid, {PhVec3(-1), PhVec3(99)});
    EXPECT_EQ(fluid.meshes.back().triangles, 2730u);
    EXPECT_THAT(log.take(),
                ElementsAre(test::Report{
                    PhErrorCode::kWarning,
                    "Maximal number of static triangles per fluid packet exceeded. Dropping some triangles."}));

    // The lower bound differs each time, so every call needs a mesh of its own. With the two from
    // before there are 150, which are released in one batch of 100 and one of 50. The call after
    // that finds nothing left.
    for (int i = 0; i < 148; ++i) manager.createStaticMesh(fluid, {{5, -1.0f - static_cast<float>(i), 5}, PhVec3(6)});
    for (const int released : {100, 150}) {
        EXPECT_TRUE(manager.releasePendingMeshes(fluid));
        EXPECT_EQ(fluid.releasedMeshes, released);
    }
    EXPECT_FALSE(manager.releasePendingMeshes(fluid));

    Solver& cloth = addSolver(kCpuCloth);
    manager.addBounds(cloth, {{5, -1, 5}, PhVec3(6)}, 0);
    run(2);
    // A cloth scene on the CPU is given the shape itself instead of a mesh, and must hear of its
    // removal during the release, without another step.
    ground.core->release();
    EXPECT_THAT(cloth.takeEvents(), ElementsAre("add shape", "remove shape"));
}

TEST_F(Mirroring, SharesOneRawMeshAmongTheBodiesOfAMesh) {
    const auto crate = test::makeTriangleMesh(test::boxMesh(PhVec3(0.5f)));
    const PhActor* bodies[] = {&world.addKinematic({1, 0, 1}, {.geometry = TriangleMeshGeometry{crate.get()}}),
                               &world.addKinematic({1, 2, 1}, {.geometry = TriangleMeshGeometry{crate.get()}})};
    Solver& cloth = addSolver(kDeviceCloth);
    manager.addBounds(cloth, kRegion, 0);
    run(2);
    ASSERT_EQ(cloth.meshes.size(), 1u);
    EXPECT_EQ(cloth.meshes[0].triangles, 12u);
    EXPECT_EQ(cloth.handedMeshes.size(), 2u);
    // While at least one body still uses the shared mesh, nothing may be released. Only after the
    // second body is gone does the mesh become pending.
    for (const PhActor* body : bodies) {
        EXPECT_FALSE(manager.releasePendingMeshes(cloth));
        body->core->release();
    }
    EXPECT_TRUE(manager.releasePendingMeshes(cloth));
}

TEST_F(Mirroring, WarnsOfEachPageInARegionThatARestrictedSceneCannotLoad) {
    // The pages meet at x = 20 and the region lies wholly in the first, so the second gives no
    // warning. The unrestricted scene gives none either, which leaves exactly one report.
    for (const float x : {0.0f, 20.0f}) grid->pages.push_back({{{x, 0, 0}, {x + 20, 0, 40}}});
    world.addStatic(floor());
    for (const bool restricted : {false, true}) manager.addBounds(addSolver(kRigidBody, restricted), kRegion, 0);
    run(2);
    EXPECT_THAT(log.take(),
                ElementsAre(test::Report{PhErrorCode::kWarning, "Warning: error mapping mesh page to hardware!\n"}));
}

}  // namespace
}  // namespace ph
