#pragma once

// The kinds, flags and small records that the scene core shares with the public objects and their users.

#include <array>
#include <cstdint>

#include "physics/foundation/Flags.h"
#include "physics/foundation/math/Mat34.h"

namespace ph {

// The core only carries pointers to the public objects; it never looks inside them.
class PhActor;
class PhJoint;
class PhMaterial;
class PhScene;
class PhShape;

enum class PhShapeType : uint32_t {
    kPlane = 0,
    kSphere = 1,
    kBox = 2,
    kCapsule = 3,
    kWheel = 4,
    kConvex = 5,
    kTriangleMesh = 6,
    kHeightField = 7,
};
inline constexpr uint32_t kShapeTypeCount = 8;

/// What happened between a trigger and another shape in one substep.
enum class PhTriggerStatus : uint32_t { kEnter = 1, kLeave = 2, kStay = 4 };

enum class PhShapeFlag : uint32_t {
    kTriggerOnEnter = 0x1,
    kTriggerOnLeave = 0x2,
    kTriggerOnStay = 0x4,
    kTrigger = 0x7,  ///< Any of the three makes the shape a trigger: it reports overlaps and pushes nothing.
    kVisualization = 0x8,
    kDisableCollision = 0x10,
    kFeatureIndices = 0x20,  ///< Reported contact points carry feature indices.
    kDisableRaycasting = 0x40,
    kPointForces = 0x80,             ///< Reported contact points carry their force.
    kFluidDrain = 0x100,             ///< Stored, and without effect.
    kFluidDisableCollision = 0x400,  ///< Its triangles are kept from fluids.
    kDisableResponse = 0x1000,       ///< Contacts are found and reported, but not solved.
    kDynamicDynamicCCD = 0x2000,     ///< Its skeleton is swept against the skeletons of other bodies too.
    kDisableSceneQueries = 0x4000,
};
using PhShapeFlags = PhFlags<PhShapeFlag>;

enum class PhMeshShapeFlag : uint32_t {
    kSmoothSphereCollisions = 0x1,  ///< Spheres and wheels feel the vertex normals instead of the facets.
    kDoubleSided = 0x2,             ///< Triangle meshes: rays hit the backs of triangles too.
};
using PhMeshShapeFlags = PhFlags<PhMeshShapeFlag>;

/// Who loads the pages of a mesh, and what a pair does while a page that it needs is missing.
enum class PhMeshPagingMode : uint32_t {
    kManual = 0,     ///< The user; the pair goes without the page.
    kFallback = 1,   ///< The user; the pair hands its contacts to the core.
    kAutomatic = 2,  ///< A page is loaded while a shape is near it or the user holds it.
};

/// The compartments from which a shape of the main scene can be kept.
enum class PhCompartmentKind : uint32_t {
    kRigidBody = 0x1,
    kRestrictedRigidBody = 0x2,
    kFluid = 0x4,
    kRestrictedFluid = 0x8,
    kCloth = 0x10,
    kRestrictedCloth = 0x20,
    kSoftBody = 0x40,  ///< Soft bodies share the compartments of cloth.
    kRestrictedSoftBody = 0x80,
};
using PhCompartmentKinds = PhFlags<PhCompartmentKind>;

/// What a core scene is for. All but the first are those of compartments, and only the first two have a solver.
enum class SceneMode : uint32_t {
    kMain = 0,
    kRigidBody = 1,
    kDeviceFluid = 2,
    kDeviceCloth = 3,
    kCpuFluid = 4,  ///< Its shapes are not in a broad phase.
    kCpuCloth = 5,
};

/// In a capsule's flags: against a height-field mesh it touches only where a ray along its segment hits.
inline constexpr uint32_t kPhCapsuleRayMode = 0x1;

enum class PhActorFlag : uint32_t {
    kDisableCollision = 0x1,
    kDisableResponse = 0x2,
    kKeepMassFrame = 0x4,          ///< Computing the mass from the shapes leaves the centre of mass where it is.
    kFluidDisableCollision = 0x8,  ///< As if all its shapes had the flag of that name.
    kContactModification = 0x10,
    kPerPointFriction = 0x20,  ///< Solve friction per contact point instead of per patch.
    kFilterActorPairs = 0x40,  ///< Ask the `PhUserActorPairFiltering` about this actor's pairs.
};
using PhActorFlags = PhFlags<PhActorFlag>;

enum class PhBodyFlag : uint32_t {
    kDisableGravity = 0x1,
    kFrozenPositionX = 0x2,
    kFrozenPositionY = 0x4,
    kFrozenPositionZ = 0x8,
    kFrozenPosition = 0xE,
    kFrozenRotationX = 0x10,
    kFrozenRotationY = 0x20,
    kFrozenRotationZ = 0x40,
    kFrozenRotation = 0x70,
    kKinematic = 0x80,  ///< Moved only by its user; pushes other bodies as if its mass were infinite.
    kDrawDebug = 0x100,
    kSmoothSleepVelocity = 0x400,  ///< The velocity sleep test looks at smoothed velocities.
    kEnergySleepTest = 0x800,      ///< Use the energy sleep test instead of the velocity test.
};
using PhBodyFlags = PhFlags<PhBodyFlag>;

/// What to do about a pair, and the events of a contact report.
enum class PhContactPairFlag : uint32_t {
    kIgnorePair = 0x1,
    kStartTouch = 0x2,
    kEndTouch = 0x4,
    kTouch = 0x8,
    kForces = 0x80,  ///< Reports carry the summed forces.
    kStartTouchAboveThreshold = 0x100,
    kEndTouchAboveThreshold = 0x200,
    kTouchAboveThreshold = 0x400,
    kAnyReport = 0x7FE,
    kContactModification = 0x10000,
    kNoResponse = 0x20000,    ///< Contacts are found and reported, but not solved. For pairs of actors.
    kActorPair = 0x80000000,  ///< Only in a `PhPairFlag` record.
};
using PhContactPairFlags = PhFlags<PhContactPairFlag>;

enum class PhForceMode : uint32_t {
    kForce = 0,
    kImpulse = 1,
    kVelocityChange = 2,
    kSmoothImpulse = 3,  ///< An impulse spread over the substeps of the next simulate call.
    kSmoothVelocityChange = 4,
    kAcceleration = 5,
};

/// Collision groups and dominance groups are numbered from 0 to 31.
inline constexpr uint16_t kGroupCount = 32;
inline constexpr uint16_t kNoGroup = 0xFFFF;
inline constexpr uint32_t kAllGroups = 0xFFFFFFFF;

/// The wake counter, in seconds, of a body that was just disturbed: one unit in the last place below 0.4.
inline constexpr float kWakeInterval = 0.39999998f;

/// 128 bits that a shape brings to the scene's groups-mask filter.
using PhGroupsMask = std::array<uint32_t, 4>;

enum class PhFilterOp : uint32_t {
    kAnd = 0,
    kOr = 1,
    kXor = 2,
    kNand = 3,
    kNor = 4,
    kNxor = 5,
    kSwapAnd = 6,  ///< And, with the two halves of the second mask exchanged.
};

/// Whether the contacts of a pair may move each of its sides: 0 or 1.
struct PhConstraintDominance {
    float dominance0 = 1;
    float dominance1 = 1;

