/*
 * Runs a cloud through cleanup, hull building and an optional inflation by the skin width, then
 * flattens the triangles into one index list. Each stage takes the output of the one before, and a
 * failure in either hull stage ends in an empty result.
 */
#include "physics/cooking/hull/PointCloudHull.h"

#include "physics/cooking/hull/IncrementalHull.h"
#include "physics/cooking/hull/InflatedHull.h"
#include "physics/cooking/hull/PointCleanup.h"

namespace ph {

std::optional<PointHullResult> PointCloudHull(const PointHullDesc& desc) {
    if (desc.points.empty()) return std::nullopt;
    std::optional<IndexedMesh> hull =
        IncrementalHull::compute(cleanUpPoints(desc.points, desc.weldTolerance), desc.vertexLimit);
    if (hull && desc.flags.has(PointHullFlag::kUseSkinWidth) && desc.skinWidth != 0) {
        hull = inflateHull(*hull, desc.skinWidth);
    }
    if (!hull) return std::nullopt;
    hull->dropUnusedVertices();

    PointHullResult result{std::move(hull->vertices), static_cast<uint32_t>(hull->triangles.size()), {}};
    for (TriangleIndices triangle : hull->triangles) {
        if (desc.flags.has(PointHullFlag::kReverseWinding)) std::ranges::reverse(triangle);
        // A face is then 3, a, b, c, so a tetrahedron yields 16 indices instead of 12.
        if (!desc.flags.has(PointHullFlag::kTriangles)) result.indices.push_back(3);
        result.indices.insert(result.indices.end(), triangle.begin(), triangle.end());
    }
    return result;
}

}  // namespace ph
