#include "physics/cooking/cleaning/MeshCleaning.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numeric>

#include "physics/cooking/cleaning/GeoMeshBuilder2.h"
#include "physics/geo/RadixSorter.h"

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

/// Moves surfaces that meet in an edge with more than two triangles to vertices of their own, without tearing any of
/// them. They are the two sides of a sheet, say, or the tops and the sides of blocks that stand side by side.
class SurfaceSeparator {
public:
    explicit SurfaceSeparator(IndexedMesh& crowdedMesh) : mesh(crowdedMesh), parents(3 * mesh.triangles.size()) {
        std::iota(parents.begin(), parents.end(), 0);
    }

    void separate(const EdgeList& edges) {
        GeoScratch<uint8_t> isCrowded(mesh.vertices.size());
        GeoScratch<uint32_t> faces;
        for (uint32_t index = 0; index < edges.getEdges().size(); ++index) {
            const EdgeList::Edge& edge = edges.getEdges()[index];
            const std::span<const uint32_t> found = edges.getFacesOfEdge(index);
            faces.assign(found.begin(), found.end());
            if (faces.size() > 2) isCrowded[edge.ref0] = isCrowded[edge.ref1] = true;
            for (std::span<uint32_t> rest = faces; rest.size() > 1; rest = rest.subspan(2)) joinTwo(rest, edge);
        }
        giveVertices(isCrowded);
    }

private:
    static constexpr float kUnlike = -2;  ///< For two that face different sides.

    /// Puts those first that go on straightest across the edge, so that nothing catches there.
    void joinTwo(std::span<uint32_t> faces, const EdgeList::Edge& edge) {
        constexpr size_t kMostCompared = 16;
        const size_t count = std::min(faces.size(), kMostCompared);
        std::pair<size_t, size_t> best{0, 1};
        float straightest = kUnlike;
        for (size_t i = 0; i < count; ++i) {
            for (size_t j = i + 1; j < count; ++j) {
                const float found = straightnessOf(faces[i], faces[j], edge);
                if (found <= straightest) continue;
                straightest = found;
                best = {i, j};
            }
        }
        std::swap(faces[0], faces[best.first]);
        std::swap(faces[1], faces[best.second]);
        // Two that lie back to back are no surface that goes on.
        constexpr float kFold = 0.01f;
        if (std::fabs(straightest + 1) < kFold) return;
        for (const uint32_t vertex : {edge.ref0, edge.ref1})
            parents[findGroup(cornerAt(faces[0], vertex))] = findGroup(cornerAt(faces[1], vertex));
    }

    /// The cosine of the bend between two triangles that face the same side.
    float straightnessOf(uint32_t a, uint32_t b, const EdgeList::Edge& edge) const {
        const auto runsForward = [&](uint32_t face) {
            return mesh.triangles[face][(cornerAt(face, edge.ref0) + 1) % 3] == edge.ref1;
        };
        if (runsForward(a) == runsForward(b)) return kUnlike;
        return dot(mesh.getTriangle(a).unitNormal(), mesh.getTriangle(b).unitNormal());
    }

    /// The last group at each vertex keeps it.
    void giveVertices(std::span<const uint8_t> isCrowded) {
        constexpr uint32_t kNone = UINT32_MAX;
        GeoScratch<uint32_t> keepers(isCrowded.size(), kNone);
        GeoScratch<uint32_t> copyCounts(isCrowded.size());
        GeoScratch<uint32_t> copies(parents.size(), kNone);
        for (auto corner = static_cast<uint32_t>(parents.size()); corner-- > 0;) {
            uint32_t& vertex = mesh.triangles[corner / 3][corner % 3];
            if (!isCrowded[vertex]) continue;
            const uint32_t group = findGroup(corner);
            if (keepers[vertex] == kNone) keepers[vertex] = group;
            if (keepers[vertex] == group) continue;
            if (copies[group] == kNone) {
                copies[group] = static_cast<uint32_t>(mesh.vertices.size());
                mesh.vertices.push_back(nudged(mesh.vertices[vertex], copyCounts[vertex]++));
            }
            vertex = copies[group];
        }
    }

    uint32_t cornerAt(uint32_t face, uint32_t vertex) const {
        const TriangleIndices& corners = mesh.triangles[face];
        return static_cast<uint32_t>(3 * face + (std::ranges::find(corners, vertex) - corners.begin()));
    }

    uint32_t findGroup(uint32_t corner) {
        while (parents[corner] != corner) corner = parents[corner] = parents[parents[corner]];
        return corner;
    }

    IndexedMesh& mesh;
    GeoScratch<uint32_t> parents;  ///< Of each corner, in the tree of those that are to share a vertex.
};

}  // namespace

void joinCorners(IndexedMesh& mesh) {
    constexpr float kRounding = 1e-6f;
    float largest = 0;
    for (size_t index = 0; index < mesh.triangles.size(); ++index) {
        for (const PhVec3& corner : mesh.getTriangle(index).verts) largest = std::max(largest, corner.length());
    }
    const float tolerance = kRounding * largest;

    // Along a slanting line, few are near each other that are not so in space.
    const PhVec3 line(0.3719f, 0.5241f, 0.7662f);
    GeoScratch<float> places(mesh.vertices.size());
    std::ranges::transform(mesh.vertices, places.begin(), [&](const PhVec3& vertex) { return dot(vertex, line); });
    GeoScratch<uint32_t> kept;
    size_t firstNear = 0;
    GeoRadixSorter sorter;
    for (const uint32_t index : sorter.SortFloats(places)) {
        PhVec3& vertex = mesh.vertices[index];
        while (firstNear < kept.size() && places[kept[firstNear]] < places[index] - 2 * tolerance) ++firstNear;
        const auto twin = std::find_if(kept.begin() + firstNear, kept.end(), [&](uint32_t other) {
            return distanceSquared(mesh.vertices[other], vertex) <= square(tolerance);
        });
        if (twin != kept.end()) {
            vertex = mesh.vertices[*twin];
        } else {
            kept.push_back(index);
        }
    }
}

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

EdgeList splitNonManifoldEdges(IndexedMesh& mesh, EdgeList list) {
    if (list.isManifold()) return list;
    SurfaceSeparator(mesh).separate(list);

    // A surface may also meet itself.
    list = *EdgeList::Build(mesh.triangles);
    if (list.isManifold()) return list;
    for (uint32_t index = 0; index < list.getEdges().size(); ++index) {
        const EdgeList::Edge& edge = list.getEdges()[index];
        const std::span<const uint32_t> faces = list.getFacesOfEdge(index);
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
    return *EdgeList::Build(mesh.triangles);
}

}  // namespace ph
