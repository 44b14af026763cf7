#include "engine/physics/Rigidbody.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "base/Log.h"
#include "engine/object/DefineTransfer.h"
#include "engine/physics/Joint.h"
#include "engine/physics/PhysicsConversions.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/colliders/Collider.h"
#include "engine/physics/messages/ContactMessage.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"
#include "engine/scene/time/TimeManager.h"
#include "physics/api/PhScene.h"
#include "physics/api/actors/PhActor.h"
#include "physics/api/meshes/PhMeshShape.h"

namespace vexil {
namespace {

constexpr float kMinMass = 1e-7f;
constexpr float kMaxMass = 1e9f;
/// In rad/s, half a turn in a usual step: fast enough for every ball that rolls down a hill, which the library's own
/// limit of 7 would brake.
constexpr float kMaxAngularVelocity = 157;
/// A marble that rolls at 2 m/s turns faster than that, and what is round may.
constexpr float kMaxBallAngularVelocity = 1000;
constexpr int32_t kWholePose = kPositionChanged | kRotationChanged;

/// Its address marks the actors whose user data is a body.
constexpr char kActorName[] = "Rigidbody";

/// One value that is not a number would spread to everything the body touches.
template <class PhysicsValue>
bool CheckFinite(const PhysicsValue& value, const Rigidbody& body) {
    if (!value.isFinite()) LogError("A rigid body was given a value that is not finite.", body.GetInstanceID());
    return value.isFinite();
}

void SetBodyFlag(ph::PhActor& actor, ph::PhBodyFlag flag, bool on) {
    if (on) {
        actor.raiseBodyFlag(flag);
    } else {
        actor.clearBodyFlag(flag);
    }
}

bool IsSolid(const ph::PhShape* shape) {
    return !shape->getFlag(ph::PhShapeFlag::kTrigger).any();
}

bool IsSolidWithoutVolume(const ph::PhShape* shape) {
    const auto* mesh = shape->is<ph::PhTriangleMeshShape>();
    return mesh && IsSolid(shape) && !(mesh->getTriangleMesh().getMassProperties().mass > 0);
}

}  // namespace

void Rigidbody::InitializeClass() {
    RegisterMessageMethod<Rigidbody, &Rigidbody::OnTransformChanged>(messages::kOnTransformChanged);
}

Rigidbody* Rigidbody::FromActor(const ph::PhActor& actor) {
    return actor.getName() == kActorName ? static_cast<Rigidbody*>(actor.userData) : nullptr;
}

Rigidbody::~Rigidbody() {
    ReleaseActor();
}

template <class TransferFunction>
void Rigidbody::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Mass, "m_Mass", kMetaSimple);
    transfer.Transfer(m_Drag, "m_Drag", kMetaSimple);
    transfer.Transfer(m_AngularDrag, "m_AngularDrag", kMetaSimple);
    transfer.Transfer(m_UseGravity, "m_UseGravity", kMetaSimple);
    transfer.Transfer(m_IsKinematic, "m_IsKinematic", kMetaSimple);
    transfer.Transfer(m_Interpolate, "m_Interpolate", kMetaSimple);
    transfer.Align();
}
VEXIL_DEFINE_TRANSFER(Rigidbody)

void Rigidbody::CheckConsistency() {
    // Written so that a value that is not a number also ends up in range.
    m_Mass = std::fmin(std::fmax(m_Mass, kMinMass), kMaxMass);
    m_Drag = std::fmax(m_Drag, 0.0f);
    m_AngularDrag = std::fmax(m_AngularDrag, 0.0f);
}

Transform& Rigidbody::GetTransform() const {
    return *FindComponent<Transform>();
}

void Rigidbody::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    if (!IsActive() || !GetOrCreateActor()) return;
    ApplySettings();
    Collider::ReattachSubtree(GetTransform());
}

