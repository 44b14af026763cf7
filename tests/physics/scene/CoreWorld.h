/*
 * Gives the core tests a small world to build scenes in. It supplies minimal public actors and
 * shapes, which point to their core objects while the core objects are given pointers back.
 * CoreWorld creates both sides together, steps the scene through run(), and receives the scene's
 * reports itself, recording them and passing them on to optional test callbacks.
 */
#pragma once

#include <gmock/gmock.h>

#include <deque>
#include <functional>
#include <vector>

#include "physics/scene/Parameters.h"
#include "physics/scene/PhysicsSDK.h"
#include "physics/scene/Scene.h"

namespace ph {

// The core only passes the public objects around, so these tests bring their own.

class PhShape {
public:
    Shape* core = nullptr;
};

class PhActor {
public:
    RbActor* core = nullptr;
    PhShape* firstShape = nullptr;

    // Dereferences the actor's body, so it is meant for actors from addBody() or addKinematic(),
    // not for static ones.
    Body& body() const { return *core->getBody(); }
    Shape& shape() const { return *firstShape->core; }
    PhVec3 position() const { return body().getGlobalPosition(); }
};

inline constexpr float kGravity = 9.81f;
inline constexpr float kDt = 0.02f;
inline constexpr BoxGeometry kUnitBox{{0.5f, 0.5f, 0.5f}};
inline constexpr SphereGeometry kUnitBall{0.5f};

/// A scene that records its reports.
class CoreWorld : PhUserTriggerReport, PhUserContactReport {
public:
    struct Contact {
        PhContactPair pair;
        PhContactPairFlags events;
        std::vector<uint32_t> stream;
    };

    explicit CoreWorld(SceneDesc desc = {.gravity = {0, -kGravity, 0}}) {
        // The scene is given the address of this object, so a world must stay where it was
        // constructed.
        desc.callbacks.triggerReport = this;
        desc.callbacks.contactReport = this;
        scene = sdk.createScene(desc);
        scene->setTimestep(kDt);
    }

    PhActor& addStatic(const CoreShapeDesc& shape) {
        PhActor& actor = actors.emplace_back();
        actor.core = &scene->createStaticActor({.publicActor = &actor});
        actor.firstShape = &addShape(actor, shape);
        return actor;
    }

    PhActor& addGround(uint16_t material = 0) { return addStatic({.geometry = PhPlane{}, .materialIndex = material}); }

    /// A body of mass 1 with the inertia of a unit box.
    PhActor& addBody(const PhVec3& position, const CoreShapeDesc& shape, BodyDesc desc = {}) {
        PhActor& actor = actors.emplace_back();
        // Replaces the caller's values for the public actor, position and inverse inertia; the
        // rest of the description is kept.
        desc.publicActor = &actor;
        desc.actorPose.p = position;
        // A unit cube of mass 1 has inertia (1 + 1) / 12 = 1/6 about each axis.
        desc.inverseInertia = PhVec3(6);
        actor.core = scene->createBody(desc);
        actor.firstShape = &addShape(actor, shape);
        return actor;
    }

    PhActor& addKinematic(const PhVec3& position, const CoreShapeDesc& shape) {
        BodyDesc desc;
        desc.bodyFlags = PhBodyFlag::kKinematic;
        return addBody(position, shape, desc);
    }

    PhShape& addShape(PhActor& actor, CoreShapeDesc desc) {
        PhShape& shape = shapes.emplace_back();
        desc.publicShape = &shape;
        shape.core = scene->createShape(*actor.core, desc);
        return shape;
    }

    /// Simulates and fetches. The recorded reports are those of this call.
    void run(int calls = 1, uint32_t substeps = 1) {
        // Cleared once per call, not per step, so run(3) collects the reports of all three steps.
        triggers.clear();
        contacts.clear();
        for (int i = 0; i < calls; ++i) {
            scene->runSubsteps(substeps);
            scene->deliverReports();
            scene->syncResults();
        }
    }

    /// The recorded contact events, with repeats left out.
    std::vector<PhContactPairFlags> contactEvents() const {
        std::vector<PhContactPairFlags> events;
        for (const Contact& contact : contacts) {
            // Drops only neighbouring repeats: A, A, B, A gives A, B, A, so an event that returns
            // later is still seen.
            if (events.empty() || events.back() != contact.events) events.push_back(contact.events);
        }
        return events;
    }

    PhysicsSDK sdk;
    // Deques, because growing at the end doesn't move their elements. The core and the callers
    // hold on to the addresses, which a vector would invalidate.
    std::deque<PhActor> actors;
    std::deque<PhShape> shapes;
    // Declared after the SDK, actors and shapes, so it is destroyed before them.
    std::unique_ptr<Scene> scene;
    std::vector<PhTriggerStatus> triggers;
    std::vector<Contact> contacts;
    std::function<void(PhShape& trigger, PhShape& other)> onTrigger;
    std::function<void(const PhContactPair&)> onContact;

private:
    void reportTrigger(PhShape& trigger, PhShape& other, PhTriggerStatus status) override {
        triggers.push_back(status);
        if (onTrigger) onTrigger(trigger, other);
    }

    void reportContactPair(const PhContactPair& pair, PhContactPairFlags events) override {
        // Copies the stream's contents, so that a test can read them after the step without
        // relying on the storage behind pair.stream.
        contacts.push_back({pair, events, {pair.stream.begin(), pair.stream.end()}});
        if (onContact) onContact(pair);
    }
};

}  // namespace ph
