#pragma once

#include <memory>
#include <optional>
#include <span>

#include "physics/foundation/Report.h"
#include "physics/foundation/math/Primitives.h"
#include "physics/geo/GeoContainer.h"

namespace ph {

class GeoBlockArray;
class InternalTriangleMesh;

namespace Spatial {
class Model;
}

/// A grid over the bounds of a closed mesh, whose points know whether they are inside it and, if they are or a
/// neighbour is, which triangle is closest. Two meshes collide only when both have one.
class PenetrationMap : public PhAllocateable<> {
public:
    static constexpr uint32_t kMinDensity = 2;
    static constexpr uint32_t kMaxDensity = 256;
    static constexpr uint32_t kNoTriangle = 0x3fffffff;

    using GridPoint = std::array<uint32_t, 3>;

    struct Value {
        uint32_t triangle : 30 = kNoTriangle;
        uint32_t cellOutside : 1 = 0;  ///< All corners of the cell that starts at the point are outside.
        uint32_t outside : 1 = 1;

        bool operator==(const Value&) const = default;
    };

    // `mesh` must outlive the map. Each gives null on failure and tells `output`, which may be null, why.

    /// Computes a map with `density` points along each axis.
    static std::unique_ptr<PenetrationMap> Create(const InternalTriangleMesh& mesh, uint32_t density,
                                                  PhUserOutputStream* output = nullptr);
    /// Reads a saved map.
    static std::unique_ptr<PenetrationMap> Create(const InternalTriangleMesh& mesh, std::span<const std::byte> saved,
                                                  PhUserOutputStream* output = nullptr);
    /// Reads the map from a file if that holds one of this density; otherwise computes it and writes the file.
    static std::unique_ptr<PenetrationMap> Create(const InternalTriangleMesh& mesh, uint32_t density,
                                                  const char* cacheFile, PhUserOutputStream* output);

    GeoBlockArray save() const;

    uint32_t getDensity() const { return density; }
    const PhBounds3& getBounds() const { return bounds; }
    Value getValue(const GridPoint& point) const { return values[indexOf(point)]; }
    PhVec3 getPosition(const GridPoint& point) const;

    /// The first corner of the cell that holds a point of the mesh's frame; nothing outside the bounds.
    std::optional<GridPoint> findCell(const PhVec3& point) const;

    /// The way from a point in the mesh's frame to the surface, interpolated between the corners of its cell. Nothing
    /// when the point seems to be outside, or when the way has a part along `direction`.
    std::optional<PhVec3> findPenetration(const PhVec3& point, std::optional<PhVec3> direction = {}) const;

private:
    PenetrationMap(const InternalTriangleMesh& source, uint32_t pointsPerAxis);

    size_t indexOf(const GridPoint& point) const { return point[0] + density * (point[1] + density * point[2]); }
    GridPoint pointAt(uint32_t index) const;

    /// Visits the corners that lie in the grid, of the cell that starts at `cell`.
    template <typename Visit>
    void forEachCorner(const GridPoint& cell, Visit visit) const;
    bool isCellOutside(const GridPoint& cell) const;
    void markOutsideCells();

    static bool acceptsDensity(uint32_t density, PhUserOutputStream* output);
    static void reportFailure(PhUserOutputStream* output, PhErrorCode code, const char* message,
                              std::source_location where = std::source_location::current());

    enum class Side : uint8_t { kUnknown, kOutside, kInside };

    /// `exact` has one triangle to a leaf.
    void classifyPoints(const Spatial::Model& exact);
    void spreadSide(const GridPoint& from, float radius, std::span<Side> sides) const;
    void completeBoundaryCells(const Spatial::Model& exact);
    bool loadValues(std::span<const std::byte> body);

    const InternalTriangleMesh& mesh;
    uint32_t density;
    PhBounds3 bounds;
    PhVec3 cellSize;
    PhVec3 cellsPerUnit;
    PhArray<Value, PhMemoryTag{293}> values;
};

}  // namespace ph
