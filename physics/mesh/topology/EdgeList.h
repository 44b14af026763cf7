#pragma once

#include <optional>
#include <span>

#include "physics/foundation/math/Primitives.h"
#include "physics/geo/GeoContainer.h"

namespace ph {

/// The angle, in radians, by which the faces at a convex edge must differ for it to be a feature of the mesh.
inline constexpr float kActiveEdgeAngle = 0.1f;

/// How the two triangles of an edge meet.
struct Fold {
    PhVec3 firstNormal;
    PhVec3 secondNormal;
    float rise;  ///< Of the first triangle's far vertex over the second's plane: negative at a convex edge.

    /// Whether the normals are more than `angle` radians apart. The chord between them tells that precisely even for
    /// small angles, where their dot product does not.
    bool isSharperThan(float angle) const {
        return distanceSquared(firstNormal, secondNormal) > square(2 * std::sin(angle / 2));
    }
};

/// The distinct edges of a triangle list, the edges of each triangle and the triangles of each edge.
///
/// An edge is *active* when something can hit it before it hits a face: it lies on the boundary, or is convex by more
/// than an angle. A vertex is active when one of its edges is.
class EdgeList {
public:
    struct Edge {
        uint32_t ref0;  ///< The smaller vertex index.
        uint32_t ref1;
        bool active = false;

        bool operator==(const Edge&) const = default;
    };

    /// Link k of a triangle tells of its vertex k and of the edge from there to the next vertex.
    struct Link {
        uint32_t edge : 30;
        uint32_t vertexActive : 1;
        uint32_t edgeActive : 1;
    };
    using FaceLinks = std::array<Link, 3>;

    /// Without vertices nothing is active. Nothing, with a report, when there are no triangles.
    static std::optional<EdgeList> Build(std::span<const TriangleIndices> triangles,
                                         std::span<const PhVec3> vertices = {}, float activeAngle = kActiveEdgeAngle);

    /// Ascending by `ref0`, then by `ref1`.
    std::span<const Edge> getEdges() const { return edges; }
    const FaceLinks& getFaceLinks(uint32_t face) const { return faceLinks[face]; }

    /// Ascending.
    std::span<const uint32_t> getFacesOfEdge(uint32_t edge) const {
        return std::span(facesByEdges).subspan(firstFace[edge], firstFace[edge + 1] - firstFace[edge]);
    }

    /// Whether no edge has more than two triangles.
    bool isManifold() const {
        for (size_t edge = 0; edge < edges.size(); ++edge) {
            if (firstFace[edge + 1] - firstFace[edge] > 2) return false;
        }
        return true;
    }

    /// The edge must have two triangles or more; the arrays are those that the list was built from.
    Fold getFold(uint32_t edge, std::span<const TriangleIndices> triangles, std::span<const PhVec3> vertices,
                 std::span<const PhPlane> planes) const;

    /// Follows the triangles to a new order, in which the k-th is the former `permutation[k]`.
    void reorderFaces(std::span<const uint32_t> permutation);
    void ComputeActiveEdges(std::span<const TriangleIndices> triangles, std::span<const PhVec3> vertices,
                            std::span<const PhPlane> planes, float angle = kActiveEdgeAngle);

private:
    void CreateFacesToEdges(std::span<const TriangleIndices> triangles);

    GeoContainer<Edge> edges;
    GeoContainer<FaceLinks> faceLinks;
    GeoContainer<uint32_t> facesByEdges;
    GeoContainer<uint32_t> firstFace;  ///< Where each edge's faces start in `facesByEdges`, and then where they end.
};

/// The vertex of a triangle that is not on one of its edges.
inline uint32_t oppositeVertex(const TriangleIndices& triangle, const EdgeList::Edge& edge) {
    return triangle[0] ^ triangle[1] ^ triangle[2] ^ edge.ref0 ^ edge.ref1;
}

}  // namespace ph
