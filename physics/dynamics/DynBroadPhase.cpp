/*
 * Lets callers manage volumes, settings and pair lists of a context's broad phase through handles.
 * Two helpers resolve the handles, and the public functions return early, with no effect or an
 * empty result, when these give null. Settings are stored for the broad phase to use, and pairs
 * are read by asking for the count and then for the records.
 */
#include "physics/dynamics/DynBroadPhase.h"

#include "physics/dynamics/context/DynRegistry.h"

namespace ph {
namespace {

// Null has two causes: the context was not found, or it has no broad phase, which is reported here
// under the caller's name. Callers need only test the pointer.
SimBroadPhase* findBroadPhase(DynHandle handle, const char* caller) {
    const SimContext* context = DynContextLookup(handle, caller);
    if (context && !context->broadPhase) SimReportNoBroadPhase(caller);
    return context ? context->broadPhase.get() : nullptr;
}

SimVolume* findVolume(DynHandle handle, const char* caller) {
    return DynLookup<SimVolume>(handle, caller, [](SimContext& context, uint32_t index) {
        // A context may lack a broad phase, and then no index leads to a volume.
        return context.broadPhase ? context.broadPhase->getVolume(index) : nullptr;
    });
}

}  // namespace

DynHandle DynVolumeCreate(DynHandle context, const DynVolumeDesc& desc) {
    SimBroadPhase* broadPhase = findBroadPhase(context, __func__);
    if (!broadPhase) return kDynNoHandle;

    SimBodyShape* bodyShape = nullptr;
    if (desc.kind == DynVolumeKind::kBodyShape) {
        bodyShape = DynBodyShapeLookup(desc.bodyShape, __func__);
        // The shape must resolve and belong to the context in which the volume is created;
        // otherwise nothing is created. For a box the pointer stays null.
        if (!bodyShape || !DynCheckSameContext(context, desc.bodyShape, __func__)) return kDynNoHandle;
    } else if (desc.kind != DynVolumeKind::kBox) {
        SimReportUnimplemented("SimBroadPhaseContext::createVolume", "Unimplemented volume type");
    }
    const SimVolume* volume = broadPhase->createVolume(desc, bodyShape);
    return volume ? volume->getHandle() : kDynNoHandle;
}

void DynVolumeDestroy(DynHandle handle) {
    if (SimVolume* volume = findVolume(handle, __func__)) {
        // No test for a broad phase is needed, since findVolume() can only have found the volume
        // in one.
        DynContextOfHandle(handle)->broadPhase->releaseVolume(*volume);
    }
}

void DynVolumeSetVec(DynHandle handle, DynVolumeProperty property, const PhVec3& value) {
    SimVolume* volume = findVolume(handle, __func__);
    if (!volume) return;
    switch (property) {
        case DynVolumeProperty::kCenter: return volume->setCenter(value);
        case DynVolumeProperty::kExtents: return volume->setExtents(value);
    }
}

void DynBroadPhaseSetInt(DynHandle context, DynBroadPhaseProperty property, uint32_t value) {
    SimBroadPhase* broadPhase = findBroadPhase(context, __func__);
    if (!broadPhase) return;
    SimBroadPhase::ReportSwitches& reports = broadPhase->reports;
    SimGridSettings& grid = broadPhase->gridSettings;
    // Switches take any value but 0 as on, while grid values are stored unchecked. The grid's
    // extents are floats: passed here, they end in the default case and are reported.
    switch (property) {
        case DynBroadPhaseProperty::kReportVolumeHandles: reports.volumeHandles = value != 0; break;
        case DynBroadPhaseProperty::kReportUserData: reports.userData = value != 0; break;
        case DynBroadPhaseProperty::kReportCreatedPairs: reports.createdPairs = value != 0; break;
        case DynBroadPhaseProperty::kReportDeletedPairs: reports.deletedPairs = value != 0; break;
        case DynBroadPhaseProperty::kGridUpAxis: grid.upAxis = value; break;
        case DynBroadPhaseProperty::kGridCellCount0: grid.cellCounts[0] = value; break;
        case DynBroadPhaseProperty::kGridCellCount1: grid.cellCounts[1] = value; break;
        default: SimReportWrongHandleType(__func__);
    }
}

void DynBroadPhaseSetFloat(DynHandle context, DynBroadPhaseProperty property, float value) {
    SimBroadPhase* broadPhase = findBroadPhase(context, __func__);
    if (!broadPhase) return;
    switch (property) {
        case DynBroadPhaseProperty::kGridExtent0: broadPhase->gridSettings.extents[0] = value; break;
        case DynBroadPhaseProperty::kGridExtent1: broadPhase->gridSettings.extents[1] = value; break;
        default: SimReportWrongHandleType(__func__);
    }
}

// Gives 0 without a broad phase, which agrees with DynBroadPhaseGetOverlaps() writing no records
// then.
uint32_t DynBroadPhaseGetOverlapCount(DynHandle context, DynOverlapList list) {
    const SimBroadPhase* broadPhase = findBroadPhase(context, __func__);
    return broadPhase ? broadPhase->countPairs(list) : 0;
}

void DynBroadPhaseGetOverlaps(DynHandle context, DynOverlapList list, DynPairRecord* records) {
    // The size of `records` is not passed on, so the caller should take the count for the same
    // list, with no update in between.
    if (const SimBroadPhase* broadPhase = findBroadPhase(context, __func__)) broadPhase->getPairs(list, records);
}

}  // namespace ph
