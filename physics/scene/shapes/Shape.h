#pragma once

#include <memory>
#include <optional>
#include <variant>

#include "base/containers/List.h"
#include "physics/collision/LowGeometry.h"
#include "physics/dynamics/DynAtom.h"
#include "physics/foundation/Allocator.h"
#include "physics/foundation/math/Primitives.h"
#include "physics/scene/graph/FwVolume.h"
#include "physics/scene/graph/IndexedList.h"
#include "physics/scene/queries/QueryTypes.h"
#include "physics/scene/shapes/TriggerVolume.h"
#include "physics/spatial/pruning/Prunable.h"

namespace ph {

class Body;
class ConvexMesh;
class DebugGeometryBuffer;
class ElementInteraction;
class HeightField;
class Material;
class PhWheelContactModifier;
class PhWheelShape;
struct PhWheelSettings;
class RbActor;
class Scene;
class Shape;
class SourceCCDSkeleton;
struct RawBoundsElementOverlap;
class TriangleMesh;
class WheelShape;

struct SphereGeometry {
    float radius = 0;

    bool operator==(const SphereGeometry&) const = default;
};

struct BoxGeometry {
    PhVec3 halfExtents{};

    bool operator==(const BoxGeometry&) const = default;
};

/// Runs along the shape's y axis.
struct CapsuleGeometry {
    float radius = 0;
    float height = 0;  ///< Between the centres of the two caps.
    uint32_t flags = 0;

    bool operator==(const CapsuleGeometry&) const = default;
};

/// The mesh must outlive the shape.
struct ConvexGeometry {
    const ConvexMesh* mesh = nullptr;
    PhMeshShapeFlags flags{};

    bool operator==(const ConvexGeometry&) const = default;
};

/// The mesh must outlive the shape.
struct TriangleMeshGeometry {
    const TriangleMesh* mesh = nullptr;
    PhMeshShapeFlags flags{};
    PhMeshPagingMode pagingMode = PhMeshPagingMode::kManual;

    bool operator==(const TriangleMeshGeometry&) const = default;
};

/// The field must outlive the shape.
struct HeightFieldGeometry {
    const HeightField* field = nullptr;
    float heightScale = 1;
    float rowScale = 1;
    float columnScale = 1;
    uint16_t materialIndexHighBits = 0;
    uint16_t holeMaterial = 0;
    PhMeshShapeFlags flags{};

    bool operator==(const HeightFieldGeometry&) const = default;
};

struct WheelGeometry {
    const PhWheelSettings* settings = nullptr;  ///< Copied by the shape.
    PhWheelContactModifier* modifier = nullptr;
    PhWheelShape* publicWheel = nullptr;  ///< What the modifier calls the wheel.

    bool operator==(const WheelGeometry&) const = default;
};

using CoreGeometry = std::variant<PhPlane, SphereGeometry, BoxGeometry, CapsuleGeometry, ConvexGeometry,
                                  TriangleMeshGeometry, HeightFieldGeometry, WheelGeometry>;

struct CoreShapeDesc {
    CoreGeometry geometry;
    PhShape* publicShape = nullptr;  ///< What reports and queries call the shape.
    PhPose localPose{};              ///< In the body's actor frame; in the world for a static actor.
    uint16_t group = 0;
    uint16_t materialIndex = 0;
    PhShapeFlags flags{};
    float skinWidth = 0.025f;  ///< See `ShapeInstancePair::getRestDepth`.
    PhGroupsMask groupsMask{};
    PhCompartmentKinds nonInteractingCompartmentTypes{};
    const SourceCCDSkeleton* ccdSkeleton = nullptr;
    Shape* mirrorSource = nullptr;
};

/// A piece of an actor's collision geometry. It is mirrored in the low-level layer for the step, and listed in the
/// scene's pruners for queries. A change reaches queries at once and the shape's pairs at the next substep.
class Shape : public Spatial::Prunable, public FwVolume, public PhAllocateable<> {
public:
    ~Shape() override;

    /// Takes the shape out of its actor and the scene. Triggers report no leaving for it, and reports that are still
    /// waiting to be delivered forget it. The memory stays valid until `Scene::releaseDeferred`.
    void release();
    bool isReleased() const { return released; }

    PhShapeType getType() const { return type; }
    RbActor& getActor() const { return actor; }
    /// Null for the shape of a static actor.
    Body* getBody() const { return body; }
    Scene& getScene() const;
    PhShape* getPublicShape() const { return publicShape; }

    /// Small, and unique among the scene's living shapes.
    uint32_t getShapeId() const { return shapeId; }

    /// In the body's actor frame; in the world for a static actor.
    const PhPose& getLocalPose() const { return localPose; }
    void setLocalPose(const PhPose& pose);
    void setLocalPosition(const PhVec3& position) { setLocalPose({localPose.q, position}); }
    void setLocalOrientation(const PhQuat& orientation) { setLocalPose({orientation, localPose.p}); }

