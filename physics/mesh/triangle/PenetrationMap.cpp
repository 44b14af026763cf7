/*
 * Samples a closed mesh on a regular grid and answers from these samples how far a point lies
 * under the surface. Building runs in a fixed order: `classifyPoints` finds the side of the grid
 * points and the closest triangle of the inside ones, `completeBoundaryCells` adds the closest
 * triangles of outside corners near the surface, and `markOutsideCells` sums up the sides for each
 * cell. A query goes through `findCell`, leaves at once if the cell is marked outside, and
 * otherwise blends the ways from the corners to their triangles.
 */
#include "physics/mesh/triangle/PenetrationMap.h"

#include "physics/geo/Distance.h"
#include "physics/geo/GeoRand.h"
#include "physics/mesh/triangle/InternalTriangleMesh.h"
#include "physics/spatial/PointDistanceQuery.h"
#include "physics/spatial/RayCollider.h"

namespace ph {

// Needs a density of at least 2, or the cell size is divided by zero. The values start as outside
// and without a triangle, which the later steps rely on.
PenetrationMap::PenetrationMap(const InternalTriangleMesh& source, uint32_t pointsPerAxis)
    : mesh(source), density(pointsPerAxis), bounds(source.getBounds()), values(size_t{density} * density * density) {
    const auto cellsPerAxis = static_cast<float>(density - 1);
    for (int axis = 0; axis < 3; ++axis) {
        const float length = bounds.max[axis] - bounds.min[axis];
        cellSize[axis] = length / cellsPerAxis;
        // A flat mesh has no length along one axis. Zero cells per unit puts its points in cell 0
        // there, with a fraction of 0.
        cellsPerUnit[axis] = length > 0 ? cellsPerAxis / length : 0;
    }
}

std::unique_ptr<PenetrationMap> PenetrationMap::Create(const InternalTriangleMesh& mesh, uint32_t density,
                                                       PhUserOutputStream* output) {
    if (mesh.getTriangles().empty()) {
        reportFailure(output, PhErrorCode::kInvalidParameter, "PenetrationMap::Create: no triangle mesh");
        return nullptr;
    }
    if (!acceptsDensity(density, output)) return nullptr;

    // A model may reorder what it is built over, so it cannot be given the mesh's own triangles.
    GeoScratch<TriangleIndices> triangles(mesh.getTriangles().begin(), mesh.getTriangles().end());
    const Spatial::MeshInterface view{triangles, mesh.getVertices()};
    Spatial::Model exact;
    if (!exact.Build(view, {.layout = {.quantized = false, .noLeaf = false}})) {
        reportFailure(output, PhErrorCode::kInternalError, "PenetrationMap::Create: collision tree creation failed");
        return nullptr;
    }

    std::unique_ptr<PenetrationMap> map(new PenetrationMap(mesh, density));
    map->classifyPoints(exact);
    map->completeBoundaryCells(exact);
    map->markOutsideCells();
    return map;
}

bool PenetrationMap::acceptsDensity(uint32_t density, PhUserOutputStream* output) {
    // At 256 points per axis the grid has 16,777,216 points, so an index fits in 32 bits and a
    // coordinate in 8.
    if (density >= kMinDensity && density <= kMaxDensity) return true;
    reportFailure(output, PhErrorCode::kInvalidParameter, "PenetrationMap::Create: the density must be from 2 to 256");
    return false;
}

void PenetrationMap::reportFailure(PhUserOutputStream* output, PhErrorCode code, const char* message,
                                   std::source_location where) {
    if (output != nullptr) output->reportError(code, message, where.file_name(), static_cast<int>(where.line()));
}

// The inverse of `indexOf`, with x running fastest. At a density of 4, index 27 gives {3, 2, 1},
// and 3 + 4 * (2 + 4 * 1) is 27 again.
PenetrationMap::GridPoint PenetrationMap::pointAt(uint32_t index) const {
    return {index % density, index / density % density, index / (density * density)};
}

PhVec3 PenetrationMap::getPosition(const GridPoint& point) const {
    const PhVec3 steps(static_cast<float>(point[0]), static_cast<float>(point[1]), static_cast<float>(point[2]));
    return bounds.center() + (multiply(steps, cellSize) - bounds.extents());
}

template <typename Visit>
void PenetrationMap::forEachCorner(const GridPoint& cell, Visit visit) const {
    // Bit 0 steps along x, bit 1 along y and bit 2 along z, so 5 is the corner one step on in x
    // and z. A cell that starts on the far side of the grid has fewer than eight corners.
    for (uint32_t bits = 0; bits < 8; ++bits) {
        const GridPoint corner{cell[0] + (bits & 1), cell[1] + (bits >> 1 & 1), cell[2] + (bits >> 2)};
        if (std::ranges::max(corner) < density) visit(corner);
    }
}

bool PenetrationMap::isCellOutside(const GridPoint& cell) const {
    bool outside = true;
    forEachCorner(cell, [&](const GridPoint& corner) { outside &= getValue(corner).outside; });
    return outside;
}

void PenetrationMap::markOutsideCells() {
    for (uint32_t index = 0; index < values.size(); ++index) values[index].cellOutside = isCellOutside(pointAt(index));
}

void PenetrationMap::classifyPoints(const Spatial::Model& exact) {
    GeoScratch<Side> sides(values.size(), Side::kUnknown);
    Spatial::RayCollider rays;
    for (uint32_t index = 0; index < values.size(); ++index) {
        if (sides[index] == Side::kOutside) continue;
        const PhVec3 position = getPosition(pointAt(index));
        const std::optional<Spatial::ClosestTriangle> closest = Spatial::PointDistanceQuery(position, exact);
        if (!closest) continue;

        if (sides[index] == Side::kUnknown) {
            const Spatial::RayQuery query{.ray = {position, GeoRandomDirection()}, .sides = TriangleSides::kBoth};
            // A ray from inside a closed surface crosses it an odd number of times, one from
            // outside an even number. Both sides of the triangles must count, since the ray may
            // enter as well as leave.
            const size_t crossings = rays.CastAgainstModel(query, mesh.getModel()).size();
            sides[index] = crossings % 2 == 1 ? Side::kInside : Side::kOutside;
            spreadSide(pointAt(index), closest->distance, sides);
        }
        // Points whose side was spread from another still need their own closest triangle. Outside
        // ones keep the default value.
        if (sides[index] == Side::kInside) values[index] = {.triangle = closest->triangle, .outside = false};
    }
}

/// No surface comes within `radius` of the point, so everything that near lies on the same side and needs no ray.
void PenetrationMap::spreadSide(const GridPoint& from, float radius, std::span<Side> sides) const {
    GridPoint low;
    GridPoint high;
    for (int axis = 0; axis < 3; ++axis) {
        // Rounded up so that the box covers the whole sphere. The clamps keep it in the grid and
        // the subtraction from wrapping: with 3 steps at a density of 8, point 2 spans 0 to 5 and
        // point 6 spans 3 to 7.
        const auto steps = static_cast<uint32_t>(PhFloatCeil(radius * cellsPerUnit[axis]));
        low[axis] = from[axis] - std::min(steps, from[axis]);
        high[axis] = std::min(from[axis] + steps, density - 1);
    }

    const PhVec3 center = getPosition(from);
    for (uint32_t z = low[2]; z <= high[2]; ++z) {
        for (uint32_t y = low[1]; y <= high[1]; ++y) {
            for (uint32_t x = low[0]; x <= high[0]; ++x) {
                Side& side = sides[indexOf({x, y, z})];
                if (side == Side::kUnknown && distanceSquared(getPosition({x, y, z}), center) < square(radius)) {
                    side = sides[indexOf(from)];
                }
            }
        }
    }
}

/// Interpolation in a cell that the surface cuts needs the closest triangles of its outer corners too.
void PenetrationMap::completeBoundaryCells(const Spatial::Model& exact) {
    for (uint32_t index = 0; index < values.size(); ++index) {
        if (isCellOutside(pointAt(index))) continue;
        forEachCorner(pointAt(index), [&](const GridPoint& corner) {
            Value& value = values[indexOf(corner)];
            // Up to eight cells share a corner, so this spares repeated queries. Only the triangle
            // is set, and the corner stays outside.
            if (value.triangle != kNoTriangle) return;
            if (const auto closest = Spatial::PointDistanceQuery(getPosition(corner), exact)) {
                value.triangle = closest->triangle;
            }
        });
    }
}

std::optional<PenetrationMap::GridPoint> PenetrationMap::findCell(const PhVec3& point) const {
    if (!bounds.contains(point)) return std::nullopt;
    const PhVec3 steps = multiply(point - bounds.min, cellsPerUnit);
    const auto whole = [&](float value) {
        // Within the bounds the steps are not negative, so truncation rounds down. A point on the
        // upper bound falls in the cell that starts at the last grid point.
        return std::min(static_cast<uint32_t>(PhFloatTruncate(value)), density - 1);
    };
    return GridPoint{whole(steps.x), whole(steps.y), whole(steps.z)};
}

std::optional<PhVec3> PenetrationMap::findPenetration(const PhVec3& point, std::optional<PhVec3> direction) const {
    const std::optional<GridPoint> cell = findCell(point);
    if (!cell || getValue(*cell).cellOutside) return std::nullopt;

    const PhVec3 fraction = multiply(point - getPosition(*cell), cellsPerUnit);
    PhVec3 fromInside;
    PhVec3 fromOutside;
    forEachCorner(*cell, [&](const GridPoint& corner) {
        const Value value = getValue(corner);
        if (value.triangle == kNoTriangle) return;

        float weight = 1;
        for (int axis = 0; axis < 3; ++axis)
            weight *= corner[axis] == (*cell)[axis] ? 1 - fraction[axis] : fraction[axis];
        const PhVec3 position = getPosition(corner);
        const PhTriangle triangle = mesh.getTriangle(value.triangle);
        const TriangleDistance closest = PointTriangleDistSq(position, triangle);
        (value.outside ? fromOutside : fromInside) +=
            (barycentricPoint(triangle, closest.u, closest.v) - position) * weight;
    });

    const PhVec3 penetration = fromOutside + fromInside;
    // Ways from outside corners point inwards and pull against those from inside ones. Take a
    // surface at 0.4 between an inside corner at 0 and an outside one at 1: at 0.3 the sum is 0.28
    // - 0.18 = 0.1, the way out, but at 0.5 it is 0.2 - 0.3 = -0.1, against `fromInside`, so the
    // point is outside.
    if (dot(penetration, fromInside) < 0 || (direction && dot(penetration, *direction) > 0)) return std::nullopt;
    return penetration;
}

}  // namespace ph
