#include "physics/api/SceneDescriptor.h"

namespace ph {

bool SceneDescriptor::isValid() const {
    constexpr uint32_t kLastTimeStepMethod = 3;
    const bool timingIsValid =
        maxTimestep > 0 && maxIterations != 0 && static_cast<uint32_t>(timeStepMethod) <= kLastTimeStepMethod;
    const bool threadsAreValid = !customScheduler || (internalThreadCount == 0 && backgroundThreadCount == 0);
    return timingIsValid && threadsAreValid && (maxBounds || !boundsPlanes) &&
           staticPrunerKind == PhPruningStructure::kStaticTree;
}

}  // namespace ph
