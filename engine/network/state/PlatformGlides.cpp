#include "engine/network/state/PlatformGlides.h"

#include <limits>

#include "engine/animation/Animation.h"
#include "engine/network/state/RestingPlace.h"
#include "engine/network/views/NetworkView.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/colliders/CharacterController.h"
#include "engine/scene/Transform.h"
#include "engine/scene/time/TimeManager.h"
#include "transport/system/NetTime.h"

namespace vexil {
namespace {

/// From a state that comes on time to the arrival there. The next one may be late by what this is longer than a round.
constexpr double kGlideSeconds = 0.1;
/// Without a state for longer, it has stood still.
constexpr double kLongestPause = 0.4;
constexpr double kRegainedShare = 0.95;  ///< What is late gets a twentieth quicker than its owner.

/// The least delay is forgotten by this much with each state, as the link may change.
constexpr double kDelayGrowth = 0.001;

/// In radians per second. What turns slower pushes others as well if its transform is turned.
constexpr double kLeastSwing = 3;

constexpr double kNeverBeyond = std::numeric_limits<double>::infinity();

bool HasCollider(const Transform& transform) {
    if (transform.FindComponent<Collider>()) return true;
    for (size_t i = 0; i < transform.GetChildCount(); ++i) {
        if (const Transform* child = transform.GetChild(i); child && HasCollider(*child)) return true;
    }
    return false;
}

/// Such as the horses of a carousel, which only its transform takes along.
bool HasSimulatedBodyBelow(const Transform& transform) {
    for (size_t i = 0; i < transform.GetChildCount(); ++i) {
        const Transform* child = transform.GetChild(i);
        if (child && (FindSimulatedBody(*child) || HasSimulatedBodyBelow(*child))) return true;
    }
    return false;
}

bool LeadsOn(const Vector3f& before, const Vector3f& way) {
    return Dot(before, way) >= Magnitude(before) * Magnitude(way) / 2;
}

}  // namespace

bool PlatformGlides::Includes(const Transform& transform) const {
    if (transform.FindComponent<CharacterController>()) return false;
    const auto* body = transform.FindComponent<Rigidbody>();
    return body ? body->IsKinematic() : HasCollider(transform) || m_Glides.contains(&transform);
}

bool PlatformGlides::Glide::IsWayOf(const Transform& platform) const {
    return parent == platform.GetParent() && !FindSimulatedBody(platform);
}

void PlatformGlides::Add(Transform& transform, const Vector3f& localPosition, const Quaternionf& localRotation,
                         double sent) {
    const bool isThere = localPosition == transform.GetLocalPosition() && localRotation == transform.GetLocalRotation();
    if (isThere && !m_Glides.contains(&transform)) return;
    const auto [known, isNew] = m_Glides.try_emplace(&transform);
    Glide& glide = known->second;
    // Of two jumps, the second is no fast flight that the first began.
    const bool startsOver =
        isNew || !glide.IsWayOf(transform) ||
        (glide.position.HasJumped() && !LeadsOn(glide.way, localPosition - glide.position.GetDestination()));
    if (startsOver) glide = {.parent = transform.GetParent(), .shownRotation = transform.GetLocalRotation()};
    glide.way = localPosition - (startsOver ? transform.GetLocalPosition() : glide.position.GetDestination());

    // It takes as long as its owner did, however unevenly the states come: were it faster at times, it would slide away
    // under its load.
    const double now = GetTimeManager().GetRealtimeSinceStartup();
    const double pause = sent - std::exchange(glide.sent, sent);
    const double onTime = now + kGlideSeconds;
    if (pause > 0 && pause < kLongestPause && glide.arrival < now + kLongestPause) {
        const double inStep = std::clamp(onTime, glide.arrival + kRegainedShare * pause, glide.arrival + pause);
        glide.arrival = std::max(inStep, now + pause);
    } else {
        glide.arrival = onTime;
    }
    const auto add = [&](auto& path, const auto& place, const auto& goal) {
        if (!path.IsEmpty()) {
            path.Advance(now, kNeverBeyond);
            path.WaitUntil(now);
        }
        path.Add(place, goal, glide.arrival, glide.arrival - now);
    };
    add(glide.position, transform.GetLocalPosition(), localPosition);
    add(glide.rotation, transform.GetLocalRotation(), localRotation);
    // What turns even faster is meant to pass others, such as a door that a script opens in a single frame.
    const double speed = glide.rotation.GetLastSpeed();
    if (speed > kLeastSwing) glide.isSwung = speed < MovePath<Quaternionf>::kLeastJump;
}

void PlatformGlides::Add(Animation& animation, double sent) {
    if (sent < 0) return;
    const double delay = static_cast<double>(net::GetTimeMS()) / 1000 - sent;
    const auto [known, isNew] = m_Delays.try_emplace(&animation, Delay{delay, 0});
    double& least = known->second.least;
    least = std::min(delay, least + kDelayGrowth);
    known->second.excess = delay - least;
}

/// What came later than others has gone on since. The clip would shake with the link if it went back to there.
void PlatformGlides::AdvanceClips() {
    for (auto next = m_Delays.begin(); next != m_Delays.end();) {
        const auto current = next++;
        Animation* animation = current->first.GetIfLoaded();
        if (!animation) {
            m_Delays.erase(current);
        } else if (const double excess = std::exchange(current->second.excess, 0); excess > 0) {
            const auto seconds = static_cast<float>(excess) * GetTimeManager().GetTimeScale();
            for (const auto& state : animation->GetStates()) {
                if (state->GetEnabled()) state->Correct(state->GetTime() + state->GetSpeed() * seconds);
            }
            animation->Sample();
        }
    }
}

// Only if physics turns it, a catapult throws what lies in it, and a bat hits the ball. But physics does not get it
// there if a script or clip on this screen turns it as well, or the game is paused.
void PlatformGlides::Turn(Transform& platform, Glide& glide) {
    constexpr float kSameCosine = 1 - 1e-6f;
    const Quaternionf rotation = glide.rotation.GetPlace();
    const Quaternionf before = std::exchange(glide.shownRotation, rotation);
    const bool isWhereItWas = std::abs(Dot(platform.GetLocalRotation(), before)) > kSameCosine;
    auto* body = platform.FindComponent<Rigidbody>();
    if (glide.isSwung && isWhereItWas && body && !HasSimulatedBodyBelow(platform)) {
        const Transform* parent = platform.GetParent();
        body->FollowOwner(parent ? parent->TransformRotation(rotation) : rotation);
    } else {
        platform.SetLocalRotation(rotation);
        if (body) body->FollowOwner();
    }
}

void PlatformGlides::Show(Transform& platform, Glide& glide, double now) {
    glide.position.Advance(now, kNeverBeyond);
    glide.rotation.Advance(now, kNeverBeyond);
    platform.SetLocalPosition(glide.position.GetPlace());
    Turn(platform, glide);
}

void PlatformGlides::Advance() {
    const double now = GetTimeManager().GetRealtimeSinceStartup();
    for (auto next = m_Glides.begin(); next != m_Glides.end();) {
        const auto current = next++;
        Glide& glide = current->second;
        Transform* platform = current->first.GetIfLoaded();
        if (!platform || !glide.IsWayOf(*platform)) {
            m_Glides.erase(current);
            continue;
        }
        // Also while the next state is late, or a script on this screen would move it meanwhile. Nobody sees what is
        // hidden arrive: what comes back from a pool sets off from where a script puts it.
        const bool isHidden = !platform->IsActive();
        Show(*platform, glide, isHidden ? glide.arrival : now);
        // Not before it has been shown there: a frame may have taken that long.
        if (isHidden || now > glide.arrival + kLongestPause) m_Glides.erase(current);
    }
}

void PlatformGlides::Finish(Transform& transform) {
    const auto found = m_Glides.find(&transform);
    if (found == m_Glides.end()) return;
    Glide& glide = found->second;
    glide.isSwung = false;
    Show(transform, glide, glide.arrival);
}

void PlatformGlides::Stop(const Transform* transform) {
    m_Glides.erase(transform);
}

void PlatformGlides::HoldInStep() {
    for (const auto& [known, glide] : m_Glides) {
        Transform* platform = known.GetIfLoaded();
        if (!platform || !glide.IsWayOf(*platform) || glide.isSwung) continue;
        platform->SetLocalTRS(glide.position.GetPlace(), glide.rotation.GetPlace(), platform->GetLocalScale());
    }
}

std::pair<Vector3f, Quaternionf> PlatformGlides::FindGoal(const Transform& transform) const {
    if (Rigidbody* body = FindSimulatedBody(transform)) {
        Vector3f goal = body->GetPosition();
        const GameObject& object = *transform.GetGameObject();
        for (size_t i = 0; i < object.GetComponentCount(); ++i) {
            // Only the view that observes the body knows of a lead.
            if (const auto* view = ObjectCast<NetworkView>(object.GetComponentAtIndex(i))) goal -= view->GetLead();
        }
        return {goal, body->GetRotation()};
    }
    const auto found = m_Glides.find(&transform);
    const bool glides = found != m_Glides.end() && found->second.IsWayOf(transform);
    const Vector3f position = glides ? found->second.position.GetDestination() : transform.GetLocalPosition();
    const Quaternionf rotation = glides ? found->second.rotation.GetDestination() : transform.GetLocalRotation();
    const Transform* parent = transform.GetParent();
    if (!parent) return {position, rotation};
    const auto [goal, facing] = FindGoal(*parent);
    const Vector3f arm = parent->TransformPointByChain(position) - parent->GetPosition();
    const Quaternionf turn = facing * Inverse(parent->GetRotation());
    return {goal + RotateVectorByQuat(turn, arm), turn * parent->TransformRotation(rotation)};
}

}  // namespace vexil
