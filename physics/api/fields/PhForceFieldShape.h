#pragma once

// The solids that give a force field its extent. They collide with nothing, and no query finds them.

#include "physics/foundation/math/Mat34.h"
#include "physics/scene/PublicTypes.h"

namespace ph {

class PhConvexMesh;
class PhForceField;
class PhForceFieldShapeGroup;

/// What shapes of every kind are made from. Sizes must be finite and not negative.
class PhForceFieldShapeDesc {
public:
    virtual ~PhForceFieldShapeDesc() = default;

    PhShapeType getType() const { return type; }
    /// What is wrong, for a report; null if nothing is.
    virtual const char* findFault() const;
    bool isValid() const { return !findFault(); }

    PhMat34 pose;  ///< In the field's frame for a shape of a field's own group, otherwise in the world.
    void* userData = nullptr;
    const char* name = nullptr;  ///< Not copied.

protected:
    explicit PhForceFieldShapeDesc(PhShapeType type) : type(type) {}

private:
    PhShapeType type;
};

class PhSphereForceFieldShapeDesc final : public PhForceFieldShapeDesc {
public:
    explicit PhSphereForceFieldShapeDesc(float radius = 1)
        : PhForceFieldShapeDesc(PhShapeType::kSphere), radius(radius) {}
    const char* findFault() const override;

    float radius;
};

/// The only kind whose surface does not count as inside.
class PhBoxForceFieldShapeDesc final : public PhForceFieldShapeDesc {
public:
    explicit PhBoxForceFieldShapeDesc(const PhVec3& dimensions = PhVec3(1))
        : PhForceFieldShapeDesc(PhShapeType::kBox), dimensions(dimensions) {}
    const char* findFault() const override;

    PhVec3 dimensions;  ///< Half extents.
};

/// A capsule along the shape's y axis.
class PhCapsuleForceFieldShapeDesc final : public PhForceFieldShapeDesc {
public:
    explicit PhCapsuleForceFieldShapeDesc(float radius = 1, float height = 1)
        : PhForceFieldShapeDesc(PhShapeType::kCapsule), radius(radius), height(height) {}
    const char* findFault() const override;

    float radius;
    float height;  ///< Between the centres of the two end spheres.
};

class PhConvexForceFieldShapeDesc final : public PhForceFieldShapeDesc {
public:
    explicit PhConvexForceFieldShapeDesc(PhConvexMesh* meshData = nullptr)
        : PhForceFieldShapeDesc(PhShapeType::kConvex), meshData(meshData) {}
    const char* findFault() const override;

    PhConvexMesh* meshData;  ///< Cannot be released while the shape lives.
};

/// One solid of a shape group, which creates and releases it. See the descriptors for the properties.
class PhForceFieldShape {
public:
    virtual PhShapeType getType() const = 0;

    /// The shape as one of its kinds, or null: `shape.is<PhBoxForceFieldShape>()`.
    template <class Kind>
    Kind* is() {
        return dynamic_cast<Kind*>(this);
    }

    virtual PhForceFieldShapeGroup& getShapeGroup() const = 0;
    /// Null unless the shape is in a field's own group.
    virtual PhForceField* getForceField() const = 0;

    virtual void setPose(const PhMat34& pose) = 0;
    virtual PhMat34 getPose() const = 0;
    /// Null keeps the name.
    virtual void setName(const char* name) = 0;
    virtual const char* getName() const = 0;

    void* userData = nullptr;

protected:
    ~PhForceFieldShape() = default;
};

class PhSphereForceFieldShape : public virtual PhForceFieldShape {
public:
    virtual void setRadius(float radius) = 0;
    virtual float getRadius() const = 0;
    virtual void saveToDesc(PhSphereForceFieldShapeDesc& desc) const = 0;

protected:
    ~PhSphereForceFieldShape() = default;
};

class PhBoxForceFieldShape : public virtual PhForceFieldShape {
public:
    virtual void setDimensions(const PhVec3& halfExtents) = 0;
    virtual PhVec3 getDimensions() const = 0;
    virtual void saveToDesc(PhBoxForceFieldShapeDesc& desc) const = 0;

protected:
    ~PhBoxForceFieldShape() = default;
};

class PhCapsuleForceFieldShape : public virtual PhForceFieldShape {
public:
    virtual void setDimensions(float radius, float height) = 0;
    virtual void setRadius(float radius) = 0;
    virtual float getRadius() const = 0;
    virtual void setHeight(float height) = 0;
    virtual float getHeight() const = 0;
    virtual void saveToDesc(PhCapsuleForceFieldShapeDesc& desc) const = 0;

protected:
    ~PhCapsuleForceFieldShape() = default;
};

class PhConvexForceFieldShape : public virtual PhForceFieldShape {
public:
    virtual void saveToDesc(PhConvexForceFieldShapeDesc& desc) const = 0;

protected:
    ~PhConvexForceFieldShape() = default;
};

}  // namespace ph
