#pragma once

#include <span>

#include "physics/foundation/math/Primitives.h"
#include "physics/geo/GeoContainer.h"

namespace ph {

/// A convex solid that starts as a box and is cut down by planes.
class CroppedBox {
public:
    struct Facet {
        PhPlane plane;
        GeoScratch<uint32_t> loop;  ///< Counter-clockwise seen from outside.
    };

    /// A vertex within `planeTolerance` of a plane counts as lying in it.
    CroppedBox(const PhBounds3& box, float planeTolerance);

    /// Keeps what lies behind the plane. False, with nothing changed, when the result would not be a sound solid.
    bool crop(const PhPlane& plane);

    std::span<const PhVec3> getVertices() const { return vertices; }
    std::span<const Facet> getFacets() const { return facets; }

private:
    class Cut;

    explicit CroppedBox(float planeTolerance) : tolerance(planeTolerance) {}

    /// Closed, with flat and convex facets.
    bool isIntact() const;

    float tolerance;
    GeoScratch<PhVec3> vertices;
    GeoScratch<Facet> facets;
};

}  // namespace ph
