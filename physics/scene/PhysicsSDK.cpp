/*
 * Creates scenes on top of low-level contexts. createScene translates the description and three
 * shared parameters into context settings, sets up the grid if one was asked for, and then passes
 * the context to a new Scene. Later changes to those parameters do not reach the context through
 * this code.
 */
#include "physics/scene/PhysicsSDK.h"

#include "physics/dynamics/DynBroadPhase.h"
#include "physics/dynamics/DynContext.h"
#include "physics/foundation/Report.h"
#include "physics/scene/Scene.h"
#include "physics/spatial/Signature.h"

namespace ph {
namespace {

void setUpGrid(DynHandle context, const SceneDesc& desc) {
    using enum DynBroadPhaseProperty;
    // Picks the two ground axes in cyclic order after the up axis: up 1 gives 2 and then 0, up 2
    // gives 0 and then 1. Cell counts and extents must use this same order.
    const int firstAxis = desc.upAxis < 2 ? static_cast<int>(desc.upAxis) + 1 : 0;
    const PhVec3 size = desc.maxBounds.extents() * 2;
    DynBroadPhaseSetInt(context, kGridUpAxis, desc.upAxis);
    DynBroadPhaseSetInt(context, kGridCellCount0, desc.gridCells[0]);
    DynBroadPhaseSetInt(context, kGridCellCount1, desc.gridCells[1]);
    DynBroadPhaseSetFloat(context, kGridExtent0, size[firstAxis]);
    DynBroadPhaseSetFloat(context, kGridExtent1, size[(firstAxis + 1) % 3]);
}

DynBroadPhaseKind broadPhaseKindOf(PhBroadPhaseKind kind) {
    switch (kind) {
        case PhBroadPhaseKind::kGrid: return DynBroadPhaseKind::kGrid;
        case PhBroadPhaseKind::kAutomatic: return DynBroadPhaseKind::kFittedGrid;
        default: return DynBroadPhaseKind::kSweepAndPrune;
    }
}

}  // namespace

PhysicsSDK::~PhysicsSDK() {
    Spatial::Signature::ReleaseManager();
}

std::unique_ptr<Scene> PhysicsSDK::createScene(const SceneDesc& desc) {
    const DynHandle context =
        DynContextCreate({.broadPhase = broadPhaseKindOf(desc.broadPhase),
                          .dropPairsByChain = sdkParameters.isOn(PhParameter::kDropPairsByChain),
                          .compliantSprings = sdkParameters.isOn(PhParameter::kCompliantSprings),
                          .drivesAtOwnAnchors = sdkParameters.isOn(PhParameter::kDrivesAtOwnAnchors)});
    if (context == kDynNoHandle) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "Failed to create context; context number limit exceeded?");
        return nullptr;
    }
    // Only the fixed grid takes its size and cells from the description; kAutomatic maps to the
    // fitted grid and skips this.
    if (desc.broadPhase == PhBroadPhaseKind::kGrid) setUpGrid(context, desc);
    return std::make_unique<Scene>(desc, context);
}

}  // namespace ph
