#pragma once

#include "physics/foundation/containers/FixedList.h"
#include "physics/mesh/convex/ConvexHull.h"

namespace ph {

/// The vertices of a hull, taken into another frame once for all of its edges.
class PlacedVertices : public FixedList<PhVec3, kMaxHullVertices> {
public:
    PlacedVertices(const Polyhedron& hull, const PhMat34& pose) {
        for (const PhVec3& vertex : hull.vertices) push_back(pose.transform(vertex));
    }

    PhSegment segmentOf(const HullEdge& edge) const { return {(*this)[edge.vertices[0]], (*this)[edge.vertices[1]]}; }
};

}  // namespace ph
