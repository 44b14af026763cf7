#pragma once

#include <array>
#include <limits>

#include "base/containers/List.h"
#include "base/math/Vector3.h"
#include "engine/scene/Component.h"
#include "physics/foundation/math/Pose.h"

namespace ph {
class PhJoint;
struct PhJointDesc;
}  // namespace ph

namespace vexil {

class Rigidbody;

/// Ties the `Rigidbody` beside it to another one, or to the world.
///
/// It is in the physics scene while it and both bodies are active. It is made just before the next step, with the
/// bodies as they then stand for its position of rest. If it only was away, it keeps the one it had, unless it hangs on
/// the world and was put elsewhere meanwhile. When it breaks it sends "OnJointBreak" and is destroyed.
class Joint : public Component {
    VEXIL_ABSTRACT_CLASS(Joint, Component)
    VEXIL_DECLARE_TRANSFER()
public:
    static constexpr float kUnbreakable = std::numeric_limits<float>::infinity();

    /// The component that made a joint of the physics scene; null for a joint that none made.
    static Joint* FromPhysicsJoint(const ph::PhJoint& joint);

    ~Joint() override;

    /// Puts the anchor in the middle of the top of the game object's renderer or mesh.
    void ResetWithContext() override;
    void CheckConsistency() override;
    void AwakeAfterLoad(AwakeMode mode) override;
    void Deactivate(DeactivateOperation operation) override;

    // Setting one of these three makes the joint anew.

    /// Null for the world.
    Rigidbody* GetConnectedBody() const;
    void SetConnectedBody(Rigidbody* body);
    /// In the space of the transform.
    const Vector3f& GetAnchor() const { return m_Anchor; }
    void SetAnchor(const Vector3f& anchor);
    const Vector3f& GetAxis() const { return m_Axis; }
    void SetAxis(const Vector3f& axis);

    /// In newtons and newton-metres.
    float GetBreakForce() const { return m_BreakForce; }
    void SetBreakForce(float force) { Change(m_BreakForce, force); }
    float GetBreakTorque() const { return m_BreakTorque; }
    void SetBreakTorque(float torque) { Change(m_BreakTorque, torque); }

protected:
    /// A vector for the joint's own body, and one for the connected one.
    using OfBodies = std::array<Vector3f, 2>;

    /// Where a joint holds its own body and the connected one, as they see it.
    struct Grip {
        std::array<ph::PhVec3, 2> anchor{}, axis{}, normal{};
    };

    template <class T>
    void Change(T& setting, const T& value) {
        setting = value;
        CheckConsistency();
        QueueRefresh();
    }

    /// Null while it is not in the scene.
    ph::PhJoint* GetPhysicsJoint() const { return m_Joint; }

    /// The impulse of a force over one step, which is what physics limits.
    static float ToImpulse(float force, float stepSeconds);

    /// Fills in what all kinds share. Both bodies are in the scene.
    void Describe(ph::PhJointDesc& desc) const;

private:
    friend class BrokenJointMessage;
    friend class PhysicsManager;
    friend class Rigidbody;

    /// The settings that a joint of the scene cannot change.
    struct Hold {
        PPtr<Rigidbody> connectedBody{};
        Vector3f anchor{}, axis{};

        bool operator==(const Hold&) const = default;
    };

    /// What a joint keeps while it is out of the scene with one of its bodies.
    struct Kept {
        Hold hold;
        Grip grip;
        OfBodies scales;
        ph::PhPose pose{};  ///< Of its own body.
        float gap = 0;
    };

    /// Makes a joint from `Describe`, perhaps with a former grip. Null if physics refuses.
    virtual ph::PhJoint* CreatePhysicsJoint(const Grip* formerGrip) const = 0;
    /// Of a joint in the scene.
    virtual Grip GetGrip() const = 0;
    /// Moves the anchors of a joint in the scene, each along the axes of its body.
    virtual void StretchAnchors(const OfBodies& factors) = 0;
    /// Gives the joint of the scene the settings of the kind.
    virtual void ApplySettings(float stepSeconds) = 0;

    Hold GetHold() const { return {m_ConnectedBody, m_Anchor, m_Axis}; }
    OfBodies GetScales() const;
    /// To be called when either body has changed its size. A chain that grows as a whole keeps its shape.
    void FollowScales();
    /// How far apart the anchors of a joint in the scene are.
    float GetGap() const;
    bool HoldsAsBefore() const;
    void QueueRefresh();
    /// Brings the joint of the scene up to date, if there can be one.
    void Refresh(float stepSeconds);
    bool FindBodies();
    /// Leaves the scene until the next refresh.
    void Recreate();
    /// Leaves the scene for as long as it or one of its bodies is inactive.
    void Suspend();
    void ReleasePhysicsJoint();
    /// Physics releases the joint by itself.
    void DidBreak();

    PPtr<Rigidbody> m_ConnectedBody;
    Vector3f m_Anchor;
    Vector3f m_Axis = Vector3f::kXAxis;
    float m_BreakForce = kUnbreakable;
    float m_BreakTorque = kUnbreakable;

    ph::PhJoint* m_Joint = nullptr;
    Hold m_Hold;        ///< With which it was made.
    OfBodies m_Scales;  ///< That its anchors fit.
    Kept m_Kept;
    bool m_IsAwake = false;
    ListNode<Joint> m_RefreshNode{this};
    ListNode<Joint> m_OwnBodyNode{this};  ///< These two let the bodies say when their actors come and go.
    ListNode<Joint> m_ConnectedBodyNode{this};
};

}  // namespace vexil
