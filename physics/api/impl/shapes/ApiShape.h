#pragma once

#include <atomic>
#include <optional>

#include "physics/api/impl/WriteLockGuard.h"
#include "physics/api/impl/actors/MassProperties.h"
#include "physics/api/shapes/PhShape.h"
#include "physics/scene/graph/IndexedList.h"
#include "physics/scene/shapes/Shape.h"

namespace ph {

class Actor;
class ApiCCDSkeleton;
class RefCountable;

/// What the public shapes of every kind share. It owns its core shape.
class ApiShape : public virtual PhShape, public PhAllocateable<> {
public:
    ~ApiShape() override;

    static ApiShape& of(PhShape& shape) { return dynamic_cast<ApiShape&>(shape); }
    static const ApiShape& of(const PhShape& shape) { return dynamic_cast<const ApiShape&>(shape); }

    /// Makes the core shape; false when the scene has no room for it. Must succeed before anything else is called.
    virtual bool loadFromDesc(const PhShapeDesc& desc);

    Shape& getCoreShape() const { return *core; }
    void resourceDidChange() const;
    void setTriggerSize(const TriggerSize& size);

    ListSlot resourceSlot;  ///< Among the shapes that use the same mesh or field.

    /// The core shapes of a static actor are placed in the world, so they must be told when it has moved.
    void updateCorePose();

    /// In the actor's frame, weighed by the shape's own mass or density. Nothing for a kind without a volume.
    std::optional<MassProperties> computeMassProperties() const;

    void visualize(DebugGeometryBuffer& buffer) const;

    PhActor& getActor() const override;
    PhShapeType getType() const override;
    uint64_t getSerialNumber() const override { return serialNumber; }
    void setName(const char* name) override;
    const char* getName() const override;

    void setLocalPose(const PhMat34& pose) override;
    void setLocalPosition(const PhVec3& position) override;
    void setLocalOrientation(const PhMat33& orientation) override;
    PhMat34 getLocalPose() const override;

    void setGlobalPose(const PhMat34& pose) override;
    void setGlobalPosition(const PhVec3& position) override;
    void setGlobalOrientation(const PhMat33& orientation) override;
    PhMat34 getGlobalPose() const override;
    PhBounds3 getWorldBounds() const override;
    void setFlag(PhShapeFlags flags, bool value) override;
    PhShapeFlags getFlag(PhShapeFlags flags) const override;
    void setGroup(uint16_t group) override;
    uint16_t getGroup() const override;
    void setGroupsMask(const PhGroupsMask& mask) override;
    PhGroupsMask getGroupsMask() const override;
    void setMaterial(uint16_t materialIndex) override;
    uint16_t getMaterial() const override;
    void setSkinWidth(float width) override;
    float getSkinWidth() const override;
    void setCCDSkeleton(PhCCDSkeleton* value) override;
    PhCCDSkeleton* getCCDSkeleton() const override;
    void setNonInteractingCompartmentTypes(PhCompartmentKinds kinds) override;
    PhCompartmentKinds getNonInteractingCompartmentTypes() const override;

    bool raycast(const PhRay& ray, float maxDistance, PhRaycastFlags hints, PhRaycastHit& hit,
                 bool firstHit) const override;
    bool checkOverlapSphere(const PhSphere& sphere) const override;
    bool checkOverlapOBB(const PhBox& box) const override;
    bool checkOverlapAABB(const PhBounds3& bounds) const override;
    bool checkOverlapCapsule(const PhCapsule& capsule) const override;

protected:
    explicit ApiShape(Actor& actor) : actor(actor) {}

    /// Also has the shape's copies in compartments compared with it before the next step.
    WriteLockGuard lockForWriting(Operation operation) const;
    void saveCommonFields(PhShapeDesc& desc) const;
    Actor& getOwner() const { return actor; }
    /// What `findResource` gave.
    RefCountable* getResource() const { return resource; }

    // The triangles of the core shape that touch the bounds: for a report, or in the scene's one list for them.
    bool reportAABBTriangles(const PhBounds3& bounds, PhTriangleQueryFlags flags,
                             PhUserEntityReport<uint32_t>& report) const;
    std::span<const uint32_t> emulateOverlapAABBTriangles(const PhBounds3& bounds, PhTriangleQueryFlags flags) const;

private:
    /// `desc` is of the shape's own kind.
    virtual CoreGeometry getGeometry(const PhShapeDesc& desc) const = 0;
    /// The shared mesh or field that the description names. The shape counts as a use of it while it has a core shape.
    virtual RefCountable* findResource(const PhShapeDesc&) const { return nullptr; }

    /// At density 1, in the shape's own frame.
    virtual std::optional<MassProperties> getSolid() const = 0;

    PhPose computeCorePose() const;
    void placeLocally(const PhMat34& pose);
    void useSkeleton(PhCCDSkeleton* value);

    static inline std::atomic<uint64_t> shapesMade = 0;

    Actor& actor;
    const uint64_t serialNumber = ++shapesMade;
    Shape* core = nullptr;
    RefCountable* resource = nullptr;
    ApiCCDSkeleton* skeleton = nullptr;
    PhMat34 localPose;
    const char* name = nullptr;
    float density = 0;
    float mass = 0;
};

}  // namespace ph
