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

RestingPlace::Pose RestingPlace::GetGoal(const Component& observed) const {
    const auto* transform = ObjectCast<Transform>(&observed);
    const Transform* parent = transform ? transform->GetParent() : nullptr;
    return parent ? Pose{parent->TransformPointByChain(m_Pose->position), parent->GetRotation() * m_Pose->rotation}
                  : *m_Pose;
}

void RestingPlace::Note(Component& observed) {
    Forget();
    Rigidbody* body = FindSimulatedBody(observed);
    if (!body) return;
    if (const auto* transform = ObjectCast<Transform>(&observed)) {
        m_Pose = {transform->GetLocalPosition(), transform->GetLocalRotation()};
        // It is put from place to place, and would fall ever faster in between.
        body->SetVelocity(Vector3f::kZero);
        body->SetAngularVelocity(Vector3f::kZero);
    } else if (body == &observed && Magnitude(body->GetVelocity()) < kLeastSpeed) {
        // What is faster flies on from there, however long the next word takes.
        m_Pose = {body->GetPosition(), body->GetRotation()};
    }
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
    const auto [position, rotation] = GetGoal(observed);
    const bool isThere = Magnitude(position - body->GetPosition()) < kTolerance &&
                         std::abs(Dot(rotation, body->GetRotation())) > 1 - kTolerance * kTolerance / 2;
    if (!isThere) {
        if (now - m_LastTimeThere < kPatience) return;
        body->SetPosition(position);
        body->SetRotation(rotation);
        body->Sleep();
    } else if (!m_IsAsleep && now - m_ToldTime > kLongestRound) {
        // It has fallen a little since then.
        if (body != &observed) body->SetPosition(position);
        body->Sleep();
        m_IsAsleep = true;
    }
    m_LastTimeThere = now;
}

}  // namespace vexil
