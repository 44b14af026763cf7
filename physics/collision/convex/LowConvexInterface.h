#pragma once

#include <optional>

#include "physics/mesh/convex/Polyhedron.h"

namespace ph {

class ConvexMesh;
class VertexStamps;

/// Narrows a range of a line's parameter t to where `height + t * slope <= 0`.
inline void clipBehindPlane(Projection& range, float height, float slope) {
    if (slope > 0) {
        range.max = std::min(range.max, -height / slope);
    } else if (slope < 0) {
        range.min = std::max(range.min, -height / slope);
    } else if (height > 0) {
        range = {kMaxFloat, -kMaxFloat};
    }
}

/// Whether an axis should replace one that gives steadier contacts: a tie must not flicker with rounding. `closeness`
/// is that of the contact method.
constexpr bool isClearlyShallower(float depth, float preferredDepth, float closeness) {
    return depth < preferredDepth - closeness / 500;
}

/// The first polygon that has the point in front of it, trying `hint` before the others. Without any, the nearest.
uint32_t findFacingPolygon(const Polyhedron& hull, const PhVec3& point, uint32_t hint);

/// A box or a cooked hull as the routines for convex solids see it: a view that a method builds on its stack.
/// Points and directions are in the solid's own frame, unless a pose comes with them.
class LowConvexInterface : public Polyhedron {
public:
    LowConvexInterface(const LowConvexInterface&) = delete;
    LowConvexInterface& operator=(const LowConvexInterface&) = delete;

    const PhBounds3& getLocalBounds() const { return bounds; }
    float getSize() const { return bounds.extents().length(); }

    /// The solid's shadow on an axis of any length. `stamps` belongs to the calling thread.
    Projection project(const PhVec3& axis, VertexStamps& stamps) const;

    /// The shadow of the solid, placed at `pose`, on a world axis.
    Projection project(const PhVec3& axis, const PhMat34& pose, VertexStamps& stamps) const;

    /// The tight bounds of the solid placed at `pose`.
    PhBounds3 computeBounds(const PhMat34& pose, VertexStamps& stamps) const;

    /// The first of the vertices that lie farthest along `direction`.
    uint32_t findSupportVertex(const PhVec3& direction) const;

    /// The polygon with which the solid would lie on a plane that it meets moving along the unit vector `direction`.
    /// It always has a corner that lies farthest that way.
    uint32_t selectPolygon(const PhVec3& direction) const;

    /// The parameters, within `range`, of the stretch of a line that lies in the solid; empty when there is none.
    /// `margin` moves the polygons outward.
    Projection clipLine(const PhRay& line, Projection range, float margin = 0) const;

    bool touches(const PhSegment& segment, float margin = 0) const;

    /// The unit vector that points out of an edge at right angles to `direction`, if the edge is on the solid's outline
    /// as seen along that. Only such an edge can be the first to meet another one that runs along `direction`.
    std::optional<PhVec3> outlineNormal(const HullEdge& edge, const PhVec3& direction) const;

    /// The one of an edge's two polygons that faces `direction` better.
    uint32_t selectPolygonAt(const HullEdge& edge, const PhVec3& direction) const;

protected:
    LowConvexInterface(const Polyhedron& polyhedron, const PhBounds3& localBounds, const ConvexMesh* cookedMesh)
        : Polyhedron(polyhedron), bounds(localBounds), mesh(cookedMesh) {}

private:
    PhBounds3 bounds;
    const ConvexMesh* mesh;  ///< Null for a box.
};

/// A box around the origin. Its vertices are numbered as those of `PhBox::corners`, and its polygons face
/// -z, +x, +z, -x, +y and -y.
class LowConvexBox : public LowConvexInterface {
public:
    explicit LowConvexBox(const PhVec3& halfExtents);

private:
    std::array<PhVec3, 8> corners;
    std::array<HullPolygon, 6> faces;
};

class LowConvexMeshHL : public LowConvexInterface {
public:
    explicit LowConvexMeshHL(const ConvexMesh& cookedMesh);
};

}  // namespace ph
