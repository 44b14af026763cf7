/*
 * Numbers that label memory by the kind of object it is for. A class can take one as a template
 * argument, as `ApiPhysicsSDK` does through `PhAllocateable`, or code can pass one with an
 * allocation. The values are distinct and ascend with gaps, and a new tag needs a number not yet
 * in the list.
 */
#pragma once

#include "physics/foundation/Allocator.h"

/// What the public objects tell the user's allocator about themselves.
namespace ph::memoryTag {

inline constexpr PhMemoryTag kConvexMesh{14};
inline constexpr PhMemoryTag kApiActor{32};
inline constexpr PhMemoryTag kApiMaterial{33};
inline constexpr PhMemoryTag kApiCompartment{34};
inline constexpr PhMemoryTag kTriangleMesh{48};
inline constexpr PhMemoryTag kApiPlaneShape{53};
inline constexpr PhMemoryTag kApiSphereShape{54};
inline constexpr PhMemoryTag kApiBoxShape{55};
inline constexpr PhMemoryTag kApiCapsuleShape{56};
inline constexpr PhMemoryTag kApiConvexShape{57};
inline constexpr PhMemoryTag kApiTriangleMeshShape{58};
inline constexpr PhMemoryTag kApiHeightFieldShape{59};
inline constexpr PhMemoryTag kApiWheelShape{60};
inline constexpr PhMemoryTag kApiScene{61};
inline constexpr PhMemoryTag kApiTriangleMesh{62};
inline constexpr PhMemoryTag kApiConvexMesh{63};
inline constexpr PhMemoryTag kApiHeightField{64};
inline constexpr PhMemoryTag kApiPhysicsSdk{65};
inline constexpr PhMemoryTag kThread{66};
inline constexpr PhMemoryTag kApiEffector{79};
inline constexpr PhMemoryTag kApiForceField{80};
inline constexpr PhMemoryTag kApiForceFieldKernel{81};
inline constexpr PhMemoryTag kApiForceFieldShapeGroup{82};
inline constexpr PhMemoryTag kApiCCDSkeleton{100};
// Goes with each allocation made through the hooks that `ApiPhysicsSDK` gives to `DynInit`.
inline constexpr PhMemoryTag kLowLevel{120};
inline constexpr PhMemoryTag kTaskQueue{127};

}  // namespace ph::memoryTag
