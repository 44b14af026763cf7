/*
 * Tests the physics manager itself: how it deals with actors it does not know, how its settings
 * take effect, what it logs, what it frees and how it smooths the frame time. Several tests look
 * past it at the SDK or the scene to see what it has really done there.
 */
#include "engine/assets/TransferUtility.h"
#include "physics/api/PhPhysicsSDK.h"
#include "physics/api/PhScene.h"
#include "physics/api/actors/PhActor.h"
#include "tests/engine/physics/PhysicsFixture.h"
#include "tests/physics/support/CountingAllocator.h"

namespace vexil {
namespace {

using Manager = PhysicsFixture;

TEST_F(Manager, PassesOverActorsThatNoComponentMade) {
    // Nothing may follow this address. The actor touches both the ground and the zone, so
    // contacts, triggers and the ray all come across it. Its top at 1.95 is above that of the zone
    // at 1.5, so the ray meets it first and must report no collider.
    void* const notAPointer = reinterpret_cast<void*>(uintptr_t{0x1234});
    ph::PhSphereShapeDesc shape(1);
    shape.userData = notAPointer;
    const ph::BodyDescriptor body{.mass = 1};
    GetPhysicsManager().GetScene().createActor(
        {.globalPose = {.t = {0, 0.95f, 0}}, .body = &body, .userData = notAPointer, .shapes = {&shape}});
    Thing ground = AddGround();
    Thing zone = AddTrigger("Zone", {0, 1, 0}, Motion::kStatic);
    Step(3);
    EXPECT_THAT(ground.witness.Take(), testing::IsEmpty());
    EXPECT_THAT(zone.witness.Take(), testing::IsEmpty());

    RaycastHit hit;
    ASSERT_TRUE(GetPhysicsManager().Raycast({0, 5, 0}, -Vector3f::kYAxis, kInfinity, hit, ~0u));
    EXPECT_EQ(hit.collider, nullptr);
}

TEST_F(Manager, PutsItsStoredContinuousCollisionSettingInForceWhenItAwakes) {
    using enum ph::PhParameter;
    ph::PhPhysicsSDK& sdk = *ph::PhysicsSDKCreate(ph::kPhSdkVersion);
    EXPECT_EQ(sdk.getParameter(kContinuousCollision), 0);
    GetPhysicsManager().SetContinuousCollision(true);
    std::vector<uint8_t> stored;
    WriteObjectToVector(GetPhysicsManager(), stored);
    GetPhysicsManager().SetContinuousCollision(false);
    ReadObjectFromVector(GetPhysicsManager(), stored);
    // The 1 is a marker: if 0.01 is read after the awakening, the manager has set the value then
    // and not merely left it alone.
    sdk.setParameter(kContinuousCollisionEpsilon, 1);

    GetPhysicsManager().AwakeAfterLoad({});
    EXPECT_EQ(sdk.getParameter(kContinuousCollision), 1);
    EXPECT_EQ(sdk.getParameter(kContinuousCollisionEpsilon), 0.01f);
    sdk.release();
}

TEST_F(Manager, LogsTheErrorsOfPhysicsButNotItsWarnings) {
    AddGround().transform.SetPosition({0, -1, 0});
    Step();
    EXPECT_EQ(engine.log.Text(), "");
    GetPhysicsManager().GetScene().simulate(-1);
    EXPECT_EQ(engine.log.Count("The elapsed time must be non-negative!"), 1);
    engine.log.Clear();
}

TEST_F(Manager, FreesWhatGoesDuringAPause) {
    ph::test::CountingAllocator allocator;
    ph::installUserAllocator(&allocator);
    const auto rebuild = [this] {
        const Thing tile = Add<BoxCollider>("Tile", {}, Motion::kStatic);
        const Thing crate = Add<BoxCollider>("Crate", {0, 2, 0}, Motion::kDynamic);
        // No step runs between these changes, so what they discard has to be freed by
        // ZeroTimeStep. One block kept per switch would add 200 in a round, well above the 20 that
        // are allowed.
        for (int i = 0; i < 100; ++i) {
            for (const Thing* thing : {&tile, &crate}) thing->gameObject.DeactivateComponents();
            for (const Thing* thing : {&tile, &crate}) thing->gameObject.Activate();
        }
        for (const Thing* thing : {&tile, &crate}) thing->gameObject.DeactivateComponents();
        GetPhysicsManager().ZeroTimeStep();
    };
    rebuild();
    const int blocks = allocator.liveBlocks;
    rebuild();
    EXPECT_NEAR(allocator.liveBlocks, blocks, 20);
}

TEST_F(Manager, TheSmoothedFrameTimeFollowsAChangeOverAboutAHundredFrames) {
    const auto renderFrames = [this](int count, double seconds) {
        for (int frame = 0; frame < count; ++frame) {
            engine.RunFrames(1, seconds);
            GetPhysicsManager().BeforeRendererUpdate();
        }
    };
    renderFrames(1000, 0.01);
    EXPECT_NEAR(GetPhysicsManager().GetSmoothedDeltaTime(), 0.01f, 1e-5f);
    renderFrames(100, 0.03);
    // Each frame closes a hundredth of the gap. After 100 frames 0.99^100 = 0.37 of the 0.02 is
    // left, which makes about 0.0227.
    EXPECT_NEAR(GetPhysicsManager().GetSmoothedDeltaTime(), 0.03f - 0.02f * std::pow(0.99f, 100.0f), 1e-4f);
}

}  // namespace
}  // namespace vexil
