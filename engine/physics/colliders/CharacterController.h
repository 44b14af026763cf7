#pragma once

#include <vector>

#include "engine/physics/colliders/Collider.h"
#include "physics/controller/PhController.h"

namespace vexil {

/// An upright capsule that cannot be moved through other colliders. Each frame, after the animation, it walks to
/// where its transform was put: up steps and gentle slopes, along walls, and no further down than the floor. Then the
/// transform is put where it ended. It has no gravity of its own, is never a trigger and never a part of a body.
///
/// Until its first such walk after being activated, it is simply wherever its transform is. Only what that has sunk
/// since then counts as a fall, which ends at the floor. What a new level's scripts do before the first step does not.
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
    /// For the copy of another player's character, whose transform was put where he is. What is on the way here need
    /// not have been in the way there, least of all if he was put back to his start. So it jumps if he is very far, and
    /// if its next walk ends far from him, it jumps the rest. It may end a little above, as on a lift that is seen
    /// late.
    void FollowOwner() { m_FollowsOwner = m_IsCopy = true; }
    /// Whether such a copy jumps, rather than staying that way short of where its owner is.
    bool IsFar(const Vector3f& way) const;

    /// Whether it is just now making the way of the one on whose back it is, or going from a leader who has jumped or
    /// turned about to its place near him. He has already gone ahead, and others may not have, so it passes characters.
    bool IsBorne() const { return m_IsBorne; }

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
    /// A driver and his car do not push each other.
    void LetCarrierBe();

    /// Its place in something that may take it along.
    struct Seat {
        PPtr<Transform> vehicle;
        Vector3f center;  ///< As the vehicle sees it.
        Vector3f place;   ///< Where the vehicle was.
    };

    /// The capsule that the settings ask for.
    ph::PhCapsuleControllerDesc Describe(const Vector3f& scale) const;
    /// In the world, with both caps.
    float GetLength() const { return m_Made.height + 2 * m_Made.radius; }
    Vector3f GetWorldCenter() const;
    /// How far its parent, or what is that many places above it, has taken it since its last move.
    Vector3f GetRide(size_t seat = 0) const;
    /// Too far for a frame: it was put elsewhere, and has passed nothing on its way.
    bool IsJump(const Vector3f& way) const;
    void JumpToTransform(float lift = 0);
    void JumpTo(const Vector3f& center);
    void NoteSeats();
    /// The seat in what first takes it along. Who is the child of a character follows that one later, once both have
    /// gone with the ship that they are on.
    size_t FindVehicle() const;
    /// Its parent may be a mere group in a lorry, and the lorry a part of a level that stands.
    const Transform& FindWholeVehicle(size_t seat, const Vector3f& ride) const;
    float GetFirstFall() const;

    // For the manager.
    /// A `Start` that puts it into the cellar does not let it fall there.
    void NoteFirstPlace();
    /// Goes where its parent has taken it. Once all have, nobody runs into a passenger who is still where he was.
    void RideAlong();
    /// The character whose child it is, such as its horse.
    CharacterController* FindBearer() const;
    /// Walks where its scripts have put it, after its bearer: a rider goes where the horse has got to, not where it was
    /// sent.
    void Follow();
    /// On its bearer's back, makes the way of that before its own. Sets out from him if he has jumped or turned about.
    void FollowBearer(const CharacterController& bearer);
    void FollowTransform();
    void WriteTransform();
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
    Vector3f m_FirstCenter;              ///< Where scripts placed it before its first walk.
    Vector3f m_SettledCenter;            ///< Where the transform had the centre after the last walk.
    std::vector<Seat> m_Seats;           ///< In all that was above it then. Its parent comes first.
    PPtr<Rigidbody> m_Carrier;           ///< The dynamic body above it, if any.
    bool m_HasSettled = false;
    bool m_IsDue = false;      ///< In this frame, it has not yet walked.
    bool m_HasRidden = false;  ///< In this frame, with its vehicle.
    bool m_HasWalked = false;  ///< In this frame.
    bool m_IsBorne = false;    ///< See `IsBorne`.
    bool m_FollowsOwner = false;
    bool m_IsCopy = false;  ///< Of another player's character. Two who see each other late would never part.
    ph::ControllerCollisionFlags m_CollisionFlags;
    /// How far its actor is still behind, and with how many metres per second it follows. If that made the way of a
    /// long frame in one step, it would kick what leans on it.
    ph::PhVec3 m_ActorLag;
    float m_ActorPace = 0;
    ListNode<CharacterController> m_CharacterNode{this};
};

}  // namespace vexil
