#pragma once

#include <span>

#include "physics/api/fields/PhForceFieldKernel.h"
#include "physics/api/fields/PhForceFieldShapeGroup.h"

namespace ph {

/// What the kernel's answer means for one family of objects.
enum class PhForceFieldInteraction : uint32_t {
    kAcceleration = 0,  ///< Also any value that has no name.
    kForce = 3,
    kNone = 4,
};

/// With `PhForceFieldInteraction::kForce`, these make the answer a force per volume: divided by the density with which
/// the actor was created, it is an acceleration. An actor that was given a mass instead counts as one of density 1.
enum class PhForceFieldFlag : uint32_t {
    kFluidVolumeScaling = 0x20,
    kClothVolumeScaling = 0x40,
    kSoftBodyVolumeScaling = 0x80,
    kRigidBodyVolumeScaling = 0x100,
};
using PhForceFieldFlags = PhFlags<PhForceFieldFlag>;

struct PhForceFieldDesc {
    PhMat34 pose{};            ///< In the frame of `actor`, or in the world.
    PhActor* actor = nullptr;  ///< Carries the field, and does not feel it.
    PhForceFieldCoordinates coordinates = PhForceFieldCoordinates::kCartesian;
    std::vector<const PhForceFieldShapeDesc*> includeGroupShapes{};  ///< For the field's own group.
    std::vector<PhForceFieldShapeGroup*> shapeGroups{};

    /// The field acts on a body only if a shape with these would collide with one of the body's shapes.
    uint16_t group = 0;
    PhGroupsMask groupsMask{};

    PhForceFieldKernel* kernel = nullptr;  ///< Required.
    uint16_t forceFieldVariety = 0;        ///< See `PhScene::setForceFieldScale`.

    // There are no fluids, cloths or soft bodies; their settings are only kept.
    PhForceFieldInteraction fluidInteraction = PhForceFieldInteraction::kForce;
    PhForceFieldInteraction clothInteraction = PhForceFieldInteraction::kForce;
    PhForceFieldInteraction softBodyInteraction = PhForceFieldInteraction::kForce;
    PhForceFieldInteraction rigidBodyInteraction = PhForceFieldInteraction::kForce;
    PhForceFieldFlags flags{};

    const char* name = nullptr;  ///< Not copied.
    void* userData = nullptr;

    /// What is wrong, for a report; null if nothing is.
    const char* findFault() const {
        if (!pose.isFinite()) return "PhForceFieldDesc::pose must be finite.";
        if (!kernel) return "PhForceFieldDesc::kernel must not be null.";
        if (group >= kGroupCount) return "PhForceFieldDesc::group must be below 32.";
        if (std::ranges::count(shapeGroups, nullptr) != 0) return "PhForceFieldDesc::shapeGroups has a null.";
        return PhForceFieldShapeGroupDesc{.shapes = includeGroupShapes}.findFault();
    }
    bool isValid() const { return !findFault(); }
};

/// Pushes, and keeps awake, the dynamic bodies whose centre of mass is in one of its include groups and in none of its
/// exclude groups. It looks at them after each substep, and they feel the force during the next; in a compartment,
/// after each `simulate`. See `PhForceFieldDesc` for the properties.
class PhForceField {
public:
    virtual PhScene& getScene() const = 0;
    /// Leaves the kernel, the shapes and the groups as they are.
    virtual void saveToDesc(PhForceFieldDesc& desc) const = 0;
    /// Null keeps the name.
    virtual void setName(const char* name) = 0;
    virtual const char* getName() const = 0;

    virtual void setPose(const PhMat34& pose) = 0;
    virtual PhMat34 getPose() const = 0;
    virtual void setActor(PhActor* actor) = 0;
    virtual PhActor* getActor() const = 0;

    virtual void setForceFieldKernel(PhForceFieldKernel* kernel) = 0;
    virtual PhForceFieldKernel* getForceFieldKernel() const = 0;
    virtual void setCoordinates(PhForceFieldCoordinates coordinates) = 0;
    virtual PhForceFieldCoordinates getCoordinates() const = 0;

    /// The field's own group, which the other functions here neither count nor list.
    virtual PhForceFieldShapeGroup& getIncludeShapeGroup() = 0;
    virtual void addShapeGroup(PhForceFieldShapeGroup& group) = 0;
    virtual void removeShapeGroup(const PhForceFieldShapeGroup& group) = 0;
    virtual uint32_t getNbShapeGroups() const = 0;
    virtual void resetShapeGroupsIterator() = 0;
    /// Null past the end.
    virtual PhForceFieldShapeGroup* getNextShapeGroup() = 0;

    virtual void setGroup(uint16_t group) = 0;
    virtual uint16_t getGroup() const = 0;
    virtual void setGroupsMask(const PhGroupsMask& mask) = 0;
    virtual PhGroupsMask getGroupsMask() const = 0;
    virtual void setForceFieldVariety(uint16_t variety) = 0;
    virtual uint16_t getForceFieldVariety() const = 0;

    virtual void setFluidInteraction(PhForceFieldInteraction interaction) = 0;
    virtual PhForceFieldInteraction getFluidInteraction() const = 0;
    virtual void setClothInteraction(PhForceFieldInteraction interaction) = 0;
    virtual PhForceFieldInteraction getClothInteraction() const = 0;
    virtual void setSoftBodyInteraction(PhForceFieldInteraction interaction) = 0;
    virtual PhForceFieldInteraction getSoftBodyInteraction() const = 0;
    virtual void setRigidBodyInteraction(PhForceFieldInteraction interaction) = 0;
    virtual PhForceFieldInteraction getRigidBodyInteraction() const = 0;
    virtual void setFlags(PhForceFieldFlags flags) = 0;
    virtual PhForceFieldFlags getFlags() const = 0;

    /// The kernel's answers at points of the world, unscaled, and zero outside the field. `velocities` and `torques`
    /// may be empty; otherwise each span is at least as long as `positions`.
    virtual void samplePoints(std::span<const PhVec3> positions, std::span<const PhVec3> velocities,
                              std::span<PhVec3> forces, std::span<PhVec3> torques = {}) = 0;

    void* userData = nullptr;

protected:
    ~PhForceField() = default;
};

}  // namespace ph
