#pragma once

// How the materials of two touching shapes become the values of their contacts.

#include "physics/foundation/math/Frames.h"
#include "physics/scene/materials/MaterialDesc.h"

namespace ph {

/// Static friction is never below dynamic friction. The `V` values apply along the second tangent.
struct CombinedFriction {
    float staticFriction = 0;
    float staticFrictionV = 0;
    float dynamicFriction = 0;
    float dynamicFrictionV = 0;
    PhMaterialFlags flags{};

    bool operator==(const CombinedFriction&) const = default;
};

/// The friction of one contact point and the two directions it acts along.
struct ContactFriction : CombinedFriction {
    PerpendicularAxes tangents;
};

/// A material and the world rotation of the shape that is made of it.
struct Surface {
    const PhMaterialDesc& material;
    const PhMat33& rotation;
};

float combineRestitution(const PhMaterialDesc& material0, const PhMaterialDesc& material1);

/// The same friction in all directions, with the flags of both materials.
CombinedFriction combineFriction(const PhMaterialDesc& material0, const PhMaterialDesc& material1);

/// For a contact where at least one material is anisotropic. The more anisotropic one sets the directions; when its
/// direction is nearly the normal, the result is isotropic.
ContactFriction combineAnisotropicFriction(const Surface& surface0, const Surface& surface1, const PhVec3& normal);

}  // namespace ph
