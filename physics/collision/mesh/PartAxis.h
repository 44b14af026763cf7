#pragma once

#include "physics/collision/convex/LowConvexInterface.h"
#include "physics/collision/mesh/MeshScratch.h"

namespace ph {

class RimRule;

/// The shortest way for a convex solid to leave a convex part of a mesh, in the solid's frame.
struct PartAxis {
    enum class Kind {
        kNone,          ///< Only the skins of two rims meet.
        kEachTriangle,  ///< There is no one direction: every triangle pushes along its own normal.
        kTriangle,
        kPolygon,
        kEdges,
    };

    Kind kind = Kind::kEachTriangle;
    PhVec3 direction{};
    float depth = kMaxFloat;
    uint32_t polygon = 0;   ///< The solid's polygon that meets the part, unless a triangle gives the direction.
    bool isDetour = false;  ///< The solid came in some other way, before the last step.
};

/// Tries the normals of the triangles, those of the solid's polygons, and the axes across the solid's edges and the
/// part's `edgeDirections`, in that order of preference. The last are those of active edges that pass through the
/// solid. `closeness` is that of the contact method, `former` the solid's pose before the last step: a solid that
/// slides fast over a floor is soon deeper in a wall than it is high, but has not come in from below.
PartAxis findPartAxis(const LowConvexInterface& solid, std::span<const CutTriangle> part,
                      std::span<const PhVec3> edgeDirections, float closeness, const RimRule& rim,
                      const PhMat34& former, VertexStamps& stamps);

/// How far the solid has to move along a direction to leave the part.
float measurePartDepth(const LowConvexInterface& solid, std::span<const CutTriangle> part, const PhVec3& direction,
                       VertexStamps& stamps);

/// Appends a unit vector unless the list has one that is nearly parallel to it.
void LowAddUniqueDirection(LowArray<PhVec3>& directions, const PhVec3& direction);

}  // namespace ph
