#pragma once

#include "physics/api/fields/PhForceFieldShapeGroup.h"
#include "physics/api/impl/ApiMemoryTags.h"
#include "physics/api/impl/ObjectList.h"
#include "physics/api/impl/WriteLockGuard.h"
#include "physics/api/impl/fields/ApiForceFieldShape.h"
#include "physics/scene/fields/RawBoundsVolume.h"

namespace ph {

class ApiScene;

/// Besides its shapes, a group that is not an exclude group has a box in the broad phase of every core scene, which
/// tells it the bodies that may be inside.
class ApiForceFieldShapeGroup final : public PhForceFieldShapeGroup,
                                      public PhAllocateable<memoryTag::kApiForceFieldShapeGroup> {
public:
    ApiForceFieldShapeGroup(ApiScene& scene, const PhForceFieldShapeGroupDesc& desc, PhForceField* owner = nullptr);

    bool isExcludeGroup() const { return flags.has(PhForceFieldShapeGroupFlag::kExcludeGroup); }
    WriteLockGuard lockForWriting(Operation operation) const;

    /// Places the shapes in the world, for the functions below.
    void refreshShapes(const PhMat34& frame = {});
    /// Empty for a group without shapes, and for one that is a single point.
    const PhBounds3& getBounds() const { return bounds; }
    bool containsPoint(const PhVec3& point) const;
    void visualize(DebugGeometryBuffer& buffer) const;

    /// Hands the bounds to the broad phases. From call to call, `coreScenes` may only grow.
    void refreshVolumes(std::span<Scene* const> coreScenes);
    std::span<const std::unique_ptr<RawBoundsVolume>> getVolumes() const { return volumes; }

    PhScene& getScene() const override;
    PhForceField* getForceField() const override { return owner; }
    PhForceFieldShapeGroupFlags getFlags() const override { return flags; }
    void saveToDesc(PhForceFieldShapeGroupDesc& desc) const override;
    void setName(const char* value) override;
    const char* getName() const override { return name; }

    PhForceFieldShape* createShape(const PhForceFieldShapeDesc& desc) override;
    void releaseShape(const PhForceFieldShape& shape) override;
    uint32_t getNbShapes() const override { return shapes.size(); }
    PhForceFieldShape* getShapeByIndex(uint32_t index) override;
    PhForceFieldShape* getNextShape() override;
    void resetShapesIterator() override;

private:
    ApiScene& scene;
    PhForceField* owner;
    PhForceFieldShapeGroupFlags flags;
    const char* name;
    ObjectList<ApiForceFieldShape, PhForceFieldShape> shapes;
    ListCursor shapeCursor;

    PhBounds3 bounds;
    PhArray<std::unique_ptr<RawBoundsVolume>> volumes;  ///< By core scene.
};

}  // namespace ph