void Rigidbody::Deactivate(DeactivateOperation operation) {
    m_IsBeingRemoved = operation == DeactivateOperation::kComponentRemoval;
    if (!m_Actor) return;

    // Not those below the transform: one that was moved elsewhere since the last step is still a part of this body.
    const std::vector<Collider*> orphans = ListColliders();
    for (Joint& joint : m_Joints) joint.Suspend();
    ReleaseActor();
    for (Collider* collider : orphans) collider->Recreate();
}

void Rigidbody::SupportedMessagesDidChange(uint32_t mask) {
    if (m_Actor) m_Actor->setGroup(ContactMessage::GetReportGroup(mask));
}

ph::PhActor* Rigidbody::GetOrCreateActor() {
    if (m_Actor || !FindComponent<Transform>()) return m_Actor;

    NoteTransform(kWholePose);
    m_PoseTaken = m_TransformPose;
    ph::BodyDescriptor body{
        .massSpaceInertia = ph::PhVec3(m_Mass), .mass = m_Mass, .maxAngularVelocity = kMaxAngularVelocity};
    body.flags.set(ph::PhBodyFlag::kKinematic, m_IsKinematic);
    m_Actor = GetPhysicsManager().GetScene().createActor(
        {.globalPose = GetWorldPose(GetTransform()).toMatrix(),
         .body = &body,
         .group = ContactMessage::GetReportGroup(GetGameObject()->GetSupportedMessages()),
         .userData = this,
         .name = kActorName,
         .type = ph::PhActorDescType::kShapeless});
    for (Joint& joint : m_Joints) joint.QueueRefresh();
    return m_Actor;
}

std::vector<Collider*> Rigidbody::ListColliders() {
    std::vector<Collider*> colliders;
    for (Collider& collider : m_Colliders) colliders.push_back(&collider);
    return colliders;
}

void Rigidbody::ReleaseActor() {
    if (!m_Actor) return;
    for (Joint& joint : m_Joints) joint.ReleasePhysicsJoint();
    while (!m_Colliders.empty()) m_Colliders.front().ForgetShape();
    m_Actor->getScene().releaseActor(*m_Actor);
    m_Actor = nullptr;

    m_PartsToMove = m_PartsToWrite = m_PartsMovedLast = 0;
    m_IsBetweenSteps = false;
    ForgetPaths();
    for (ListNode<Rigidbody>* node : {&m_ReadNode, &m_MassNode, &m_WriteNode, &m_InterpolationNode, &m_PathNode})
        node->RemoveFromList();
}

void Rigidbody::ApplySettings() {
    const bool wasKinematic = m_Actor->readBodyFlag(ph::PhBodyFlag::kKinematic);
    const bool turnsKinematic = m_IsKinematic && !wasKinematic;
    SetBodyFlag(*m_Actor, ph::PhBodyFlag::kKinematic, m_IsKinematic);
    if (m_IsKinematic != wasKinematic) {
        for (Collider* collider : ListColliders()) collider->BodyKindDidChange();
    }
    // It may just have been put somewhere. Were it to sleep through the step, its transform would never follow.
    if (turnsKinematic) m_Actor->moveGlobalPosition(m_Actor->getGlobalPosition());
    if (!m_IsKinematic) ForgetPaths();
    SetBodyFlag(*m_Actor, ph::PhBodyFlag::kDisableGravity, !m_UseGravity);
    HoldInNothing();
    m_Actor->setLinearDamping(m_Drag);
    m_Actor->setAngularDamping(m_AngularDrag);
    CollidersDidChange();

    if (!m_Interpolate) {
        m_InterpolationNode.RemoveFromList();
    } else if (!m_InterpolationNode.IsInList()) {
        RememberPose();
        GetPhysicsManager().AddInterpolatedBody(m_InterpolationNode);
    }
}

