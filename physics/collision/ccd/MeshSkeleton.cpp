/*
 * Turns selected mesh triangles into skeleton triangles, with the edges and vertices they need.
 * Each triangle asks the edge cache for its three edges, and a new edge asks the vertex cache for
 * its ends, so elements go in before those that name them. The caches live for one call, and their
 * indices hold because the skeleton only grows meanwhile.
 */
#include "physics/collision/ccd/MeshSkeleton.h"

#include "physics/foundation/containers/Hash.h"
#include "physics/mesh/topology/EdgeList.h"

namespace ph {
namespace {

/// Remembers where the mesh's latest edges or vertices went. One that it has forgotten is added again, which costs a
/// test but changes no result: the copy has the very same numbers.
class FeatureCache {
public:
    template <typename Add>
    uint32_t findOrAdd(uint32_t feature, const Add& add) {
        Slot& slot = slots[PhHashPair32(feature) % slots.size()];
        // A different feature in the same slot is simply overwritten. `add` may use another cache,
        // but must not use this one, or it could change the slot halfway.
        if (slot.feature != feature) slot = {feature, add()};
        return slot.index;
    }

private:
    struct Slot {
        // Marks an empty slot, so no real feature may have this number.
        uint32_t feature = UINT32_MAX;
        uint32_t index = 0;
    };

    std::array<Slot, 32> slots;
};

// The normal comes from the mesh's own faces, even if a neighbour is not listed or is skipped, so
// it does not depend on the selection. The edge needs at least one face.
PhVec3 normalOfEdge(const Spatial::MeshInterface& mesh, const EdgeList& edgeList, uint32_t edge) {
    const EdgeList::Edge& ends = edgeList.getEdges()[edge];
    const std::span<const uint32_t> faces = edgeList.getFacesOfEdge(edge);
    return computeEdgeNormal({mesh.vertices[ends.ref0], mesh.vertices[ends.ref1]}, mesh.GetTriangle(faces[0]),
                             faces.size() > 1 ? std::optional(mesh.GetTriangle(faces[1])) : std::nullopt);
}

}  // namespace

void buildMeshSkeleton(CCDPosedSkeleton& skeleton, const Spatial::MeshInterface& mesh, const EdgeList& edgeList,
                       std::span<const uint32_t> listed, const PhMat34& pose, const PhVec3& motion) {
    FeatureCache vertices;
    FeatureCache edges;
    const auto vertexFor = [&](uint32_t vertex) {
        return vertices.findOrAdd(vertex, [&] { return skeleton.addVertex(pose.transform(mesh.vertices[vertex])); });
    };
    const auto addEdge = [&](uint32_t edge) {
        const uint32_t from = vertexFor(edgeList.getEdges()[edge].ref0);
        const uint32_t to = vertexFor(edgeList.getEdges()[edge].ref1);
        return skeleton.addEdge(from, to, pose.rotate(normalOfEdge(mesh, edgeList, edge)));
    };

    // Taking the motion into the mesh's frame lets triangles be rejected before anything is
    // transformed. With no motion none is.
    const PhVec3 localMotion = pose.inverseRotate(motion);
    for (const uint32_t triangle : listed) {
        if (dot(mesh.GetTriangle(triangle).scaledNormal(), localMotion) > 0) continue;
        std::array<CCDEdgeRef, 3> refs;
        for (size_t k = 0; k < 3; ++k) {
            const uint32_t edge = edgeList.getFaceLinks(triangle)[k].edge;
            // An edge runs from `ref0` to `ref1`. If corner k is 7 and the edge is stored as 3-7,
            // it is reversed, and `getCorners` then starts it at 7 again.
            const bool reversed = mesh.triangles[triangle][k] != edgeList.getEdges()[edge].ref0;
            refs[k] = {edges.findOrAdd(edge, [&] { return addEdge(edge); }), reversed};
        }
        skeleton.addTriangle(refs);
    }
}

}  // namespace ph
