#pragma once

#include "physics/api/shapes/PhShapeDesc.h"
#include "physics/foundation/math/Primitives.h"
#include "physics/scene/queries/QueryTypes.h"

namespace ph {

/// One solid of an actor, which creates and releases it. See `PhShapeDesc` for the properties.
///
/// No change to a shape wakes its actor or updates the actor's mass. Moving or resizing it wakes its neighbours.
class PhShape {
public:
    virtual PhActor& getActor() const = 0;
    virtual PhShapeType getType() const = 0;
    /// For callers that remember shapes: a new one may get the address of one that was released, but never its number.
    virtual uint64_t getSerialNumber() const = 0;

    /// This shape, or null if it is of another kind.
    PhShape* is(PhShapeType type) { return getType() == type ? this : nullptr; }
    const PhShape* is(PhShapeType type) const { return getType() == type ? this : nullptr; }
    /// The shape as one of its kinds, or null: `shape.is<PhBoxShape>()`.
    template <class Kind>
    Kind* is() {
        return dynamic_cast<Kind*>(this);
    }

    template <class Kind>
    const Kind* is() const {
        return dynamic_cast<const Kind*>(this);
    }

    virtual void setName(const char* name) = 0;
    virtual const char* getName() const = 0;

    // The pose in the actor's frame.
    virtual void setLocalPose(const PhMat34& pose) = 0;
    virtual void setLocalPosition(const PhVec3& position) = 0;
    virtual void setLocalOrientation(const PhMat33& orientation) = 0;
    virtual PhMat34 getLocalPose() const = 0;
    PhVec3 getLocalPosition() const { return getLocalPose().t; }
    PhMat33 getLocalOrientation() const { return getLocalPose().M; }

    // The pose in the world. Setting it moves the shape within its actor.
    virtual void setGlobalPose(const PhMat34& pose) = 0;
    virtual void setGlobalPosition(const PhVec3& position) = 0;
    virtual void setGlobalOrientation(const PhMat33& orientation) = 0;
    virtual PhMat34 getGlobalPose() const = 0;
    PhVec3 getGlobalPosition() const { return getGlobalPose().t; }
    PhMat33 getGlobalOrientation() const { return getGlobalPose().M; }

    /// The bounds of a turned hull or mesh hold the turned box around it, and so may reach beyond its corners.
    virtual PhBounds3 getWorldBounds() const = 0;

    /// Sets or clears all of `flags`.
    virtual void setFlag(PhShapeFlags flags, bool value) = 0;
    /// Those of `flags` that are set.
    virtual PhShapeFlags getFlag(PhShapeFlags flags) const = 0;

    virtual void setGroup(uint16_t group) = 0;
    virtual uint16_t getGroup() const = 0;
    virtual void setGroupsMask(const PhGroupsMask& mask) = 0;
    virtual PhGroupsMask getGroupsMask() const = 0;
    virtual void setMaterial(uint16_t materialIndex) = 0;
    virtual uint16_t getMaterial() const = 0;
    virtual void setSkinWidth(float width) = 0;
    virtual float getSkinWidth() const = 0;
    virtual void setCCDSkeleton(PhCCDSkeleton* skeleton) = 0;
    virtual PhCCDSkeleton* getCCDSkeleton() const = 0;
    virtual void setNonInteractingCompartmentTypes(PhCompartmentKinds kinds) = 0;
    virtual PhCompartmentKinds getNonInteractingCompartmentTypes() const = 0;

    // Tests against this shape alone, in world space. Like `getWorldBounds`, they wait for a running substep.
    // With `firstHit`, a mesh may answer a ray with any of its hits instead of the closest.
    virtual bool raycast(const PhRay& ray, float maxDistance, PhRaycastFlags hints, PhRaycastHit& hit,
                         bool firstHit = false) const = 0;
    virtual bool checkOverlapSphere(const PhSphere& sphere) const = 0;
    virtual bool checkOverlapOBB(const PhBox& box) const = 0;
    virtual bool checkOverlapAABB(const PhBounds3& bounds) const = 0;
    virtual bool checkOverlapCapsule(const PhCapsule& capsule) const = 0;

    void* userData = nullptr;

protected:
    virtual ~PhShape() = default;
};

// The setters below take their values as they come.

class PhBoxShape : public virtual PhShape {
public:
    virtual void setDimensions(const PhVec3& halfExtents) = 0;
    virtual PhVec3 getDimensions() const = 0;
    virtual PhBox getWorldOBB() const = 0;
    virtual void saveToDesc(PhBoxShapeDesc& desc) const = 0;
};

class PhSphereShape : public virtual PhShape {
public:
    /// A radius that is not positive is reported, and kept.
    virtual void setRadius(float radius) = 0;
    virtual float getRadius() const = 0;
    virtual PhSphere getWorldSphere() const = 0;
    virtual void saveToDesc(PhSphereShapeDesc& desc) const = 0;
};

class PhCapsuleShape : public virtual PhShape {
public:
    virtual void setDimensions(float radius, float height) = 0;
    virtual void setRadius(float radius) = 0;
    virtual float getRadius() const = 0;
    virtual void setHeight(float height) = 0;
    virtual float getHeight() const = 0;
    virtual PhCapsule getWorldCapsule() const = 0;
    virtual void saveToDesc(PhCapsuleShapeDesc& desc) const = 0;
};

class PhPlaneShape : public virtual PhShape {
public:
    /// The points x with dot(normal, x) = d. Mind that a `PhPlane` has the opposite sign of d.
    struct Equation {
        PhVec3 normal;
        float d;
    };

    virtual void setPlane(const PhVec3& normal, float d) = 0;
    virtual Equation getPlane() const = 0;
    virtual void saveToDesc(PhPlaneShapeDesc& desc) const = 0;
};

}  // namespace ph
