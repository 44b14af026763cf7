/*
 * Shared fixture and helpers for the tests of the physics API. The fixture creates an SDK with a
 * counting allocator and a report log, then a scene whose trigger, contact and notify reports go
 * to one listener. Tests add actors through short helpers, step the scene, and swap in their own
 * functions on the listener to see or disturb what happens. Errors gather in the log until a test
 * takes them, and the destructor checks that none are left and that the SDK has returned all its
 * memory.
 */
#pragma once

#include <gmock/gmock.h>

#include <functional>

#include "physics/api/PhMaterial.h"
#include "physics/api/PhPhysicsSDK.h"
#include "physics/api/PhScene.h"
#include "physics/api/actors/PhActor.h"
#include "physics/api/shapes/PhShape.h"
#include "tests/physics/support/CountingAllocator.h"
#include "tests/physics/support/ReportLog.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {

inline constexpr float kGravity = 9.81f;
// Compared in full with the logged message, so it has to match the SDK's wording to the letter.
inline constexpr const char* kReentry = "Reentry check: You may not call this API method from a callback!";
inline constexpr float kDt = 0.02f;
inline constexpr float kRestHeight = 0.45f;  ///< Of a unit box or ball on the ground: sunk by two default skins.
// Half extents, hence a box with sides of length 1.
inline const PhBoxShapeDesc kUnitBox(PhVec3(0.5f));
inline const PhSphereShapeDesc kUnitBall(0.5f);

// Works on a copy and returns the same descriptor type, so the shared constants above can be
// passed in without being changed.
template <class Desc>
Desc asTrigger(Desc desc) {
    desc.shapeFlags |= PhShapeFlag::kTrigger;
    return desc;
}

/// Passes a scene's reports on to whichever functions a test sets.
struct Listener final : PhUserTriggerReport,
                        PhUserContactReport,
                        PhUserNotify,
                        PhUserActorPairFiltering,
                        PhUserContactModify,
                        PhUserRaycastReport,
                        PhUserEntityReport<PhShape*> {
    using Actors = std::span<PhActor* const>;

    // The defaults do nothing, so a report that a test does not care about passes without effect
    // and no function is ever empty when called.
    std::function<void(PhShape&, PhShape&, PhTriggerStatus)> onTrigger = [](auto&&...) {};
    std::function<void(const PhContactPair&, PhContactPairFlags)> onContact = [](auto&&...) {};
    std::function<bool(float, PhJoint&)> onBreak = [](auto&&...) { return false; };
    std::function<void(Actors)> onSleep = [](Actors) {};
    std::function<void(Actors)> onWake = [](Actors) {};
    std::function<void()> onFilter = [] {};
    std::function<void()> onModify = [] {};
    std::function<void()> onShapesFound = [] {};

    void reportTrigger(PhShape& trigger, PhShape& other, PhTriggerStatus s) override { onTrigger(trigger, other, s); }
    void reportContactPair(const PhContactPair& pair, PhContactPairFlags events) override { onContact(pair, events); }
    bool jointBroken(float impulse, PhJoint& joint) override { return onBreak(impulse, joint); }
    void actorsSleeping(Actors actors) override { onSleep(actors); }
    void actorsWoken(Actors actors) override { onWake(actors); }
    void filterActorPairs(std::span<PhActorPairFilter>) override { onFilter(); }
    // Treats a ray hit as a batch of one, so that rays and the other queries all end up in the
    // same function.
    bool reportHit(const PhRaycastHit& hit) override { return reportBatch({&hit.shape, 1}); }

    bool reportBatch(std::span<PhShape* const>) override {
        onShapesFound();
        return true;
    }

    /// Writes a property back as it was.
    bool modifyContact(PhContactChanges& changes, const PhShape*, const PhShape*, uint32_t, uint32_t,
                       PhModifiableContact&) override {
        onModify();
        // Claims a change to the restitution although the contact is left as it is, so the path
        // for modified contacts runs without altering the outcome.
        changes = PhContactChange::kRestitution;
        return true;
    }
};

