/*
 * Times physics scenes with stacked, falling, jointed and mesh-borne bodies, and with rays,
 * sweeps, character controllers and triggers. Each benchmark builds a World before the timed loop,
 * then steps or queries it inside the loop. Except for the triggers, which only report a count,
 * the outcome is checked afterwards, so a simulation that went wrong gives an error and not a
 * misleading time.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "physics/api/PhMaterial.h"
#include "physics/api/PhPhysicsSDK.h"
#include "physics/api/PhScene.h"
#include "physics/api/actors/PhActor.h"
#include "physics/api/joints/PhJoint.h"
#include "physics/api/meshes/PhMeshShape.h"
#include "physics/controller/PhControllerManager.h"
#include "tests/physics/support/CookedMeshes.h"

namespace ph {
namespace {

constexpr float kStepSeconds = 0.02f;
// At 0.02 s a step this simulates 6 s. The checks after the loops depend on it: `walkers` computes
// its expected distance from this number.
constexpr int kSteps = 300;

/// A scene that steps on the calling thread, and on workers if the description asks for any, with friction 0.5 and no
/// bounce.
class World {
public:
    // The step method and flags that come in `desc` are overwritten. A thread count of 0 leaves
    // the flags empty, so the step is not split among workers.
    explicit World(SceneDescriptor desc) {
        desc.timeStepMethod = PhTimeStepMethod::kVariable;
        desc.flags = desc.internalThreadCount != 0 ? PhSceneFlags(PhSceneFlag::kParallelStep) : PhSceneFlags();
        scene = sdk->createScene(desc);
        scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    }

    // A copy would release the same SDK a second time.
    World(const World&) = delete;
    ~World() { sdk->release(); }

    /// A body of mass 1 that never sleeps.
    PhActor& addBody(const PhVec3& position, const PhShapeDesc& shape) {
        // A body that fell asleep would drop out of the step, and later iterations would measure
        // less work than the first ones.
        const BodyDescriptor body{.mass = 1, .wakeUpCounter = kMaxFloat, .solverIterationCount = 8};
        return *scene->createActor({.globalPose = {.t = position}, .body = &body, .shapes = {&shape}});
    }

    void addTerrain() { addGround(test::terrain()); }

    void addGround(const test::MeshData& mesh) {
        MemoryStream cooked = test::cookTriangles(mesh);
        const PhTriangleMeshShapeDesc shape(sdk->createTriangleMesh(cooked));
        // Without a `body` in its description the actor is static.
        scene->createActor({.shapes = {&shape}});
    }

    // Waits for the results, so an iteration covers the whole step, worker threads included, and
    // positions read afterwards belong to a finished step.
    void step() {
        scene->simulate(kStepSeconds);
        scene->fetchResults(PhSimulationStatus::kAllFinished, true);
    }

    // Created by the member initializer, which runs before the constructor's body needs it.
    PhPhysicsSDK* sdk = PhysicsSDKCreate(kPhSdkVersion);
    PhScene* scene = nullptr;
};

const SceneDescriptor kGroundAndGravity{.gravity = {0, -9.81f, 0}, .groundPlane = true};

/// Places that are scattered over the middle of the terrain.
PhVec3 spot(int i, float height) {
    // The remainders keep x between 0.31 and 99.31 and z between 10.57 and 110.57. For example, i
    // = 3 gives 111 % 100 = 11 and 183 % 101 = 82, hence x = 11.31 and z = 92.57. As 100 and 101
    // share no factor, a place recurs only after 10,100 values of i.
    return {37 * i % 100 + 0.31f, height, 61 * i % 101 + 10.57f};
}

/// The number of workers is the benchmark's argument.
SceneDescriptor withWorkers(SceneDescriptor desc, const benchmark::State& state) {
    // An argument of 0 gives the same scene without workers, as a baseline for the run with 7.
    desc.internalThreadCount = static_cast<uint32_t>(state.range(0));
    return desc;
}

// Each wall is a flat pyramid of 55 unit boxes, from 10 in the bottom row to 1 at the top, and the
// walls stand 3 apart so that they do not touch. 20 walls make 1,100 bodies and 60 make 3,300.
void stepPyramids(benchmark::State& state, const SceneDescriptor& desc, int walls) {
    constexpr int kRows = 10;
    constexpr float kSpacing = 1.1f;

    World world(desc);
    const PhBoxShapeDesc box(PhVec3(0.5f));
    std::vector<const PhActor*> tops(walls);
    for (int wall = 0; wall < walls; ++wall) {
        for (int row = 0; row < kRows; ++row) {
            for (int column = 0; column < kRows - row; ++column) {
                // Each box overwrites the one before, so what remains is the single box of the top
                // row. For row 9 and column 0 that is x = 4.5 * 1.1 = 4.95 and y = 9.5.
                tops[wall] = &world.addBody({(column + row / 2.0f) * kSpacing, 0.5f + row, 3.0f * wall}, box);
            }
        }
    }

    for ([[maybe_unused]] auto iteration : state) world.step();

    float lowestTop = kMaxFloat;
    for (const PhActor* top : tops) lowestTop = std::min(lowestTop, top->getGlobalPosition().y);
    state.counters["lowest_top"] = lowestTop;
    // A top box starts at 9.5, so at 8.5 it has sunk by the height of a whole box.
    if (!(lowestTop > 8.5f)) state.SkipWithError("a pyramid collapsed");
}

void pyramids(benchmark::State& state) {
    stepPyramids(state, kGroundAndGravity, 20);
}

void pyramids_workers(benchmark::State& state) {
    stepPyramids(state, withWorkers(kGroundAndGravity, state), 60);
}

/// A square of bodies, 1.5 apart, at heights from 1 to 10.
void addShower(World& world, int side, const PhShapeDesc& shape) {
    for (int x = 0; x < side; ++x) {
        // For x = 2 and z = 3 the height is 1 + 53 % 10 = 4. Shapes one unit wide do not overlap
        // at this spacing, and neighbours start at different heights, so they do not land all at
        // once.
        for (int z = 0; z < side; ++z) world.addBody({1.5f * x, 1.0f + (7 * x + 13 * z) % 10, 1.5f * z}, shape);
    }
}

void dropSpheres(benchmark::State& state, const SceneDescriptor& desc, int side) {
    World world(desc);
    addShower(world, side, PhSphereShapeDesc(0.5f));

    for ([[maybe_unused]] auto iteration : state) world.step();

    const auto hasLanded = [](const PhActor* actor) {
        // Actors that are not dynamic pass unchecked. A sphere of radius 0.5 rests with its centre
        // at 0.5, and a NaN height fails the comparison too.
        return !actor->isDynamic() || std::fabs(actor->getGlobalPosition().y - 0.5f) < 0.1f;
    };
    if (!std::ranges::all_of(world.scene->getActors(), hasLanded)) state.SkipWithError("a sphere is off the ground");
}

void spheres(benchmark::State& state) {
    dropSpheres(state, kGroundAndGravity, 64);
}

// Gives 202 * 202 = 40,804 spheres. The bounds in `describeCrowd` are derived from the same
// number, so the two stay in step.
constexpr int kCrowdSide = 202;

SceneDescriptor describeCrowd() {
    // Static because the returned description keeps a pointer to it. The bounds have to contain
    // the shower: the last centre is at 201 * 1.5 = 301.5 and the bounds end at 303, while the
    // highest sphere reaches 10.5 of 11.
    static constexpr PhBounds3 kBounds{{-1, 0, -1}, {1.5f * kCrowdSide, 11, 1.5f * kCrowdSide}};
    SceneDescriptor desc = kGroundAndGravity;
    desc.maxBounds = &kBounds;
    desc.treeAxis = 1;
    desc.broadPhaseKind = PhBroadPhaseKind::kGrid;
    desc.gridCellsX = desc.gridCellsY = 8;
    return desc;
}

void crowd(benchmark::State& state) {
    dropSpheres(state, describeCrowd(), kCrowdSide);
}

void crowd_workers(benchmark::State& state) {
    dropSpheres(state, withWorkers(describeCrowd(), state), kCrowdSide);
}

// The same spheres as in `crowd`, but without the bounds, tree axis and grid, to show what those
// settings change.
void crowd_default(benchmark::State& state) {
    dropSpheres(state, kGroundAndGravity, kCrowdSide);
}

/// Slanting rays into a shower of boxes. Those that find a gap end on the ground.
void shootIntoShower(benchmark::State& state, const SceneDescriptor& desc) {
    constexpr int kRays = 1000;
    World world(desc);
    addShower(world, 100, PhBoxShapeDesc(PhVec3(0.5f)));
    // Five steps are 0.1 s, in which the boxes fall by only about 0.05, so the rays meet bodies
    // that are still in the air. The timed loop does not step, hence each iteration queries the
    // same scene.
    for (int step = 0; step < 5; ++step) world.step();

    int hits = 0;
    int boxHits = 0;
    for ([[maybe_unused]] auto iteration : state) {
        // Reset each time, so that the check after the loop sees the hits of one iteration and can
        // compare them with kRays.
        hits = boxHits = 0;
        for (int i = 0; i < kRays; ++i) {
            // The direction has length 1. From a height of 30 the ray reaches the ground after 30
            // / 0.8 = 37.5, having moved 22.5 along x, well within the limit of 100.
            const PhRay ray{spot(i, 30), {0.6f, -0.8f, 0}};
            PhRaycastHit hit;
            hits += world.scene->raycastClosestShape(ray, hit, 100) != nullptr;
            // The ground lies at 0 and the lowest boxes still have their undersides above 0.4, so
            // the height of the hit tells the two apart.
            boxHits += hit.point.y > 0.1f;
        }
    }
    state.counters["box_hits"] = boxHits;
    if (hits != kRays || boxHits == 0) state.SkipWithError("a ray hit nothing");
}

// Differs from `rays_default` only in the pruning structure for dynamic shapes, so the two times
// can be compared directly.
void moving_rays(benchmark::State& state) {
    SceneDescriptor desc = kGroundAndGravity;
    desc.dynamicPrunerKind = PhPruningStructure::kDynamicTree;
    shootIntoShower(state, desc);
}

void rays_default(benchmark::State& state) {
    shootIntoShower(state, kGroundAndGravity);
}

void hulls(benchmark::State& state) {
    constexpr int kSide = 32;
    // No ground plane is asked for, so a hull that gets through the terrain keeps falling and the
    // check finds it.
    World world({.gravity = {0, -9.81f, 0}});
    world.addTerrain();
    MemoryStream cooked = test::cookConvex(test::icosahedron(0.5f).vertices);
    // All 1,024 bodies share this one convex mesh.
    const PhConvexShapeDesc hull(world.sdk->createConvexMesh(cooked));
    std::vector<const PhActor*> bodies;
    for (int x = 0; x < kSide; ++x) {
        for (int z = 0; z < kSide; ++z) {
            bodies.push_back(&world.addBody({16.0f + 3 * x, 3.0f + (7 * x + 13 * z) % 5, 16.0f + 3 * z}, hull));
        }
    }

    for ([[maybe_unused]] auto iteration : state) world.step();

    for (const PhActor* body : bodies) {
        const PhVec3 place = body->getGlobalPosition();
        // Hulls may roll, so each is compared with the terrain under the place it has reached, not
        // under its start. The negated test also catches NaN.
        if (!(place.y > test::terrainHeight(place.x, place.z))) return state.SkipWithError("a hull fell through");
    }
}

/// A plate that lies on 28,800 sharp triangles, each of which pushes it its own way.
void plate(benchmark::State& state) {
    constexpr int kCells = 120;
    constexpr float kExtent = 6;
    World world({.gravity = {0, -9.81f, 0}});
    // Cells of 12 / 120 = 0.1 make 120 * 120 * 2 triangles, with heights between 0 and 0.1.
    world.addGround(test::gridMesh(kCells, 2 * kExtent / kCells, [](float x, float z) {
        return 0.1f * std::fabs(std::sin(777 * x) * std::cos(991 * z));
    }));
    // The underside starts at 0.6 - 0.5 = 0.1, the greatest height the ground can have, so the
    // plate begins neither inside the peaks nor far above them.
    const PhActor& body = world.addBody({kExtent, 0.6f, kExtent}, PhBoxShapeDesc({kExtent, 0.5f, kExtent}));
    for ([[maybe_unused]] auto iteration : state) world.step();
    if (!(std::fabs(body.getGlobalPosition().y - 0.6f) < 0.1f)) state.SkipWithError("the plate has left the ground");
}

/// The rays of `shootIntoShower`, onto the terrain.
void mesh_rays(benchmark::State& state) {
    constexpr int kRays = 1000;
    World world({});
    world.addTerrain();

    int hits = 0;
    for ([[maybe_unused]] auto iteration : state) {
        hits = 0;
        for (int i = 0; i < kRays; ++i) {
            PhRaycastHit hit;
            hits += world.scene->raycastClosestShape({spot(i, 30), {0.6f, -0.8f, 0}}, hit, 100) != nullptr;
        }
    }
    if (hits != kRays) state.SkipWithError("a ray hit nothing");
}

/// Chains that start out level and swing down from one end.
void chains(benchmark::State& state) {
    constexpr int kChains = 100;
    constexpr int kLinks = 20;
    constexpr float kSpacing = 0.5f;

    World world(kGroundAndGravity);
    const PhSphereShapeDesc sphere(0.2f);
    std::vector<PhSphericalJointDesc> joints;
    for (int chain = 0; chain < kChains; ++chain) {
        // Lives outside the inner loop because each link reads the previous one from it.
        PhSphericalJointDesc joint;
        for (int link = 0; link < kLinks; ++link) {
            const PhVec3 position(kSpacing * link, 20, 2.0f * chain);
            // The old second actor becomes the first. For the first link it is still empty, which
            // ties the chain to the world.
            joint.actor = {joint.actor[1], &world.addBody(position, sphere)};
            // The anchor lies halfway to the previous link: link 3 is at x = 1.5 and its anchor at
            // 1.25.
            DynJointDescAnchorFromWorld(joint, position - kAxisX * (kSpacing / 2));
            world.scene->createJoint(joints.emplace_back(joint));
        }
    }

    for ([[maybe_unused]] auto iteration : state) world.step();

    float widestGap = 0;
    for (const PhJointDesc& joint : joints) {
        // Brings one side's local anchor into world space, where both sides of an intact joint
        // meet. A missing actor stands for the world's own frame.
        const auto anchor = [&](int side) {
            return (joint.actor[side] ? joint.actor[side]->getGlobalPose() : PhMat34())
                .transform(joint.localAnchor[side]);
        };
        const float gap = distance(anchor(0), anchor(1));
        // `std::max` would pass over a NaN, so it is turned into the largest gap and fails the
        // check.
        widestGap = std::max(widestGap, std::isnan(gap) ? kMaxFloat : gap);
    }
    state.counters["widest_gap"] = widestGap;
    if (!(widestGap < kSpacing / 2)) state.SkipWithError("a chain came apart");
}

constexpr float kWalkerRadius = 0.4f;
constexpr float kWalkerHeight = 1;

void sweeps(benchmark::State& state) {
    constexpr uint32_t kSweeps = 1000;
    World world({});
    world.addTerrain();

    const PhVec3 halfAxis(0, kWalkerHeight / 2, 0);
    uint32_t hits = 0;
    for ([[maybe_unused]] auto iteration : state) {
        hits = 0;
        for (uint32_t i = 0; i < kSweeps; ++i) {
            // Upright and as large as a walker: an axis of 1 plus a cap of 0.4 at both ends, 1.8
            // in all. The sweep (3, -4, 0) is 5 long.
            const PhCapsule capsule{{spot(i, 3) - halfAxis, spot(i, 3) + halfAxis}, kWalkerRadius};
            PhSweepQueryHit hit;
            // The buffer holds a single hit, and the check expects exactly one from each sweep.
            hits += world.scene->linearCapsuleSweep(capsule, {3, -4, 0}, PhSweepFlag::kAllShapes, {{&hit, 1}});
        }
    }
    if (hits != kSweeps) state.SkipWithError("a sweep hit nothing");
}

void walkers(benchmark::State& state) {
    constexpr int kWalkers = 100;
    // The downward part presses a walker onto the terrain at each move, since this world is given
    // no gravity to do so.
    constexpr PhVec3 kStride(0.08f, -0.1f, 0);
    World world({});
    world.addTerrain();
    PhUserAllocatorDefault allocator;
    PhControllerManager& manager = *createControllerManager(&allocator);
    PhCapsuleControllerDesc desc(kWalkerRadius, kWalkerHeight);
    for (int i = 0; i < kWalkers; ++i) {
        desc.position = PhVec3d::fromFloat(spot(i, 2.2f));
        manager.createController(*world.scene, desc);
    }

    for ([[maybe_unused]] auto iteration : state) {
        for (int i = 0; i < kWalkers; ++i) manager.getController(i)->move(kStride);
        manager.updateControllers();
    }

    for (int i = 0; i < kWalkers; ++i) {
        const PhVec3 end = manager.getController(i)->getPosition().toFloat();
        // The controller's position is its centre, so half the axis and one radius lead down to
        // its lowest point.
        const float clearance = end.y - kWalkerHeight / 2 - kWalkerRadius - test::terrainHeight(end.x, end.z);
        // 300 strides of 0.08 make 24, of which a walker must have covered at least 95%, or 22.8.
        // The gap below it may differ from the skin width by 0.06.
        if (std::fabs(clearance - desc.skinWidth) > 0.06f || end.x - spot(i, 0).x < 0.95f * kSteps * kStride.x) {
            state.SkipWithError("a walker got stuck or left the ground");
        }
    }
    // Done by hand while the scene and the allocator still exist. An error reported above does not
    // return, so this line is reached in any case.
    releaseControllerManager(manager);
}

struct TriggerCounter final : PhUserTriggerReport {
    void reportTrigger(PhShape&, PhShape&, PhTriggerStatus) override { ++events; }

    double events = 0;
};

/// Spheres that circle through each other, like the enemies and bullets of a crowded stage.
void triggers(benchmark::State& state) {
    constexpr int kSpheres = 150;
    constexpr uint32_t kIgnoredPairs = 4000;
    const auto positionAt = [](int sphere, float time) {
        // Orbits grow from a radius of 2 to 13.92, and the speed depends on the index modulo 7,
        // from -1 to 0.8 radians a second. Spheres on neighbouring orbits thus keep meeting and
        // parting, which yields trigger events.
        const float angle = 2.4f * sphere + time * (0.3f * (sphere % 7) - 1);
        return PhVec3(std::cos(angle), 0, std::sin(angle)) * (2 + 0.08f * sphere);
    };

    TriggerCounter counter;
    World world({.userTriggerReport = &counter});
    PhSphereShapeDesc sphere(0.75f);
    sphere.shapeFlags |= PhShapeFlag::kTrigger;
    const BodyDescriptor body{.massSpaceInertia = PhVec3(1), .mass = 1, .flags = PhBodyFlag::kKinematic};
    for (int i = 0; i < kSpheres; ++i) {
        world.scene->createActor({.globalPose = {.t = positionAt(i, 0)}, .body = &body, .shapes = {&sphere}});
    }

    // A span only views the scene's list, so it is taken after the last actor has been created.
    const std::span<PhActor* const> actors = world.scene->getActors();
    for (int a = 1; a < kSpheres; ++a) {
        // Visits each pair once, as b < a, and stops marking when the scene counts 4,000 of the
        // 11,175 possible pairs.
        for (int b = 0; b < a && world.scene->getNbPairs() < kIgnoredPairs; ++b) {
            world.scene->setShapePairFlags(*actors[a]->getShapes()[0], *actors[b]->getShapes()[0],
                                           PhContactPairFlag::kIgnorePair);
        }
    }

    int step = 0;
    for ([[maybe_unused]] auto iteration : state) {
        // Starts over after 10,000 steps, or 200 s, as the number of iterations is open here and a
        // growing time would cost the angle its float precision.
        const float time = kStepSeconds * static_cast<float>(++step % 10000);
        for (int i = 0; i < kSpheres; ++i) actors[i]->moveGlobalPosition(positionAt(i, time));
        world.step();
    }
    // Reported as events per iteration, which does not depend on how many iterations were run.
    state.counters["events"] = {counter.events, benchmark::Counter::kAvgIterations};
}

// Iterations are fixed where the outcome depends on simulated time; the queries leave their scene
// unchanged and can run any number of times. Real time is measured because the main thread's CPU
// time would miss the workers.
BENCHMARK(pyramids)->Iterations(kSteps)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(pyramids_workers)->Arg(0)->Arg(7)->Iterations(kSteps)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(spheres)->Iterations(kSteps)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(crowd)->Iterations(kSteps)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(crowd_workers)->Arg(0)->Arg(7)->Iterations(kSteps)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(crowd_default)->Iterations(kSteps)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(hulls)->Iterations(kSteps)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(plate)->Iterations(kSteps / 10)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(moving_rays)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(rays_default)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(mesh_rays)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(chains)->Iterations(kSteps)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(sweeps)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(walkers)->Iterations(kSteps)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(triggers)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace ph
