/*
 * Checks a material's fields in a fixed order and returns the message for the first one out of
 * range, or null if none is.
 */
#include "physics/scene/materials/MaterialDesc.h"

namespace ph {

const char* PhMaterialDesc::findFault() const {
    // The negated comparison also catches NaN, for which a plain `< 0` would be false.
    if (!(dynamicFriction >= 0)) return "PhMaterialDesc::dynamicFriction must not be negative.";
    if (!(staticFriction >= 0)) return "PhMaterialDesc::staticFriction must not be negative.";
    if (!(restitution >= 0 && restitution <= 1)) return "PhMaterialDesc::restitution must be from 0 to 1.";
    if (flags.has(PhMaterialFlag::kAnisotropic)) {
        const float lengthSquared = dirOfAnisotropy.lengthSquared();
        // These limits are on the squared length, so lengths from about 0.990 to 1.015 pass, which
        // leaves room for rounding.
        if (!(lengthSquared >= 0.98f && lengthSquared <= 1.03f))
            return "PhMaterialDesc::dirOfAnisotropy must have length 1.";
        if (!(dynamicFrictionV >= 0)) return "PhMaterialDesc::dynamicFrictionV must not be negative.";
        if (!(staticFrictionV >= 0)) return "PhMaterialDesc::staticFrictionV must not be negative.";
    }
    if (frictionCombineMode > PhCombineMode::kMax) return "PhMaterialDesc::frictionCombineMode is not known.";
    return restitutionCombineMode > PhCombineMode::kMax ? "PhMaterialDesc::restitutionCombineMode is not known."
                                                        : nullptr;
}

}  // namespace ph
