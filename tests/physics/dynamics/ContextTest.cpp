/*
 * Exercises the life of a simulation context through its handle-based C interface: memory,
 * handles, error reports, profiling, the broad phase and repeatability. A fixture restarts the
 * layer on hooks that count blocks and collect messages in namespace-scope variables, which the
 * tests then read. The heavier tests fill a LowWorld with one fixed scene of stacked bodies and
 * step it, then look at times, at allocations, or at a second world that must match it. Worlds are
 * locals of the test bodies, so they are gone before the fixture shuts the layer down.
 */
#include <gmock/gmock.h>

#include <atomic>
#include <cstdlib>
#include <string>
#include <thread>

#include "physics/dynamics/DynCustomConstraint.h"
#include "physics/dynamics/DynD6Joint.h"
#include "tests/physics/dynamics/LowWorld.h"
#include "tests/physics/support/CookedMeshes.h"

namespace ph {
namespace {

// Counts upwards only and is not reset between tests, so a test compares two readings of it.
// Atomic, as a hook may be called from several threads at once.
std::atomic<int> allocations;
std::atomic<int> liveBlocks;
std::vector<std::string> reports;

/// Runs the layer on counting hooks, and checks that it gives everything back.
class Context : public testing::Test {
protected:
    // The running layer is shut down before the hooks change, so blocks taken with the former
    // hooks are not given back through the counting ones, which would drive liveBlocks below zero.
    Context() {
        DynShutdown();
        reports.clear();
        const auto allocate = [](size_t size, const char*, int) {
            ++allocations;
            ++liveBlocks;
            return std::malloc(size);
        };
        const auto free = [](void* memory, const char*, int) {
            --liveBlocks;
            std::free(memory);
        };
        DynInit({{allocate, free}, [](int, const char* text) { reports.emplace_back(text); }});
    }

