#include "engine/physics/HingeJoint.h"
#include "engine/physics/PhysicsClasses.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/colliders/SphereCollider.h"
#include "tests/support/ScriptTestEngine.h"
#include "tests/support/ScriptTests.h"

namespace vexil {
namespace {

/// Scripts cannot make triggers or kinematic bodies, so two such wait for them, far from each other. So does a
/// lamp on a hook, whose hinge holds its weight and little more.
struct PhysicsScriptEngine : ScriptTestEngine {
    PhysicsScriptEngine() : ScriptTestEngine(UsePhysicsClasses) {
        for (const auto& [name, x] : {std::pair{"Hero", 100.0f}, {"Shot", 200.0f}}) {
            Rigidbody& body = Spawn<Rigidbody>(name);
            body.SetKinematic(true);
            body.FindComponent<Transform>()->SetPosition({x, 0, 0});
            AddComponent<SphereCollider>(*body.GetGameObject())->SetTrigger(true);
        }
        HingeJoint& lamp = Spawn<HingeJoint>("Lamp");
        Rigidbody& hook = Spawn<Rigidbody>("Hook");
        hook.SetKinematic(true);
        lamp.SetConnectedBody(&hook);
        lamp.SetBreakForce(15);
    }
};

const UseScriptTestEngine<PhysicsScriptEngine> kEngine;

}  // namespace
}  // namespace vexil