    /// In the scene's present `PoseView`, like everything that is derived from it.
    const PhMat34& getGlobalPose() const;

    /// All flags but `kDisableSceneQueries`, which has the next two functions to itself, because it may be changed
    /// while the scene steps on another thread.
    PhShapeFlags getFlags() const { return flags; }
    void setFlags(PhShapeFlags value);
    PhShapeFlags getSceneQueryFlags() const { return sceneQueryFlags; }
    void setSceneQueryFlags(PhShapeFlags value);
    bool isTrigger() const { return flags.has(PhShapeFlag::kTrigger); }

    uint16_t getGroup() const { return group; }
    /// Refuses and reports a group above 31.
    void setGroup(uint16_t value);
    const PhGroupsMask& getGroupsMask() const { return groupsMask; }
    void setGroupsMask(const PhGroupsMask& mask);

    uint16_t getMaterial() const { return materialIndex; }
    void setMaterial(uint16_t index);
    const Material& resolveMaterial() const;

    float getSkinWidth() const { return skinWidth; }
    void setSkinWidth(float width);

    TriggerSize getTriggerSize() const { return triggerVolume ? triggerVolume->getSize() : TriggerSize{}; }
    /// For a box or capsule.
    void setTriggerSize(const TriggerSize& size);

    PhCompartmentKinds getNonInteractingCompartmentTypes() const { return nonInteractingCompartmentTypes; }
    void setNonInteractingCompartmentTypes(PhCompartmentKinds types) { nonInteractingCompartmentTypes = types; }

    /// The shape of another scene that this one is a copy of; null for an original.
    Shape* getMirrorSource() const { return mirrorSource; }

    /// The skeleton that stands for the shape in continuous collision, or null. It must outlive its use. When a body
    /// gets its first skeleton or loses its last, its pairs start anew.
    const SourceCCDSkeleton* getCCDSkeleton() const { return ccdSkeleton; }
    void setCCDSkeleton(const SourceCCDSkeleton* skeleton);

    /// None are set in a shape that is neither a mesh nor a height field.
    virtual PhMeshShapeFlags getMeshFlags() const { return {}; }

    // A shape made of triangles knows them, in hits and contacts, by its own numbers: the features.

    /// Whether the material may differ from one feature to the next.
    virtual bool hasFeatureMaterials() const { return false; }
    /// These two take any number. The second gives the one that the user knows the feature by.
    virtual uint16_t getFeatureMaterial(uint32_t /*feature*/) const { return materialIndex; }
    virtual uint32_t getOriginalFeature(uint32_t feature) const { return feature; }

    // The skin is not included.
    virtual PhBounds3 computeLocalBounds() const = 0;
    virtual PhSphere computeLocalSphere() const = 0;
    virtual PhBounds3 getWorldBounds() const { return computeLocalBounds().transformed(getGlobalPose()); }
    virtual PhSphere computeWorldSphere() const { return computeLocalSphere().transformed(getGlobalPose()); }

    /// Takes a world ray with a unit direction. A ray that starts inside the shape misses it. With `firstHit`, a mesh
    /// may answer with any of its hits instead of the closest.
    bool raycast(const PhRay& ray, float maxDistance, PhRaycastFlags hints, PhRaycastHit& hit,
                 bool firstHit = false) const;

    // The volumes are in world space.
    virtual bool checkOverlapSphere(const PhSphere& sphere) const = 0;
    virtual bool checkOverlapOBB(const PhBox& box) const = 0;
    virtual bool checkOverlapCapsule(const PhCapsule& capsule) const = 0;
    virtual bool checkOverlapAABB(const PhBounds3& bounds) const { return checkOverlapOBB(PhBox::fromBounds(bounds)); }

    /// Reports the features that touch the bounds, and returns whether there were any.
    virtual bool overlapAABBTriangles(const PhBounds3&, PhTriangleQueryFlags, PhUserEntityReport<uint32_t>&) const {
        return false;
    }

    /// Draws what the shape's flags and the parameters ask for.
    void visualize(DebugGeometryBuffer& buffer) const;

    // The step's side.

    DynHandle getBodyShape() const { return bodyShape; }
    std::span<ElementInteraction* const> getInteractions() const { return interactions; }
    /// Whether it touches something that reaches beyond `reach` along a unit vector.
    bool isTouchingBeyond(float reach, const PhVec3& direction) const;
    bool isTouchingDynamicBody() const;

    /// The wheels whose contact, or published contact, names this shape. Each is listed once for either.
    vexil::List<WheelShape>& getWheelsAbove() { return wheelsAbove; }

    /// Marks the shape's interactions dirty; with `other`, only the one between the two.
    void markInteractions(const Shape* other = nullptr);

    /// Tells the pruners and the broad phase that the shape moved or was resized, and wakes bodies that leaned on it.
    void invalidateBounds();
    void updateLowLevelPose(DynShift shift = DynShift::kBody);