// What is scaled to nothing must neither tumble about nor push what is in the same place, as all children of one parent
// then are. With a size again, it goes on as it moved before. What is only flat, as in a 2D game, still has room.
void Rigidbody::HoldInNothing() {
    constexpr float kNothing = 1e-4f;
    const Vector3f scale = Abs(GetTransform().GetLossyScale());
    const bool isHeld = (scale.x < kNothing) + (scale.y < kNothing) + (scale.z < kNothing) > 1;
    if (isHeld == m_Actor->readBodyFlag(ph::PhBodyFlag::kFrozenPosition)) return;
    if (isHeld) {
        m_HeldVelocity = GetVelocity();
        m_HeldSpin = GetAngularVelocity();
    }
    SetBodyFlag(*m_Actor, ph::PhBodyFlag::kFrozenPosition, isHeld);
    SetBodyFlag(*m_Actor, ph::PhBodyFlag::kFrozenRotation, isHeld);
    if (isHeld) return;
    SetVelocity(m_HeldVelocity);
    SetAngularVelocity(m_HeldSpin);
}

void Rigidbody::CollidersDidChange() {
    GetPhysicsManager().QueueMassUpdate(m_MassNode);
    WakeUp();
}

void Rigidbody::QueueRiders(const Transform& carrier) {
    for (size_t i = 0; i < carrier.GetChildCount(); ++i) {
        const Transform* child = carrier.GetChild(i);
        if (!child) continue;
        Rigidbody* body = child->FindComponent<Rigidbody>();
        if (body && body->m_Actor && body->m_IsKinematic) GetPhysicsManager().QueueMassUpdate(body->m_MassNode);
        QueueRiders(*child);
    }
}

// A lift, a driver or a passenger's hands that touched the truck which carries them would push it along for ever.
void Rigidbody::LetCarrierBe(ph::PhActor& rider, const Transform* parent, PPtr<Rigidbody>& carrier) {
    // Flags need shapes on both sides. Whoever gets some later comes here again.
    if (rider.getNbShapes() == 0) return;
    const auto setFlags = [&rider](Rigidbody* body, ph::PhContactPairFlags flags) {
        if (body && body->m_Actor && body->m_Actor->getNbShapes() != 0)
            GetPhysicsManager().GetScene().setActorPairFlags(rider, *body->m_Actor, flags);
    };
    Rigidbody* found = nullptr;
    for (const Transform* above = parent; above && !found; above = above->GetParent()) {
        Rigidbody* body = above->FindComponent<Rigidbody>();
        if (body && body->IsSimulated()) found = body;
    }
    if (carrier != found) setFlags(carrier.GetIfLoaded(), {});
    carrier = found;
    setFlags(found, ph::PhContactPairFlag::kNoResponse);
}

void Rigidbody::UpdateMass() {
    if (!m_MassNode.IsInList()) return;
    m_MassNode.RemoveFromList();
    LetCarrierBe(*m_Actor, m_IsKinematic ? GetTransform().GetParent() : nullptr, m_Carrier);
    QueueRiders(GetTransform());
    // Colliders that move within a kinematic body take their load along only while its centre stays where it is.
    if (m_IsKinematic && !m_Actor->getCMassLocalPosition().isZero()) return;
    const auto shapes = m_Actor->getShapes();
    const bool isBall = shapes.size() == 1 && shapes[0]->getType() == ph::PhShapeType::kSphere;
    m_Actor->setMaxAngularVelocity(isBall ? kMaxBallAngularVelocity : kMaxAngularVelocity);
    // What is held in nothing would be so easy to turn that it flings away what still hangs on it.
    const bool hasSize = !m_Actor->readBodyFlag(ph::PhBodyFlag::kFrozenPosition);
    if (hasSize && std::ranges::any_of(shapes, IsSolid) && std::ranges::none_of(shapes, IsSolidWithoutVolume)) {
        m_Actor->updateMassFromShapes(0, m_Mass);
        return;
    }
    // Triggers and flat meshes have no substance to take an inertia from.
    m_Actor->setMass(m_Mass);
    m_Actor->setMassSpaceInertiaTensor(ph::PhVec3(m_Mass));
    m_Actor->setCMassOffsetLocalPose({});
}

void Rigidbody::RemakeJointsOfCalls() {
    ReadTransform();
    for (Joint& joint : m_Joints) {
        if (!joint.m_IsOfCall || !joint.m_Joint || !joint.IsApart()) continue;
        joint.ReleasePhysicsJoint();
        joint.QueueRefresh();
    }
}

