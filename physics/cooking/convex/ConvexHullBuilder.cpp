/*
 * Turns points, a triangle surface or ready polygons into the filled arrays of a convex hull.
 * Drafts gather in `surface` and `polygons`. Points and a bare surface go through
 * `computePolygons`, which merges triangles into polygons and then triangulates those anew, while
 * given polygons skip that step. Both ways end in `finish`, which checks convexity, allocates the
 * hull, copies the drafts and derives normals and edges. `center` has to be set before
 * `fitPlanes`, and `checkSize` has to pass before indices are narrowed to the hull's 8 bits.
 */
#include "physics/cooking/convex/ConvexHullBuilder.h"

#include "physics/cooking/cleaning/MeshCleaning.h"
#include "physics/cooking/cleaning/VertexReducer.h"
#include "physics/cooking/convex/HullSurface.h"
#include "physics/cooking/hull/DelaunayHull.h"
#include "physics/foundation/math/BoundingVolumes.h"
#include "physics/foundation/math/VertexNormals.h"
#include "physics/mesh/stream/CookedChunk.h"

namespace ph {
namespace {

/// How far a vertex may lie in front of a polygon, as a share of the hull's diagonal.
constexpr float kConvexityTolerance = 0.005f;
constexpr size_t kLeastPolygons = 3;

/// One of the two uses of an edge.
struct PolygonSide {
    std::array<uint8_t, 2> vertices;  ///< The smaller first.
    uint8_t polygon;
    uint32_t corner;  ///< Counted through all polygons.