    /// Whether its static actor was moved since the last step. Then it may be in bodies that sleep there.
    bool isArriving() const;

    /// Of the same actor. To be set before this shape is released, so that reports take the two for one.
    void setSuccessor(Shape& shape) { successor = &shape; }
    Shape* getSuccessor() const { return successor; }

    /// To be called when the mesh or the height field that the shape shares has been given other data.
    virtual void onMeshChanged() {}

protected:
    struct RayCast {
        const PhRay& ray;
        float maxDistance;
        bool firstHit;
        bool smoothNormal;  ///< A shape made of triangles gives the blend of its vertex normals, not that of the face.
    };

    /// A place on a triangle, by the weights of its second and third vertex.
    struct FacePoint {
        uint32_t feature;
        float u = 0;
        float v = 0;
        bool hasWeights = true;
    };

    struct SurfaceHit {
        float distance;
        PhVec3 point;
        PhVec3 normal;
        std::optional<FacePoint> face{};
    };

    Shape(PhShapeType shapeType, RbActor& owner, const CoreShapeDesc& desc);

    DynHandle getGeometryHandle() const { return geometry; }

    void wakeWhatTouches() const;

    /// How far rounding may part two tiles that are to lie side by side where this shape is. No ray may slip between.
    float getPlaceRounding() const;

    /// Reports a negative radius and passes the sphere on.
    static PhSphere checked(const PhSphere& sphere);

private:
    friend class BroadPhaseBridge;
    friend class ElementInteraction;
    friend class RawBoundsVolume;
    friend class Scene;

    virtual std::optional<SurfaceHit> intersectRay(const RayCast& cast) const = 0;
    virtual void drawOutline(DebugGeometryBuffer& buffer, uint32_t color) const = 0;
    /// Normals and whatever else has a parameter of its own.
    virtual void drawDetails(DebugGeometryBuffer&) const {}
    /// The material of the contacts for which `getFeatureMaterial` is not asked.
    virtual uint16_t getPairMaterial() const { return materialIndex; }
    /// Without one, the core must give the shape its bounds and its contacts.
    virtual bool hasLowLevelShape() const { return true; }
    virtual LowGeometry getLowGeometry() const = 0;
    /// Where the low-level geometry lies, in the frame of the local pose's parent.
    virtual PhPose getLowGeometryPose() const { return localPose; }

    /// Whether the broad phase cannot take the bounds from the low-level shape, and must be given `getVolumeBounds`.
    /// When the answer changes, the shape must be registered again.
    virtual bool needsExplicitBounds() const { return false; }
    virtual PhBounds3 getVolumeBounds() const { return getWorldBounds(); }

    // For a shape that keeps further volumes beside its own. When it leaves, its interactions are gone already.
    virtual void onEnterBroadPhase() {}
    virtual void onLeaveBroadPhase() {}
    virtual void onLocalPoseChanged() {}

    void onOverlapCreated(FwVolume& other) final;
    void onOverlapRemoved(FwVolume& other) final;
    PhBounds3 ComputeWorldBox() const final;
    PhSphere ComputeWorldSphere() const final;

    bool createLowLevel();
    void releaseLowLevel();
    PhPose computeLowLevelPose() const;
    void refreshGlobalPose() const;
    void onFilterChanged();
    /// Whether the two find each other by the `TriggerVolume` of one of them.
    bool meetsByTriggerVolume(const Shape& other) const;

    RbActor& actor;
    Body* body;
    PhShape* publicShape;
    PhShapeType type;
    PhShapeFlags flags;
    PhShapeFlags sceneQueryFlags;
    uint32_t shapeId;

    PhPose localPose;
    int32_t arrivalStamp = -1;  ///< See `isArriving`.
    mutable PhMat34 globalPose;
    mutable uint32_t globalPoseStamp = 0;  ///< The body's pose stamp that `globalPose` was computed for.

    uint16_t group = 0;
    uint16_t materialIndex;
    float skinWidth;
    PhGroupsMask groupsMask;
    PhCompartmentKinds nonInteractingCompartmentTypes;
    const SourceCCDSkeleton* ccdSkeleton = nullptr;
    std::unique_ptr<TriggerVolume> triggerVolume;  ///< Null if it is as large for triggers as for bodies.
    Shape* mirrorSource;
    Shape* successor = nullptr;

    DynHandle geometry = kDynNoHandle;
    DynHandle bodyShape = kDynNoHandle;
    PhArray<ElementInteraction*> interactions;
    RawBoundsElementOverlap* rawBoundsOverlaps = nullptr;  ///< The first of a chain.
    ListSlot boundsQueueSlot;
    ListSlot reregisterSlot;
    bool hasExplicitBounds = false;  ///< As it was registered in the broad phase.
    bool released = false;
    vexil::List<WheelShape> wheelsAbove;
};

}  // namespace ph
