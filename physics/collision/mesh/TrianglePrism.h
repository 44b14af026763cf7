#pragma once

#include <array>

#include "physics/collision/convex/LowConvexInterface.h"
#include "physics/collision/mesh/MeshScratch.h"
#include "physics/foundation/FunctionRef.h"
#include "physics/foundation/math/Float4.h"
#include "physics/mesh/convex/ConvexHull.h"

namespace ph {

/// A convex solid measured against the prism that stretches from a triangle straight back. All is in the solid's frame.
class TrianglePrism {
public:
    /// How high over a triangle each of the solid's vertices was visited, or `kMaxFloat`.
    using VertexHeights = std::array<float, kMaxHullVertices>;
    using Visitor = FunctionRef<void(const PhVec3& point, float separation)>;

    /// Bit k stands for the wall on the edge from the triangle's vertex k to the next.
    using Walls = uint8_t;
    static constexpr Walls kAllWalls = 7;

    /// `closeness` is that of the contact method.
    TrianglePrism(const CutTriangle& triangle, const LowConvexInterface& solid, float closeness);

    /// Whether the triangle and the solid have a point in common.
    bool cutsSolid() const;

    /// Triangles whose normals have a greater cosine form a smooth surface.
    static constexpr float kSmoothCosine = 0.99f;

    /// Visits the corners of the piece of the solid that lies in the prism: the solid's vertices, except those that it
    /// has `visited` as deep or deeper, and the corners on `walls`. Returns those of `walls` that the solid reaches.
    /// The other walls lean outward, far enough to close the gap to the next prism under a smooth hollow.
    Walls forEachCorner(Walls walls, VertexHeights& visited, Visitor visit) const;

    /// How far the solid has to move along the triangle's normal to leave the prism.
    float measureDepth() const;

private:
    bool holdsVertex(size_t vertex, Walls uprightWalls) const;

    /// Returns all walls whose planes the solid crosses behind the triangle.
    Walls visitEdgeCrossings(Walls walls, Visitor visit) const;
    void visitTriangleVertex(int k, Visitor visit) const;

    const CutTriangle& triangle;
    const LowConvexInterface& solid;
    const float tolerance;  ///< Of the height at which the solid meets two triangles of a smooth surface.
    const float leanDepth;  ///< Deeper than this the walls stop leaning, or they would reach under a ridge's far side.
    Float4 wallScales;      ///< Distances from a wall are stretched by about the length of its edge.

    /// For each vertex of the solid its distances from the three walls and from the triangle, positive outside the
    /// prism, and a bit for each of the four that it is outside of.
    Float4 distances[kMaxHullVertices];
    uint8_t outside[kMaxHullVertices];
};

}  // namespace ph
