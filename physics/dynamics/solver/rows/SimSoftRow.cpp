#include "physics/dynamics/solver/rows/SimSoftRow.h"

#include <algorithm>

namespace ph {

void SimSoftRow::soften(float spring, float damping, const SimStepSettings& step, bool perUnitMass) {
    constexpr float kMinDamping = 0.00001f;

    // In double precision, because a pure damper comes with a spring of FLT_MAX.
    const double springRate = double{spring} * step.dt;
    const double totalRate = std::max(damping, kMinDamping) + springRate;
    if (springRate / totalRate >= 0) springShare = static_cast<float>(springRate / totalRate);
    if (step.inverseDt / totalRate >= 0) softness = static_cast<float>(step.inverseDt / totalRate);
    isPerUnitMass = perUnitMass;
}

}  // namespace ph
