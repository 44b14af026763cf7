#include "engine/physics/PhysicsManager.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/colliders/Collider.h"
#include "engine/scripting/bindings/GameCalls.h"

// What the engine can do beyond its C# classes, for the scripts of this game: see Calls.cs.

namespace vexil {
namespace {

/// The first collider on the way, and the place where the ray meets it.
Collider* Cast(const Vector3f& from, const Vector3f& way, float range, int layers, Vector3f& place) {
    RaycastHit hit;
    GetPhysicsManager().Raycast(from, Normalize(way), range, hit, layers);
    place = hit.point;
    return hit.collider;
}

const GameCalls kRaysCalls("Rays", [](InternalCalls& calls) { calls.Add<&Cast>("Cast"); });

const GameCalls kBodiesCalls("Bodies", [](InternalCalls& calls) {
    calls.Add<&Rigidbody::GetVelocity>("GetVelocity");
    calls.Add<&Rigidbody::SetVelocity>("SetVelocity");
});

}  // namespace
}  // namespace vexil
