/*
 * Wraps a low-level context for tests and destroys it at the end of the scope. A test describes an
 * atom, adds it with a shape, pairs it with another body and then runs steps. Each step updates
 * the broad phase, generates contacts and solves, waiting for each task before the next starts.
 * Bodies are plain bundles of handles, so they are of use only while their world lives.
 */
#pragma once

#include <gtest/gtest.h>

#include <numbers>
#include <vector>

#include "physics/dynamics/DynAtom.h"
#include "physics/dynamics/DynBroadPhase.h"
#include "physics/dynamics/DynContactConstraint.h"
#include "physics/dynamics/DynContext.h"
#include "physics/dynamics/DynManager.h"
#include "physics/dynamics/DynShape.h"

namespace ph {

inline constexpr float kGravity = 9.81f;
inline constexpr float kDt = 0.02f;
inline constexpr float kContactDistance = 0.05f;

/// A low-level context with a ground plane at y = 0, in which a test makes its pairs by hand.
class LowWorld {
public:
    struct Body {
        DynHandle atom = kDynNoHandle;
        DynHandle shape = kDynNoHandle;
        DynHandle bodyShape = kDynNoHandle;

        DynAtomState state() const {
            DynAtomState value;
            DynAtomGetVec(atom, value);
            return value;
        }

        PhVec3 position() const { return state().pose.p; }
        PhVec3 velocity() const { return state().velocity.linear; }
    };

    explicit LowWorld(const DynContextDesc& desc = {}) : context(DynContextCreate(desc)) {}
    // A copy would destroy the same context a second time.
    LowWorld(const LowWorld&) = delete;
    ~LowWorld() { DynContextDestroy(context); }

    /// A falling body of mass 1 with the inertia of a unit cube.
    static DynAtomDesc falling(const PhVec3& position, const PhVec3& velocity = {}) {
        // A unit cube of mass 1 has the inertia (1 + 1) / 12 = 1/6 about each axis, hence the
        // inverse of 6. Gravity is an acceleration of the atom itself, which is why weightless()
        // only has to clear it.
        return {.pose = {.p = position},
                .velocity = {.linear = velocity},
                .acceleration = {.linear = {0, -kGravity, 0}},
                .inverseMass = {1, PhVec3(6)},
                .solverIterationCount = 8};
    }

    static DynAtomDesc weightless(const PhVec3& position, const PhVec3& velocity = {}) {
        DynAtomDesc desc = falling(position, velocity);
        desc.acceleration = {};
        return desc;
    }

    Body add(const DynAtomDesc& desc, const LowGeometry& geometry = LowGeometry::sphere(0.5f)) const {
        const DynHandle atom = DynAtomCreate(context, desc);
        DynAtomSetInt(atom, DynAtomInt::kAwake, 1);
        return place(atom, geometry, {});
    }

    // Overwrites the shapes and the contact distance in the description; the rest, such as
    // friction and dominance, is the caller's. The pair comes back activated.
    DynHandle pair(const Body& a, const Body& b, DynManagerDesc desc = {}) const {
        desc.bodyShape0 = a.bodyShape;
        desc.bodyShape1 = b.bodyShape;
        desc.contactDistance = kContactDistance;
        const DynHandle manager = DynManagerCreate(context, desc);
        DynManagerActivate(manager);
        return manager;
    }

    static void finish(DynHandle task) {
        // Expects rather than asserts, so that the task is released even when it failed.
        EXPECT_EQ(DynTaskWait(task), DynTaskState::kSucceeded);
        DynTaskRelease(task);
    }

    void generateContacts() const { finish(DynContextUpdateManagers(context)); }
    void solve(float dt = kDt) const { finish(DynDynamicsUpdate(context, dt)); }

    void run(int steps, float dt = kDt) const {
        for (int i = 0; i < steps; ++i) {
            finish(DynBroadPhaseUpdate(context));
            generateContacts();
            solve(dt);
        }
    }

    static std::vector<DynHandle> contactsOf(DynHandle manager) {
        std::vector<DynHandle> contacts(DynManagerGetConstraintCount(manager));
        DynManagerGetConstraints(manager, contacts.data());
        return contacts;
    }

    // Must stay declared before the ground, whose initializer already creates shapes in this
    // context.
    const DynHandle context;
    // The quarter turn about z carries x onto y, so the plane, which faces along its own x axis,
    // faces up.
    const Body ground =
        place(kDynNoHandle, LowGeometry::plane(), {.q = PhQuat::fromAxisAngle(kAxisZ, std::numbers::pi_v<float> / 2)});

    // Without an atom the shape belongs to no body and stays in the world at the given pose.
    Body place(DynHandle atom, const LowGeometry& geometry, const PhPose& pose) const {
        const DynHandle shape = DynShapeCreate(context, DynShapeDesc{geometry});
        return {atom, shape, DynShapeCreate(context, DynBodyShapeDesc{atom, shape, pose})};
    }
};

inline constexpr LowGeometry kUnitBox = LowGeometry::box(PhVec3(0.5f));

}  // namespace ph
