/*
 * Gives the physics tests an engine with the needed classes, short ways to put things into its
 * scene, and a way to hear what physics reports. Add builds a game object with a collider, a
 * Witness and perhaps a Rigidbody, and returns references to them as a Thing. Step then runs
 * frames until enough fixed steps are done, during which messages reach the witnesses, and the
 * test reads and empties their notes with Take.
 */
#pragma once

#include <gmock/gmock.h>

#include <functional>
#include <string>
#include <vector>

#include "engine/graphics/material/Material.h"
#include "engine/mesh/MeshClasses.h"
#include "engine/physics/ConstantForce.h"
#include "engine/physics/PhysicsClasses.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/colliders/BoxCollider.h"
#include "engine/physics/colliders/SphereCollider.h"
#include "engine/physics/messages/Collision.h"
#include "engine/render/renderers/MeshRenderer.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"
#include "tests/support/TestEngine.h"

namespace vexil {

/// Stands in for a script: notes the enter and exit messages as "OnTriggerEnter Name", and counts the stays.
class Witness final : public Component {
    VEXIL_CLASS_WITH_ID(Witness, Component, ClassID{199}, false)
public:
    static void InitializeClass() {
        using namespace messages;
        for (const MessageIdentifier* message : {&kOnTriggerEnter, &kOnTriggerStay, &kOnTriggerExit, &kOnCollisionEnter,
                                                 &kOnCollisionStay, &kOnCollisionExit}) {
            RegisterMessageCallback(kClassID, *message, [](Object& self, int id, const MessageData& data) {
                static_cast<Witness&>(self).Note(GetMessageHandler().GetMessageIdentifier(id).name, data);
            });
        }
    }

    uint32_t GetSupportedMessagesMask() override { return supportedMessages; }

    std::vector<std::string> Take() { return std::exchange(m_Notes, {}); }

    // A test that changes this on an existing object must call RefreshSupportedMessages on the
    // game object, as the mask is otherwise not asked for again.
    uint32_t supportedMessages = SupportsCollisionEnterExit;
    int stays = 0;
    std::function<void(const MessageData&)> onEnter;

private:
    // Collision messages carry a record that names the collider, trigger messages carry the object
    // itself. The note is stored before onEnter runs, so the callback may switch off or destroy
    // things without losing it.
    void Note(const std::string& message, const MessageData& data) {
        const Object* other = data.type == MessageParameter::kCollision
                                  ? static_cast<const Collision*>(data.value.record)->collider.GetIfLoaded()
                                  : data.value.object;
        if (message.ends_with("Stay")) {
            ++stays;
        } else {
            m_Notes.push_back(message + " " + other->GetName());
        }
        if (message.ends_with("Enter") && onEnter) onEnter(data);
    }

    std::vector<std::string> m_Notes;
};

/// Stands in for a script that switches off the constant force beside it.
class ForceCutter final : public Behaviour {
    VEXIL_CLASS_WITH_ID(ForceCutter, Behaviour, ClassID{198}, false)
public:
    // Needs a ConstantForce on the same game object, as the result of the search is not checked.
    void FixedUpdate() override { FindComponent<ConstantForce>()->SetForce({}); }

private:
    void AddToManager() override { GetFixedBehaviourManager().AddBehaviour(m_Node); }
    void RemoveFromManager() override { m_Node.RemoveFromList(); }

    BehaviourListNode m_Node{this};
};

/// A game object with a collider and a witness, and perhaps a body.
struct Thing {
    // The references own nothing and dangle once the object is destroyed. They also rule out
    // assignment, so a Thing that is to be filled in later needs an optional.
    GameObject& gameObject;
    Transform& transform;
    Collider& collider;
    Witness& witness;
    Rigidbody* body = nullptr;
};

class PhysicsFixture : public testing::Test {
protected:
    // A static thing simply gets no body. Its collider then belongs to the body of a parent, if
    // there is one.
    enum class Motion { kStatic, kKinematic, kDynamic };

    // A test that provokes a log message has to clear the log before it ends.
    ~PhysicsFixture() override { EXPECT_EQ(engine.log.Text(), ""); }

    template <class ColliderType = SphereCollider>
    Thing Add(std::string_view name, const Vector3f& position, Motion motion, Transform* parent = nullptr) {
        // The place is set before the collider is added, and it is relative to the parent. The
        // body comes last and is dynamic until it is told otherwise.
        GameObject& gameObject = engine.CreateGameObject(name, parent);
        Transform& transform = *gameObject.FindComponent<Transform>();
        transform.SetLocalPosition(position);
        Thing thing{gameObject, transform, *AddComponent<ColliderType>(gameObject), *AddComponent<Witness>(gameObject)};
        if (motion != Motion::kStatic) {
            thing.body = AddComponent<Rigidbody>(gameObject);
            thing.body->SetKinematic(motion == Motion::kKinematic);
        }
        return thing;
    }

    Thing AddTrigger(std::string_view name, const Vector3f& position, Motion motion = Motion::kKinematic) {
        Thing thing = Add(name, position, motion);
        thing.collider.SetTrigger(true);
        return thing;
    }

    /// Its top is at y = 0.
    Thing AddGround() {
        Thing ground = Add<BoxCollider>("Ground", {0, -0.5f, 0}, Motion::kStatic);
        ground.transform.SetLocalScale({100, 1, 100});
        return ground;
    }

    /// Runs frames until that many fixed steps are done.
    void Step(int count = 1) {
        // The hook replaces whatever the test had set as fixedStep, and it is removed afterwards
        // because it refers to the local count. Tests with a hook of their own therefore call
        // RunFrames instead.
        engine.steps.fixedStep = [&count] { --count; };
        while (count > 0) engine.RunFrames(1, TestEngine::kFrameSeconds / 2);
        engine.steps.fixedStep = {};
    }

    TestEngine engine{[] {
        UseMeshClasses();
        UsePhysicsClasses();
        UseClass<Witness, ForceCutter, Material, MeshRenderer>();
    }};
};

}  // namespace vexil
