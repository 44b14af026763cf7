#pragma once

#include <bitset>

#include "physics/collision/ContactWriter.h"
#include "physics/collision/convex/LowConvexInterface.h"
#include "physics/collision/mesh/MeshScratch.h"
#include "physics/foundation/Float4.h"
#include "physics/mesh/convex/ConvexHull.h"

namespace ph {

/// A convex solid measured against the prism that stretches from a triangle straight back. All is in the solid's frame.
class TrianglePrism {
public:
    using VertexSet = std::bitset<kMaxHullVertices>;

    TrianglePrism(const CutTriangle& triangle, const LowConvexInterface& solid);

    /// Whether the triangle and the solid have a point in common.
    bool cutsSolid() const;

    /// Reports, with the triangle's normal, the corners of the piece of the solid that lies in the prism. Those on the
    /// walls in `seams` (bit k for edge k) are left out, since the piece goes on in the next prism. So are the solid's
    /// vertices in `reported`, to which the new ones are added.
    void addContacts(uint8_t seams, VertexSet& reported, ContactWriter& contacts) const;

private:
    /// The lanes of a point's distances: 0 to 2 from the walls on the edges, and then from the triangle's plane.
    static constexpr int kHeight = 3;

    void addEdgeCrossings(uint8_t seams, ContactWriter& contacts) const;
    void addTriangleVertices(uint8_t seams, ContactWriter& contacts) const;

    const CutTriangle& triangle;
    const LowConvexInterface& solid;
    Float4 distances[kMaxHullVertices];  ///< Of each vertex of the solid; positive outside the prism.
    Float4 least;
};

}  // namespace ph
