#pragma once

// What a wheel is made of and what it reports. The scene core shares these with the public objects and their users.

#include "physics/scene/PublicTypes.h"
#include "physics/scene/SpringDesc.h"

namespace ph {

class PhWheelShape;

/// A tire's grip in one direction, as a function of its slip. It rises from zero to the extremum, then blends into the
/// asymptote and stays there.
struct PhTireFunctionDesc {
    float extremumSlip = 1;
    float extremumValue = 0.02f;
    float asymptoteSlip = 2;
    float asymptoteValue = 0.01f;
    /// Turns grip and load into the stiffness of the friction. With 0 there is none in this direction.
    float stiffnessFactor = 1000000;

    bool isValid() const;
    void setToDefault() { *this = {}; }
    /// Has the sign of the slip.
    float evaluate(float slip) const;
};

/// Stiffness in N/m and damping in N·s/m. The target lengthens the spring's rest length.
using PhSpringSettings = PhSpringDesc;

enum class PhWheelFlag : uint32_t {
    kSuspensionAlongWheelAxis = 0x1,    ///< The spring pushes along the wheel's up axis, not the contact's normal.
    kLateralSlipAsVelocity = 0x2,       ///< The lateral slip is a speed instead of an angle.
    kLongitudinalSlipAsVelocity = 0x4,  ///< The longitudinal slip is a speed instead of a share of the rim's speed.
    kAxleSpeedOverride = 0x10,          ///< Only `setAxleSpeed` changes the axle's speed.
    /// A skid instead of a tire: it has the friction of its material, and its ray is centred on the attachment point.
    kMaterialFrictionMode = 0x20,
    /// The tire functions are coefficients of friction, which bound a rigid grip. Their stiffness is not used.
    kClampedFriction = 0x40,
};
using PhWheelFlags = PhFlags<PhWheelFlag>;

/// A wheel hangs from the origin of its shape along -y and turns about x, so it rolls toward +z.
struct PhWheelSettings {
    float radius = 1;
    float suspensionTravel = 1;  ///< How far the hub can drop below the origin.
    PhSpringSettings suspension{};
    PhTireFunctionDesc longitudalTireForceFunction{};
    PhTireFunctionDesc lateralTireForceFunction{};
    float inverseWheelMass = 1;  ///< Turns a torque into the axle's acceleration.
    PhWheelFlags wheelFlags{};
    float motorTorque = 0;
    float brakeTorque = 0;  ///< Not negative.
    float steerAngle = 0;   ///< Radians about y.

    /// What is wrong, for a report; null if nothing is.
    const char* findFault() const;
};

/// Where a wheel stands on the ground, in world space.
struct PhWheelContactInfo {
    PhVec3 contactPoint{};
    PhVec3 contactNormal{};
    PhVec3 longitudinalDirection{};
    PhVec3 lateralDirection{};
    float contactForce = 0;  ///< What the suspension carried in the substep before, in newtons.
    float longitudinalSlip = 0;
    float lateralSlip = 0;
    float longitudinalImpulse = 0;
    float lateralImpulse = 0;
    uint16_t otherShapeMaterialIndex = 0;
    float contactPosition = 0;  ///< The distance of the point below the wheel's origin.
};

/// Sees a wheel's contact in every substep, before it has any effect. Called inside the step, where no actor or shape
/// can be created or released.
class PhWheelContactModifier {
public:
    virtual ~PhWheelContactModifier() = default;

    /// Values that it writes to the references hold. Returning false drops the contact.
    virtual bool modifyContact(PhWheelShape* wheel, PhVec3& point, PhVec3& normal, float& position, float& normalForce,
                               PhShape* otherShape, uint16_t& otherShapeMaterialIndex, uint32_t featureIndex) = 0;
};

}  // namespace ph
