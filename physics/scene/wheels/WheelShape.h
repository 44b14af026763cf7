#pragma once

#include <atomic>

#include "physics/scene/joints/JointRow.h"
#include "physics/scene/shapes/Shape.h"
#include "physics/scene/wheels/WheelTypes.h"

namespace ph {

struct RayContact;

/// A vehicle's wheel with its suspension. It has no solid: it is a ray from its origin down its y axis, and the
/// highest point that the ray finds is its one contact. That becomes up to four rows for the solver: the spring, the
/// stop at the end of its travel, and the friction along and across the wheel.
class WheelShape final : public Shape {
public:
    WheelShape(RbActor& owner, const CoreShapeDesc& desc, const WheelGeometry& wheel);

    /// Any values are taken. A wheel that stands on the ground keeps its stiffness and damping until it has left it.
    const PhWheelSettings& getSettings() const { return settings; }
    void setSettings(const PhWheelSettings& value);

    /// May be changed from any thread.
    PhWheelContactModifier* getWheelContactModifier() const { return modifier; }
    void setWheelContactModifier(PhWheelContactModifier* value) { modifier = value; }

    /// In rad/s, as last published. Setting it needs `PhWheelFlag::kAxleSpeedOverride`.
    float getAxleSpeed() const { return savedAxleSpeed; }
    void setAxleSpeed(float speed);

    /// The shape that the wheel stood on when results were last published. Null, with `info` untouched, for none, and
    /// always on a static actor.
    Shape* getContact(PhWheelContactInfo& info) const;

    /// The ray, from its top to its bottom.
    PhSegment computeWorldSegment() const;

    PhBounds3 computeLocalBounds() const override { return {{0, -getReach(), 0}, {}}; }
    PhSphere computeLocalSphere() const override { return checked({.radius = getReach() / 2}); }
    PhBounds3 getWorldBounds() const override;
    PhSphere computeWorldSphere() const override;
    bool checkOverlapSphere(const PhSphere& sphere) const override;
    bool checkOverlapOBB(const PhBox& box) const override;
    bool checkOverlapAABB(const PhBounds3& bounds) const override;
    bool checkOverlapCapsule(const PhCapsule& capsule) const override;

    /// Offers the wheel a point that its ray found in this substep.
    void addContact(const RayContact& found, Shape& other);

private:
    friend class WheelSet;

    struct Contact : PhWheelContactInfo {
        /// Kept while the wheel is in the air, so that it knows when it lands on another.
        Shape* otherShape = nullptr;
        uint32_t featureIndex = 0;
        bool exists = false;
    };

    /// One of a tire's two directions, as the ground sees it in this substep.
    struct Grip {
        PhVec3 direction;
        float impulse;  ///< What the tire function allows.
        float drift;    ///< Of the contact from the friction anchor.
        float targetVelocity;
    };

    std::optional<SurfaceHit> intersectRay(const RayCast&) const override { return std::nullopt; }
    void drawOutline(DebugGeometryBuffer& buffer, uint32_t color) const override;
    bool hasLowLevelShape() const override { return false; }
    LowGeometry getLowGeometry() const override { return {}; }
    bool needsExplicitBounds() const override { return true; }

    bool has(PhWheelFlag flag) const { return settings.wheelFlags.has(flag); }
    float getReach() const { return settings.radius + settings.suspensionTravel; }
    PhVec3 getUpAxis() const { return getGlobalPose().M.column(1); }

    // One substep, in the order of the calls. They are defined in WheelShapeStep.cpp.
    void startStep(float dt);
    void updateFriction(float dt);
    void updateSuspension();
    void saveContact();

    void forgetShape(const Shape& gone);
    void dropContact();
    void releaseConstraints();
    void releaseSuspensionConstraints();
    void restartSuspensionsOfActor();

    bool grips(const PhTireFunctionDesc& tire) const;
    void turnAxle(float dt);
    bool modifyContact();
    void updateTireFriction(float dt);
    void updateMaterialFriction(float dt);
    bool findTireDirections();
    PhVec3 computeRelativeVelocity(float dt) const;
    void resetAnchor();
    PhVec3 getWorldAnchor() const;
    PhVec3 measureDrift();
    void setTireRow(JointRow& row, const PhTireFunctionDesc& tire, const Grip& grip, float normalImpulse, float dt);
    void setRow(JointRow& row, const PhVec3& direction, JointRowDesc desc);

    PhWheelShape* publicWheel;
    PhWheelSettings settings;
    std::atomic<PhWheelContactModifier*> modifier;

    Contact contact;
    Contact savedContact;
    vexil::ListNode<WheelShape> sceneNode{this};
    // In `getWheelsAbove` of each contact's other shape.
    vexil::ListNode<WheelShape> contactNode{this};
    vexil::ListNode<WheelShape> savedContactNode{this};
    PhVec3 frictionAnchor;  ///< Where the tire came to stand, in the mass frame of the other shape's body.
    float groundSpeed = 0;  ///< Along the wheel, at the last contact.
    float axleSpeed = 0;
    float solvedDt = 0;  ///< Length of the substep that the suspension's load is from.
    float savedAxleSpeed = 0;
    float wheelAngle = 0;  ///< Only for drawing.
    bool sleeps = false;   ///< In this substep. The contact and the rows stay as they are.

    JointRow spring;
    JointRow limit;
    JointRow longitudinalFriction;
    JointRow lateralFriction;
    Body* groundBody = nullptr;  ///< The second side of the rows that exist.
};

}  // namespace ph
