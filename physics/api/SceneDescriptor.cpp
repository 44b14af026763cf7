/*
 * Checks a scene's settings and returns the text of the first fault, or null if there is none.
 * `findFault` tests the general settings, then the pruners and last the broad phase, so a later
 * fault shows up only once the earlier ones are gone.
 */
#include "physics/api/SceneDescriptor.h"

#include <bit>

namespace ph {
namespace {

const char* findPrunerFault(const SceneDescriptor& desc) {
    using enum PhPruningStructure;
    if (desc.staticPrunerKind != kStaticTree && desc.staticPrunerKind != kDynamicTree)
        return "SceneDescriptor::staticPrunerKind must be kStaticTree or kDynamicTree.";
    if (!desc.maxBounds && (desc.dynamicPrunerKind == kOctree || desc.dynamicPrunerKind == kQuadtree))
        return "This SceneDescriptor::dynamicPrunerKind needs maxBounds.";
    // The default `treeAxis` of 0 fails here, so whoever picks a quadtree must also set the axis.
    if (desc.dynamicPrunerKind == kQuadtree && desc.treeAxis != 1 && desc.treeAxis != 2)
        return "For a quadtree, SceneDescriptor::treeAxis must be 1 or 2.";
    return desc.dynamicTreeRebuildRateHint >= SceneDescriptor::kLeastRebuildRateHint
               ? nullptr
               : "SceneDescriptor::dynamicTreeRebuildRateHint must be at least 5.";
}

const char* findBroadPhaseFault(const SceneDescriptor& desc) {
    constexpr uint32_t kMostCells = 8;
    // A power of two has a single bit: 0 and 6 fail on that, and 16 on the limit.
    const auto isCellCount = [](uint32_t count) { return std::has_single_bit(count) && count <= kMostCells; };
    // For the other kinds the cell counts go unchecked, so their default of 0 passes.
    if (desc.broadPhaseKind != PhBroadPhaseKind::kGrid) return nullptr;
    if (!desc.maxBounds) return "The grid of SceneDescriptor::broadPhaseKind needs maxBounds.";
    return isCellCount(desc.gridCellsX) && isCellCount(desc.gridCellsY)
               ? nullptr
               : "SceneDescriptor::gridCellsX and gridCellsY must be 1, 2, 4 or 8.";
}

}  // namespace

const char* SceneDescriptor::findFault() const {
    constexpr uint32_t kLastTimeStepMethod = 3;
    if (!gravity.isFinite()) return "SceneDescriptor::gravity must be finite.";
    // Only bounds that are empty, or no numbers, do not meet themselves.
    if (maxBounds && !maxBounds->intersects(*maxBounds)) return "SceneDescriptor::maxBounds must not be empty.";
    // Negated so that a value that is not a number, for which the comparison is false, is refused
    // along with 0 and negative steps.
    if (!(maxTimestep > 0)) return "SceneDescriptor::maxTimestep must be positive.";
    if (maxIterations == 0) return "SceneDescriptor::maxIterations must not be 0.";
    if (static_cast<uint32_t>(timeStepMethod) > kLastTimeStepMethod)
        return "SceneDescriptor::timeStepMethod is not known.";
    if (customScheduler && (internalThreadCount != 0 || backgroundThreadCount != 0))
        return "With a SceneDescriptor::customScheduler, the scene has no threads of its own.";
    if (boundsPlanes && !maxBounds) return "SceneDescriptor::boundsPlanes needs maxBounds.";
    const char* fault = findPrunerFault(*this);
    return fault ? fault : findBroadPhaseFault(*this);
}

}  // namespace ph
