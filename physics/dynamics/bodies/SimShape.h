#pragma once

#include <memory>

#include "physics/collision/heightfield/LowHeightField.h"
#include "physics/dynamics/DynShape.h"
#include "physics/dynamics/broadphase/SimVolumeSet.h"
#include "physics/dynamics/context/SimObject.h"

namespace ph {

/// An axis-aligned box by its centre and half sizes.
struct SimBounds {
    PhVec3 center;
    PhVec3 extents;
};

/// Geometry without a place. Body shapes put it somewhere.
class SimShape : public SimObject<DynObjectType::kShape> {
public:
    using SimObject::SimObject;

    /// False for a height field that is missing or cannot be copied.
    bool init(const DynShapeDesc& desc);
    /// Before the shape goes back to its pool, where it is not destroyed.
    void release() { heightField.reset(); }

    const LowGeometry& getGeometry() const { return geometry; }
    SimStamp getStamp() const { return stamp; }

    /// For changing the geometry: has the bounds and the contacts that depend on it refreshed.
    LowGeometry& editGeometry();

    /// For a change that cannot move the bounds: has only the contacts refreshed.
    LowGeometry& editSurface();

    // The same two for the height field of a shape that is one.
    bool isHeightField() const { return heightField != nullptr; }
    LowHeightField& editHeightField();
    LowHeightField& editHeightFieldSurface();

    /// The tight world bounds of the shape at `pose`. Those of a plane are merely very large.
    SimBounds computeBounds(const PhMat34& pose) const;

    SimVolumeSet volumes;

private:
    LowGeometry geometry;
    std::unique_ptr<LowHeightField> heightField;  ///< What `geometry` points to.
    SimStamp stamp = 0;
};

}  // namespace ph
