#pragma once

#include "physics/collision/LowContactMethod.h"
#include "physics/collision/LowGenericCache.h"
#include "physics/collision/convex/PolygonClipper.h"
#include "physics/collision/mesh/MeshScratch.h"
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
    LowArray<const HullEdge*> nearEdges[2];  ///< Of the two solids of a separating-axis test.
    PolygonClipper clipper;
    MeshScratch mesh;
    LowArray<LowContact> entryContacts;
    LowGenericCache ring{kRingSize};
};

}  // namespace ph
