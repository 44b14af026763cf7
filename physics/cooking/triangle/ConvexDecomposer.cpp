/*
 * Splits a mesh's triangles into convex parts by flood fills across its edges, then splits those
 * into flat parts by comparing normals. Edges are first classed as flat, convex or concave. One
 * fill routine then serves three passes: flat regions, which give the seed order and a first draft
 * of the flat parts; regions joined by flat or convex edges, by which `ConvexPart` tells surfaces
 * apart; and the convex parts themselves, where `ConvexPart` can refuse a triangle.
 */
#include "physics/cooking/triangle/ConvexDecomposer.h"

#include <numeric>

#include "physics/cooking/triangle/ConvexPart.h"
#include "physics/geo/RadixSorter.h"

namespace ph {
namespace {

// In radians, about 0.57 degrees. It also sets the cell width of the normal grid, so halving it
// makes that grid about four times as large.
constexpr float kFlatAngle = 0.01f;
constexpr uint32_t kUnassigned = UINT32_MAX;

/// A part that takes whatever the fill reaches.
struct AnyPart {
    void start(uint32_t) {}
    bool tryAdd(uint32_t, uint32_t) { return true; }
};

/// Finds the latest of a growing list of unit normals that is within `kFlatAngle` of another. It files them in a grid
/// by x and z, whose cells are as wide as that angle.
class NormalIndex {
public:
    void add(const PhVec3& normal) {
        uint32_t& latest = latestInCell[cellOf(normal)];
        entries.push_back({normal, latest});
        latest = static_cast<uint32_t>(entries.size());
    }

    /// Looks only at the entries from number `first` on.
    std::optional<uint32_t> findLatest(const PhVec3& normal, uint32_t first) const {
        const float leastAlignment = std::cos(kFlatAngle);
        const int cell = cellOf(normal);
        uint32_t found = first;
        for (const int offset : kNeighbourhood) {
            // A chain runs from newer to older entries, so it can stop at the best match so far.
            // With `first` at 5, numbers 1 to 5 are skipped and the result is an index of 5 or
            // more.
            for (uint32_t next = latestInCell[cell + offset]; next > found; next = entries[next - 1].previous) {
                if (dot(entries[next - 1].normal, normal) > leastAlignment) found = next;
            }
        }
        return found > first ? std::optional(found - 1) : std::nullopt;
    }

private:
    static constexpr int kHalfWidth = static_cast<int>(1 / kFlatAngle) + 2;
    static constexpr int kWidth = 2 * kHalfWidth + 1;
    static constexpr int kNeighbourhood[] = {0,           -1,          1,          -kWidth,   kWidth,
                                             -kWidth - 1, -kWidth + 1, kWidth - 1, kWidth + 1};

    struct Entry {
        PhVec3 normal;
        uint32_t previous;  ///< In its cell. This and `latestInCell` count from 1, and 0 is none.
    };

    static int cellOf(const PhVec3& normal) {
        const auto line = [](float value) {
            return std::clamp(PhFloatTruncate(value / kFlatAngle + kHalfWidth), 1, kWidth - 2);
        };
        return line(normal.x) * kWidth + line(normal.z);
    }

