/*
 * Names the memory tags that classes give to PhAllocateable as a template argument, as PhysicsSDK
 * does with kPhysicsSdk. They are constexpr because such an argument must be a compile-time
 * constant, and inline so that all including files share one definition.
 */
#pragma once

#include "physics/foundation/Allocator.h"

/// What the scene core tells the user's allocator about its objects.
namespace ph::memoryTag {

// The values ascend with gaps and none occurs twice, so a new tag needs an unused number.
inline constexpr PhMemoryTag kBoxShape{6};
inline constexpr PhMemoryTag kCapsuleShape{7};
inline constexpr PhMemoryTag kWheelShape{11};
inline constexpr PhMemoryTag kConvexShape{15};
inline constexpr PhMemoryTag kMaterial{31};
inline constexpr PhMemoryTag kPhysicsSdk{41};
inline constexpr PhMemoryTag kPlaneShape{42};
inline constexpr PhMemoryTag kScene{43};
inline constexpr PhMemoryTag kSphereShape{46};
inline constexpr PhMemoryTag kTriangleMeshShape{50};
inline constexpr PhMemoryTag kHeightFieldShape{52};
inline constexpr PhMemoryTag kCCDContext{102};
inline constexpr PhMemoryTag kActorMirror{109};
inline constexpr PhMemoryTag kClientMirror{110};
inline constexpr PhMemoryTag kNPhaseCore{116};
inline constexpr PhMemoryTag kBroadPhaseBridge{117};
inline constexpr PhMemoryTag kTaskPool{122};
inline constexpr PhMemoryTag kNPhaseContext{123};
inline constexpr PhMemoryTag kStaticActor{137};
inline constexpr PhMemoryTag kPageBoundsElement{143};

}  // namespace ph::memoryTag
