#include "engine/network/state/PlatformGlides.h"

#include <limits>
#include <utility>

#include "engine/physics/Rigidbody.h"
#include "engine/physics/colliders/CharacterController.h"
#include "engine/scene/Transform.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

/// As long as states may be late without a halt.
constexpr double kGlideSeconds = 0.1;

bool HasCollider(const Transform& transform) {
    if (transform.FindComponent<Collider>()) return true;
    for (size_t i = 0; i < transform.GetChildCount(); ++i) {
        if (const Transform* child = transform.GetChild(i); child && HasCollider(*child)) return true;
    }
    return false;
}

}  // namespace

bool PlatformGlides::IsPlatform(const Transform& transform) {
    if (transform.FindComponent<CharacterController>()) return false;
    const auto* body = transform.FindComponent<Rigidbody>();
    return body ? body->IsKinematic() : HasCollider(transform);
}

void PlatformGlides::Add(Transform& transform, const Vector3f& localPosition, const Quaternionf& localRotation) {
    const bool isThere = localPosition == transform.GetLocalPosition() && localRotation == transform.GetLocalRotation();
    if (isThere && !m_Glides.contains(&transform)) return;
    Glide& glide = m_Glides[&transform];
    glide.goalPosition = localPosition;
    glide.goalRotation = localRotation;
    glide.isGoalNew = true;
}

void PlatformGlides::FindGoal(const Transform& transform, Vector3f& localPosition, Quaternionf& localRotation) const {
    const auto found = m_Glides.find(&transform);
    if (found == m_Glides.end()) return;
    localPosition = found->second.goalPosition;
    localRotation = found->second.goalRotation;
}

void PlatformGlides::Advance() {
    const double now = GetTimeManager().GetRealtimeSinceStartup();
    for (auto next = m_Glides.begin(); next != m_Glides.end();) {
        const auto current = next++;
        Transform* platform = current->first.GetIfLoaded();
        if (!platform || !current->second.Advance(*platform, now)) m_Glides.erase(current);
    }
}

bool PlatformGlides::Glide::Advance(Transform& platform, double now) {
    constexpr double kNeverBeyond = std::numeric_limits<double>::infinity();
    if (std::exchange(isGoalNew, false)) {
        position.Add(platform.GetLocalPosition(), goalPosition, now + kGlideSeconds, kGlideSeconds);
        rotation.Add(platform.GetLocalRotation(), goalRotation, now + kGlideSeconds, kGlideSeconds);
    }
    position.Advance(now, kNeverBeyond);
    rotation.Advance(now, kNeverBeyond);
    platform.SetLocalTRS(position.GetPlace(), rotation.GetPlace(), platform.GetLocalScale());
    return !position.HasArrived() || !rotation.HasArrived();
}

}  // namespace vexil
