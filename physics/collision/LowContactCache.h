#pragma once

#include "physics/collision/LowGenericCache.h"
#include "physics/mesh/convex/VertexStamps.h"
#include "physics/spatial/VolumeCollider.h"

namespace ph {

/// The scratch memory of the contact methods. Every narrow-phase thread owns one and shares it with nobody.
struct LowContactCache {
    static constexpr size_t kRingSize = 65536;

    Spatial::SphereCollider sphereCollider;
    Spatial::LSSCollider capsuleCollider;
    Spatial::OBBCollider boxCollider;
    Spatial::PlanesCollider planesCollider;
    VertexStamps vertexStamps;
    LowArray<PhVec3> edgeDirections[2];  ///< Of the two shapes of a separating-axis test.
    LowGenericCache ring{kRingSize};
};

}  // namespace ph
