#pragma once

// Low-level shapes (geometry without a place) and body shapes (a shape placed on an atom or in the world).

#include <cstdint>

#include "physics/collision/LowGeometry.h"
#include "physics/dynamics/DynAtom.h"
#include "physics/dynamics/DynHandle.h"
#include "physics/foundation/math/Pose.h"

namespace ph {

class HeightField;

/// A plane's normal and a capsule's segment lie along the local x axis. A height field is copied, but not its samples.
struct DynShapeDesc {
    LowGeometry geometry{};
};

struct DynBodyShapeDesc {
    DynHandle atom = kDynNoHandle;  ///< None for static geometry.
    DynHandle shape = kDynNoHandle;
    PhPose localPose{};  ///< In the atom's frame, or in the world without an atom.
};

DynHandle DynShapeCreate(DynHandle context, const DynShapeDesc& desc);
DynHandle DynShapeCreate(DynHandle context, const DynBodyShapeDesc& desc);

/// Releases a shape or a body shape. Whatever refers to it (body shapes; volumes and managers) must be gone.
void DynShapeDestroy(DynHandle shape);

enum class DynShapeFloat : uint32_t {
    kRadius = 0,
    kHalfHeight = 1,
    // Of a height field:
    kRowScale = 10,
    kColumnScale = 11,
    kHeightScale = 12,
    kVerticalExtent = 13,
    kThickness = 14,
    kConvexEdgeThreshold = 15,
};

enum class DynShapeVec : uint32_t { kHalfExtents = 1 };

enum class DynShapeInt : uint32_t {
    // Of a height field:
    kRows = 6,
    kColumns = 7,
    kSampleStride = 8,
    kHeightFieldFlags = 16,
    kHoleMaterial = 17,
    // Of a convex or triangle mesh:
    kMeshFlag = 18,
};

void DynShapeSetFloat(DynHandle shape, DynShapeFloat property, float value);
void DynShapeSetVec(DynHandle shape, DynShapeVec property, const PhVec3& value);
void DynShapeSetInt(DynHandle shape, DynShapeInt property, uint32_t value);

/// Gives a convex or triangle mesh shape another mesh of its kind. Its contact managers must be made anew.
void DynShapeSetMesh(DynHandle shape, const LowGeometry& mesh);

/// Gives a height-field shape other samples, or tells it that they have changed.
void DynShapeSetHeightGrid(DynHandle shape, const HeightField& field);

/// `kMass` if only the atom's frame has moved, and the shape is where it was.
void DynBodyShapeSetPose(DynHandle bodyShape, const PhPose& localPose, DynShift shift = DynShift::kBody);

}  // namespace ph
