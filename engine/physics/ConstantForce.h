#pragma once

#include "base/math/Vector3.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/BehaviourManager.h"

namespace vexil {

/// Pushes and turns the `Rigidbody` beside it in every fixed step.
class ConstantForce final : public Behaviour {
    VEXIL_CLASS(ConstantForce, Behaviour)
    VEXIL_DECLARE_TRANSFER()
public:
    /// In world space: newtons and newton-metres.
    const Vector3f& GetForce() const { return m_Force; }
    void SetForce(const Vector3f& force) { m_Force = force; }
    const Vector3f& GetTorque() const { return m_Torque; }
    void SetTorque(const Vector3f& torque) { m_Torque = torque; }

    void FixedUpdate() override;

private:
    static constexpr int kBeforeScripts = -1;  ///< Its key in the fixed queue.

    void AddToManager() override { GetFixedBehaviourManager().AddBehaviour(m_FixedUpdateNode, kBeforeScripts); }
    void RemoveFromManager() override { m_FixedUpdateNode.RemoveFromList(); }

    Vector3f m_Force;
    Vector3f m_Torque;
    BehaviourListNode m_FixedUpdateNode{this};
};

}  // namespace vexil
