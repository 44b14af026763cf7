#pragma once

#include "physics/cooking/convex/HullPolygons.h"
#include "physics/mesh/convex/ConvexHull.h"

namespace ph {

enum class HullOutcome { kBuilt, kFailed, kTooManyPolygons, kTooManyVertices };

/// Fills a hull with its polygons, triangles, edges and normals. After any outcome but `kBuilt` the hull is of no use.
class ConvexHullBuilder {
public:
    explicit ConvexHullBuilder(ConvexHull& target) : hull(target) {}

    /// Finds the exact hull of the points, with `computeDelaunayHull`.
    HullOutcome computeHull(std::span<const PhVec3> points);

    /// Takes a closed convex surface, which may be unwelded and wound either way.
    HullOutcome init(const IndexedMesh& source);

    /// Takes the surface as it is, and its polygons too.
    HullOutcome init(const IndexedMesh& source, std::span<const DraftPolygon> sourcePolygons);

private:
    HullOutcome computePolygons();
    HullOutcome checkSize() const;
    bool fitPlanes();
    void triangulatePolygons();
    bool checkConvexity() const;

    HullOutcome finish();
    bool computeEdges(const ConvexHull::Arrays& arrays) const;
    void computeVertexNormals(const ConvexHull::Arrays& arrays) const;

    ConvexHull& hull;
    IndexedMesh surface;
    GeoScratch<DraftPolygon> polygons;
    PhVec3 center;
};

}  // namespace ph