    // The count is checked only after the shutdown, because the layer may hold blocks of its own
    // until then. The last DynInit leaves the layer running without these hooks for whatever test
    // comes next in the same program.
    ~Context() override {
        DynShutdown();
        EXPECT_EQ(liveBlocks, 0);
        DynInit({});
    }
};

DynD6JointDesc hingeOnTop(const LowWorld::Body& lower, const LowWorld::Body& upper) {
    DynD6JointDesc desc{.atom0 = lower.atom, .atom1 = upper.atom, .maxForce = FLT_MAX, .maxTorque = FLT_MAX};
    desc.frame0.p = kAxisY;
    desc.motions.fill(DynD6Motion::kLocked);
    desc.motions[DynD6JointDesc::kTwist] = DynD6Motion::kLimited;
    return desc;
}

/// Fills a world with small heaps of tumbling boxes, hulls and balls, each with a volume. Some stand on a mesh, and
/// some have a joint.
std::vector<LowWorld::Body> addHeaps(const LowWorld& world) {
    // Static, so both shapes are cooked once and outlive each world that refers to them.
    static const auto hull = test::makeConvexMesh(test::icosahedron(0.6f).vertices);
    // The height is lowest along z = 200 and rises by 1 in 10 to both sides. Placing the mesh at z
    // = -200 brings that line to z = 0, under the heaps.
    static const auto mesh =
        test::makeTriangleMesh(test::gridMesh(40, 10, [](float, float z) { return std::fabs(z - 200) / 10; }));
    const LowWorld::Body valley = world.place(kDynNoHandle, LowGeometry::triangles(*mesh), {.p = {-40, 0, -200}});
    std::vector<LowWorld::Body> bodies;
    for (uint32_t i = 0; i < 120; ++i) {
        const uint32_t level = i % 3;
        // Integer division makes i / 3 the number of the heap, so 40 heaps of three stand 8 apart.
        // The remainders shift each body a little, so that the heaps are not perfectly straight.
        // Body 7 is level 1 of heap 2, at (16, 1.7, 0.04).
        const PhVec3 position(i / 3 * 8 + 0.03f * (i % 7), 0.6f + 1.1f * level, 0.02f * (i % 5));
        const LowGeometry lower = i % 5 == 0 ? LowGeometry::convex(*hull) : kUnitBox;
        DynAtomDesc desc = LowWorld::falling(position);
        desc.damping.angular = 3;
        const auto body = world.add(desc, level < 2 ? lower : LowGeometry::sphere(0.5f));
        DynAtomSetFloat(body.atom, DynAtomFloat::kContactReportThreshold, 0.1f);
        // One value for a whole heap, from 4 to 8, so the islands differ in how long they are
        // solved.
        DynAtomSetInt(body.atom, DynAtomInt::kSolverIterationCount, 4 + i / 3 % 5);
        const DynManagerDesc material{
            .staticFriction = 0.5f, .dynamicFriction = 0.5f, .modifiableContacts = i % 4 == 0};
        // Each body is paired with its floor, not just the lowest, since the upper ones may fall
        // off. Even heaps stand on the ground and odd ones on the valley.
        world.pair(body, i / 3 % 2 == 0 ? world.ground : valley, material);
        // Above level 0 the last body added is the one directly below in the same heap. Levels 0
        // and 2 have no pair and do not collide.
        if (level > 0) world.pair(body, bodies.back(), material);
        // Such an i, as 5 or 17, is always at level 2, so the joint ties a ball to the body under
        // it.
        if (i % 12 == 5) DynD6JointCreate(world.context, hingeOnTop(bodies.back(), body));
        for (int copy = 0; copy < 3; ++copy) {
            DynVolumeCreate(world.context, {.kind = DynVolumeKind::kBodyShape, .bodyShape = body.bodyShape});
        }
        bodies.push_back(body);
    }
    return bodies;
}

/// The pairs above their threshold by atom index, which two contexts have in common.
std::vector<std::pair<uint32_t, uint32_t>> pressedPairsOf(const LowWorld& world) {
    // The count sizes the buffer that the next call fills. The order of the pairs is kept, so
    // comparing two results also compares their order.
    std::vector<DynAtomPair> pairs(DynContextGetAtomPairCount(world.context));
    DynContextGetAtomPairs(world.context, pairs.data());
    std::vector<std::pair<uint32_t, uint32_t>> indices;
    for (const auto [a, b] : pairs) indices.emplace_back(DynHandleIndex(a), DynHandleIndex(b));
    return indices;
}

TEST_F(Context, TakesTheLowestFreeOfSixtyFourSlots) {
    std::vector<DynHandle> contexts;
    for (uint32_t i = 0; i < kDynMaxContexts; ++i) contexts.push_back(DynContextCreate());
    EXPECT_EQ(contexts[5], 0x14100005u);
    EXPECT_EQ(DynContextCreate(), kDynNoHandle);

    // The freed slot is the lowest one free, and the new handle equals the old one bit for bit: an
    // old context handle is valid again once its slot is reused.
    DynContextDestroy(contexts[9]);
    EXPECT_EQ(DynContextCreate(), contexts[9]);
    for (const DynHandle context : contexts) DynContextDestroy(context);
    EXPECT_THAT(reports, testing::IsEmpty());
}

TEST_F(Context, ReportsBadHandlesAndRefusesBadDescriptions) {
    // Without a broad phase this context has nowhere to put a volume, which the refused
    // DynVolumeCreate below depends on.
    const LowWorld world({.broadPhase = DynBroadPhaseKind::kNone});
    const auto body = world.add(LowWorld::falling({0, 0.45f, 0}));
    const DynHandle manager = world.pair(body, world.ground);
    world.generateContacts();
    // Fetched while the manager still exists; destroying the manager makes this handle stale as
    // well.
    const DynHandle oldContact = LowWorld::contactsOf(manager).at(0);
    DynManagerDestroy(manager);

    // Each of the next six calls adds one message, in this order. The first two pass live handles
    // of the wrong type, the next two pass stale ones.
    DynContextDestroy(body.atom);
    DynShapeSetFloat(body.bodyShape, DynShapeFloat::kRadius, 1);
    DynManagerActivate(manager);
    EXPECT_EQ(DynContactConstraintGetPose(oldContact, DynContactPose::kFrame0), PhPose());
    EXPECT_EQ(DynVolumeCreate(world.context, {}), kDynNoHandle);
    EXPECT_EQ(DynShapeCreate(world.context, DynShapeDesc{}), kDynNoHandle);
    EXPECT_THAT(reports, testing::ElementsAre("Invalid Handle: DynContextDestroy\n",
                                              "Invalid handle/type combination: DynShapeSetFloat\n",
                                              "Invalid Handle: DynManagerActivate\n",
                                              "Invalid Handle: DynContactConstraintGetPose\n",
                                              "Invalid Context set: DynVolumeCreate\n",
                                              "Unimplemented Function: DynShapeCreate: Shape type not Implemented\n"));

    // These follow the check of the messages, so just the refusal is tested here, not what is
    // reported.
    const DynHandle ground = world.ground.bodyShape;
    EXPECT_EQ(DynManagerCreate(world.context, {.bodyShape0 = ground, .bodyShape1 = ground}), kDynNoHandle);
    EXPECT_EQ(DynManagerCreate(world.context, {.bodyShape0 = body.shape, .bodyShape1 = ground}), kDynNoHandle);
    EXPECT_EQ(DynContactConstraintCreate(world.context, {}), kDynNoHandle);
    EXPECT_EQ(DynCustomConstraintCreate(world.context, {}), kDynNoHandle);
}

TEST_F(Context, SaysWhatIsWrongWithAReleasedVolumeAndWithAFluidManager) {
    const LowWorld world;
    const DynHandle volume = DynVolumeCreate(world.context, {});
    DynVolumeDestroy(volume);
    DynVolumeSetVec(volume, DynVolumeProperty::kCenter, {});
    // The handle is put together by hand from the slot of a live context, and this one call
    // accounts for the last two messages.
    DynManagerGetConstraintCount(DynMakeHandle(DynHandleSlot(world.context), DynObjectType::kFluidManager, 0));
    EXPECT_THAT(
        reports,
        testing::ElementsAre(
            "Internal error: Volume not found: \n", "Fluids are not supported on this platform\n",
            "Unimplemented Function: DynManagerGetConstraintCount: Function not supported for this manager type\n"));
}

TEST_F(Context, TimesEachPhaseSinceTheLastReading) {
    const LowWorld world;
    addHeaps(world);
    world.run(20);
    std::array<DynProfileZone, kDynProfileZoneCount> zones;
    DynContextReadProfileZones(world.context, zones);
    for (const DynProfileZone& zone : zones) EXPECT_GT(zone.microseconds, 0u) << zone.name;
    // This refers into the array, so it has to be used before the second reading overwrites the
    // zones. A nested zone cannot take longer than its parent.
    const DynProfileZone& islands = zones.back();
    EXPECT_STREQ(zones.at(islands.parent).name, "SIM_PROFILE_ZONE_DYNAMICS");
    EXPECT_LE(islands.microseconds, zones.at(islands.parent).microseconds);

    DynContextReadProfileZones(world.context, zones);
    for (const DynProfileZone& zone : zones) EXPECT_EQ(zone.microseconds, 0u) << zone.name;
}

TEST_F(Context, LosesNoPairOfAHugeHeap) {
    constexpr uint32_t kVolumes = 800;
    const LowWorld world;
    // The volumes share the same default bounds and each has a group of its own, so all of them
    // overlap: 800 * 799 / 2 = 319600 pairs in one step.
    for (uint32_t group = 0; group < kVolumes; ++group) DynVolumeCreate(world.context, {.group = group});
    world.run(1);
    EXPECT_EQ(DynBroadPhaseGetOverlapCount(world.context, DynOverlapList::kCreated), kVolumes * (kVolumes - 1) / 2);
    EXPECT_THAT(reports, testing::IsEmpty());
}

TEST_F(Context, ASteadyStepAllocatesNothing) {
    const LowWorld world;
    addHeaps(world);
    world.run(1000);
    // Compares allocations rather than liveBlocks, since a step that takes a block and returns it
    // would leave liveBlocks unchanged. The long run before gives the buffers time to reach their
    // final size.
    const int before = allocations;
    world.run(20);
    EXPECT_EQ(allocations, before);
}

TEST_F(Context, NeitherThreadsNorBatchSizesChangeABit) {
    const auto runOnThread = [](DynSubTaskRequest request, DynSubTaskFunction function, void* record, void* userData) {
        auto& threads = *static_cast<std::vector<std::jthread>*>(userData);
        if (request == DynSubTaskRequest::kRun) {
            threads.emplace_back(function, record);
        } else {
            // Destroying a jthread joins it, so clearing the vector waits for the tasks started so
            // far.
            threads.clear();
        }
    };
    // Declared before the worlds and so destroyed after them, because the parallel context keeps a
    // pointer to it.
    std::vector<std::jthread> threads;
    const LowWorld serial;
    const LowWorld parallel;
    DynContextSetSubTaskCallback(parallel.context, runOnThread, &threads);
    DynDynamicsSetInt(parallel.context, DynDynamicsProperty::kIslandBatchLimit, 7);
    // Both worlds are filled by the same calls in the same order, so equal indices mean equal
    // bodies.
    const auto serialBodies = addHeaps(serial);
    const auto parallelBodies = addHeaps(parallel);

    for (int step = 0; step < 60; ++step) {
        serial.run(1);
        parallel.run(1);
        // Compared after each step, so that a difference is caught where it begins and not 60
        // steps later.
        const auto [started, stopped] = DynContextGetTouchEventCounts(serial.context);
        ASSERT_THAT(DynContextGetTouchEventCounts(parallel.context), testing::FieldsAre(started, stopped));
        ASSERT_EQ(pressedPairsOf(parallel), pressedPairsOf(serial));
    }
    // Guards against a loop that compared nothing but empty lists.
    EXPECT_THAT(pressedPairsOf(serial), testing::Not(testing::IsEmpty()));
    for (size_t i = 0; i < serialBodies.size(); ++i) {
        ASSERT_EQ(serialBodies[i].state().pose, parallelBodies[i].state().pose) << i;
    }
}

}  // namespace
}  // namespace ph
