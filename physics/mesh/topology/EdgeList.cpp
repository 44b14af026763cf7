/*
 * Finds the distinct edges of a triangle list by sorting all triangle sides by their vertices, so
 * that equal sides become neighbours. Edges are numbered in that order; `facesByEdges` holds their
 * faces one edge after another, and `firstFace` tells where each edge's run begins. If vertices
 * are given, a second stage marks the active edges from the fold between their two faces and
 * copies the marks into the links of the faces.
 */
#include "physics/mesh/topology/EdgeList.h"

#include "physics/foundation/Report.h"
#include "physics/geo/RadixSorter.h"
#include "physics/geo/TriangleGeometry.h"

namespace ph {

// The edge must have at least two faces. The rise is negative when the first face's vertex off the
// edge lies below the second face's plane, which means that the edge is convex.
Fold EdgeList::getFold(uint32_t edge, std::span<const TriangleIndices> triangles, std::span<const PhVec3> vertices,
                       std::span<const PhPlane> planes) const {
    const std::span<const uint32_t> faces = getFacesOfEdge(edge);
    const PhVec3& secondNormal = planes[faces[1]].normal;
    const PhVec3& farVertex = vertices[oppositeVertex(triangles[faces[0]], edges[edge])];
    return {planes[faces[0]].normal, secondNormal, dot(secondNormal, farVertex - vertices[triangles[faces[1]][0]])};
}

std::optional<EdgeList> EdgeList::Build(std::span<const TriangleIndices> triangles, std::span<const PhVec3> vertices,
                                        float activeAngle) {
    if (triangles.empty()) {
        PhReportAssertFailure("EdgeList::CreateFacesToEdges: null parameter!");
        return std::nullopt;
    }
    EdgeList list;
    list.CreateFacesToEdges(triangles);
    if (!vertices.empty())
        list.ComputeActiveEdges(triangles, vertices, ComputeTrianglePlanes(triangles, vertices), activeAngle);
    return list;
}

void EdgeList::CreateFacesToEdges(std::span<const TriangleIndices> triangles) {
    // Side 3f + k is edge k of face f. Sorted by their vertices, the sides of one edge lie together, in face order.
    GeoScratch<uint32_t> smaller(3 * triangles.size());
    GeoScratch<uint32_t> larger(smaller.size());
    for (size_t face = 0; face < triangles.size(); ++face) {
        for (size_t k = 0; k < 3; ++k) {
            smaller[3 * face + k] = std::min(triangles[face][k], triangles[face][(k + 1) % 3]);
            larger[3 * face + k] = std::max(triangles[face][k], triangles[face][(k + 1) % 3]);
        }
    }
    GeoRadixSorter sorter;
    // The less significant key is sorted first, and the second sort keeps its order among equal
    // smaller vertices. Sides (1,4), (1,2), (0,9) end up as (0,9), (1,2), (1,4).
    sorter.Sort(larger);

    faceLinks.resize(triangles.size());
    facesByEdges.reserve(smaller.size());
    for (const uint32_t side : sorter.Sort(smaller)) {
        const Edge edge{smaller[side], larger[side]};
        if (edges.empty() || edges.back() != edge) {
            edges.push_back(edge);
            firstFace.push_back(static_cast<uint32_t>(facesByEdges.size()));
        }
        faceLinks[side / 3][side % 3].edge = static_cast<uint32_t>(edges.size() - 1);
        facesByEdges.push_back(side / 3);
    }
    // Closes the last edge's run. Triangles {0, 1, 2} and {2, 1, 3} have five edges and give 0, 1,
    // 2, 4, 5, 6, where edge 1-2 has the run from 2 to 4.
    firstFace.push_back(static_cast<uint32_t>(facesByEdges.size()));
}

// `permutation[face]` is the former number of the new face, and must name every face once, or the
// runs in `facesByEdges` would spill over. Edges keep their numbers and run lengths. As faces are
// visited in rising order, each run stays sorted by face.
void EdgeList::reorderFaces(std::span<const uint32_t> permutation) {
    const GeoContainer<FaceLinks> former = std::move(faceLinks);
    faceLinks.clear();
    GeoScratch<uint32_t> nextPlace(firstFace.begin(), firstFace.end());
    for (uint32_t face = 0; face < permutation.size(); ++face) {
        faceLinks.push_back(former[permutation[face]]);
        for (const Link link : faceLinks.back()) facesByEdges[nextPlace[link.edge]++] = face;
    }
}

void EdgeList::ComputeActiveEdges(std::span<const TriangleIndices> triangles, std::span<const PhVec3> vertices,
                                  std::span<const PhPlane> planes, float angle) {
    const auto isActive = [&](uint32_t edge) {
        const size_t faceCount = getFacesOfEdge(edge).size();
        // A boundary edge is active, one with three or more faces is not. Only two faces make a
        // fold that can be measured.
        if (faceCount != 2) return faceCount == 1;
        const Fold fold = getFold(edge, triangles, vertices, planes);
        return fold.rise < 0 && fold.isSharperThan(angle);
    };

    GeoScratch<uint8_t> activeVertices(vertices.size());
    for (uint32_t index = 0; index < edges.size(); ++index) {
        Edge& edge = edges[index];
        edge.active = isActive(index);
        if (edge.active) activeVertices[edge.ref0] = activeVertices[edge.ref1] = true;
    }
    // Needs its own pass, because a vertex is active if any edge at it is, which is known only
    // after all edges have been judged.
    for (size_t face = 0; face < triangles.size(); ++face) {
        for (size_t k = 0; k < 3; ++k) {
            Link& link = faceLinks[face][k];
            link.edgeActive = edges[link.edge].active;
            link.vertexActive = activeVertices[triangles[face][k]];
        }
    }
}

}  // namespace ph
