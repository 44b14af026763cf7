#pragma once

#include "physics/foundation/LowMemory.h"
#include "physics/foundation/math/Primitives.h"
#include "physics/geo/Distance.h"

namespace ph {

/// A triangle within the radius of a sphere or capsule.
struct NearTriangle {
    uint32_t index;
    PhTriangle shape;
    TriangleDistance closest;
};

/// A triangle that cuts a convex solid, in the solid's frame.
struct CutTriangle {
    uint32_t index;
    PhTriangle shape;
    PhPlane plane;
    uint16_t convexPart = 0;
    uint16_t flatPart = 0;
    bool pushes = true;  ///< Not if the solid is behind it.
};

/// One end of an active edge of a mesh that passes through a convex solid.
struct SharpEdge {
    uint32_t end;      ///< A vertex.
    PhVec3 direction;  ///< Of length 1, in the solid's frame.
};

/// A way in which some of the triangles that cut a solid face.
struct Facing {
    std::array<int, 3> direction;  ///< Rounded.
    float height;                  ///< The most that `ConvexOnMesh::eye` lies above one of them.
    PhVec3 normal;                 ///< Of that one.
};

/// An edge of a triangle, in the direction of its winding.
struct DirectedEdge {
    std::array<uint32_t, 2> vertices;
    const CutTriangle* triangle;
};

/// The lists that the contact methods of triangle meshes fill during one call. They only grow.
struct MeshScratch {
    LowArray<uint32_t> candidates;
    LowArray<NearTriangle> nearTriangles;
    LowArray<PhTriangle> nearby;  ///< All that the solid's bounds touch, in its frame.
    LowArray<CutTriangle> cutTriangles;
    LowArray<SharpEdge> sharpEdges;  ///< Sorted by `end`.
    LowArray<Facing> facings;
    LowArray<PhVec3> feet;  ///< The solid's corners, put down onto the plane of one triangle.
    LowArray<PhVec3> edgeDirections;
    LowArray<const CutTriangle*> floors;  ///< Those of `cutTriangles` that the solid lies on.
    LowArray<const CutTriangle*> faces;   ///< Those that push along their own normals.
    LowArray<DirectedEdge> faceEdges;
};

}  // namespace ph
