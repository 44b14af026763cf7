/*
 * Links each triangle to its neighbours across its edges, using the faces that an `EdgeList`
 * gathers for each edge. The edge list is temporary; only the links are kept.
 */
#include "physics/mesh/topology/Adjacencies.h"

#include "physics/foundation/Report.h"
#include "physics/geo/TriangleGeometry.h"

namespace ph {

std::optional<Adjacencies> Adjacencies::CreateDatabase(std::span<const TriangleIndices> triangles,
                                                       std::span<const PhVec3> vertices, float activeAngle) {
    if (triangles.empty()) return std::nullopt;
    // `Build` returns nothing only for an empty list, which is ruled out above.
    const EdgeList list = *EdgeList::Build(triangles, vertices, activeAngle);

    Adjacencies database;
    database.faceLinks.resize(triangles.size());
    for (uint32_t index = 0; index < list.getEdges().size(); ++index) {
        const std::span<const uint32_t> faces = list.getFacesOfEdge(index);
        if (faces.size() > 2) {
            PhReportAssertFailure("!\"Adjacencies: found non-manifold mesh!\"");
            PhReportAssertFailure("Adjacencies::CreateDatabase: can't work on non-manifold meshes.");
            return std::nullopt;
        }
        // An edge with one face keeps the default link, which has no neighbour and is active.
        if (faces.size() == 2) database.UpdateLink(triangles, faces[0], faces[1], list.getEdges()[index]);
    }
    return database;
}

// For a = {0, 1, 2} and b = {2, 1, 3}, edge 1-2 is slot 2 in a and slot 0 in b, so each link
// stores the other's slot.
void Adjacencies::UpdateLink(std::span<const TriangleIndices> triangles, uint32_t a, uint32_t b,
                             const EdgeList::Edge& edge) {
    const auto slotInA = static_cast<uint32_t>(*edgeSlot(triangles[a], edge.ref0, edge.ref1));
    const auto slotInB = static_cast<uint32_t>(*edgeSlot(triangles[b], edge.ref0, edge.ref1));
    faceLinks[a][slotInA] = {b, edge.active, slotInB};
    faceLinks[b][slotInB] = {a, edge.active, slotInA};
}

}  // namespace ph