bool Rigidbody::IsSleeping() const {
    return !m_Actor || m_Actor->isSleeping();
}

void Rigidbody::Sleep() {
    if (!IsSimulated()) return;
    SetVelocity(Vector3f::kZero);
    SetAngularVelocity(Vector3f::kZero);
    m_Actor->putToSleep();
    // It takes part in no step that would show where it has just been put.
    m_PartsToWrite = kWholePose;
    GetPhysicsManager().QueueTransformWrite(m_WriteNode);
}

void Rigidbody::SetHeldUp(bool isHeldUp) {
    if (IsSimulated()) SetBodyFlag(*m_Actor, ph::PhBodyFlag::kDisableGravity, isHeldUp || !m_UseGravity);
}

void Rigidbody::WakeUp() {
    if (!m_Actor) return;
    m_Actor->wakeUp();
    // Only a move keeps a kinematic body awake, and triggers are tested only around bodies that are.
    const bool isMoving = (m_PartsToMove & kPositionChanged) != 0;
    if (m_IsKinematic && !isMoving) m_Actor->moveGlobalPosition(m_Actor->getGlobalPosition());
}

Vector3f Rigidbody::GetPosition() {
    ReadTransform();
    return m_Actor ? FromPhysics(m_Actor->getGlobalPosition()) : GetTransform().GetPosition();
}

Quaternionf Rigidbody::GetRotation() {
    ReadTransform();
    return m_Actor ? FromPhysics(m_Actor->getGlobalOrientationQuat()) : GetTransform().GetRotation();
}

void Rigidbody::SetPosition(const Vector3f& position) {
    if (!m_Actor) return GetTransform().SetPosition(position);
    ReadTransform();
    m_ChangeTime = GetTimeManager().GetTime();
    NotePut(position - GetActorPose().position, position - std::exchange(m_PoseTaken.position, position));
    PlacePosition(position);
    m_PartsToMove |= kPositionChanged;
}

void Rigidbody::SetRotation(const Quaternionf& rotation) {
    if (!m_Actor) return GetTransform().SetRotation(rotation);
    ReadTransform();
    PlaceRotation(rotation);
    m_PartsToMove |= kRotationChanged;
}

// Outside the steps a dynamic body is put there with its transform: a script that adds to that in each frame, several
// of which may come before the next step, gets as far as it says.

void Rigidbody::MovePosition(const Vector3f& position) {
    if (!CheckFinite(ToPhysics(position), *this)) return;
    ReadTransform();
    const bool isInStep = GetTimeManager().IsInFixedStep();
    if (!m_Actor || !m_IsKinematic) return isInStep ? SetPosition(position) : GetTransform().SetPosition(position);
    if (!isInStep) return Follow(m_PositionPath, GetActorPose().position, position);
    if (FollowsOwner()) return;
    m_PositionPath.Clear();
    if (IsCarried()) m_Actor->setGlobalPosition(ToPhysics(position));
    m_Actor->moveGlobalPosition(ToPhysics(position));
    m_PartsToMove |= kPositionChanged;
}

void Rigidbody::MoveRotation(const Quaternionf& rotation) {
    if (!CheckFinite(ToPhysics(rotation), *this)) return;
    ReadTransform();
    const bool isInStep = GetTimeManager().IsInFixedStep();
    const Quaternionf unit = NormalizeQuaternionSafe(rotation);
    if (!m_Actor || !m_IsKinematic) return isInStep ? SetRotation(unit) : GetTransform().SetRotation(unit);
    if (!isInStep) return Follow(m_RotationPath, GetActorPose().rotation, unit);
    if (FollowsOwner()) return;
    m_RotationPath.Clear();
    m_Actor->moveGlobalOrientationQuat(ToPhysics(rotation));
    m_PartsToMove |= kRotationChanged;
}

void Rigidbody::FollowOwner(const std::optional<Quaternionf>& swing) {
    m_LastFollowed = GetTimeManager().GetFrameTime();
    m_PositionPath.Clear();
    swing ? MoveRotation(*swing) : m_RotationPath.Clear();
}

