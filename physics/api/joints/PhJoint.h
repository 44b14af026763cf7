#pragma once

#include "physics/api/joints/PhJointDesc.h"

namespace ph {

struct PhBreakLimits {
    float maxForce;
    float maxTorque;
};

/// Ties two actors of a scene together, or one to the world. `PhScene::createJoint` makes it.
///
/// A joint breaks for good when it is overloaded or one of its actors is released. It then holds nothing and refuses
/// most changes, but answers until it is released. Changes wake its actors.
class PhJoint {
public:
    virtual PhJointType getType() const = 0;
    PhJoint* is(PhJointType type) { return getType() == type ? this : nullptr; }

    /// Null if it is of another kind: `joint.as<PhRevoluteJoint>()`.
    template <class Kind>
    Kind* as() {
        return dynamic_cast<Kind*>(this);
    }

    virtual PhScene& getScene() const = 0;
    /// Null for the world, and both once either was released.
    virtual std::array<PhActor*, 2> getActors() const = 0;
    virtual PhJointState getState() const = 0;

    /// The text is not copied.
    virtual void setName(const char* name) = 0;
    virtual const char* getName() const = 0;

    /// These give both sides the same anchor, or the same axis and normal, where the actors now are.
    virtual void setGlobalAnchor(const PhVec3& point) = 0;
    virtual void setGlobalAxis(const PhVec3& direction) = 0;
    /// Halfway between the two anchors.
    virtual PhVec3 getGlobalAnchor() const = 0;
    /// The axis of side 0.
    virtual PhVec3 getGlobalAxis() const = 0;

    // See `CommonJointSettings`.

    virtual void setBreakable(float maxForce, float maxTorque) = 0;
    virtual PhBreakLimits getBreakable() const = 0;
    /// From 0.5 to 2.
    virtual void setSolverExtrapolationFactor(float factor) = 0;
    virtual float getSolverExtrapolationFactor() const = 0;
    virtual void setUseAccelerationSpring(bool on) = 0;
    virtual bool getUseAccelerationSpring() const = 0;

    // One side carries a point, and the other carries planes that the point must stay in front of. All are given in
    // world space. A spherical joint ignores them.

    /// Removes all planes.
    virtual void setLimitPoint(const PhVec3& point, bool pointIsOnActor1 = true) = 0;
    /// Returns whether the point is on side 1.
    virtual bool getLimitPoint(PhVec3& point) const = 0;
    virtual bool addLimitPlane(const PhVec3& normal, const PhVec3& pointInPlane, float restitution = 0) = 0;
    virtual void purgeLimitPlanes() = 0;

    /// The newest plane comes first.
    virtual void resetLimitPlaneIterator() = 0;
    virtual bool hasMoreLimitPlanes() const = 0;
    /// Returns whether the point is in front of the plane.
    virtual bool getNextLimitPlane(PhVec3& normal, float& d, float* restitution = nullptr) = 0;

    void* userData = nullptr;

protected:
    ~PhJoint() = default;
};

/// A joint of the kind that `KindDesc` describes.
template <class KindDesc>
class PhJointOf : public virtual PhJoint {
public:
    using Desc = KindDesc;

    /// Replaces all settings. Naming other actors breaks the joint.
    virtual void loadFromDesc(const Desc& desc) = 0;
    virtual void saveToDesc(Desc& desc) const = 0;

protected:
    ~PhJointOf() = default;
};

}  // namespace ph
