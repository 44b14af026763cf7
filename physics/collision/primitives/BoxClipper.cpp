#include "physics/collision/primitives/BoxClipper.h"

#include <tuple>

#include "physics/collision/primitives/BoxCorners.h"
#include "physics/foundation/VectorCode.h"

namespace ph {
namespace {

// The signs of the four corners of a rectangle, numbered by bits.
constexpr Float4 kFirstSigns{-1, 1, -1, 1};
constexpr Float4 kSecondSigns{-1, -1, 1, 1};

/// The planes of the prism, in the order in which an edge is tried against them, are its walls at +y, -y, +z and -z
/// and the face itself. These are their axes.
constexpr std::array kPlaneAxes{1, 1, 2, 2, 0};
constexpr unsigned kPlanes = kPlaneAxes.size();

// The bits of a corner's code. The first five tell its side of each plane, in that order. A corner right on a wall at
// +y or +z is neither before nor beyond it: it is inside, and an edge from before the wall crosses there.
constexpr int kBeforeHighY = 1 << 0;
constexpr int kBeyondLowY = 1 << 1;
constexpr int kBeforeHighZ = 1 << 2;
constexpr int kBeyondLowZ = 1 << 3;
constexpr int kAboveFace = 1 << 4;
constexpr int kBeyondHighY = 1 << 5;
constexpr int kBeyondHighZ = 1 << 6;
constexpr int kWalls = kBeforeHighY | kBeyondLowY | kBeforeHighZ | kBeyondLowZ;
constexpr int kOutsidePrism = kBeyondLowY | kBeyondHighY | kBeyondLowZ | kBeyondHighZ | kAboveFace;

template <typename Visitor>
void forEachBit(uint64_t bits, Visitor visit) {
    for (; bits != 0; bits &= bits - 1) visit(static_cast<unsigned>(std::countr_zero(bits)));
}

template <int... kLanes>
Int4 reordered(Int4 lanes) {
    return __builtin_shufflevector(lanes, lanes, kLanes...);
}

/// Works in the frame of the reference face: x is the depth below it, y and z run along it from its centre.
///
/// Corners and edges are sorted out four at a time, with masks. For boxes that rest in line with each other the
/// outcomes are a matter of rounding, so that a branch for each would be mispredicted half of the time.
class BoxClipper {
public:
    BoxClipper(const BoxSide& reference, const RelativeBox& incident, BoxClipBuffer& buffer) : found(buffer) {
        const std::array order{reference.axis, (reference.axis + 1) % 3, (reference.axis + 2) % 3};
        const float turn = reference.positive ? -1 : 1;
        const Float4 extents = toFloat4(reference.box.extents);
        const auto [depth, halfWidth, halfHeight] = std::array{extents[order[0]], extents[order[1]], extents[order[2]]};
        levels = {halfWidth, -halfWidth, halfHeight, -halfHeight, 0};
        prismMin = Float4{0, -halfWidth, -halfHeight, 0};
        prismMax = Float4{kMaxFloat, halfWidth, halfHeight, 0};

        const PhMat33& rot = reference.box.rot;
        const auto columns = transposed(toFloat4(rot.rows[0]), toFloat4(rot.rows[1]), toFloat4(rot.rows[2]), Float4{});
        axes = {columns[order[0]] * turn, columns[order[1]] * turn, columns[order[2]]};
        origin = toFloat4(reference.box.center) - axes[0] * depth;

        const auto [backX, frontX] = cornersAlong(incident, order[0]);
        const auto [backY, frontY] = cornersAlong(incident, order[1]);
        const auto [backZ, frontZ] = cornersAlong(incident, order[2]);
        setCorners(0, {backX * turn + depth, backY * turn, backZ});
        setCorners(1, {frontX * turn + depth, frontY * turn, frontZ});
    }

    std::span<const LowContactPoint> clip() {
        forEachBit(inside, [this](unsigned number) { keep(corners[number]); });

        const auto [back, front] = codes;
        const uint64_t crossings = findCrossings(reordered<0, 1, 3, 2>(back), reordered<1, 3, 2, 0>(back)) |
                                   findCrossings(reordered<0, 1, 3, 2>(front), reordered<1, 3, 2, 0>(front))
                                       << 4 * kPlanes |
                                   findCrossings(back, front) << 8 * kPlanes;
        forEachBit(crossings, [this](unsigned bit) { cross(kEdgesByBits[bit / kPlanes], bit % kPlanes); });

        forEachBit(facesWithin(sunk) & ~facesWithin(inside),
                   [this](unsigned face) { findReferenceCorners(kFacesByBits[face]); });

        const std::span points = std::span(found).first(count);
        const Float4 inwardAndSeparation = axes[0] - Float4{0, 0, 0, 1};
        for (Float4& point : points)
            point = inwardAndSeparation * point[0] + axes[1] * point[1] + axes[2] * point[2] + origin;
        return points;
    }

private:
    /// One coordinate of the corners 0 to 3, and of 4 to 7.
    static std::array<Float4, 2> cornersAlong(const RelativeBox& box, int axis) {
        const Float4 reach = box.rotation[axis] * box.extents;
        const Float4 middle = box.center[axis] + kSecondSigns * reach[1] + kFirstSigns * reach[0];
        return {middle - reach[2], middle + reach[2]};
    }