bool Rigidbody::FollowsOwner() const {
    return m_LastFollowed >= GetPhysicsManager().GetLastUpdate();
}

template <class T>
void Rigidbody::Follow(MovePath<T>& path, const T& start, const T& destination) {
    const TimeManager& time = GetTimeManager();
    path.Add(start, destination, time.GetFrameTime(), time.GetDeltaTime());
    GetPhysicsManager().AddBodyOnPath(m_PathNode);
}

int32_t Rigidbody::GetPartsOnPaths() const {
    return (m_PositionPath.IsEmpty() ? 0 : kPositionChanged) | (m_RotationPath.IsEmpty() ? 0 : kRotationChanged);
}

void Rigidbody::ForgetPaths() {
    m_PositionPath.Clear();
    m_RotationPath.Clear();
}

void Rigidbody::AdvanceOnPaths(double time, double lastUpdate) {
    if (!m_PositionPath.IsEmpty()) {
        m_PositionPath.Advance(time, lastUpdate);
        m_Actor->moveGlobalPosition(ToPhysics(m_PositionPath.GetPlace()));
    }
    if (!m_RotationPath.IsEmpty()) {
        m_RotationPath.Advance(time, lastUpdate);
        m_Actor->moveGlobalOrientationQuat(ToPhysics(m_RotationPath.GetPlace()));
    }
    m_PartsToMove |= GetPartsOnPaths();
}

void Rigidbody::PlaceOnPaths(bool atDestinations) {
    m_PartsToWrite = GetPartsOnPaths();
    if (m_PartsToWrite == 0) return;
    if (!m_PositionPath.IsEmpty()) {
        m_PreviousPose.position = atDestinations ? m_PositionPath.GetDestination() : m_PositionPath.GetPlace();
        m_Actor->setGlobalPosition(ToPhysics(m_PreviousPose.position));
    }
    if (!m_RotationPath.IsEmpty()) {
        m_PreviousPose.rotation = atDestinations ? m_RotationPath.GetDestination() : m_RotationPath.GetPlace();
        m_Actor->setGlobalOrientationQuat(ToPhysics(m_PreviousPose.rotation));
    }
    GetPhysicsManager().QueueTransformWrite(m_WriteNode);
}

void Rigidbody::LeavePathsNotUsedSince(double time) {
    if (m_PositionPath.IsOver(time)) m_PositionPath.Clear();
    if (m_RotationPath.IsOver(time)) m_RotationPath.Clear();
    if (GetPartsOnPaths() == 0) m_PathNode.RemoveFromList();
}

// A kinematic body is also told to move to where it now is, which replaces a move that was still waiting.

void Rigidbody::PlacePosition(const Vector3f& position) {
    const ph::PhVec3 value = ToPhysics(position);
    if (!CheckFinite(value, *this)) return;
    if (GetTimeManager().IsInFixedStep()) {
        m_PositionPath.Clear();
    } else {
        m_PositionPath.Put(position, GetPhysicsManager().GetLastUpdate());
    }
    m_Actor->setGlobalPosition(value);
    if (m_IsKinematic) m_Actor->moveGlobalPosition(value);
    m_PreviousPose.position = position;
}

void Rigidbody::PlaceRotation(const Quaternionf& rotation) {
    const ph::PhQuat value = ToPhysics(rotation);
    if (!CheckFinite(value, *this)) return;
    m_RotationPath.Clear();
    m_Actor->setGlobalOrientationQuat(value);
    if (m_IsKinematic) m_Actor->moveGlobalOrientationQuat(value);
    m_PreviousPose.rotation = FromPhysics(value);
}

Vector3f Rigidbody::GetVelocity() const {
    return m_Actor ? FromPhysics(m_Actor->getLinearVelocity()) : Vector3f::kZero;
}

Vector3f Rigidbody::GetAngularVelocity() const {
    return m_Actor ? FromPhysics(m_Actor->getAngularVelocity()) : Vector3f::kZero;
}

