#include "physics/scene/materials/MaterialDesc.h"

namespace ph {

bool PhMaterialDesc::isValid() const {
    if (dynamicFriction < 0 || staticFriction < 0 || restitution < 0 || restitution > 1) return false;
    if (flags.has(PhMaterialFlag::kAnisotropic)) {
        const float lengthSquared = dirOfAnisotropy.lengthSquared();
        if (lengthSquared < 0.98f || lengthSquared > 1.03f) return false;
        if (dynamicFrictionV < 0 || staticFrictionV < 0) return false;
    }
    return frictionCombineMode <= PhCombineMode::kMax && restitutionCombineMode <= PhCombineMode::kMax;
}

}  // namespace ph
