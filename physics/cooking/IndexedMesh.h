#pragma once

#include <optional>

#include "physics/foundation/math/SimpleTriangleMesh.h"
#include "physics/geo/GeoContainer.h"
#include "physics/geo/TriangleGeometry.h"
#include "physics/mesh/MeshMeasures.h"

namespace ph {

/// Whether a point is finite, and small enough for the squares of its distances to be so too.
inline bool isCookable(const PhVec3& point) {
    return PhBounds3::fromCenterExtents({}, PhVec3(1e18f)).contains(point);
}

/// A mesh on its way through cooking.
struct IndexedMesh {
    GeoScratch<PhVec3> vertices{};
    GeoScratch<TriangleIndices> triangles{};

    /// Copies the user's vertices, and the triangles if there are any. Nothing, with a report, when a vertex is not
    /// cookable or a triangle names one that does not exist.
    static std::optional<IndexedMesh> import(const PhSimpleTriangleMesh& source);

    PhTriangle getTriangle(size_t index) const { return triangleAt(triangles[index], vertices); }

    /// Drops the vertices of no triangle and numbers the rest in the order of their first use.
    void dropUnusedVertices();
};

/// The bounds, sphere and epsilon of one or more vertices.
MeshMeasures measureVertices(std::span<const PhVec3> vertices);

/// The smallest length that coordinates within the bounds can express.
float geometricEpsilonOf(const PhBounds3& bounds);

struct SurfaceMass {
    MeshMass properties;  ///< Those of the surface with its triangles facing outward.
    bool facesInward;
};

/// Nothing when a result is not finite.
std::optional<SurfaceMass> measureMass(std::span<const PhVec3> vertices, std::span<const TriangleIndices> triangles);

}  // namespace ph