Vector3f Rigidbody::GetPointVelocity(const Vector3f& point) const {
    return m_Actor ? FromPhysics(m_Actor->getPointVelocity(ToPhysics(point))) : Vector3f::kZero;
}

void Rigidbody::SetVelocity(const Vector3f& velocity) {
    if (!IsSimulated() || !CheckFinite(ToPhysics(velocity), *this)) return;
    m_Actor->setLinearVelocity(ToPhysics(velocity));
    m_HeldVelocity = velocity;
}

void Rigidbody::SetAngularVelocity(const Vector3f& velocity) {
    if (!IsSimulated() || !CheckFinite(ToPhysics(velocity), *this)) return;
    m_Actor->setAngularVelocity(ToPhysics(velocity));
    m_HeldSpin = velocity;
}

void Rigidbody::AddForceAndTorque(const Vector3f& force, const Vector3f& torque) {
    GetPhysicsManager().ReadBodies();
    if (!IsSimulated() || !CheckFinite(ToPhysics(force + torque), *this)) return;
    // Adding a zero would keep the body awake.
    if (force != Vector3f::kZero) m_Actor->addForce(ToPhysics(force));
    if (torque != Vector3f::kZero) m_Actor->addTorque(ToPhysics(torque));
}

int32_t Rigidbody::GetMovingParts() const {
    return m_IsKinematic ? m_PartsMovedLast | GetPartsOnPaths() : kWholePose;
}

void Rigidbody::OnTransformChanged(int32_t changes) {
    if (!m_Actor || m_IsWritingTransform) return;
    if (changes & kScaleChanged) {
        HoldInNothing();
        for (Joint& joint : m_Joints) joint.FollowScales();
    }
    m_ChangeTime = GetTimeManager().GetTime();
    PhysicsManager& manager = GetPhysicsManager();
    // If a body above this one has moved, this one may still have a motion of its own.
    const int32_t ownParts = manager.IsWritingTransforms() ? GetMovingParts() : 0;
    if (ownParts != 0) {
        m_PartsToWrite = ownParts;
        manager.QueueTransformWrite(m_WriteNode);
    }
    if (ownParts != kWholePose) manager.QueueTransformRead(m_ReadNode);
}

// Only the part that changed is taken: the other may be on its way somewhere, or shown between two steps.
void Rigidbody::ReadTransform() {
    if (!m_ReadNode.IsInList()) return;
    m_ReadNode.RemoveFromList();
    const Pose before = m_TransformPose;
    const Pose localBefore = m_LocalPose;
    NoteTransform(kWholePose);
    const int32_t parts = (m_TransformPose.position != before.position ? kPositionChanged : 0) |
                          (m_TransformPose.rotation != before.rotation ? kRotationChanged : 0);
    const int32_t ownParts = (m_LocalPose.position != localBefore.position ? kPositionChanged : 0) |
                             (m_LocalPose.rotation != localBefore.rotation ? kRotationChanged : 0);
    const int32_t carriedParts = parts & CarryWhatWasPut(before, ownParts);
    if ((parts & ~carriedParts & kPositionChanged) && IsTaken(kPositionChanged, ownParts & kPositionChanged)) {
        const Transform* parent = GetTransform().GetParent();
        TakePosition(before.position,
                     parent ? parent->TransformPointByChain(localBefore.position) : localBefore.position);
        m_PartsToMove &= ~kPositionChanged;
    }
    if ((parts & ~carriedParts & kRotationChanged) && IsTaken(kRotationChanged, ownParts & kRotationChanged)) {
        TakeRotation(before.rotation);
        m_PartsToMove &= ~kRotationChanged;
    }
}

