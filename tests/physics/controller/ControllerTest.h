/*
 * Sets up what tests of characters share: a controller manager with an allocator of its own,
 * factories for characters and static blocks, and a receiver for their hits. Each character made
 * here reports to the fixture, whose overrides pass the hit on to a function member that does
 * nothing until a test replaces it. The destructor releases the manager first and then checks that
 * no block of its memory is left.
 */
#pragma once

#include "physics/controller/PhControllerManager.h"
#include "tests/physics/api/meshes/MeshTest.h"

namespace ph::test {

/// Characters have a radius of 0.4 and reach 0.9 above and below their centre, so they stand at 1 with their skin.
class ControllerTest : public MeshTest, protected PhUserControllerHitReport {
protected:
    using enum PhControllerType;
    using enum ControllerCollisionFlag;
    static constexpr PhControllerType kKinds[] = {kBox, kCapsule};

    ~ControllerTest() override {
        if (manager) releaseControllerManager(*manager);
        EXPECT_EQ(controllerMemory.liveBlocks, 0);
    }

    PhController& addCharacter(PhControllerType kind, const PhVec3& position,
                               const std::function<void(PhControllerDesc&)>& edit = {}) {
        PhBoxControllerDesc box({0.4f, 0.9f, 0.4f});
        // The height lies between the caps, so the capsule reaches 1 / 2 + 0.4 = 0.9, just as the
        // box does.
        PhCapsuleControllerDesc capsule(0.4f, 1);
        PhControllerDesc& desc = kind == kBox ? static_cast<PhControllerDesc&>(box) : capsule;
        desc.position = PhVec3d::fromFloat(position);
        desc.callback = this;
        // Runs last, so a test can override even the position and the callback.
        if (edit) edit(desc);
        return *manager->createController(*scene, desc);
    }

    PhShape& addBlock(const PhBounds3& bounds) {
        return addStaticShape({.t = bounds.center()}, PhBoxShapeDesc(bounds.extents()));
    }
    PhShape& addFloor() { return addBlock({{-20, -1, -20}, {20, 0, 20}}); }

    static PhVec3 positionOf(const PhController& character) { return character.getRawPosition().toFloat(); }

    /// Returns the flags of the last stride.
    static ControllerCollisionFlags walk(PhController& character, const PhVec3& stride, int strides) {
        ControllerCollisionFlags flags;
        for (int i = 0; i < strides; ++i) flags = character.move(stride);
        return flags;
    }

    void onShapeHit(const ControllerShapeHit& hit) override { onShape(hit); }
    void onControllerHit(const ControllersHit& hit) override { onController(hit); }

    std::function<void(const ControllerShapeHit&)> onShape = [](auto&) {};
    std::function<void(const ControllersHit&)> onController = [](auto&) {};
    CountingAllocator controllerMemory;
    // Declared after its allocator, which must exist first. Null once a test has released it
    // itself.
    PhControllerManager* manager = createControllerManager(&controllerMemory);
};

}  // namespace ph::test
