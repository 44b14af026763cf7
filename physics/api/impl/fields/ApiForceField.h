/*
 * Declares a force field: shape groups say where it acts, a kernel says what force it gives, and
 * the interaction settings and filters say on what. `refreshBounds` has to place the field before
 * `execute`, which uses `frame` as it finds it. `samplePoints` and `visualize` refresh the place
 * themselves, so they need no step first. Groups are not owned here, except for the include group,
 * which is a member.
 */
#pragma once

#include "physics/api/fields/PhForceField.h"
#include "physics/api/impl/fields/ApiForceFieldShapeGroup.h"
#include "physics/api/impl/fields/FieldCoordinates.h"

namespace ph {

// Declared with its underlying type, which is enough to pass it by value.
enum class PoseView : uint8_t;

class Actor;
class ForceFieldManager;

/// Its settings are in ApiForceField.cpp, and what it does with them in ApiForceFieldEvaluation.cpp.
class ApiForceField final : public PhForceField, public PhAllocateable<memoryTag::kApiForceField> {
public:
    /// A kernel of the user's own belongs to no scene.
    static bool isOfOtherScene(const PhForceFieldKernel& kernel, const PhScene& scene);

    // Needs a descriptor with a kernel. An actor or group that does not fit is reported and left
    // out.
    ApiForceField(ApiScene& scene, ForceFieldManager& manager, const PhForceFieldDesc& desc);
    ~ApiForceField();

    /// Before a step: tells the broad phases where the groups are.
    void refreshVolumes();
    /// Places the field and its groups in the world.
    void refreshBounds(PoseView view);
    /// After a step: gives the bodies of one core scene that are inside their forces for the next one.
    void execute(const Scene& coreScene);
    // Draws the groups and a box around those that do not exclude. Refreshes `frame` on the way,
    // so it is not const.
    void visualize(DebugGeometryBuffer& buffer);

    PhScene& getScene() const override;
    void saveToDesc(PhForceFieldDesc& desc) const override;
    void setName(const char* value) override;
    const char* getName() const override { return name; }

    void setPose(const PhMat34& value) override;
    PhMat34 getPose() const override { return pose; }
    void setActor(PhActor* value) override;
    PhActor* getActor() const override { return actor; }

    void setForceFieldKernel(PhForceFieldKernel* value) override;
    PhForceFieldKernel* getForceFieldKernel() const override { return kernel; }
    void setCoordinates(PhForceFieldCoordinates value) override;
    PhForceFieldCoordinates getCoordinates() const override { return coordinates; }

    PhForceFieldShapeGroup& getIncludeShapeGroup() override { return includeGroup; }
    void addShapeGroup(PhForceFieldShapeGroup& added) override;
    void removeShapeGroup(const PhForceFieldShapeGroup& removed) override;
    // Leaves out the include group, as the iterator does: a field with two added groups answers 2,
    // though `groups` holds three.
    uint32_t getNbShapeGroups() const override { return static_cast<uint32_t>(getAddedGroups().size()); }
    void resetShapeGroupsIterator() override { groupCursor = {}; }
    PhForceFieldShapeGroup* getNextShapeGroup() override { return groupCursor.next(getAddedGroups()); }

    void setGroup(uint16_t value) override;
    uint16_t getGroup() const override { return group; }
    void setGroupsMask(const PhGroupsMask& value) override;
    PhGroupsMask getGroupsMask() const override { return groupsMask; }
    void setForceFieldVariety(uint16_t value) override;
    uint16_t getForceFieldVariety() const override { return forceFieldVariety; }

    void setFluidInteraction(PhForceFieldInteraction value) override;
    PhForceFieldInteraction getFluidInteraction() const override { return fluidInteraction; }
    void setClothInteraction(PhForceFieldInteraction value) override;
    PhForceFieldInteraction getClothInteraction() const override { return clothInteraction; }
    void setSoftBodyInteraction(PhForceFieldInteraction value) override;
    PhForceFieldInteraction getSoftBodyInteraction() const override { return softBodyInteraction; }
    void setRigidBodyInteraction(PhForceFieldInteraction value) override;
    PhForceFieldInteraction getRigidBodyInteraction() const override { return rigidBodyInteraction; }
    void setFlags(PhForceFieldFlags value) override;
    PhForceFieldFlags getFlags() const override { return flags; }

    // Works out the field at any points, without touching a body. Velocities and torques may be
    // empty; a buffer that is not must be at least as long as the positions.
    void samplePoints(std::span<const PhVec3> positions, std::span<const PhVec3> velocities, std::span<PhVec3> forces,
                      std::span<PhVec3> torques) override;

private:
    // Defined in ApiForceField.cpp, so it can only be used there.
    template <class Value>
    void set(Operation operation, Value& field, const Value& value);
    // Relies on `groups` never being empty and on the include group being first.
    std::span<ApiForceFieldShapeGroup* const> getAddedGroups() const { return std::span(groups).subspan(1); }

    // True if any exclude group holds the point, whatever the other groups say.
    bool isExcluded(const PhVec3& point) const;
    bool isInside(const PhVec3& point) const;
    // Whether the field may push the body of this shape, by owner, kind and collision filters.
    // Where the body is does not matter here.
    bool actsOn(const Shape& shape) const;
    // `visit` marks the bodies already dealt with during one `execute`.
    void pushBodiesIn(const ApiForceFieldShapeGroup& included, const RawBoundsVolume& volume,
                      const FieldEvaluator& evaluator, uint64_t visit);
    void push(const Actor& target, const ForceAndTorque& answer) const;

    ApiScene& scene;
    ForceFieldManager& manager;
    PhMat34 pose;
    PhMat34 frame;  ///< The pose in the world, as `refreshBounds` found it.
    // The pose is relative to this actor. The field never pushes it.
    PhActor* actor = nullptr;
    PhForceFieldCoordinates coordinates;
    uint16_t group;
    PhGroupsMask groupsMask;
    uint16_t forceFieldVariety;
    PhForceFieldInteraction fluidInteraction;
    PhForceFieldInteraction clothInteraction;
    PhForceFieldInteraction softBodyInteraction;
    PhForceFieldInteraction rigidBodyInteraction;
    PhForceFieldFlags flags;
    // The user's string, not a copy.
    const char* name;

    // The user's kernel, and the key to its copy in the manager's table.
    PhForceFieldKernel* kernel;
    // What the evaluator runs on. A change to the user's kernel is felt only once the copy has
    // been refreshed.
    PhForceFieldKernel* kernelCopy;

    // Moves with the field, while the added groups are placed on their own.
    ApiForceFieldShapeGroup includeGroup;
    PhArray<ApiForceFieldShapeGroup*> groups{&includeGroup};  ///< The field's own, then the added ones.
    // Walks the added groups only.
    ListCursor groupCursor;
};

}  // namespace ph
