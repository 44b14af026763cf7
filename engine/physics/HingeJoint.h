#pragma once

#include "engine/physics/Joint.h"

namespace vexil {

/// Angles are in degrees, about the axis, of the joint's own body relative to the connected one.
struct JointLimits {
    float min = 0;
    float max = 0;
    float minBounce = 0;  ///< From 0 to 1.
    float maxBounce = 0;

    static const char* GetTypeString() { return "JointLimits"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);
};

struct JointMotor {
    float targetVelocity = 0;  ///< In degrees per second.
    float force = 0;           ///< The most it can do, in newton-metres.
    bool freeSpin = false;     ///< It never brakes.

    static const char* GetTypeString() { return "JointMotor"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);
};

struct JointSpring {
    float spring = 0;          ///< In newton-metres per radian.
    float damper = 0;          ///< In newton-metre seconds per radian.
    float targetPosition = 0;  ///< In degrees.

    static const char* GetTypeString() { return "JointSpring"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);
};

/// Lets its body turn about one axis only, like a door. While the motor is on, the spring is not.
class HingeJoint final : public Joint {
    VEXIL_CLASS(HingeJoint, Joint)
    VEXIL_DECLARE_TRANSFER()
public:
    void CheckConsistency() override;

    bool GetUseLimits() const { return m_UseLimits; }
    void SetUseLimits(bool use) { Change(m_UseLimits, use); }
    const JointLimits& GetLimits() const { return m_Limits; }
    void SetLimits(const JointLimits& limits) { Change(m_Limits, limits); }

    bool GetUseMotor() const { return m_UseMotor; }
    void SetUseMotor(bool use) { Change(m_UseMotor, use); }
    const JointMotor& GetMotor() const { return m_Motor; }
    void SetMotor(const JointMotor& motor) { Change(m_Motor, motor); }

    bool GetUseSpring() const { return m_UseSpring; }
    void SetUseSpring(bool use) { Change(m_UseSpring, use); }
    const JointSpring& GetSpring() const { return m_Spring; }
    void SetSpring(const JointSpring& spring) { Change(m_Spring, spring); }

    /// From -180 to 180 degrees; 0 where the joint was made, and while it is not in the scene.
    float GetAngle() const;
    /// In degrees per second.
    float GetVelocity() const;

private:
    ph::PhJoint* CreatePhysicsJoint(const Grip* formerGrip) const override;
    Grip GetGrip() const override;
    void StretchAnchors(const OfBodies& factors) override;
    void ApplySettings(float stepSeconds) override;

    bool m_UseLimits = false;
    bool m_UseMotor = false;
    bool m_UseSpring = false;
    JointLimits m_Limits;
    JointMotor m_Motor;
    JointSpring m_Spring;
};

}  // namespace vexil
