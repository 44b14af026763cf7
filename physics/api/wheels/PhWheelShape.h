#pragma once

#include "physics/api/shapes/PhShape.h"
#include "physics/scene/wheels/WheelTypes.h"

namespace ph {

class PhWheelShapeDesc final : public PhShapeDesc, public PhWheelSettings {
public:
    explicit PhWheelShapeDesc(const PhWheelSettings& settings = {})
        : PhShapeDesc(PhShapeType::kWheel), PhWheelSettings(settings) {}

    const char* findFault() const override {
        const char* fault = PhWheelSettings::findFault();
        return fault ? fault : PhShapeDesc::findFault();
    }
    void setToDefault() override { *this = PhWheelShapeDesc(); }

    PhWheelContactModifier* wheelContactModifier = nullptr;
};

/// A wheel with its suspension, which meets the world through one ray. Rays and sweeps pass through it, and it never
/// enters a trigger. See `PhWheelSettings` for the properties; the setters take their values as they come, and none
/// wakes the actor.
class PhWheelShape : public virtual PhShape {
public:
    /// Leaves the description's modifier as it is.
    virtual void saveToDesc(PhWheelShapeDesc& desc) const = 0;

    virtual void setRadius(float radius) = 0;
    virtual float getRadius() const = 0;
    virtual void setSuspensionTravel(float travel) = 0;
    virtual float getSuspensionTravel() const = 0;
    /// A wheel that stands on the ground keeps its stiffness and damping until one of its actor's wheels lands anew.
    virtual void setSuspension(PhSpringSettings suspension) = 0;
    virtual PhSpringSettings getSuspension() const = 0;
    virtual void setLongitudalTireForceFunction(PhTireFunctionDesc function) = 0;
    virtual PhTireFunctionDesc getLongitudalTireForceFunction() const = 0;
    virtual void setLateralTireForceFunction(PhTireFunctionDesc function) = 0;
    virtual PhTireFunctionDesc getLateralTireForceFunction() const = 0;
    virtual void setInverseWheelMass(float inverseMass) = 0;
    virtual float getInverseWheelMass() const = 0;
    virtual void setWheelFlags(PhWheelFlags flags) = 0;
    virtual PhWheelFlags getWheelFlags() const = 0;

    virtual void setMotorTorque(float torque) = 0;
    virtual float getMotorTorque() const = 0;
    virtual void setBrakeTorque(float torque) = 0;
    virtual float getBrakeTorque() const = 0;
    virtual void setSteerAngle(float angle) = 0;
    virtual float getSteerAngle() const = 0;

    /// In rad/s. Setting it is ignored without `PhWheelFlag::kAxleSpeedOverride`.
    virtual void setAxleSpeed(float speed) = 0;
    virtual float getAxleSpeed() const = 0;

    /// The shape that the wheel stood on in the step fetched last. Null, with `info` untouched, if it was in the air or
    /// its actor is static.
    virtual PhShape* getContact(PhWheelContactInfo& info) const = 0;

    /// Works while another thread steps the scene.
    virtual void setWheelContactModifier(PhWheelContactModifier* modifier) = 0;
    virtual PhWheelContactModifier* getWheelContactModifier() const = 0;
};

}  // namespace ph
