/*
 * Ties a joint component to the physics joint that stands for it in the scene. Changes do not
 * build anything at once: they queue the component, and Refresh later finds the bodies, creates
 * the physics joint if there is none and applies the settings. Suspend stores how the joint held
 * its bodies before letting it go, so that a later Refresh can restore the same grip instead of
 * taking the present poses as the position of rest. Between refreshes, FollowScales stretches the
 * anchors along with the transforms.
 */
#include "engine/physics/Joint.h"

#include <cmath>
#include <utility>

#include "base/Log.h"
#include "base/math/AABB.h"
#include "engine/object/DefineTransfer.h"
#include "engine/physics/PhysicsConversions.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/Primitives.h"
#include "physics/api/PhScene.h"
#include "physics/api/actors/PhActor.h"
#include "physics/api/joints/PhJoint.h"

namespace vexil {
namespace {

/// Its address marks the joints whose user data is a component.
constexpr char kJointName[] = "Joint";

/// Of scales: along such an axis all places are one.
constexpr float kNothing = 1e-4f;

}  // namespace

// Compares the address of the name and not its text, so another joint that is also called "Joint"
// gives null and its user data is not cast.
Joint* Joint::FromPhysicsJoint(const ph::PhJoint& joint) {
    return joint.getName() == kJointName ? static_cast<Joint*>(joint.userData) : nullptr;
}

Joint::~Joint() {
    ReleasePhysicsJoint();
}

template <class TransferFunction>
void Joint::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_ConnectedBody, "m_ConnectedBody", kMetaSimple);
    transfer.Transfer(m_Anchor, "m_Anchor", kMetaSimple);
    transfer.Transfer(m_Axis, "m_Axis", kMetaSimple);
    transfer.Transfer(m_BreakForce, "m_BreakForce");
    transfer.Transfer(m_BreakTorque, "m_BreakTorque");
}
VEXIL_DEFINE_TRANSFER(Joint)

void Joint::ResetWithContext() {
    AABB bounds;
    if (!GetGameObject() || !GetGameObjectLocalAABB(*GetGameObject(), bounds)) return;
    // The middle of the top face: a centre of (0, 1, 0) with an extent of 0.5 in y gives (0, 1.5,
    // 0).
    SetAnchor(bounds.m_Center + Vector3f::kYAxis * bounds.m_Extent.y);
}

void Joint::CheckConsistency() {
    if (!IsFinite(m_Anchor)) m_Anchor = Vector3f::kZero;
    // Written as a negation so that an axis that is not a number fails the test too, as does one
    // without a direction.
    if (!(ToPhysics(m_Axis).unit().lengthSquared() > 0)) m_Axis = Vector3f::kXAxis;
    for (float* limit : {&m_BreakForce, &m_BreakTorque})
        *limit = std::isnan(*limit) ? kUnbreakable : std::max(*limit, 0.0f);
}

void Joint::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    m_IsAwake = IsActive();
    // An edit in place, such as a clip makes in each frame, must not take the present angle for the position of rest.
    if (mode == AwakeMode::kDefault && m_Joint && m_Hold == GetHold()) {
        // The bodies are held as before, so the living joint only needs its settings again.
        QueueRefresh();
    } else {
        Recreate();
    }
}

void Joint::Deactivate(DeactivateOperation) {
    m_IsAwake = false;
    // Has to come while the physics joint and its bodies can still be asked for the grip. With
    // m_IsAwake off, nothing can queue the joint again in the meantime.
    Suspend();
    for (ListNode<Joint>* node : {&m_RefreshNode, &m_OwnBodyNode, &m_ConnectedBodyNode}) node->RemoveFromList();
}

Rigidbody* Joint::GetConnectedBody() const {
    return m_ConnectedBody.GetIfLoaded();
}

void Joint::SetConnectedBody(Rigidbody* body) {
    m_ConnectedBody = body;
    Recreate();
}

void Joint::SetAnchor(const Vector3f& anchor) {
    Change(m_Anchor, anchor);
    Recreate();
}