/// An SDK with one scene that has gravity and a ground. Every test must account for all reports, and must leave no
/// memory behind.
class PhysicsTest : public testing::Test {
protected:
    // The log is checked first. The SDK must then be released before blocks are counted, and both
    // happen while the members it uses still exist, since members are destroyed only after this
    // body.
    ~PhysicsTest() override {
        EXPECT_THAT(log.take(), testing::IsEmpty());
        sdk.release();
        EXPECT_EQ(allocator.liveBlocks, 0);
    }

    // Returns a fresh descriptor, which a test may adjust to create a scene of its own.
    SceneDescriptor describeScene() {
        return {.gravity = {0, -kGravity, 0},
                .userNotify = &listener,
                .userTriggerReport = &listener,
                .userContactReport = &listener,
                .timeStepMethod = PhTimeStepMethod::kVariable,
                .groundPlane = true,
                .flags = {}};
    }

    /// Of mass 1 unless `body` has another.
    PhActor& addBody(const PhVec3& position, const PhShapeDesc& shape, BodyDescriptor body = {}) {
        // The body is taken by value, so a mass of 0 can be replaced by 1 without touching the
        // caller's descriptor.
        body.mass = body.mass != 0 ? body.mass : 1;
        return *scene->createActor({.globalPose = {.t = position}, .body = &body, .shapes = {&shape}});
    }

    PhActor& addKinematic(const PhVec3& position, const PhShapeDesc& shape) {
        // The inertia is given outright, and the mass becomes 1 in the call.
        return addBody(position, shape, {.massSpaceInertia = PhVec3(1), .flags = PhBodyFlag::kKinematic});
    }

    PhActor& addStatic(const PhVec3& position, const PhShapeDesc& shape) {
        // Without a body the actor is static.
        return *scene->createActor({.globalPose = {.t = position}, .shapes = {&shape}});
    }

    void run(int steps, float elapsed = kDt) {
        for (int i = 0; i < steps; ++i) {
            scene->simulate(elapsed);
            // Waits for the step to finish, so its results and reports are in when this returns. A
            // failure leaves only this function, not the test that called it.
            ASSERT_TRUE(scene->fetchResults(PhSimulationStatus::kAllFinished, true));
        }
    }

    void expectReport(const std::string& message, PhErrorCode code = PhErrorCode::kInvalidParameter) {
        EXPECT_THAT(log.take(), testing::ElementsAre(Report{code, message}));
    }

    /// The one report is of a description that is not valid, and names the field that is wrong.
    void expectFault(const std::string& message, const std::string& field) {
        // The size is asserted before the first element is read, which would not exist in an empty
        // log.
        const std::vector<Report> reports = log.take();
        ASSERT_EQ(reports.size(), 1u) << field;
        EXPECT_EQ(reports[0].code, PhErrorCode::kInvalidParameter);
        EXPECT_THAT(reports[0].message, testing::AllOf(testing::StartsWith(message + " "), testing::HasSubstr(field)));
    }

    /// A call, and the one report that it must cause.
    struct Refusal {
        std::function<void()> call;
        std::string message;
    };

    void expectRefusals(std::initializer_list<Refusal> refusals) {
        for (const auto& [call, message] : refusals) {
            call();
            // Takes the log after each call, so a missing or extra report is blamed on the call
            // that caused it.
            expectReport(message);
        }
    }

    // The order of these members matters: allocator, log and listener must exist before the SDK
    // and the scene are created with their addresses.
    CountingAllocator allocator;
    ReportLog log;
    Listener listener;
    PhPhysicsSDK& sdk = *PhysicsSDKCreate(kPhSdkVersion, &allocator, &log);
    // A plain pointer, which a test may point at another scene. The SDK remains the owner, and the
    // destructor does not use it.
    PhScene* scene = sdk.createScene(describeScene());
};

}  // namespace ph::test
