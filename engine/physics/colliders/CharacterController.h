#pragma once

#include "engine/physics/Journey.h"
#include "engine/physics/colliders/Collider.h"
#include "physics/controller/PhController.h"

namespace vexil {

/// An upright capsule that cannot be moved through other colliders. Each frame, after the animation, it walks to
/// where its transform was put, by scripts or by its parents: up steps and gentle slopes, along walls, and no further
/// down than the floor. Then the transform is put where it ended. It has no gravity of its own, is never a trigger and
/// never a part of a body.
///
/// After being activated, it is simply wherever its transform is, until the scripts beside it have started. It is there
/// at once, too, when a parent goes more than 2 m in a frame.
class CharacterController final : public Collider {
    VEXIL_CLASS(CharacterController, Collider)
    VEXIL_DECLARE_TRANSFER()
public:
    ~CharacterController() override { ReleaseShape(); }

    void CheckConsistency() override;
    void Deactivate(DeactivateOperation operation) override;

    /// Before scaling, which never makes a capsule wider than high. The height includes the two caps.
    float GetRadius() const { return m_Radius; }
    void SetRadius(float radius) { Change(m_Radius, radius); }
    float GetHeight() const { return m_Height; }
    void SetHeight(float height) { Change(m_Height, height); }

    /// The steepest slope that it walks up, in degrees.
    float GetSlopeLimit() const { return m_SlopeLimit; }
    void SetSlopeLimit(float degrees) { Change(m_SlopeLimit, degrees); }
    float GetStepOffset() const { return m_StepOffset; }
    void SetStepOffset(float height) { Change(m_StepOffset, height); }
    /// How far short of an obstacle it stops.
    float GetSkinWidth() const { return m_SkinWidth; }
    void SetSkinWidth(float width) { Change(m_SkinWidth, width); }

    /// Whether bodies, triggers and other characters notice it. It is stopped by colliders either way.
    bool GetDetectCollisions() const { return m_DetectCollisions; }
    void SetDetectCollisions(bool detect) { Change(m_DetectCollisions, detect); }

    /// Puts the transform at a world position, whatever is in the way.
    void Teleport(const Vector3f& position);

    /// Whether it is simply where its transform now is, and will not walk there.
    bool WasPut() const;

    /// Where the last walk met something.
    ph::ControllerCollisionFlags GetCollisionFlags() const { return m_CollisionFlags; }

private:
    friend class PhysicsManager;

    void FitSize(const Vector3f& extent) override;
    void CreateShapeOfScale(const Vector3f& scale) override;
    void ResizeShape(ph::PhShape& shape, const Vector3f& scale) const override;
    bool CanJoinBody() const override { return false; }
    void ReleaseOwnActor(ph::PhActor& actor) override;
    void UpdateShape() override;
    /// A character and the body that carries it do not push each other.
    void LetCarrierBe();

    /// The capsule that the settings ask for.
    ph::PhCapsuleControllerDesc Describe(const Vector3f& scale) const;
    Vector3f GetWorldCenter() const;
    void JumpTo(const Vector3f& center);
    void NoteSeat();
    /// How far its parent has taken it since then.
    Vector3f GetRide() const;
    void FollowTransform();

    /// From here on it walks, and no longer simply is where its transform is put.
    static void SettleCallback(Object* object, void* userData);

    // For the manager.
    /// Walks where its transform was put, and puts the transform where that ends. Characters above it go first.
    void Follow();
    /// Its actor makes the way of a frame in the steps up to the next one, and strikes nothing faster than it walks.
    void AdvanceActor(float seconds);
    void ForgetObstacles() { m_Controller->invalidateCache(); }

    float m_Height = 2;
    float m_Radius = 0.5f;
    float m_SlopeLimit = 45;
    float m_StepOffset = 0.3f;
    float m_SkinWidth = 0.08f;
    bool m_DetectCollisions = true;

    ph::PhCapsuleController* m_Controller = nullptr;
    ph::PhCapsuleControllerDesc m_Made;  ///< What the controller was made from.
    bool m_HasSettled = false;
    bool m_IsDue = false;       ///< In this frame, it has not yet walked.
    Vector3f m_SettledCenter;   ///< Where the transform had the centre after the last walk.
    PPtr<Transform> m_Vehicle;  ///< Its parent then.
    Vector3f m_Seat;            ///< The centre then, as the parent sees it.
    PPtr<Rigidbody> m_Carrier;  ///< The dynamic body above it, if any.
    ph::ControllerCollisionFlags m_CollisionFlags;
    Journey<Vector3f> m_ActorJourney;
    float m_Pace = 0;  ///< Of the last walk, in m/s.
    ListNode<CharacterController> m_CharacterNode{this};
};

}  // namespace vexil
