#pragma once

#include <memory>

#include "physics/api/fields/PhForceFieldShape.h"
#include "physics/api/impl/Refusals.h"
#include "physics/foundation/Allocator.h"
#include "physics/foundation/math/Bounds3.h"

namespace ph {

class ApiForceFieldShapeGroup;
class DebugGeometryBuffer;

/// What the four kinds of force-field shape have in common.
class ApiForceFieldShape : public virtual PhForceFieldShape, public PhAllocateable<> {
public:
    /// Null for a type that is none of the four.
    static std::unique_ptr<ApiForceFieldShape> create(ApiForceFieldShapeGroup& group,
                                                      const PhForceFieldShapeDesc& desc);
    virtual ~ApiForceFieldShape() = default;

    /// Places the shape in the world, for the three functions below.
    void refresh(const PhMat34& groupFrame) { worldPose = groupFrame * pose; }
    virtual PhBounds3 getWorldBounds() const = 0;
    virtual bool contains(const PhVec3& point) const = 0;
    virtual void visualize(DebugGeometryBuffer& buffer) const = 0;

    PhShapeType getType() const override { return type; }
    PhForceFieldShapeGroup& getShapeGroup() const override;
    PhForceField* getForceField() const override;
    void setPose(const PhMat34& value) override;
    PhMat34 getPose() const override { return pose; }
    void setName(const char* value) override;
    const char* getName() const override { return name; }

protected:
    ApiForceFieldShape(ApiForceFieldShapeGroup& owner, const PhForceFieldShapeDesc& desc);

    /// Stores a value under the write lock.
    template <class Value>
    void change(Operation operation, Value& field, const Value& value);
    void saveCommonFields(PhForceFieldShapeDesc& desc) const;

    PhMat34 worldPose;

private:
    ApiForceFieldShapeGroup& group;
    PhShapeType type;
    PhMat34 pose;
    const char* name;
};

}  // namespace ph
