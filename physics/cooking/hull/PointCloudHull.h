#pragma once

#include "physics/cooking/IndexedMesh.h"

namespace ph {

enum class PointHullFlag : uint32_t {
    kTriangles = 1,  ///< Without it each face of the result starts with its number of vertices.
    kReverseWinding = 2,
    kUseSkinWidth = 4,
};

struct PointHullDesc {
    std::span<const PhVec3> points{};
    PhFlags<PointHullFlag> flags = PointHullFlag::kTriangles;
    float weldTolerance = 0.001f;  ///< As a fraction of the cloud's extent on each axis.
    float skinWidth = 0;
    uint32_t vertexLimit = 4096;  ///< 0 for none. It does not count what the skin adds.
};

struct PointHullResult {
    GeoScratch<PhVec3> vertices;
    uint32_t faceCount = 0;
    GeoScratch<uint32_t> indices;
};

/// The convex hull of any finite points, to within a thousandth of their diagonal. A cloud without volume is given
/// some. Nothing without points, or in the rare case that rounding tangles the surface.
std::optional<PointHullResult> PointCloudHull(const PointHullDesc& desc);

}  // namespace ph