// Its transform does not show yet where a dynamic body has been put since the last step. What carries it takes it along
// from there, and there it stays if it is given a new parent, which only rounds its place.
int32_t Rigidbody::CarryWhatWasPut(const Pose& before, int32_t ownParts) {
    constexpr float kRounding = 0.001f;
    constexpr float kSameCosine = 1 - 1e-6f;
    if (m_IsKinematic || m_PartsToMove == 0) return 0;
    const auto [position, rotation] = m_TransformPose;
    if (Magnitude(position - before.position) < kRounding) ownParts &= ~kPositionChanged;
    if (std::abs(Dot(rotation, before.rotation)) > kSameCosine) ownParts &= ~kRotationChanged;

    const int32_t carriedParts = m_PartsToMove & ~ownParts;
    const Pose put = GetActorPose();
    const Quaternionf turn =
        (ownParts & kRotationChanged) ? Quaternionf::kIdentity : rotation * Inverse(before.rotation);
    if (carriedParts & kPositionChanged) {
        const Vector3f place = position + RotateVectorByQuat(turn, put.position - before.position);
        m_WayTaken += place - put.position;
        m_PoseTaken.position = place;
        NotePut(Vector3f::kZero, Vector3f::kZero);
        PlacePosition(place);
    }
    if (carriedParts & kRotationChanged) PlaceRotation(turn * put.rotation);
    return carriedParts;
}

// Between two steps the transform lags behind the body. Where a script moves it on from what it sees, the body goes on
// from where it is: a hero who runs must neither fall the slower for it nor lose the speed of the ferry below him. What
// is sent elsewhere at once is put just there, and what is held at a height just at that.
void Rigidbody::TakePosition(const Vector3f& shown, const Vector3f& carriedTo) {
    constexpr float kLeastJump = 0.5f;
    const Vector3f place = m_TransformPose.position;
    const Vector3f wayInAll = place - std::exchange(m_PoseTaken.position, place);
    if (!m_IsKinematic) m_WayTaken += place - shown;
    const bool jumps = !(Magnitude(place - shown) <= kLeastJump);
    const bool isHeld = NotePut(place - carriedTo, wayInAll - (carriedTo - shown));
    if (!m_IsBetweenSteps || m_IsKinematic || jumps) return PlacePosition(place);
    const Vector3f down = isHeld ? NormalizeSafe(GetPhysicsManager().GetGravity()) : Vector3f::kZero;
    const auto goOn = [&](const Vector3f& lead) { return place + lead - down * Dot(lead, down); };
    const Vector3f previous = goOn(m_PreviousPose.position - shown);
    PlacePosition(goOn(GetActorPose().position - shown));
    m_PreviousPose.position = previous;
}

bool Rigidbody::NotePut(const Vector3f& /*way*/, const Vector3f& /*wayInAll*/) {
    m_PutTime = m_ChangeTime;
    return false;
}

// A hero also turns on with the ferry, but does not go on to fall over where a script keeps him upright.
void Rigidbody::TakeRotation(const Quaternionf& shown) {
    constexpr float kRounding = 1e-6f;
    const Quaternionf rotation = m_TransformPose.rotation;
    const Quaternionf putBefore = std::exchange(m_PoseTaken.rotation, rotation);
    if (putBefore == rotation || !m_IsBetweenSteps || m_IsKinematic) return PlaceRotation(rotation);
    const Vector3f down = m_UseGravity ? NormalizeSafe(GetPhysicsManager().GetGravity()) : Vector3f::kZero;
    const auto getLevel = [&](const Quaternionf& turn) { return down * Dot(Vector3f(turn.x, turn.y, turn.z), down); };
    const Quaternionf put = rotation * Inverse(putBefore);
    const bool staysUpright = Magnitude(Vector3f(put.x, put.y, put.z) - getLevel(put)) < kRounding;
    const auto turnOn = [&](const Quaternionf& other) {
        const Quaternionf turn = other * Inverse(shown);
        if (!staysUpright) return turn * rotation;
        const Vector3f level = getLevel(turn);
        return NormalizeQuaternionSafe({level.x, level.y, level.z, turn.w}) * rotation;
    };
    const Quaternionf previous = turnOn(m_PreviousPose.rotation);
    PlaceRotation(turnOn(GetActorPose().rotation));
    m_PreviousPose.rotation = previous;
}