    bool operator==(const PhConstraintDominance&) const = default;
};

/// The flags set for two shapes or, with `kActorPair`, for two actors. The pointers of the other kind are null.
struct PhPairFlag {
    std::array<PhShape*, 2> shapes{};
    std::array<PhActor*, 2> actors{};
    PhContactPairFlags flags;
};

struct PhActorGroupPair {
    uint16_t group0 = 0;
    uint16_t group1 = 0;
    PhContactPairFlags flags;
};

/// Expected numbers of objects. They reserve memory and limit nothing.
struct PhSceneLimits {
    uint32_t actors = 0;
    uint32_t bodies = 0;
    uint32_t staticShapes = 0;
    uint32_t dynamicShapes = 0;
    uint32_t joints = 0;
};

/// How a scene organises its static or its dynamic shapes for queries.
enum class PhPruningStructure : uint32_t {
    kNone = 0,         ///< Every query tests every shape.
    kOctree = 1,       ///< Within the scene's bounds: a shape that leaves them is reported, and no query finds it.
    kQuadtree = 2,     ///< The same for a flat world, without a limit along the up axis.
    kDynamicTree = 3,  ///< A tree that follows its shapes, and is built anew a little with every step.
    kStaticTree = 4,   ///< A tree that is built anew after a change, once enough queries have followed.
    kAutomatic = 5,    ///< For dynamic shapes: as `kNone`, but with a tree whenever the queries are worth it.
};

/// How a scene finds the pairs of shapes whose bounds meet.
enum class PhBroadPhaseKind : uint32_t {
    kSingle = 0,
    kGrid = 1,       ///< Faster for thousands of bodies that are spread over a wide ground.
    kAutomatic = 2,  ///< A grid that follows the bodies, whenever there are enough of them.
};

/// An actor that was awake in the last step.
struct PhActiveTransform {
    PhActor* actor = nullptr;
    void* userData = nullptr;
    PhMat34 pose;
};

}  // namespace ph