    /// A bit for each face whose corners are all in a set.
    static uint32_t facesWithin(uint8_t cornerSet) {
        static constexpr auto kTable = [] {
            std::array<uint8_t, 256> table{};
            for (size_t set = 0; set < table.size(); ++set) {
                for (size_t face = 0; face < kFacesByBits.size(); ++face) {
                    table[set] |= std::ranges::all_of(kFacesByBits[face], [&](int k) { return set >> k & 1; }) << face;
                }
            }
            return table;
        }();
        return kTable[cornerSet];
    }

    static Int4 isInside(Int4 code) { return (code & kOutsidePrism) == 0; }

    void setCorners(int half, const Vec3x4& points) {
        const Int4 isSunk = points.x >= 0;
        const Int4 code = ((points.y < levels[0]) & kBeforeHighY) | ((points.y > levels[0]) & kBeyondHighY) |
                          ((points.z < levels[2]) & kBeforeHighZ) | ((points.z > levels[2]) & kBeyondHighZ) |
                          ((points.y < levels[1]) & kBeyondLowY) | ((points.z < levels[3]) & kBeyondLowZ) |
                          (~isSunk & kAboveFace);
        codes[half] = code;
        sunk |= laneBits(isSunk) << kLaneCount * half;
        inside |= laneBits(isInside(code)) << kLaneCount * half;
        const auto [a, b, c, d] = transposed(points.x, points.y, points.z, Float4{});
        Float4* const four = &corners[kLaneCount * half];
        std::tie(four[0], four[1], four[2], four[3]) = std::tie(a, b, c, d);
    }

    /// A point that is not wanted, or is one too many, is overwritten by the next.
    void keep(Float4 point, bool wanted = true) {
        found[count] = point;
        count += wanted & (count < kMaxBoxClipPoints);
    }

    /// A bit for each plane of each of four edges: where it passes a wall, or sinks in without ending inside.
    static uint64_t findCrossings(Int4 from, Int4 to) {
        const Int4 passesBy = (from & to & kOutsidePrism) != 0;
        const Int4 meetsWalls = ~(isInside(from) & isInside(to));
        const Int4 meetsFace = ~(isInside(from) | isInside(to));
        const Int4 crossed = (from ^ to) & ~passesBy & ((meetsWalls & kWalls) | (meetsFace & kAboveFace));
        return crossed[0] | crossed[1] << kPlanes | crossed[2] << 2 * kPlanes | crossed[3] << 3 * kPlanes;
    }

    void cross(const BoxEdge& edge, unsigned plane) {
        const Float4& from = corners[edge[0]];
        const Float4& to = corners[edge[1]];
        const int axis = kPlaneAxes[plane];
        const Float4 near = from + (to - from) * ((levels[plane] - from[axis]) / (to[axis] - from[axis]));
        const Float4 point = Int4{0, 1, 2, 3} == axis ? splat(levels[plane]) : near;
        keep(point, laneBits((point >= prismMin) & (point <= prismMax)) == 0b1111);
    }

    /// Finds the corners of the reference face that lie under an incident face, if that turns toward it.
    void findReferenceCorners(const BoxFace& face) {
        const Float4 a = corners[face[0]], b = corners[face[1]], c = corners[face[2]], d = corners[face[3]];
        const Float4 y = kFirstSigns * prismMax[1];
        const Float4 z = kSecondSigns * prismMax[2];
        const auto isRightOf = [&](Float4 from, Float4 to) {
            const Float4 edge = to - from;
            return edge[1] * (z - from[2]) < edge[2] * (y - from[1]);
        };
        const Int4 covered = isRightOf(d, a) & isRightOf(a, b) & isRightOf(b, c) & isRightOf(c, d);

        // Exact for small tilts.
        const auto slopeAlong = [](Float4 edge) { return edge * (edge[0] / dot3(edge, edge)); };
        const Float4 slope = slopeAlong(d - a) + slopeAlong(b - a);
        const Float4 depths = a[0] + (y - a[1]) * slope[1] + (z - a[2]) * slope[2];

        const uint32_t fresh = laneBits(covered & (depths >= 0)) & ~foundReferenceCorners;
        forEachBit(fresh, [&](unsigned k) { keep(Float4{depths[k], y[k], z[k], 0}); });
        foundReferenceCorners |= fresh;
    }

    std::array<Float4, 3> axes;  ///< Of the face's frame, in the world, as is `origin`.
    Float4 origin;
    std::array<float, kPlanes> levels;  ///< Where the planes lie on their axes.
    Float4 prismMin;
    Float4 prismMax;

    std::array<Float4, 8> corners;  ///< Of the incident box, numbered by bits.
    std::array<Int4, 2> codes;
    uint8_t sunk = 0;    ///< A bit for each corner below the plane of the face,
    uint8_t inside = 0;  ///< and for each below the face itself.
    uint32_t foundReferenceCorners = 0;
    BoxClipBuffer& found;
    size_t count = 0;
};

}  // namespace

PH_VECTOR_CODE std::span<const LowContactPoint> LowBoxBoxClip(const BoxSide& reference, const RelativeBox& incident,
                                                              BoxClipBuffer& buffer) {
    return BoxClipper(reference, incident, buffer).clip();
}

}  // namespace ph
