#pragma once

#include "physics/cooking/IndexedMesh.h"

namespace ph {

/// A face of a hull that is being built.
struct DraftPolygon {
    GeoScratch<uint32_t> corners{};
    uint16_t flags = 0;
    PhPlane plane{};
};

/// Merges the neighbouring triangles of a closed surface that lie in one plane. The outlines run either way and have
/// no planes yet. Nothing when the surface is open, or a merged region has no single outline.
std::optional<GeoScratch<DraftPolygon>> extractPolygons(const IndexedMesh& surface);

/// Drops the vertices that lie inside a polygon or in the middle of an edge. They are no features of the hull, and a
/// climb over its edges could be stranded on one.
void dropFeaturelessVertices(GeoScratch<DraftPolygon>& polygons, GeoScratch<PhVec3>& vertices);

}  // namespace ph
