#pragma once

#include <cstdint>

#include "physics/foundation/Flags.h"
#include "physics/foundation/math/Vec3.h"
#include "physics/scene/SpringDesc.h"

namespace ph {

/// How the values of two touching materials become one. Of two different modes the later one here is used.
enum class PhCombineMode : uint32_t { kAverage = 0, kMin = 1, kMultiply = 2, kMax = 3 };

enum class PhMaterialFlag : uint32_t {
    kAnisotropic = 0x1,  ///< Friction differs along and across `dirOfAnisotropy`.
    kDisableFriction = 0x10,
    kNoFrictionAnchors = 0x20,  ///< Friction does not pull a contact back to where it first stuck.
};
using PhMaterialFlags = PhFlags<PhMaterialFlag>;

/// The properties of a surface.
struct PhMaterialDesc {
    float dynamicFriction = 0;
    float staticFriction = 0;
    float restitution = 0;       ///< From 0 (no bounce) to 1.
    float dynamicFrictionV = 0;  ///< Along the second direction of an anisotropic material.
    float staticFrictionV = 0;
    PhVec3 dirOfAnisotropy = kAxisX;  ///< A unit vector in the shape's frame.
    PhMaterialFlags flags{};
    PhCombineMode frictionCombineMode = PhCombineMode::kAverage;
    PhCombineMode restitutionCombineMode = PhCombineMode::kAverage;
    const PhSpringDesc* spring = nullptr;  ///< A material keeps a copy, which has no effect.

    /// What is wrong, for a report; null if nothing is.
    const char* findFault() const;
    bool isValid() const { return !findFault(); }
};

}  // namespace ph
