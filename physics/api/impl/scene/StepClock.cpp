#include "physics/api/impl/scene/StepClock.h"

#include <algorithm>

namespace ph {

StepClock::Substeps StepClock::advance(float elapsed, float maxTimestep, uint32_t maxIterations,
                                       PhTimeStepMethod method) {
    if (method == PhTimeStepMethod::kVariable) return {elapsed, 1, elapsed, 0};

    // Makes up for rounding, so that 1/30 of a second holds two steps of 1/60.
    constexpr float kSlack = 0.000001f;
    const float carriedBefore = carriedTime;
    carriedTime += elapsed;
    const double due = carriedTime * (1 / maxTimestep) + kSlack;
    const uint32_t count = due >= 1 ? static_cast<uint32_t>(std::min<double>(due, maxIterations)) : 0;
    // A scene that cannot keep up drops the time it is behind by, rather than fall further behind.
    carriedTime = std::min(carriedTime - static_cast<float>(count) * maxTimestep, maxTimestep);
    return {maxTimestep, count, static_cast<float>(count) * maxTimestep + (carriedTime - carriedBefore), carriedTime};
}

}  // namespace ph
