/*
 * Checks controller descriptions and returns a message for the first fault met; each kind tests
 * its own sizes before it hands over to the shared checks.
 */
#include "physics/controller/PhControllerDesc.h"

#include "physics/controller/movement/SweptVolume.h"

namespace ph {

const char* PhControllerDesc::findFault() const {
    // NaN fails the comparison and infinity the second test, so both get the message about
    // negative values.
    const auto isAmount = [](float value) { return value >= 0 && std::isfinite(value); };
    // Tested as floats, so a finite double such as 1e300, too large for a float, is refused too.
    if (!position.toFloat().isFinite()) return "PhControllerDesc::position must be finite.";
    if (upDirection > 2) return "PhControllerDesc::upDirection must be 0, 1 or 2.";
    if (!isAmount(slopeLimit)) return "PhControllerDesc::slopeLimit must not be negative.";
    if (!isAmount(skinWidth)) return "PhControllerDesc::skinWidth must not be negative.";
    return isAmount(stepOffset) ? nullptr : "PhControllerDesc::stepOffset must not be negative.";
}

const char* PhBoxControllerDesc::findFault() const {
    return SweptVolume::isSize(extents) ? PhControllerDesc::findFault()
                                        : "PhBoxControllerDesc::extents must be positive.";
}

const char* PhCapsuleControllerDesc::findFault() const {
    if (!SweptVolume::isSize(radius)) return "PhCapsuleControllerDesc::radius must be positive.";
    return SweptVolume::isSize(height) ? PhControllerDesc::findFault()
                                       : "PhCapsuleControllerDesc::height must be positive.";
}

}  // namespace ph