    // Compares the vertices first, then the polygon, so that sorting puts the sides of one edge
    // next to each other.
    auto operator<=>(const PolygonSide&) const = default;
};

}  // namespace

HullOutcome ConvexHullBuilder::computeHull(std::span<const PhVec3> points) {
    surface.vertices = VertexReducer<PhVec3>::reduce(points).unique;
    std::optional<GeoScratch<TriangleIndices>> triangles = computeDelaunayHull(surface.vertices);
    if (!triangles || triangles->empty()) return HullOutcome::kFailed;

    surface.triangles = std::move(*triangles);
    removeDuplicateFaces(surface);
    surface.dropUnusedVertices();
    fixWinding(surface);
    return collapseSlivers(surface) ? computePolygons() : HullOutcome::kFailed;
}

HullOutcome ConvexHullBuilder::init(const IndexedMesh& source) {
    std::optional<CleanMesh> clean = consolidate(source);
    if (!clean) return HullOutcome::kFailed;
    surface = std::move(clean->mesh);

    // A triangle that faces the centre both ways round lies in a plane through it: the surface is flat.
    if (!fixWinding(surface) && !fixWinding(surface)) return HullOutcome::kFailed;
    // Rotating keeps the winding and gives equal triangles one form before duplicates are looked
    // for: (7, 2, 5) and (5, 7, 2) both become (2, 5, 7).
    for (TriangleIndices& triangle : surface.triangles)
        std::ranges::rotate(triangle, std::ranges::min_element(triangle));
    removeDuplicateFaces(surface);
    return computePolygons();
}

HullOutcome ConvexHullBuilder::init(const IndexedMesh& source, std::span<const DraftPolygon> sourcePolygons) {
    surface = source;
    polygons.assign(sourcePolygons.begin(), sourcePolygons.end());
    const auto isInRange = [&](const DraftPolygon& polygon) {
        return allBelow(polygon.corners, surface.vertices.size());
    };
    // The centre and the planes read vertices through these indices, so a bad one has to be caught
    // first.
    if (!areTrianglesSound(surface.triangles, surface.vertices.size()) || !std::ranges::all_of(polygons, isInRange)) {
        return HullOutcome::kFailed;
    }
    if (const HullOutcome size = checkSize(); size != HullOutcome::kBuilt) return size;

    const std::optional<PhVec3> found = ComputeAreaWeightedCenter(surface.triangles, surface.vertices);
    center = found.value_or(PhVec3());
    return found && fitPlanes() ? finish() : HullOutcome::kFailed;
}

HullOutcome ConvexHullBuilder::computePolygons() {
    const std::optional<PhVec3> found = ComputeAreaWeightedCenter(surface.triangles, surface.vertices);
    std::optional<GeoScratch<DraftPolygon>> outlines = extractPolygons(surface);
    if (!found || !outlines) return HullOutcome::kFailed;
    center = *found;
    polygons = std::move(*outlines);
    // Runs before the size check, so that vertices it drops do not count. It does not get the
    // triangles, which may therefore be out of date until `triangulatePolygons` replaces them.
    dropFeaturelessVertices(polygons, surface.vertices);
    if (const HullOutcome size = checkSize(); size != HullOutcome::kBuilt) return size;
    if (!fitPlanes()) return HullOutcome::kFailed;

    // A merged polygon is not quite flat, so its plane moves out until it has every vertex behind it.
    const Polyhedron cloud{surface.vertices};
    // With vertices from 1.98 to 2.01 along the normal, d becomes -2.01 and the distances run from
    // -0.03 to 0.
    for (DraftPolygon& polygon : polygons) polygon.plane.d = -cloud.projectVertices(polygon.plane.normal).max;
    triangulatePolygons();
    // Vertices and triangles may have changed since the first centre was found. That one stays if
    // the new triangles give none.
    center = ComputeAreaWeightedCenter(surface.triangles, surface.vertices).value_or(center);
    return finish();
}

HullOutcome ConvexHullBuilder::checkSize() const {
    if (polygons.size() > kMaxHullPolygons) return HullOutcome::kTooManyPolygons;
    return surface.vertices.size() > kMaxHullVertices ? HullOutcome::kTooManyVertices : HullOutcome::kBuilt;
}

/// Gives each polygon its plane and turns both away from the centre.
bool ConvexHullBuilder::fitPlanes() {
    for (auto& [corners, flags, plane] : polygons) {
        if (corners.size() < 3) return false;
        plane = *ComputePolygonPlane(corners, surface.vertices);
        if (plane.normal.isZero() || !plane.normal.isFinite()) return false;
        if (plane.distance(center) <= 0) continue;
        // Corners and plane turn together. A plane with normal (1, 0, 0) and d = 1 has the origin
        // 1 in front of it; with (-1, 0, 0) and -1 the origin lies 1 behind.
        std::ranges::reverse(corners);
        plane = {-plane.normal, -plane.d};
    }
    return true;
}

void ConvexHullBuilder::triangulatePolygons() {
    surface.triangles.clear();
    for (const DraftPolygon& polygon : polygons) {
        // A fan from the first corner: five corners give (0, 1, 2), (0, 2, 3) and (0, 3, 4).
        for (size_t k = 2; k < polygon.corners.size(); ++k) {
            TriangleIndices indices{polygon.corners[0], polygon.corners[k - 1], polygon.corners[k]};
            const PhTriangle triangle = triangleAt(indices, surface.vertices);
            if (triangle.scaledNormal().isZero()) continue;
            if (facesPoint(triangle, center)) swapWinding(indices);
            surface.triangles.push_back(indices);
        }
    }
}

bool ConvexHullBuilder::checkConvexity() const {
    const PhBounds3 bounds = PhPointsAABB(surface.vertices);
    const float tolerance = kConvexityTolerance * distance(bounds.min, bounds.max);
    for (const DraftPolygon& polygon : polygons) {
        for (uint32_t vertex = 0; vertex < surface.vertices.size(); ++vertex) {
            const bool inFront = polygon.plane.distance(surface.vertices[vertex]) > tolerance;
            // The polygon's own corners are let off, since a given polygon need not be quite flat.
            if (inFront && std::ranges::count(polygon.corners, vertex) == 0) return false;
        }
    }
    return polygons.size() >= kLeastPolygons && !surface.triangles.empty();
}

HullOutcome ConvexHullBuilder::finish() {
    if (!checkConvexity()) return HullOutcome::kFailed;

    uint32_t cornerCount = 0;
    for (const DraftPolygon& polygon : polygons) cornerCount += static_cast<uint32_t>(polygon.corners.size());
    // Each edge of a closed hull is a side of two polygons, so a cube with 6 * 4 = 24 corners has
    // 12 edges. `computeEdges` rejects a hull for which this count is wrong.
    const ConvexHull::Arrays& arrays =
        hull.allocate({static_cast<uint32_t>(surface.vertices.size()), static_cast<uint32_t>(surface.triangles.size()),
                       cornerCount / 2, static_cast<uint32_t>(polygons.size()), cornerCount});
    std::ranges::copy(surface.vertices, arrays.vertices.begin());
    std::ranges::copy(surface.triangles, arrays.triangles.begin());
    hull.center = center;

    size_t first = 0;
    for (size_t index = 0; index < polygons.size(); ++index) {
        const auto& [corners, flags, plane] = polygons[index];
        std::ranges::copy(corners, arrays.vertexRefs.subspan(first).begin());
        // Corner and edge references use the same range for a polygon. The projection reads the
        // hull's vertices, so they must have been copied by now.
        arrays.polygons[index] = {arrays.vertexRefs.subspan(first, corners.size()),
                                  arrays.edgeRefs.subspan(first, corners.size()), plane,
                                  hull.projectVertices(plane.normal), flags};
        first += corners.size();
    }
    computeVertexNormals(arrays);
    return computeEdges(arrays) ? HullOutcome::kBuilt : HullOutcome::kFailed;
}

/// False unless every edge has two polygons.
bool ConvexHullBuilder::computeEdges(const ConvexHull::Arrays& arrays) const {
    GeoScratch<PolygonSide> sides;
    for (size_t polygon = 0; polygon < arrays.polygons.size(); ++polygon) {
        const std::span<const uint8_t> corners = arrays.polygons[polygon].vertexRefs;
        for (size_t k = 0; k < corners.size(); ++k) {
            // Neighbouring polygons run along an edge in opposite directions, so ordering its ends
            // makes (4, 1) and (1, 4) the same key. The last corner joins up with the first.
            const auto [smaller, larger] = std::minmax(corners[k], corners[(k + 1) % corners.size()]);
            sides.push_back({{smaller, larger}, static_cast<uint8_t>(polygon), static_cast<uint32_t>(sides.size())});
        }
    }
    std::ranges::sort(sides);

    for (size_t edge = 0; edge < arrays.edges.size(); ++edge) {
        const PolygonSide& first = sides[2 * edge];
        const PolygonSide& second = sides[2 * edge + 1];
        // The sides must match in pairs. Four on one edge would make two good pairs, so a pair
        // equal to the one before fails too.
        if (first.vertices != second.vertices || (edge > 0 && arrays.edges[edge - 1].vertices == first.vertices))
            return false;
        const PhVec3 normalSum = polygons[first.polygon].plane.normal + polygons[second.polygon].plane.normal;
        arrays.edges[edge] = {first.vertices, {first.polygon, second.polygon}, normalSum.unit()};
        // Corners were counted in the order of the polygons' ranges, so the count is also the
        // place in `edgeRefs`.
        arrays.edgeRefs[first.corner] = arrays.edgeRefs[second.corner] = static_cast<uint16_t>(edge);
    }
    // An odd number of corners leaves one side without a partner.
    return sides.size() == 2 * arrays.edges.size();
}

void ConvexHullBuilder::computeVertexNormals(const ConvexHull::Arrays& arrays) const {
    PhSimpleTriangleMesh mesh = PhSimpleTriangleMesh::of(surface.vertices, surface.triangles);
    mesh.flags = PhMeshFlag::kFlipNormals;
    PhSmoothVertexNormals(mesh, arrays.vertexNormals);
}

}  // namespace ph
