#include "physics/cooking/cleaning/BuriedSurfaces.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace ph {
namespace {

/// In radians. Triangles of an edge that are closer lie on each other, and a bend that is less is none.
constexpr float kSameAngle = 1e-3f;

/// A triangle of an edge, seen along it.
struct Blade {
    uint32_t face;
    float angle;
    bool facesForward;       ///< Toward greater angles.
    uint32_t firstFace = 0;  ///< Of those at this angle.
    bool isBacked = false;   ///< Others lie on it, as many to one side as to the other.
    int depth = 0;           ///< How many solids one is in right before it, more than at the smallest angle.
};

/// Tells how solid the space around an edge is. The triangles must go all the way around it.
class EdgeSurroundings {
public:
    EdgeSurroundings(const IndexedMesh& mesh, const EdgeList::Edge& edge, std::span<const uint32_t> faces,
                     GeoScratch<Blade>& scratch)
        : blades(scratch) {
        const PhVec3 start = mesh.vertices[edge.ref0];
        const PhVec3 along = (mesh.vertices[edge.ref1] - start).unit();
        PhVec3 axis;
        blades.clear();
        for (const uint32_t face : faces) {
            const TriangleIndices& corners = mesh.triangles[face];
            const PhVec3 arm = mesh.vertices[oppositeVertex(corners, edge)] - start;
            if (blades.empty()) axis = (arm - along * dot(arm, along)).unit();
            const float angle = std::atan2(dot(cross(along, axis), arm), dot(axis, arm));
            const auto first = std::ranges::find(corners, edge.ref0) - corners.begin();
            blades.push_back({.face = face,
                              .angle = angle > kPi - kSameAngle ? angle - 2 * kPi : angle,
                              .facesForward = corners[(first + 1) % 3] == edge.ref1});
        }
        std::ranges::sort(blades, {}, &Blade::angle);
        for (size_t first = 0; first < blades.size();) first = passBladesFrom(first);
    }

    std::span<const Blade> getBlades() const { return blades; }

    /// Whether the edge only divides one surface, or is somewhere inside a solid.
    bool isSeam() const { return !isRim() && (blades.size() == 2 ? isFlat() : leastDepth == greatestDepth); }
    /// Whether nothing can touch the triangle here.
    bool isBuried(const Blade& blade) const { return !isRim() && blade.isBacked && blade.depth > leastDepth; }

private:
    /// Whether a surface ends here: its sides are not even, or nothing goes on at another angle.
    bool isRim() const { return depth != 0 || blades.back().angle - blades.front().angle <= kSameAngle; }
    bool isFlat() const { return std::fabs(blades[1].angle - blades[0].angle - kPi) <= kSameAngle; }

    /// Passes those of one angle, and returns the first of the next.
    size_t passBladesFrom(size_t first) {
        const int depthBefore = depth;
        int count[2] = {0, 0};
        size_t end = first;
        for (; end < blades.size() && blades[end].angle <= blades[first].angle + kSameAngle; ++end)
            ++count[blades[end].facesForward];
        // Passing a triangle from behind leads out of a solid.
        depth += count[false] - count[true];
        leastDepth = std::min(leastDepth, depth);
        greatestDepth = std::max(greatestDepth, depth);
        for (size_t i = first; i < end; ++i) {
            blades[i].depth = blades[i].facesForward ? depth : depthBefore;
            blades[i].firstFace = blades[first].face;
            blades[i].isBacked = count[false] == count[true];
        }
        return end;
    }

    GeoScratch<Blade>& blades;
    int depth = 0;
    int leastDepth = 0;
    int greatestDepth = 0;
};

/// Finds the surfaces that are buried along all of their outline, as are those that lie on them. A floor within walls
/// is not: the undersides of the walls end at their inner sides.
class BuriedSurfaceFinder {
public:
    explicit BuriedSurfaceFinder(const IndexedMesh& model)
        : mesh(model), parents(mesh.triangles.size()), isCovered(parents.size()), isOpen(parents.size()) {
        std::iota(parents.begin(), parents.end(), 0);
    }

    void look(const EdgeList::Edge& edge, std::span<const uint32_t> faces) {
        const EdgeSurroundings surroundings(mesh, edge, faces, scratch);
        for (const Blade& blade : surroundings.getBlades()) {
            if (surroundings.isSeam()) {
                join(blade.face, faces[0]);
            } else if (surroundings.isBuried(blade)) {
                join(blade.face, blade.firstFace);
                isCovered[blade.face] = true;
            } else {
                isOpen[blade.face] = true;
            }
        }
    }

    /// For each triangle, whether it is part of one.
    GeoScratch<uint8_t> find() {
        for (uint32_t face = 0; face < parents.size(); ++face) {
            const uint32_t surface = findSurface(face);
            isCovered[surface] |= isCovered[face];
            isOpen[surface] |= isOpen[face];
        }
        GeoScratch<uint8_t> isBuried(parents.size());
        for (uint32_t face = 0; face < parents.size(); ++face) {
            const uint32_t surface = findSurface(face);
            isBuried[face] = isCovered[surface] && !isOpen[surface];
        }
        return isBuried;
    }

private:
    void join(uint32_t a, uint32_t b) { parents[findSurface(a)] = findSurface(b); }

    uint32_t findSurface(uint32_t face) {
        while (parents[face] != face) face = parents[face] = parents[parents[face]];
        return face;
    }

    const IndexedMesh& mesh;
    GeoScratch<uint32_t> parents;  ///< Of each triangle, in the tree of its surface.
    GeoScratch<uint8_t> isCovered;
    GeoScratch<uint8_t> isOpen;
    GeoScratch<Blade> scratch;
};

}  // namespace

EdgeList dropBuriedSurfaces(CleanMesh& clean) {
    IndexedMesh& mesh = clean.mesh;
    EdgeList list = *EdgeList::Build(mesh.triangles);
    if (list.isManifold()) return list;

    BuriedSurfaceFinder finder(mesh);
    for (uint32_t index = 0; index < list.getEdges().size(); ++index)
        finder.look(list.getEdges()[index], list.getFacesOfEdge(index));
    const GeoScratch<uint8_t> isBuried = finder.find();
    if (std::ranges::find(isBuried, true) == isBuried.end()) return list;

    GeoScratch<TriangleIndices> triangles;
    GeoScratch<uint32_t> faceRemap;
    for (uint32_t face = 0; face < isBuried.size(); ++face) {
        if (isBuried[face]) continue;
        triangles.push_back(mesh.triangles[face]);
        faceRemap.push_back(clean.faceRemap.empty() ? face : clean.faceRemap[face]);
    }
    mesh.triangles = std::move(triangles);
    clean.faceRemap = std::move(faceRemap);
    mesh.dropUnusedVertices();
    return *EdgeList::Build(mesh.triangles);
}

}  // namespace ph
