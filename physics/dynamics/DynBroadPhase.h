#pragma once

// Broad-phase volumes (axis-aligned boxes) and the pairs they form.

#include <cstdint>

#include "physics/dynamics/DynHandle.h"
#include "physics/foundation/math/Vec3.h"

namespace ph {

enum class DynVolumeKind : uint32_t {
    kBox = 1,        ///< The caller sets the bounds.
    kBodyShape = 3,  ///< The bounds follow a body shape.
};

struct DynVolumeDesc {
    DynVolumeKind kind = DynVolumeKind::kBox;
    uint32_t group = 0;  ///< Volumes of one group never pair.
    void* userData = nullptr;
    PhVec3 center{};                     ///< `kBox` only.
    PhVec3 extents{};                    ///< `kBox` only: half sizes; negative ones count as 0.
    DynHandle bodyShape = kDynNoHandle;  ///< `kBodyShape` only.
};

/// Creates a volume, which takes part from the next update on; `kDynNoHandle` when the broad phase is full.
DynHandle DynVolumeCreate(DynHandle context, const DynVolumeDesc& desc);

/// Releases a volume. Its pairs vanish without being reported as deleted.
void DynVolumeDestroy(DynHandle volume);

enum class DynVolumeProperty : uint32_t { kCenter = 0, kExtents = 1 };

void DynVolumeSetVec(DynHandle volume, DynVolumeProperty property, const PhVec3& value);

/// Four switches, which all start on, and the settings of a grid. These must all be made before its first update;
/// later they are ignored, as they are by a broad phase without a grid.
enum class DynBroadPhaseProperty : uint32_t {
    kReportVolumeHandles = 0,  ///< Write `DynPairRecord::volume0` and `volume1`.
    kReportUserData = 1,       ///< Write `DynPairRecord::userData0` and `userData1`.
    kReportCreatedPairs = 2,
    kReportDeletedPairs = 3,
    kGridUpAxis = 8,      ///< Not divided. The grid's axes 0 and 1 follow it in the cycle x, y, z.
    kGridCellCount0 = 9,  ///< A power of two. A grid has at most 64 cells.
    kGridCellCount1 = 10,
    kGridExtent0 = 11,  ///< Float: the length of all cells together, after which the grid repeats.
    kGridExtent1 = 12,
};

void DynBroadPhaseSetInt(DynHandle context, DynBroadPhaseProperty property, uint32_t value);
void DynBroadPhaseSetFloat(DynHandle context, DynBroadPhaseProperty property, float value);

/// Two overlapping volumes, in no particular order. Volumes that merely touch overlap.
struct DynPairRecord {
    DynHandle volume0;
    DynHandle volume1;
    void* userData0;
    void* userData1;
};

enum class DynOverlapList : uint32_t { kCreated, kDeleted };

/// Counts the pairs that appeared, or disappeared, in the last broad-phase update.
uint32_t DynBroadPhaseGetOverlapCount(DynHandle context, DynOverlapList list);

/// Lists them. `records` must have room for the count.
void DynBroadPhaseGetOverlaps(DynHandle context, DynOverlapList list, DynPairRecord* records);

}  // namespace ph
