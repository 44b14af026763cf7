/*
 * Checks the descriptor of a height field shape and returns the sentence for the first fault, or
 * the base class's answer once the shape's own fields pass.
 */
#include "physics/api/heightfield/PhHeightFieldShape.h"

#include "physics/collision/heightfield/LowHeightField.h"

namespace ph {

const char* PhHeightFieldShapeDesc::findFault() const {
    constexpr uint16_t kLowBits = PhHeightFieldSample::kMaterialMask;
    if (!heightField) return "PhHeightFieldShapeDesc::heightField must not be null.";
    if (!std::isfinite(heightScale) || !LowHeightField::isUsableHeightScale(heightScale))
        return "PhHeightFieldShapeDesc::heightScale must be positive.";
    if (!std::isfinite(rowScale) || !LowHeightField::isUsableSpacing(rowScale))
        return "PhHeightFieldShapeDesc::rowScale must not be zero.";
    if (!std::isfinite(columnScale) || !LowHeightField::isUsableSpacing(columnScale))
        return "PhHeightFieldShapeDesc::columnScale must not be zero.";
    // These bits are joined to a triangle's own seven, so the two must not overlap: 0x80 passes,
    // 0x81 is refused.
    if ((materialIndexHighBits & kLowBits) != 0)
        return "PhHeightFieldShapeDesc::materialIndexHighBits must leave the lowest seven bits clear.";
    if (holeMaterial > kLowBits) return "PhHeightFieldShapeDesc::holeMaterial must be below 128.";
    // Taking away the one permitted flag leaves a remainder exactly when another is set.
    if (meshFlags.without(PhMeshShapeFlag::kSmoothSphereCollisions).any())
        return "PhHeightFieldShapeDesc::meshFlags may only have kSmoothSphereCollisions.";
    return PhShapeDesc::findFault();
}

}  // namespace ph
