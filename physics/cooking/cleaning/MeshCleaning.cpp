#include "physics/cooking/cleaning/MeshCleaning.h"

#include <bit>

#include "physics/cooking/cleaning/GeoMeshBuilder2.h"
#include "physics/mesh/topology/EdgeList.h"

namespace ph {
namespace {

/// A different, all but equal point for every `copy` from 0.
PhVec3 nudged(PhVec3 point, uint32_t copy) {
    constexpr uint32_t kAxisPatterns = 7;
    const uint32_t axes = copy % kAxisPatterns + 1;
    const uint32_t bits = copy / kAxisPatterns + 1;
    for (int axis = 0; axis < 3; ++axis) {
        if ((axes >> axis & 1) != 0) point[axis] = std::bit_cast<float>(std::bit_cast<uint32_t>(point[axis]) ^ bits);
    }
    return point;
}

}  // namespace

std::optional<CleanMesh> consolidate(const IndexedMesh& source) {
    GeoMeshBuilder2 builder({.faceCount = static_cast<uint32_t>(source.triangles.size()),
                             .positions = source.vertices,
                             .options = MeshBuilderOption::kDropDegenerates});
    for (uint32_t index = 0; index < source.triangles.size(); ++index) {
        if (!builder.addFace({index, source.triangles[index]})) return std::nullopt;
    }
    std::optional<MeshBuilderResult> built = std::move(builder).build();
    if (!built) return std::nullopt;
    return CleanMesh{{std::move(built->positions.values), std::move(built->topology)}, std::move(built->faceRemap)};
}

void splitNonManifoldEdges(IndexedMesh& mesh) {
    const std::optional<EdgeList> list = EdgeList::Build(mesh.triangles);
    if (!list) return;
    for (uint32_t index = 0; index < list->getEdges().size(); ++index) {
        const EdgeList::Edge& edge = list->getEdges()[index];
        const std::span<const uint32_t> faces = list->getFacesOfEdge(index);
        for (uint32_t moved = 0; moved + 2 < faces.size(); ++moved) {
            if (moved % 2 == 0) {
                mesh.vertices.push_back(nudged(mesh.vertices[edge.ref0], moved / 2));
                mesh.vertices.push_back(nudged(mesh.vertices[edge.ref1], moved / 2));
            }
            const auto lastCopy = static_cast<uint32_t>(mesh.vertices.size() - 1);
            replaceIndex(mesh.triangles[faces[moved]], edge.ref0, lastCopy - 1);
            replaceIndex(mesh.triangles[faces[moved]], edge.ref1, lastCopy);
        }
    }
}

}  // namespace ph