void Joint::SetAxis(const Vector3f& axis) {
    Change(m_Axis, axis);
    Recreate();
}

// Limits are given to the library per step: 100 newtons over 0.02 seconds are 2. An infinite force
// becomes the largest float.
float Joint::ToImpulse(float force, float stepSeconds) {
    return std::min(force * stepSeconds, ph::kMaxFloat);
}

void Joint::QueueRefresh() {
    // However many settings change before the next step, the joint is refreshed once.
    if (!m_IsAwake || m_RefreshNode.IsInList()) return;
    GetPhysicsManager().QueueJointRefresh(m_RefreshNode);
}

void Joint::Refresh(float stepSeconds) {
    m_RefreshNode.RemoveFromList();
    if (!m_Joint && FindBodies()) {
        const bool holdsAsBefore = HoldsAsBefore();
        m_Joint = CreatePhysicsJoint(holdsAsBefore ? &m_Kept.grip : nullptr);
        m_Hold = GetHold();
        // A kept grip has anchors that fit the scales of its time, so those are restored with it,
        // and FollowScales then stretches them to the present ones. That may call Recreate, which
        // is why m_Joint is tested again below.
        m_Scales = holdsAsBefore ? m_Kept.scales : GetScales();
        FollowScales();
        // Else a body that fell while the joint was away would be flung back.
        constexpr float kMostWay = 0.05f;
        // With a kept gap of 0.01, anchors up to 0.06 apart are still pulled together. Beyond that
        // the old grip is given up and a joint is made where the bodies are now.
        const bool hasComeApart = m_Joint && holdsAsBefore && GetGap() > m_Kept.gap + kMostWay;
        m_Kept = {};
        if (hasComeApart) {
            ReleasePhysicsJoint();
            m_Joint = CreatePhysicsJoint(nullptr);
            m_Scales = GetScales();
        }
    }
    if (!m_Joint) return;
    m_Joint->setBreakable(ToImpulse(m_BreakForce, stepSeconds), ToImpulse(m_BreakTorque, stepSeconds));
    ApplySettings(stepSeconds);
}

Joint::OfBodies Joint::GetScales() const {
    const Rigidbody* connected = GetConnectedBody();
    return {FindComponent<Transform>()->GetLossyScale(),
            connected ? connected->FindComponent<Transform>()->GetLossyScale() : Vector3f::kOne};
}

// Works out for each body and axis how much the scale has changed since the anchors were last
// fitted: from 2 to 3 is a factor of 1.5.
void Joint::FollowScales() {
    constexpr float kRounding = 1e-3f;
    if (!m_Joint) return;
    OfBodies scales = GetScales();
    OfBodies factors;
    bool hasChanged = false;
    for (const int side : {0, 1}) {
        for (int axis = 0; axis < 3; ++axis) {
            const float before = m_Scales[side][axis];
            float& now = scales[side][axis];
            // Anchors that have shrunk to nothing could not grow again. Where a joint was made there, they are all one.
            if (!(std::abs(now) >= kNothing)) now = before;
            // An anchor made at almost no scale says nothing about its place at a larger one, and
            // the factor would be huge, so the joint is made anew.
            if (now != before && std::abs(before) < kNothing) return Recreate();
            factors[side][axis] = now != before ? now / before : 1;
            hasChanged |= std::abs(factors[side][axis] - 1) > kRounding;
        }
    }
    if (!hasChanged) return;
    // Stored only when the anchors are stretched, so that small changes add up: from 1 to 1.0006
    // nothing happens, but at 1.0012 the difference from 1 exceeds the rounding.
    m_Scales = scales;
    StretchAnchors(factors);
}

// The distance in the world between the two anchors, which a joint holds together. Without a
// connected body, the second anchor is a place in the world already.
float Joint::GetGap() const {
    const auto [own, connected] = GetGrip().anchor;
    const Rigidbody* other = GetConnectedBody();
    return ph::distance(FindComponent<Rigidbody>()->m_Actor->getGlobalPose().transform(own),
                        other ? other->m_Actor->getGlobalPose().transform(connected) : connected);
}

