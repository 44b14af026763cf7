/*
 * Gives callers a wheel shape whose values live in the core wheel and not here. Getters read the
 * core settings directly; a setter for one of them goes through set(), which takes the write
 * guard, changes a copy and hands it back whole. getGeometry() turns a descriptor into what
 * describes the wheel to the core, and saveToDesc() fills a descriptor again. Axle speed, contacts
 * and the contact modifier are no part of the settings and are asked of the wheel itself.
 */
#include "physics/api/impl/wheels/ApiWheelShape.h"

#include "physics/api/impl/ApiMemoryTags.h"
#include "physics/api/wheels/PhWheelShape.h"
#include "physics/scene/wheels/WheelShape.h"

namespace ph {
namespace {

class ApiWheelShape final : public PhWheelShape, public ApiShape {
public:
    explicit ApiWheelShape(Actor& owner) : ApiShape(owner) {}

    void saveToDesc(PhWheelShapeDesc& desc) const override {
        // The cast to the base makes this copy just the settings; saveCommonFields() is called for
        // the rest.
        static_cast<Settings&>(desc) = settings();
        saveCommonFields(desc);
    }

    void setRadius(float value) override { set("setRadius", &Settings::radius, value); }
    void setSuspensionTravel(float value) override { set("setSuspensionTravel", &Settings::suspensionTravel, value); }
    void setSuspension(PhSpringSettings value) override { set("setSuspension", &Settings::suspension, value); }
    void setLongitudalTireForceFunction(PhTireFunctionDesc value) override {
        set("setLongitudalTireForceFunction", &Settings::longitudalTireForceFunction, value);
    }
    void setLateralTireForceFunction(PhTireFunctionDesc value) override {
        set("setLateralTireForceFunction", &Settings::lateralTireForceFunction, value);
    }
    void setInverseWheelMass(float value) override { set("setInverseWheelMass", &Settings::inverseWheelMass, value); }
    void setWheelFlags(PhWheelFlags value) override { set("setWheelFlags", &Settings::wheelFlags, value); }
    void setMotorTorque(float value) override { set("setMotorTorque", &Settings::motorTorque, value); }
    void setBrakeTorque(float value) override { set("setBrakeTorque", &Settings::brakeTorque, value); }
    void setSteerAngle(float value) override { set("setSteerAngle", &Settings::steerAngle, value); }

    float getRadius() const override { return settings().radius; }
    float getSuspensionTravel() const override { return settings().suspensionTravel; }
    PhSpringSettings getSuspension() const override { return settings().suspension; }
    PhTireFunctionDesc getLongitudalTireForceFunction() const override {
        return settings().longitudalTireForceFunction;
    }
    PhTireFunctionDesc getLateralTireForceFunction() const override { return settings().lateralTireForceFunction; }
    float getInverseWheelMass() const override { return settings().inverseWheelMass; }
    PhWheelFlags getWheelFlags() const override { return settings().wheelFlags; }
    float getMotorTorque() const override { return settings().motorTorque; }
    float getBrakeTorque() const override { return settings().brakeTorque; }
    float getSteerAngle() const override { return settings().steerAngle; }

    void setAxleSpeed(float speed) override {
        // The guard lives until the call is done. If it is refused, the speed stays as it was.
        if (const auto guard = lockForWriting("setAxleSpeed")) wheel().setAxleSpeed(speed);
    }

    float getAxleSpeed() const override { return wheel().getAxleSpeed(); }

    PhShape* getContact(PhWheelContactInfo& info) const override {
        // The wheel answers with a core shape, which is turned into the one callers know; null
        // stays null.
        const Shape* other = wheel().getContact(info);
        return other ? other->getPublicShape() : nullptr;
    }

    void setWheelContactModifier(PhWheelContactModifier* value) override { wheel().setWheelContactModifier(value); }
    PhWheelContactModifier* getWheelContactModifier() const override { return wheel().getWheelContactModifier(); }

private:
    using Settings = PhWheelSettings;

    // The cast is unchecked, so it relies on the core shape of this object being a WheelShape.
    WheelShape& wheel() const { return static_cast<WheelShape&>(getCoreShape()); }
    const Settings& settings() const { return wheel().getSettings(); }

    // Stores one field through its member pointer: setRadius(0.5f) passes `&Settings::radius`. The
    // value must have exactly the field's type, as `Value` is deduced from both.
    template <class Value>
    void set(Operation operation, Value Settings::* field, const Value& value) {
        if (const auto guard = lockForWriting(operation)) {
            // A copy, since settings() refers to the wheel's own, which are to change only through
            // setSettings(), with all fields at once.
            Settings changed = settings();
            changed.*field = value;
            wheel().setSettings(changed);
        }
    }

    CoreGeometry getGeometry(const PhShapeDesc& desc) const override {
        const auto& own = static_cast<const PhWheelShapeDesc&>(desc);
        // Takes the address of the descriptor, so that must live for as long as the geometry is
        // used.
        return WheelGeometry{&own, own.wheelContactModifier, const_cast<ApiWheelShape*>(this)};
    }

    std::optional<MassProperties> getSolid() const override {
        // With radius 0.4 and travel 0.2, the second measure of the cylinder is 0.6 in this mode
        // and 0.2 otherwise.
        const bool isSkid = getWheelFlags().has(PhWheelFlag::kMaterialFrictionMode);
        return MassProperties::cylinderAlongY(getRadius(),
                                              isSkid ? getRadius() + getSuspensionTravel() : getRadius() / 2);
    }
};

}  // namespace

std::unique_ptr<ApiShape> makeApiWheelShape(Actor& actor) {
    return std::unique_ptr<ApiShape>(new (memoryTag::kApiWheelShape) ApiWheelShape(actor));
}

}  // namespace ph
