#include "physics/cooking/hull/InflatedHull.h"

#include "physics/cooking/hull/CroppedBox.h"
#include "physics/cooking/hull/IncrementalHull.h"
#include "physics/foundation/math/BoundingVolumes.h"
#include "physics/mesh/topology/EdgeList.h"

namespace ph {
namespace {

constexpr float kCosOfAlike = 0.9986295f;  // 3 degrees.
constexpr float kCosOfSharpEdge = -0.5f;   // 120 degrees.
constexpr size_t kMostCrops = 35;
constexpr float kLeastScore = 0.01f;
constexpr float kMarginPerSkinWidth = 2.5f;
constexpr float kTolerancePerDiagonal = 0.001f;

bool areAlike(const PhVec3& a, const PhVec3& b) {
    return dot(a, b) > kCosOfAlike;
}

bool hasPlaneLike(std::span<const PhPlane> planes, const PhVec3& normal) {
    return std::ranges::any_of(planes, [&](const PhPlane& plane) { return areAlike(plane.normal, normal); });
}

/// Of triangles that face alike only the largest counts.
GeoScratch<PhPlane> collectFacePlanes(const IndexedMesh& hull) {
    GeoScratch<PhTriangle> triangles;
    for (size_t index = 0; index < hull.triangles.size(); ++index) triangles.push_back(hull.getTriangle(index));
    std::ranges::stable_sort(triangles, std::greater(), surfaceArea);

    GeoScratch<PhPlane> planes;
    for (const PhTriangle& triangle : triangles) {
        if (!hasPlaneLike(planes, triangle.unitNormal())) planes.push_back(ComputeTrianglePlane(triangle));
    }
    return planes;
}

bool addBevels(const IndexedMesh& hull, GeoScratch<PhPlane>& planes) {
    const EdgeList list = *EdgeList::Build(hull.triangles);
    const GeoScratch<PhPlane> facePlanes = ComputeTrianglePlanes(hull.triangles, hull.vertices);
    for (uint32_t index = 0; index < list.getEdges().size(); ++index) {
        if (list.getFacesOfEdge(index).size() != 2) return false;
        const Fold fold = list.getFold(index, hull.triangles, hull.vertices, facePlanes);
        if (dot(fold.firstNormal, fold.secondNormal) >= kCosOfSharpEdge) continue;

        // The sum of the normals vanishes at a knife's edge. Their difference, turned about the edge, does not.
        const EdgeList::Edge& edge = list.getEdges()[index];
        const PhVec3 start = hull.vertices[edge.ref0];
        const PhVec3 farVertex = hull.vertices[oppositeVertex(hull.triangles[list.getFacesOfEdge(index)[0]], edge)];
        PhVec3 normal = cross(hull.vertices[edge.ref1] - start, fold.firstNormal - fold.secondNormal).unit();
        if (normal.isZero()) return false;
        if (dot(normal, farVertex - start) > 0) normal = -normal;
        if (!hasPlaneLike(planes, normal)) planes.push_back({normal, 0});
    }
    return true;
}

/// Moves a plane to where it clears every point by the skin width.
void pushOut(PhPlane& plane, std::span<const PhVec3> points, float skinWidth) {
    float reach = -kMaxFloat;
    for (const PhVec3& point : points) reach = std::max(reach, dot(plane.normal, point));
    plane.d = -(reach + skinWidth);
}

/// A side that one of the planes will replace starts far out, so that the plane cuts it off cleanly.
PhBounds3 startingBox(PhBounds3 box, std::span<const PhPlane> planes, float clearance) {
    for (int axis = 0; axis < 3; ++axis) {
        if (hasPlaneLike(planes, -PhVec3::unitAxis(axis))) box.min[axis] -= clearance;
        if (hasPlaneLike(planes, PhVec3::unitAxis(axis))) box.max[axis] += clearance;
    }
    return box;
}

/// The share of the solid's depth that a plane would cut off; 0 if it would graze a facet.
float scoreOf(const PhPlane& plane, const CroppedBox& solid, float tolerance) {
    const auto isBehind = [&](uint32_t vertex) { return plane.distance(solid.getVertices()[vertex]) < 0; };
    for (const CroppedBox::Facet& facet : solid.getFacets()) {
        if (facet.plane.normal == plane.normal && facet.plane.d == plane.d) return 0;
        if (areAlike(facet.plane.normal, plane.normal) && std::ranges::any_of(facet.loop, isBehind)) return 0;
    }
    float highest = 0;
    float lowest = 0;
    for (const PhVec3& vertex : solid.getVertices()) {
        highest = std::max(highest, plane.distance(vertex));
        lowest = std::min(lowest, plane.distance(vertex));
    }
    return highest - lowest < tolerance ? highest : highest / (highest - lowest);
}

}  // namespace

std::optional<IndexedMesh> inflateHull(const IndexedMesh& hull, float skinWidth) {
    IndexedMesh centered = hull;
    const PhVec3 center = PhPointsAABB(hull.vertices).center();
    for (PhVec3& vertex : centered.vertices) vertex -= center;

    GeoScratch<PhPlane> planes = collectFacePlanes(centered);
    if (!addBevels(centered, planes)) return std::nullopt;
    for (PhPlane& plane : planes) pushOut(plane, centered.vertices, skinWidth);

    const PhBounds3 bounds = PhPointsAABB(centered.vertices);
    const PhBounds3 widened = bounds.fattened(kMarginPerSkinWidth * skinWidth);
    if (widened.isEmpty()) return std::nullopt;
    const float tolerance = distance(widened.min, widened.max) * kTolerancePerDiagonal;
    CroppedBox solid(startingBox(widened, planes, distance(bounds.min, bounds.max) / 2), tolerance);

    const auto score = [&](const PhPlane& plane) { return scoreOf(plane, solid, tolerance); };
    for (size_t crops = 0; crops < kMostCrops && !planes.empty();) {
        const auto best = std::ranges::max_element(planes, {}, score);
        if (score(*best) <= kLeastScore) break;
        crops += solid.crop(*best);
        planes.erase(best);
    }

    // The facets are flat only to within the tolerance. Cut into fans, they could leave slivers that face anywhere.
    GeoScratch<PhVec3> corners;
    for (const PhVec3& vertex : solid.getVertices()) corners.push_back(vertex + center);
    return IncrementalHull::compute(std::move(corners), 0);
}

}  // namespace ph