bool Joint::HoldsAsBefore() const {
    constexpr float kRounding = 1e-3f;
    if (m_Kept.hold != GetHold()) return false;
    if (GetConnectedBody()) return true;
    const ph::PhPose way = m_Kept.pose.inverseTimes(GetWorldPose(*FindComponent<Transform>()));
    // A joint to the world fits only if its body is back where it was. The vector part of the
    // rotation is the sine of half the angle, so 0.001 allows about 0.11 degrees. For two bodies,
    // Refresh goes by the gap instead.
    return way.p.length() < kRounding && way.q.vector().length() < kRounding;
}

// Also enters the joint in the lists of its bodies, even if one of them has no actor yet and the
// result is false. The connected node is taken out first, since the body may have changed.
bool Joint::FindBodies() {
    Rigidbody* own = FindComponent<Rigidbody>();
    Rigidbody* connected = GetConnectedBody();
    m_ConnectedBodyNode.RemoveFromList();
    if (!own) return false;
    if (connected == own) {
        LogError("A joint cannot connect a rigid body to itself.", GetInstanceID());
        return false;
    }

    own->m_Joints.push_back(m_OwnBodyNode);
    if (connected) connected->m_Joints.push_back(m_ConnectedBodyNode);
    // A connected body that was destroyed is not the world: a body that hung from it falls.
    const bool hangsFromWorld = m_ConnectedBody.GetInstanceID() == 0;
    return own->m_Actor && (hangsFromWorld || (connected && connected->m_Actor));
}

void Joint::Describe(ph::PhJointDesc& desc) const {
    const Rigidbody* connected = GetConnectedBody();
    desc.actor = {FindComponent<Rigidbody>()->m_Actor, connected ? connected->m_Actor : nullptr};
    desc.userData = const_cast<Joint*>(this);
    desc.name = kJointName;

    // The transform gives the scale and the actor the place: an interpolated transform lags behind.
    const Transform& transform = *FindComponent<Transform>();
    // The anchor relative to the body, with scale but without place: (0, 1, 0) at a scale of 2
    // lies 2 above the origin. The actor's pose then puts it into the world.
    const ph::PhVec3 anchor =
        GetWorldPose(transform).inverseTransform(ToPhysics(transform.TransformPointByChain(m_Anchor)));
    const ph::PhMat34 pose = desc.actor[0]->getGlobalPose();
    ph::DynJointDescAnchorFromWorld(desc, pose.transform(anchor));
    ph::DynJointDescAxisFromWorld(desc, pose.rotate(ToPhysics(m_Axis)));
}

// Leaves m_Kept alone, so that what Suspend stored in Deactivate is still there for the Refresh
// after AwakeAfterLoad.
void Joint::Recreate() {
    ReleasePhysicsJoint();
    m_RefreshNode.RemoveFromList();
    QueueRefresh();
}

void Joint::Suspend() {
    if (m_Joint) {
        // Where a script has put it since the last step, it is elsewhere.
        const auto& [position, rotation] = FindComponent<Rigidbody>()->m_TransformPose;
        // The grip and the gap are read from the living joint, so this has to precede the release.
        m_Kept = {m_Hold, GetGrip(), m_Scales, {ToPhysics(rotation), ToPhysics(position)}, GetGap()};
    }
    ReleasePhysicsJoint();
}

void Joint::ReleasePhysicsJoint() {
    // The member is cleared before the release, and a second call finds nothing to do.
    if (ph::PhJoint* joint = std::exchange(m_Joint, nullptr)) joint->getScene().releaseJoint(*joint);
}

// Only forgets the joint, without releasing it. No refresh is queued, so breaking does not by
// itself bring a new one.
void Joint::DidBreak() {
    m_Joint = nullptr;
}

}  // namespace vexil