    GeoScratch<Entry> entries;
    GeoScratch<uint32_t> latestInCell = GeoScratch<uint32_t>(kWidth * kWidth);
};

/// Within a convex part, triangles that face the same way are one flat part even if they do not touch.
MeshPartition findFlatParts(const MeshPartition& convex, MeshPartition regions, std::span<const PhPlane> planes) {
    struct Number {
        uint32_t convexPart = kUnassigned;
        uint32_t flatPart = 0;
    };
    GeoScratch<Number> numberOfRegion(regions.partCount);
    MeshPartition flat{0, GeoScratch<uint32_t>(convex.partOfTriangle.size())};

    GeoRadixSorter sorter;
    const std::span<const uint32_t> order = sorter.Sort(convex.partOfTriangle);
    NormalIndex normals;
    uint32_t partStart = 0;
    uint32_t countInPart = 0;
    for (uint32_t position = 0; position < order.size(); ++position) {
        const uint32_t triangle = order[position];
        const uint32_t convexPart = convex.partOfTriangle[triangle];
        if (convexPart != convex.partOfTriangle[order[partStart]]) {
            partStart = position;
            countInPart = 0;
        }

        uint32_t& region = regions.partOfTriangle[triangle];
        const PhVec3& normal = planes[triangle].normal;
        // One normal is added per position, so an entry's index is also a position in `order`, and
        // `partStart` hides earlier convex parts without clearing the grid. The region taken over
        // from the twin is stored, so later triangles can inherit it in turn.
        if (const auto twin = normals.findLatest(normal, partStart)) region = regions.partOfTriangle[order[*twin]];
        normals.add(normal);

        Number& number = numberOfRegion[region];
        // A region can reach into several convex parts and gets a new number in each. As the
        // triangles are sorted by part, the number it had before is not needed again.
        if (number.convexPart != convexPart) number = {convexPart, countInPart++};
        flat.partOfTriangle[triangle] = number.flatPart;
        flat.partCount = std::max(flat.partCount, countInPart);
    }
    return flat;
}

}  // namespace

ConvexDecomposer::Result ConvexDecomposer::compute(std::span<const TriangleIndices> triangles,
                                                   std::span<const PhVec3> vertices, std::span<const PhPlane> planes,
                                                   const EdgeList& edges) {
    const ConvexDecomposer decomposer(triangles, vertices, planes, edges);
    MeshPartition regions = decomposer.findRegions(EdgeShape::kFlat);
    ConvexPart part(triangles, vertices, planes, decomposer.findRegions(EdgeShape::kConvex).partOfTriangle);
    MeshPartition convex = decomposer.fill(decomposer.orderSeeds(regions), EdgeShape::kConvex, part);
    // `orderSeeds` must have read the regions by now, as they are given away and relabelled here.
    MeshPartition flat = findFlatParts(convex, std::move(regions), planes);
    return {std::move(convex), std::move(flat)};
}

ConvexDecomposer::ConvexDecomposer(std::span<const TriangleIndices> meshTriangles, std::span<const PhVec3> vertices,
                                   std::span<const PhPlane> planes, const EdgeList& meshEdges)
    : triangles(meshTriangles), edges(meshEdges), edgeShapes(edges.getEdges().size(), EdgeShape::kConcave) {
    for (uint32_t edge = 0; edge < edgeShapes.size(); ++edge) {
        if (edges.getFacesOfEdge(edge).size() != 2) continue;
        const Fold fold = edges.getFold(edge, triangles, vertices, planes);
        // Tested before the rise, so that a slight hollow within the angle counts as flat. Edges
        // without exactly two triangles keep the concave default, and the fills do not cross them.
        if (!fold.isSharperThan(kFlatAngle)) {
            edgeShapes[edge] = EdgeShape::kFlat;
        } else if (fold.rise <= 0) {
            edgeShapes[edge] = EdgeShape::kConvex;
        }
    }
}

template <typename Part>
MeshPartition ConvexDecomposer::fill(std::span<const uint32_t> seeds, EdgeShape sharpest, Part& part) const {
    struct Candidate {
        uint32_t triangle;
        uint32_t apex;
    };
    GeoScratch<Candidate> queue;
    MeshPartition result{0, GeoScratch<uint32_t>(triangles.size(), kUnassigned)};
    const auto isFree = [&](uint32_t triangle) { return result.partOfTriangle[triangle] == kUnassigned; };
    const auto take = [&](uint32_t triangle) {
        result.partOfTriangle[triangle] = result.partCount;
        for (const EdgeList::Link link : edges.getFaceLinks(triangle)) {
            if (edgeShapes[link.edge] > sharpest) continue;
            for (const uint32_t other : edges.getFacesOfEdge(link.edge)) {
                // The apex is the one corner off the shared edge, so it is the only one that the
                // part may lack.
                if (isFree(other))
                    queue.push_back({other, oppositeVertex(triangles[other], edges.getEdges()[link.edge])});
            }
        }
    };

    for (const uint32_t seed : seeds) {
        if (!isFree(seed)) continue;
        queue.clear();
        part.start(seed);
        take(seed);
        for (size_t next = 0; next < queue.size(); ++next) {
            // Copied, as `take` can grow the queue and move its elements.
            const auto [triangle, apex] = queue[next];
            // A triangle can be queued across more than one edge, so it may be taken by now. One
            // that was refused stays free for another try across a different edge or from a later
            // seed.
            if (isFree(triangle) && part.tryAdd(triangle, apex)) take(triangle);
        }
        ++result.partCount;
    }
    return result;
}

MeshPartition ConvexDecomposer::findRegions(EdgeShape sharpest) const {
    GeoScratch<uint32_t> seeds(triangles.size());
    std::iota(seeds.begin(), seeds.end(), 0);
    AnyPart part;
    return fill(seeds, sharpest, part);
}

/// The flat regions with the most concave edges come first: they are the hardest to fit into another's part.
GeoScratch<uint32_t> ConvexDecomposer::orderSeeds(const MeshPartition& flatRegions) const {
    GeoScratch<uint32_t> concaveEdgesOfRegion(flatRegions.partCount);
    for (uint32_t triangle = 0; triangle < triangles.size(); ++triangle) {
        for (const EdgeList::Link link : edges.getFaceLinks(triangle)) {
            concaveEdgesOfRegion[flatRegions.partOfTriangle[triangle]] += edgeShapes[link.edge] == EdgeShape::kConcave;
        }
    }
    // Each triangle's key is the count of its region. Regions with counts of 0, 3 and 1 are seeded
    // in the order 3, 1, 0, once the ascending sort is read backwards.
    GeoScratch<uint32_t> keys(triangles.size());
    std::ranges::transform(flatRegions.partOfTriangle, keys.begin(),
                           [&](uint32_t region) { return concaveEdgesOfRegion[region]; });
    GeoRadixSorter sorter;
    const std::span<const uint32_t> ascending = sorter.Sort(keys);
    return {ascending.rbegin(), ascending.rend()};
}

}  // namespace ph
