#include "physics/cooking/convex/HullPolygons.h"

#include "physics/cooking/convex/Outline.h"
#include "physics/foundation/math/BoundingVolumes.h"
#include "physics/mesh/topology/Adjacencies.h"

namespace ph {
namespace {

constexpr float kCoplanarAngle = 0.005f;
constexpr float kStraightSine = 0.001f;

/// The corners of a triangle's edges, in the order of its links.
constexpr std::array<std::array<size_t, 2>, 3> kEdgeCorners{{{0, 1}, {0, 2}, {1, 2}}};

/// Merging flattens a polygon by its width times this angle. On a thin hull that must stay well below the thickness,
/// or the two sides would pass through each other.
float coplanarAngleOf(const IndexedMesh& surface) {
    constexpr float kShareOfThickness = 0.1f;
    float area = 0;
    for (size_t index = 0; index < surface.triangles.size(); ++index) area += surfaceArea(surface.getTriangle(index));
    const std::optional<SurfaceMass> solid = measureMass(surface.vertices, surface.triangles);
    const float thickness = solid ? 2 * solid->properties.mass / area : 0;
    const PhBounds3 bounds = PhPointsAABB(surface.vertices);
    return std::min(kCoplanarAngle, kShareOfThickness * thickness / distance(bounds.min, bounds.max));
}

/// Which polygon each triangle is a part of, counted from 1; 0 for none yet.
using PolygonNumbers = GeoScratch<uint32_t>;

/// Takes the triangles around `seed` that face as it does, and returns the edges around them. To face as the neighbours
/// do is not enough: on a shallow dome all do that, and go round its top in a ring.
GeoScratch<OutlineEdge> floodRegion(uint32_t seed, uint32_t number, const IndexedMesh& surface,
                                    const Adjacencies& adjacencies, float angle, PolygonNumbers& numbers) {
    const PhVec3 normal = surface.getTriangle(seed).unitNormal();
    const auto isBentAway = [&](uint32_t face) {
        return Fold{normal, surface.getTriangle(face).unitNormal(), 0}.isSharperThan(angle);
    };
    GeoScratch<uint32_t> region{seed};
    numbers[seed] = number;
    for (size_t next = 0; next < region.size(); ++next) {
        for (const Adjacencies::Link link : adjacencies.getFaceLinks(region[next])) {
            if (numbers[link.face] != 0 || isBentAway(link.face)) continue;
            numbers[link.face] = number;
            region.push_back(link.face);
        }
    }

    GeoScratch<OutlineEdge> boundary;
    for (const uint32_t face : region) {
        for (size_t slot = 0; slot < 3; ++slot) {
            if (numbers[adjacencies.getFaceLinks(face)[slot].face] == number) continue;
            const auto [from, to] = kEdgeCorners[slot];
            boundary.push_back({surface.triangles[face][from], surface.triangles[face][to]});
        }
    }
    return boundary;
}

bool isStraightAt(const DraftPolygon& polygon, size_t corner, std::span<const PhVec3> vertices) {
    const size_t count = polygon.corners.size();
    const PhVec3& here = vertices[polygon.corners[corner]];
    const PhVec3 in = (here - vertices[polygon.corners[(corner + count - 1) % count]]).unit();
    const PhVec3 out = (vertices[polygon.corners[(corner + 1) % count]] - here).unit();
    return distance(in, out) < kStraightSine;
}

}  // namespace

std::optional<GeoScratch<DraftPolygon>> extractPolygons(const IndexedMesh& surface) {
    const float angle = coplanarAngleOf(surface);
    const std::optional<Adjacencies> adjacencies = Adjacencies::CreateDatabase(surface.triangles);
    if (!adjacencies) return std::nullopt;
    for (uint32_t face = 0; face < surface.triangles.size(); ++face) {
        if (!std::ranges::all_of(adjacencies->getFaceLinks(face), &Adjacencies::Link::hasNeighbour))
            return std::nullopt;
    }

    GeoScratch<DraftPolygon> polygons;
    PolygonNumbers numbers(surface.triangles.size());
    for (uint32_t seed = 0; seed < surface.triangles.size(); ++seed) {
        if (numbers[seed] != 0) continue;
        const auto number = static_cast<uint32_t>(polygons.size() + 1);
        std::optional<GeoScratch<uint32_t>> outline =
            outlineFromEdges(floodRegion(seed, number, surface, *adjacencies, angle, numbers));
        if (!outline || outline->size() < 4 || outline->front() != outline->back()) return std::nullopt;
        outline->pop_back();
        polygons.push_back({std::move(*outline)});
    }
    return polygons;
}

void dropFeaturelessVertices(GeoScratch<DraftPolygon>& polygons, GeoScratch<PhVec3>& vertices) {
    struct Uses {
        uint32_t all = 0;
        uint32_t straight = 0;

        bool isFeature() const { return all != 0 && !(all == 2 && straight == 2); }
    };
    GeoScratch<Uses> uses(vertices.size());
    for (const DraftPolygon& polygon : polygons) {
        for (size_t corner = 0; corner < polygon.corners.size(); ++corner) {
            ++uses[polygon.corners[corner]].all;
            uses[polygon.corners[corner]].straight += isStraightAt(polygon, corner, vertices);
        }
    }

    GeoScratch<uint32_t> numbers(vertices.size());
    uint32_t kept = 0;
    for (size_t vertex = 0; vertex < vertices.size(); ++vertex) {
        numbers[vertex] = kept;
        if (uses[vertex].isFeature()) vertices[kept++] = vertices[vertex];
    }
    vertices.resize(kept);
    for (DraftPolygon& polygon : polygons) {
        std::erase_if(polygon.corners, [&](uint32_t vertex) { return !uses[vertex].isFeature(); });
        for (uint32_t& vertex : polygon.corners) vertex = numbers[vertex];
    }
}

}  // namespace ph
