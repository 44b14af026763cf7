#pragma once

#include <vector>

#include "base/math/Quaternion.h"
#include "engine/physics/Journey.h"
#include "engine/scene/Component.h"

namespace ph {
class PhActor;
}

namespace vexil {

class Collider;
class Joint;

/// Puts a game object under the control of physics or, when kinematic, lets physics follow it.
///
/// It is made of the colliders on its game object and on those below it, down to the next body. It is in the physics
/// scene only while it is active, and starts each active time at rest. Only a body that survives a level load moves on.
class Rigidbody final : public Component {
    VEXIL_CLASS(Rigidbody, Component)
    VEXIL_DECLARE_TRANSFER()
public:
    static void InitializeClass();

    /// The body that made an actor of the physics scene; null for an actor that none made.
    static Rigidbody* FromActor(const ph::PhActor& actor);

    ~Rigidbody() override;

    void CheckConsistency() override;
    void AwakeAfterLoad(AwakeMode mode) override;
    void Deactivate(DeactivateOperation operation) override;
    void SupportedMessagesDidChange(uint32_t mask) override;

    /// In kilograms.
    float GetMass() const { return m_Mass; }
    void SetMass(float mass) { Change(m_Mass, mass); }

    /// The share of its velocity that the body loses per second.
    float GetDrag() const { return m_Drag; }
    void SetDrag(float drag) { Change(m_Drag, drag); }
    float GetAngularDrag() const { return m_AngularDrag; }
    void SetAngularDrag(float drag) { Change(m_AngularDrag, drag); }

    bool GetUseGravity() const { return m_UseGravity; }
    void SetUseGravity(bool use) { Change(m_UseGravity, use); }

    /// A kinematic body is moved only by its transform and by the two moves below.
    bool IsKinematic() const { return m_IsKinematic; }
    void SetKinematic(bool kinematic) { Change(m_IsKinematic, kinematic); }

    /// Lets the transform glide from step to step, at the price of lagging one step behind.
    bool GetInterpolate() const { return m_Interpolate; }
    void SetInterpolate(bool interpolate) { Change(m_Interpolate, interpolate); }

    // The world pose in physics. Setting it moves the body at once, with its transform, and keeps its velocity.

    Vector3f GetPosition();
    Quaternionf GetRotation();
    void SetPosition(const Vector3f& position);
    void SetRotation(const Quaternionf& rotation);

    /// A kinematic body travels there, and carries and pushes bodies on its way: in `FixedUpdate` during the next step,
    /// otherwise until the next frame. Any other is put there.
    void MovePosition(const Vector3f& position);
    void MoveRotation(const Quaternionf& rotation);

    // In world space. Setting has no effect on a body that is inactive or kinematic.

    Vector3f GetVelocity() const;
    Vector3f GetAngularVelocity() const;
    void SetVelocity(const Vector3f& velocity);
    void SetAngularVelocity(const Vector3f& velocity);
    /// For the next step.
    void AddForceAndTorque(const Vector3f& force, const Vector3f& torque);

    bool IsSleeping() const;
    void WakeUp();

private:
    friend class CharacterController;
    friend class Collider;
    friend class Joint;
    friend class PhysicsManager;

    /// In world space.
    struct Pose {
        Vector3f position;
        Quaternionf rotation;

        bool operator==(const Pose&) const = default;
    };

    template <class T>
    void Change(T& setting, T value) {
        setting = value;
        CheckConsistency();
        if (m_Actor) ApplySettings();
    }

    Transform& GetTransform() const;
    Pose GetActorPose() const;
    bool IsSimulated() const { return m_Actor && !m_IsKinematic; }
    bool CanHoldColliders() const { return IsActive() && !m_IsBeingRemoved; }

    /// Creates it if need be: a collider may awaken before its body. Null if physics refuses.
    ph::PhActor* GetOrCreateActor();
    void ReleaseActor();
    /// For a loop that makes some of them anew.
    std::vector<Collider*> ListColliders();
    void ApplySettings();
    /// Works the mass out again if colliders or settings changed: once, however many did.
    void UpdateMass();
    void CollidersDidChange();
    /// Has the kinematic bodies below a transform find out which body carries them.
    static void QueueRiders(const Transform& carrier);
    /// A kinematic actor and the dynamic body that carries it do not push each other. `carrier` is the one found last.
    static void LetCarrierBe(ph::PhActor& rider, const Transform* parent, PPtr<Rigidbody>& carrier);

    void OnTransformChanged(int32_t changes);
    void HoldMotion();
    void HoldInNothing();
    void ReadTransform();
    /// `before` is where the transform was when it was last read or written.
    void TakePosition(const Vector3f& before);
    void NoteTransform(int32_t parts);
    void PlacePosition(const Vector3f& position);
    void PlaceRotation(const Quaternionf& rotation);

    template <class T>
    void GoTo(const T& goal, Journey<T>& journey, int32_t part);
    /// Whether physics takes a part that the transforms above have changed for a journey.
    template <class T>
    bool GoesAlong(const T& goal, Journey<T>& journey, int32_t part);
    template <class T>
    void EndJourney(Journey<T>& journey, int32_t part);
    void EndJourneys();
    void Travel(float stepSeconds);

    void RememberPose() { m_PreviousPose = GetActorPose(); }
    void DidSimulate();
    /// For the frame's scripts, it is where the last frame's have sent it.
    void QueueGoals();
    void QueueInterpolation();
    /// `fraction` runs from the pose before the last step, 0, to the one after it, 1.
    void WriteTransform(float fraction);
    void WriteTransform(int32_t parts, const Pose& pose);

    float m_Mass = 1;
    float m_Drag = 0;
    float m_AngularDrag = 0.05f;
    bool m_UseGravity = true;
    bool m_IsKinematic = false;
    bool m_Interpolate = false;

    bool m_IsBeingRemoved = false;
    bool m_IsWritingTransform = false;
    bool m_WasPut = false;  ///< Somewhere else, since the last step.
    // Of the last change of its transform, which may be one of those above it.
    bool m_IsMovedInStep = false;
    bool m_IsMovedByPhysics = false;
    // `TransformChange` bits.
    int32_t m_PartsToMove = 0;   ///< To where they were told to be, in the next step.
    int32_t m_PartsToShow = 0;   ///< Where they were told to be by the next frame.
    int32_t m_PartsToWrite = 0;  ///< Moved by physics.

    ph::PhActor* m_Actor = nullptr;
    List<Collider> m_Colliders;
    PPtr<Rigidbody> m_Carrier;  ///< The dynamic body that takes this kinematic one along.
    List<Joint> m_Joints;       ///< Its own, and those that are connected to it.
    Pose m_TransformPose;       ///< As it was last read or written.
    Pose m_LocalPose;           ///< The same, relative to its parent.
    Pose m_PreviousPose;        ///< In physics, before the last step.
    Vector3f m_HeldVelocity;    ///< With which it goes on when it has a size again, or after a level load.
    Vector3f m_HeldSpin;        ///< The same for its angular velocity.

    Journey<Vector3f> m_PositionJourney;
    Journey<Quaternionf> m_RotationJourney;

    ListNode<Rigidbody> m_ReadNode{this};
    ListNode<Rigidbody> m_MassNode{this};
    ListNode<Rigidbody> m_WriteNode{this};
    ListNode<Rigidbody> m_InterpolationNode{this};
    ListNode<Rigidbody> m_JourneyNode{this};
};

}  // namespace vexil
