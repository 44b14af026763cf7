/*
 * Thins out a point cloud before a hull is built from it, or swaps it for a box where it has no
 * volume. Volume is tested before welding, which divides by the cloud's extents, and again after
 * it, as welding can itself flatten a cloud. Points are added one by one and compared with those
 * already kept, so their order can affect the result.
 */
#include "physics/cooking/hull/PointCleanup.h"

#include <unordered_map>

#include "physics/foundation/math/BoundingVolumes.h"

namespace ph {
namespace {

constexpr float kPointBoxExtent = 0.01f;

/// A shorter side is none.
float leastSide(const PhVec3& sides) {
    // Relative to the longest side, so the cloud's scale does not matter. If all sides are 0, so
    // is the limit, which is why a side equal to it counts as flat.
    constexpr float kLeastShare = 1e-6f;
    return kLeastShare * std::max({sides.x, sides.y, sides.z});
}

bool lacksVolume(std::span<const PhVec3> points) {
    const PhVec3 sides = PhPointsAABB(points).extents() * 2;
    return points.size() < 3 || std::min({sides.x, sides.y, sides.z}) <= leastSide(sides);
}

GeoScratch<PhVec3> boxAround(std::span<const PhVec3> points) {
    PhBox box = PhBox::fromBounds(PhPointsAABB(points));
    const PhVec3 sides = box.extents * 2;
    float shortestSide = kMaxFloat;
    for (int axis = 0; axis < 3; ++axis) {
        if (sides[axis] > leastSide(sides)) shortestSide = std::min(shortestSide, sides[axis]);
    }
    // With sides of 4, 2 and 0 the flat axis gets an extent of 0.1, a thickness of 0.2. A single
    // point becomes a cube of side 0.02.
    const float flatExtent = shortestSide < kMaxFloat ? shortestSide * kFlatCloudThickness : kPointBoxExtent;
    for (int axis = 0; axis < 3; ++axis) {
        if (sides[axis] <= leastSide(sides)) box.extents[axis] = flatExtent;
    }
    const std::array<PhVec3, 8> corners = box.corners();
    return {corners.begin(), corners.end()};
}

/// Files the kept points in a grid, so that a new one is compared only with those around it.
class Welder {
public:
    // A cell is at least two tolerances wide, so the box that `findFirstNear` puts around a point
    // spans at most two cells per axis and its eight corners find them all. The lower limit keeps
    // cell numbers within about 2^18 of 0, which fits the bits of an axis.
    Welder(const PhBounds3& cloud, float weldTolerance)
        : bounds(cloud), tolerance(weldTolerance), cellsPerUnit(1 / std::max(2 * tolerance, kSmallestCell)) {}

    void add(const PhVec3& point) {
        const PhVec3 scaled = toUnitCube(point);
        const std::optional<uint32_t> twin = findFirstNear(scaled);
        if (twin && scaled.lengthSquared() <= toUnitCube(kept[*twin]).lengthSquared()) return;

        // A point that is replaced stays filed in its old cell too, which does no harm.
        const uint32_t index = twin ? *twin : static_cast<uint32_t>(kept.size());
        // Has to run before the point is stored, as it needs the old position. Without a twin
        // `kept[index]` does not exist yet, and the test stops before reading it.
        if (!twin || cellOf(scaled) != cellOf(toUnitCube(kept[index]))) cells.emplace(cellOf(scaled), index);
        (twin ? kept[index] : kept.emplace_back()) = point;
    }

    GeoScratch<PhVec3> kept;

private:
    static constexpr float kSmallestCell = 0x1p-19f;
    static constexpr int kBitsPerAxis = 21;

    /// The cloud becomes the cube of side 1 around the origin.
    PhVec3 toUnitCube(const PhVec3& point) const {
        const PhVec3 offset = point - bounds.center();
        const PhVec3 extents = bounds.extents();
        return PhVec3(offset.x / extents.x, offset.y / extents.y, offset.z / extents.z) * 0.5f;
    }

    uint64_t cellOf(const PhVec3& scaled) const {
        uint64_t key = 0;
        for (int axis = 0; axis < 3; ++axis)
            key = (key << kBitsPerAxis) + static_cast<uint64_t>(PhFloatFloor(scaled[axis] * cellsPerUnit));
        return key;
    }

    std::optional<uint32_t> findFirstNear(const PhVec3& scaled) const {
        std::optional<uint32_t> first;
        for (const PhVec3& corner : PhBox{scaled, PhVec3(tolerance)}.corners()) {
            for (auto [entry, end] = cells.equal_range(cellOf(corner)); entry != end; ++entry) {
                const PhVec3 gap = absolute(toUnitCube(kept[entry->second]) - scaled);
                // The lowest index wins, so neither the map's order nor a cell visited twice
                // changes the outcome.
                if (gap[largestAxis(gap)] < tolerance && (!first || entry->second < *first)) first = entry->second;
            }
        }
        return first;
    }

    using Entry = std::pair<const uint64_t, uint32_t>;

    PhBounds3 bounds;
    float tolerance;
    float cellsPerUnit;
    std::unordered_multimap<uint64_t, uint32_t, std::hash<uint64_t>, std::equal_to<>,
                            PhStdAllocator<Entry, PhMemoryTag::kTemporary>>
        cells;
};

}  // namespace

GeoScratch<PhVec3> cleanUpPoints(std::span<const PhVec3> points, float tolerance) {
    if (lacksVolume(points)) return boxAround(points);
    Welder welder(PhPointsAABB(points), tolerance);
    for (const PhVec3& point : points) welder.add(point);
    return lacksVolume(welder.kept) ? boxAround(points) : std::move(welder.kept);
}

}  // namespace ph
