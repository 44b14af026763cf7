#pragma once

#include <functional>
#include <span>

#include "physics/geo/TriangleGeometry.h"

namespace ph::Spatial {

/// The triangles that a collision model is built over. The arrays belong to the mesh and must outlive the model.
struct MeshInterface {
    std::span<TriangleIndices> triangles;
    std::span<const PhVec3> vertices;

    /// Lets the owner reorder its own per-triangle data before the triangles move. If it returns false it has moved
    /// the triangles as well.
    std::function<bool(std::span<const uint32_t> permutation)> onRemap{};

    bool IsValid() const { return !triangles.empty() && !vertices.empty(); }
    uint32_t GetTriangleCount() const { return static_cast<uint32_t>(triangles.size()); }
    PhTriangle GetTriangle(uint32_t index) const { return triangleAt(triangles[index], vertices); }

    /// The number of triangles that use a vertex twice.
    size_t CountDegenerates() const;

    /// Makes triangle `permutation[k]` the k-th. False unless the permutation has one entry per triangle.
    bool RemapClient(std::span<const uint32_t> permutation) const;
};

}  // namespace ph::Spatial
