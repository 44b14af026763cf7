/*
 * Computes a tire's grip from its slip and checks a wheel's settings; evaluate counts on the order
 * of slips that isValid demands.
 */
#include "physics/scene/wheels/WheelTypes.h"

#include <cmath>

namespace ph {

// Slips above zero and in this order keep both divisors in evaluate positive. NaN fails every
// comparison and so is refused.
bool PhTireFunctionDesc::isValid() const {
    return extremumSlip > 0 && extremumSlip < asymptoteSlip && extremumValue > 0 && asymptoteValue > 0 &&
           stiffnessFactor >= 0;
}

// The curve is odd, and its two pieces meet at the extremum with zero slope. With the defaults,
// slip 0.5 gives 0.02 * 0.625 = 0.0125, slip 1.5 gives 0.015, and from 2 on it is 0.01.
float PhTireFunctionDesc::evaluate(float slip) const {
    if (slip < 0) return -evaluate(-slip);
    if (slip < extremumSlip) {
        const float t = slip / extremumSlip;
        return extremumValue * (t + t * t - t * t * t);
    }
    if (slip < asymptoteSlip) {
        const float t = (slip - extremumSlip) / (asymptoteSlip - extremumSlip);
        return extremumValue + (asymptoteValue - extremumValue) * t * t * (3 - 2 * t);
    }
    return asymptoteValue;
}

const char* PhWheelSettings::findFault() const {
    const auto isAmount = [](float value) { return value >= 0 && std::isfinite(value); };
    if (!isAmount(radius) || radius == 0) return "PhWheelSettings::radius must be positive.";
    if (!isAmount(suspensionTravel)) return "PhWheelSettings::suspensionTravel must not be negative.";
    if (!isAmount(inverseWheelMass) || inverseWheelMass == 0)
        return "PhWheelSettings::inverseWheelMass must be positive.";
    if (!std::isfinite(motorTorque)) return "PhWheelSettings::motorTorque must be finite.";
    if (!isAmount(brakeTorque)) return "PhWheelSettings::brakeTorque must not be negative.";
    if (!std::isfinite(steerAngle)) return "PhWheelSettings::steerAngle must be finite.";
    // Negated as a whole, so that NaN is refused too.
    if (!(suspension.spring >= 0 && suspension.damper >= 0)) return "PhWheelSettings::suspension must not be negative.";
    if (!std::isfinite(suspension.targetValue)) return "PhWheelSettings::suspension.targetValue must be finite.";
    if (!longitudalTireForceFunction.isValid()) return "PhWheelSettings::longitudalTireForceFunction is not valid.";
    return lateralTireForceFunction.isValid() ? nullptr : "PhWheelSettings::lateralTireForceFunction is not valid.";
}

}  // namespace ph
