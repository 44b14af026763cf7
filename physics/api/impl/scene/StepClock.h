#pragma once

#include "physics/api/SceneDescriptor.h"

namespace ph {

/// Cuts the time of each simulate call into substeps.
class StepClock {
public:
    struct Substeps {
        float length = 0;  ///< Seconds.
        uint32_t count = 0;
        float callTime = 0;     ///< What the call adds to the simulated time, now or with a later substep.
        float carriedTime = 0;  ///< What is left for later substeps.
    };

    Substeps advance(float elapsed, float maxTimestep, uint32_t maxIterations, PhTimeStepMethod method);

    /// Forgets what fixed stepping has not simulated yet.
    void dropCarriedTime() { carriedTime = 0; }

private:
    float carriedTime = 0;
};

}  // namespace ph