// A lift on a ship that is put a little farther in every frame must be put, too: its own speed is but a part of its
// motion.
bool Rigidbody::IsCarried() const {
    constexpr double kMostSeconds = 0.1;
    return GetTimeManager().GetFrameTime() - m_LastCarried < kMostSeconds;
}

bool Rigidbody::IsTaken(int32_t part, bool isOwnChange) {
    if (isOwnChange) return true;
    // What is on its way goes there even if a transform above this one has moved.
    if (m_IsKinematic && ((m_PartsToMove | GetPartsOnPaths()) & part)) return false;
    m_LastCarried = GetTimeManager().GetFrameTime();
    return true;
}

void Rigidbody::NoteTransform(int32_t parts) {
    const Transform& transform = GetTransform();
    Pose pose;
    transform.GetPositionAndRotation(pose.position, pose.rotation);
    if (parts & kPositionChanged) {
        m_TransformPose.position = pose.position;
        m_LocalPose.position = transform.GetLocalPosition();
    }
    if (parts & kRotationChanged) {
        m_TransformPose.rotation = pose.rotation;
        m_LocalPose.rotation = transform.GetLocalRotation();
    }
}

Rigidbody::Pose Rigidbody::GetActorPose() const {
    return {FromPhysics(m_Actor->getGlobalPosition()), FromPhysics(m_Actor->getGlobalOrientationQuat())};
}

// What a kinematic body took from its transform is not written back: the round trip would blur the local values.
void Rigidbody::DidSimulate() {
    const int32_t moved = std::exchange(m_PartsToMove, 0);
    m_PartsToWrite = m_IsKinematic ? moved : kWholePose;
    m_PartsMovedLast = moved;
    if (m_PartsToWrite != 0) GetPhysicsManager().QueueTransformWrite(m_WriteNode);

    if (m_WayTaken == Vector3f::kZero) return;
    const Vector3f way = std::exchange(m_WayTaken, Vector3f::kZero);
    const Vector3f back = -NormalizeSafe(way);
    const float lost = std::min(Dot(GetActorPose().position - m_PreviousPose.position, back), Magnitude(way));
    if (lost > 0) BringLoadBack(GetTransform(), back, lost);
}

// Where a wall stops the truck that a script drives on, its load must not get ahead of it. Joints see to that
// themselves.
void Rigidbody::BringLoadBack(const Transform& carrier, const Vector3f& back, float way) {
    for (size_t i = 0; i < carrier.GetChildCount(); ++i) {
        const Transform* child = carrier.GetChild(i);
        if (!child) continue;
        Rigidbody* body = child->FindComponent<Rigidbody>();
        if (body && body->m_Actor && !body->m_IsKinematic && !child->FindComponent<Joint>()) {
            const Vector3f place = body->GetActorPose().position;
            const float missing = way - std::max(Dot(place - body->m_PreviousPose.position, back), 0.0f);
            if (missing > 0) body->m_Actor->setGlobalPosition(ToPhysics(place + back * missing));
        }
        BringLoadBack(*child, back, way);
    }
}

void Rigidbody::QueueInterpolation() {
    m_IsBetweenSteps = m_PreviousPose != GetActorPose();
    if (!m_IsBetweenSteps) return;
    m_PartsToWrite = kWholePose;
    GetPhysicsManager().QueueTransformWrite(m_WriteNode);
}

void Rigidbody::WriteTransform(float fraction) {
    m_WriteNode.RemoveFromList();
    auto [position, rotation] = GetActorPose();
    if (m_Interpolate && fraction < 1) {
        position = Lerp(m_PreviousPose.position, position, fraction);
        rotation = Slerp(m_PreviousPose.rotation, rotation, fraction);
    }

    m_IsWritingTransform = true;
    if (m_PartsToWrite == kPositionChanged) {
        GetTransform().SetPosition(position);
    } else if (m_PartsToWrite == kRotationChanged) {
        GetTransform().SetRotation(rotation);
    } else {
        GetTransform().SetPositionAndRotation(position, rotation);
    }
    m_IsWritingTransform = false;
    // What a body above has changed is still to be read.
    NoteTransform(m_PartsToWrite);
}

}  // namespace vexil
