#include "physics/api/heightfield/PhHeightFieldShape.h"

#include "physics/collision/heightfield/LowHeightField.h"

namespace ph {

bool PhHeightFieldShapeDesc::isValid() const {
    constexpr uint16_t kLowBits = PhHeightFieldSample::kMaterialMask;
    const bool hasUsableScales =
        PhVec3(rowScale, heightScale, columnScale).isFinite() && LowHeightField::isUsableHeightScale(heightScale) &&
        LowHeightField::isUsableSpacing(rowScale) && LowHeightField::isUsableSpacing(columnScale);
    return heightField != nullptr && hasUsableScales && (materialIndexHighBits & kLowBits) == 0 &&
           holeMaterial <= kLowBits && !meshFlags.without(PhMeshShapeFlag::kSmoothSphereCollisions).any() &&
           PhShapeDesc::isValid();
}

}  // namespace ph
