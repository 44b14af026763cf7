#include "physics/api/SceneDescriptor.h"

#include <bit>

namespace ph {
namespace {

bool prunersAreValid(const SceneDescriptor& desc) {
    using enum PhPruningStructure;
    const bool staticIsValid = desc.staticPrunerKind == kStaticTree || desc.staticPrunerKind == kDynamicTree;
    const bool needsBounds = desc.dynamicPrunerKind == kOctree || desc.dynamicPrunerKind == kQuadtree;
    const bool axisIsValid = desc.dynamicPrunerKind != kQuadtree || desc.treeAxis == 1 || desc.treeAxis == 2;
    return staticIsValid && (desc.maxBounds || !needsBounds) && axisIsValid &&
           desc.dynamicTreeRebuildRateHint >= SceneDescriptor::kLeastRebuildRateHint;
}

bool broadPhaseIsValid(const SceneDescriptor& desc) {
    constexpr uint32_t kMostCells = 8;
    const auto isCellCount = [](uint32_t count) { return std::has_single_bit(count) && count <= kMostCells; };
    return desc.broadPhaseKind != PhBroadPhaseKind::kGrid ||
           (desc.maxBounds && isCellCount(desc.gridCellsX) && isCellCount(desc.gridCellsY));
}

}  // namespace

bool SceneDescriptor::isValid() const {
    constexpr uint32_t kLastTimeStepMethod = 3;
    const bool timingIsValid =
        maxTimestep > 0 && maxIterations != 0 && static_cast<uint32_t>(timeStepMethod) <= kLastTimeStepMethod;
    const bool threadsAreValid = !customScheduler || (internalThreadCount == 0 && backgroundThreadCount == 0);
    return timingIsValid && threadsAreValid && (maxBounds || !boundsPlanes) && prunersAreValid(*this) &&
           broadPhaseIsValid(*this);
}

}  // namespace ph
