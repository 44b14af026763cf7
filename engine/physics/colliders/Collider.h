#pragma once

#include <vector>

#include "base/math/AABB.h"
#include "base/math/Vector3.h"
#include "engine/object/PPtr.h"
#include "engine/scene/Component.h"

namespace ph {
class PhActor;
class PhShape;
class PhShapeDesc;
struct PhMat34;
}  // namespace ph

namespace vexil {

class Rigidbody;

/// The shape with which a game object collides or, as a trigger, notices overlaps.
///
/// While active it is a part of the nearest active `Rigidbody` on its game object or above it. Without one it is
/// static: it may be moved, but pushes nothing along, and two static colliders never meet. It follows the scale of its
/// transform and takes its game object's layer.
class Collider : public Component {
    VEXIL_ABSTRACT_CLASS(Collider, Component)
    VEXIL_DECLARE_TRANSFER()
public:
    static void InitializeClass();

    /// The collider that made a shape of the physics scene; null for a shape that none made.
    static Collider* FromShape(const ph::PhShape& shape);

    /// Names a collider only until it is next deactivated. A pooled object comes back as something else.
    class Activation {
    public:
        Activation(const Collider* collider)
            : m_Collider(collider), m_Count(collider ? collider->m_DeactivationCount : 0) {}

        /// Null once the collider has left the physics scene, even if it is back.
        Collider* GetIfCurrent() const;
        PPtr<Collider> GetCollider() const { return m_Collider; }

    private:
        PPtr<Collider> m_Collider;
        uint32_t m_Count;
    };

    ~Collider() override;

    /// Fits the collider to what its game object shows, if it shows anything.
    void ResetWithContext() override;
    /// `bounds` are in the transform's local space. A mesh collider has its mesh instead.
    void FitTo(const AABB& bounds);
    void CheckConsistency() override;
    void AwakeAfterLoad(AwakeMode mode) override;
    void Deactivate(DeactivateOperation operation) override;
    void SupportedMessagesDidChange(uint32_t mask) override;

    bool IsTrigger() const { return m_IsTrigger; }
    void SetTrigger(bool isTrigger) { Change(m_IsTrigger, isTrigger); }

    /// In the transform's local space.
    const Vector3f& GetCenter() const { return m_Center; }
    void SetCenter(const Vector3f& center) { Change(m_Center, center); }

    /// Null while the collider is static or inactive.
    Rigidbody* GetAttachedRigidbody() const { return m_Body; }

protected:
    /// The least size given to physics, which refuses shapes of no size. Scripts shrink a trigger to nothing to
    /// switch it off.
    static constexpr float kMinExtent = 1e-5f;

    template <class T>
    void Change(T& setting, const T& value) {
        if (setting == value) return;
        setting = value;
        CheckConsistency();
        if (m_Shape || m_HasFailed) Refresh();
    }

    /// Completes a subclass's description and makes the shape from it, in place of the present one.
    void CreateShape(ph::PhShapeDesc& desc);
    /// Replaces the shape with a new one, or with none if the collider cannot have one now.
    void Recreate();
    void ReleaseShape();

    Rigidbody* FindBody() const;

    /// In place of `CreateShape`, for a shape that the subclass has made and whose user data is taken.
    void AdoptShape(ph::PhShape& shape);

private:
    friend class PhysicsManager;
    friend class Rigidbody;

    /// Takes the size from half the side lengths of a local box.
    virtual void FitSize(const Vector3f& /*extent*/) {}
    // `scale` is the transform's world scale, without signs.
    virtual void CreateShapeOfScale(const Vector3f& scale) = 0;
    /// False when the shape cannot follow the change, and a new one must be made.
    virtual bool CanResizeShape(const Vector3f& /*scale*/) const { return true; }
    virtual void ResizeShape(ph::PhShape& shape, const Vector3f& scale) const = 0;

    // For a collider that is neither static nor a part of a body.
    virtual bool CanJoinBody() const { return true; }
    virtual void ReleaseOwnActor(ph::PhActor& actor);
    virtual void UpdateShape();

    /// Lets the active colliders at and below `root` find their body again.
    static void ReattachSubtree(const Transform& root);

    /// Brings the shape, or its absence, in line with the collider, its transform and its game object.
    void Refresh();
    /// Puts a new shape in the place of the present one, in touch with the same things.
    void ReplaceShape(const ph::PhShapeDesc& desc);
    /// The shape is gone, or about to go with its actor.
    void ForgetShape();
    void WakeAffectedBodies();
    /// Its body has become kinematic, or is no longer.
    void BodyKindDidChange();

    ph::PhMat34 GetPoseInActor() const;
    bool IsHiddenFromRays() const;

    void SetIgnored(Collider& other, bool ignore);
    void ApplyIgnored(const Collider& other, bool ignore) const;

    void OnTransformChanged(int32_t changes);
    void OnLayersChanged();

    Vector3f m_Center;
    bool m_IsTrigger = false;

    bool m_IsBeingRemoved = false;
    bool m_HasFailed = false;  ///< It is active but got no shape. It tries again when a setting or its scale changes.
    uint32_t m_DeactivationCount = 0;
    ph::PhShape* m_Shape = nullptr;  ///< Of the body's actor, or of a static actor that the collider owns.
    Rigidbody* m_Body = nullptr;
    std::vector<Collider*> m_Ignored;  ///< Each of them lists this one in turn.
    ListNode<Collider> m_BodyNode{this};
    ListNode<Collider> m_ReadNode{this};
};

}  // namespace vexil
