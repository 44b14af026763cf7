/*
 * Holds a force law as one descriptor and evaluates it into a force and a torque for a given
 * position and velocity. Getters read straight from the descriptor, while setters take their new
 * value through a method defined outside the class. FieldEvaluator stores a field's coordinates in
 * the kernel it is given, and evaluation has to follow that step.
 */
#pragma once

#include "physics/api/fields/PhForceFieldKernel.h"
#include "physics/api/impl/ApiMemoryTags.h"
#include "physics/api/impl/Refusals.h"

namespace ph {

class ApiScene;

class ApiForceFieldLinearKernel final : public PhForceFieldLinearKernel,
                                        public PhAllocateable<memoryTag::kApiForceFieldKernel> {
public:
    // The descriptor is copied without any check, so it has to be valid by the time it arrives
    // here.
    ApiForceFieldLinearKernel(ApiScene& scene, const PhForceFieldLinearKernelDesc& desc) : scene(scene), law(desc) {}

    /// Fields with different coordinates may share a kernel, so each sets its own before it evaluates.
    void setCoordinates(PhForceFieldCoordinates value) { coordinates = value; }

    bool evaluate(PhVec3& force, PhVec3& torque, const PhVec3& position, const PhVec3& velocity) const override;
    PhForceFieldKernelType getType() const override { return PhForceFieldKernelType::kLinear; }
    // The caller owns the result.
    std::unique_ptr<PhForceFieldKernel> clone() const override;
    void update(PhForceFieldKernel& copy) const override;

    PhScene& getScene() const override;
    // Copies the law as a whole; the coordinates are not part of it.
    void saveToDesc(PhForceFieldLinearKernelDesc& desc) const override { desc = law; }
    void setName(const char* name) override;
    const char* getName() const override { return law.name; }

    void setConstant(const PhVec3& value) override;
    PhVec3 getConstant() const override { return law.constant; }
    void setPositionMultiplier(const PhMat33& value) override;
    PhMat33 getPositionMultiplier() const override { return law.positionMultiplier; }
    void setPositionTarget(const PhVec3& value) override;
    PhVec3 getPositionTarget() const override { return law.positionTarget; }
    void setVelocityMultiplier(const PhMat33& value) override;
    PhMat33 getVelocityMultiplier() const override { return law.velocityMultiplier; }
    void setVelocityTarget(const PhVec3& value) override;
    PhVec3 getVelocityTarget() const override { return law.velocityTarget; }
    void setTorusRadius(float value) override;
    float getTorusRadius() const override { return law.torusRadius; }
    void setNoise(const PhVec3& value) override;
    PhVec3 getNoise() const override { return law.noise; }
    void setFalloffLinear(const PhVec3& value) override;
    PhVec3 getFalloffLinear() const override { return law.falloffLinear; }
    void setFalloffQuadratic(const PhVec3& value) override;
    PhVec3 getFalloffQuadratic() const override { return law.falloffQuadratic; }

private:
    // Declared here without a body, so only the source file that defines this template can use it.
    template <class Value>
    void set(Operation operation, Value& field, const Value& value);

    /// `offset` leads from the point to the target.
    PhVec3 forceAt(const PhVec3& offset, const PhVec3& velocity) const;

    // A plain reference, so the kernel must not outlive its scene.
    ApiScene& scene;
    PhForceFieldLinearKernelDesc law;
    // Stays Cartesian until a FieldEvaluator sets it. Being kept apart from the law, it does not
    // reach a saved descriptor.
    PhForceFieldCoordinates coordinates = PhForceFieldCoordinates::kCartesian;
};

}  // namespace ph
