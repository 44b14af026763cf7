#include "engine/network/state/RestingPlace.h"

#include "engine/physics/Rigidbody.h"
#include "engine/scene/Transform.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

/// Whoever pushes a ball moves his own copy of it first. Its owner's answer takes the way there and back.
constexpr double kPatience = 1;
/// What several players pile up touches a little on each one's screen, and would push itself apart for ever.
constexpr float kTolerance = 0.2f;  // In metres, and twice as much in radians.
/// What somebody carries gains a little with each step, before he puts it back.
constexpr float kLeastSpeed = 0.5f;
/// Its owner would have told of any motion by then.
constexpr double kLongestRound = 0.08;

/// Null unless physics moves the copy.
Rigidbody* FindSimulatedBody(const Component& observed) {
    auto* body = observed.FindComponent<Rigidbody>();
    return body && !body->IsKinematic() ? body : nullptr;
}

}  // namespace

RestingPlace::Pose RestingPlace::Pose::Of(Component& observed) {
    if (auto* body = ObjectCast<Rigidbody>(&observed)) return {body->GetPosition(), body->GetRotation()};
    const Transform& transform = *observed.FindComponent<Transform>();
    return {transform.GetLocalPosition(), transform.GetLocalRotation()};
}

bool RestingPlace::Pose::IsNear(const Pose& other) const {
    return Magnitude(position - other.position) < kTolerance &&
           std::abs(Dot(rotation, other.rotation)) > 1 - kTolerance * kTolerance / 2;
}

void RestingPlace::Note(Component& observed) {
    Forget();
    Rigidbody* body = FindSimulatedBody(observed);
    if (!body || !(body == &observed || ObjectCast<Transform>(&observed))) return;
    if (body != &observed) {
        // It is put from place to place, and would fall ever faster in between.
        body->SetVelocity(Vector3f::kZero);
        body->SetAngularVelocity(Vector3f::kZero);
    } else if (Magnitude(body->GetVelocity()) > kLeastSpeed) {
        return;  // It flies on from there, however long the next word takes.
    }
    m_Pose = Pose::Of(observed);
    m_IsAsleep = false;
    m_ToldTime = m_LastTimeThere = GetTimeManager().GetRealtimeSinceStartup();
}

void RestingPlace::LetGo(Component& observed) {
    if (Rigidbody* body = m_Pose ? FindSimulatedBody(observed) : nullptr) body->WakeUp();
    Forget();
}

void RestingPlace::BringBack(Component& observed) {
    Rigidbody* body = m_Pose ? FindSimulatedBody(observed) : nullptr;
    if (!body) return;
    const double now = GetTimeManager().GetRealtimeSinceStartup();
    if (!m_Pose->IsNear(Pose::Of(observed))) {
        if (now - m_LastTimeThere < kPatience) return;
        if (body == &observed) {
            body->SetPosition(m_Pose->position);
            body->SetRotation(m_Pose->rotation);
        } else {
            Transform& transform = *observed.FindComponent<Transform>();
            transform.SetLocalTRS(m_Pose->position, m_Pose->rotation, transform.GetLocalScale());
        }
        body->Sleep();
    } else if (!m_IsAsleep && now - m_ToldTime > kLongestRound) {
        body->Sleep();
        m_IsAsleep = true;
    }
    m_LastTimeThere = now;
}

}  // namespace vexil
