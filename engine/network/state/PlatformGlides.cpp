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
/// Without a state for longer, it has stood still.
constexpr double kLongestPause = 0.4;
constexpr double kRegainedShare = 0.8;  ///< What is late gets a fifth quicker than its owner.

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
    if (found == m_Glides.end() || !found->second.IsUnderWay()) return;
    localPosition = found->second.goalPosition;
    localRotation = found->second.goalRotation;
}

void PlatformGlides::Advance() {
    const double now = GetTimeManager().GetRealtimeSinceStartup();
    for (auto next = m_Glides.begin(); next != m_Glides.end();) {
        const auto current = next++;
        Glide& glide = current->second;
        Transform* platform = current->first.GetIfLoaded();
        if (platform && glide.IsUnderWay()) {
            glide.Advance(*platform, now);
        } else if (!platform || now > glide.goalTime + kLongestPause) {
            m_Glides.erase(current);
        }
    }
}

void PlatformGlides::Glide::Advance(Transform& platform, double now) {
    constexpr double kNeverBeyond = std::numeric_limits<double>::infinity();
    // What was held up on its way is made up for at the usual pace: faster, it would slide away under its load.
    if (std::exchange(isGoalNew, false)) {
        const double silence = now - std::exchange(goalTime, now);
        const double pause = silence < kLongestPause ? silence : 0;
        arrival = std::max(now + std::max(kGlideSeconds, pause), arrival + kRegainedShare * pause);
        if (position.HasArrived()) position.Clear();
        if (rotation.HasArrived()) rotation.Clear();
        position.Add(platform.GetLocalPosition(), goalPosition, arrival, arrival - now);
        rotation.Add(platform.GetLocalRotation(), goalRotation, arrival, arrival - now);
    }
    position.Advance(now, kNeverBeyond);
    rotation.Advance(now, kNeverBeyond);
    platform.SetLocalTRS(position.GetPlace(), rotation.GetPlace(), platform.GetLocalScale());
}

}  // namespace vexil
