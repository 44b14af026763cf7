/*
 * Cuts a convex solid down plane by plane, starting from a box. Each cut builds a second solid
 * from the first: facets are trimmed one at a time, the edges that the cut leaves open are
 * collected in a rim, and the rim is chained into a new facet. The result replaces the old solid
 * only after a check of its shape, so a failed cut changes nothing.
 */
#include "physics/cooking/hull/CroppedBox.h"

#include "physics/geo/BoxGeometry.h"
#include "physics/geo/TriangleGeometry.h"

namespace ph {
namespace {

/// By the corner numbers of `PhBox::corners`, in the order of `boxFacePlanes`.
constexpr std::array<std::array<uint32_t, 4>, 6> kBoxLoops{
    {{1, 2, 6, 5}, {0, 4, 7, 3}, {2, 3, 7, 6}, {0, 1, 5, 4}, {4, 5, 6, 7}, {0, 3, 2, 1}}};

using DirectedEdge = std::pair<uint32_t, uint32_t>;

}  // namespace

/// Builds what is left of a solid behind one plane.
class CroppedBox::Cut {
public:
    // Holds the solid by reference, so that must stay unchanged until `run` is over.
    Cut(const CroppedBox& solid, const PhPlane& cuttingPlane)
        : source(solid), plane(cuttingPlane), rest(solid.tolerance) {}

    // Good for one call, since it moves the result out. The hole can be closed only after the last
    // facet is cut, when the rim is complete.
    std::optional<CroppedBox> run() && {
        for (const Facet& facet : source.facets) cutFacet(facet);
        if (!closeHole() || !rest.isIntact()) return std::nullopt;
        return std::move(rest);
    }

private:
    float heightOf(uint32_t vertex) const { return plane.distance(source.vertices[vertex]); }
    // Vertices fall into three groups: under the plane, above it, and within the tolerance, which
    // counts as in it. A vertex in the plane is kept as it is and never starts a crossing.
    bool isUnder(uint32_t vertex) const { return heightOf(vertex) < -source.tolerance; }

    /// The new vertex where the edge from a vertex under the plane ends: at its other vertex, or at the plane.
    uint32_t endOf(uint32_t under, uint32_t other) {
        const bool crosses = heightOf(other) > source.tolerance;
        // A crossed edge is named from its lower vertex whichever way the facet runs, so the two
        // facets beside it find the same new vertex.
        const DirectedEdge origin{crosses ? under : other, other};
        const auto found = std::ranges::find(origins, origin);
        if (found != origins.end()) return static_cast<uint32_t>(found - origins.begin());

        origins.push_back(origin);
        // With the other vertex at height 1 and the lower one at -3, the share is 1 / 4: the cut
        // lies a quarter of the way down.
        const float share = crosses ? heightOf(other) / (heightOf(other) - heightOf(under)) : 0;
        rest.vertices.push_back(lerp(source.vertices[other], source.vertices[under], share));
        return static_cast<uint32_t>(origins.size() - 1);
    }

    // Starting under the plane ensures that `loop` has an entry before the walk comes back from
    // above. For a, b under and c, d above, the new loop is b, the cut on bc, the cut on da, a. A
    // facet with no vertex under the plane is dropped.
    void cutFacet(const Facet& facet) {
        const auto start = std::ranges::find_if(facet.loop, [this](uint32_t vertex) { return isUnder(vertex); });
        if (start == facet.loop.end()) return;

        GeoScratch<uint32_t> loop;
        uint32_t from = *start;
        for (size_t step = 1; step <= facet.loop.size(); ++step) {
            const uint32_t to =
                facet.loop[(static_cast<size_t>(start - facet.loop.begin()) + step) % facet.loop.size()];
            if (isUnder(from)) {
                loop.push_back(endOf(from, to));
            } else if (isUnder(to)) {
                const uint32_t entry = endOf(to, from);
                // They are equal when the facet touches the plane at just one vertex, which leaves
                // no edge to close.
                if (entry != loop.back()) {
                    // Stored against the direction of this facet, as the new facet runs along the
                    // edge the other way.
                    rim.emplace_back(entry, loop.back());
                    loop.push_back(entry);
                }
                loop.push_back(endOf(to, to));
            }
            from = to;
        }
        rest.facets.push_back({facet.plane, std::move(loop)});
    }

    /// Chains the rim into the new facet.
    bool closeHole() {
        if (rim.empty()) return true;
        GeoScratch<uint32_t> loop;
        for (auto edge = rim.begin(); edge != rim.end(); ++edge) {
            if (edge != rim.begin()) {
                // Swaps the edge that starts where the last one ended into the next place. A rim
                // that falls into separate loops fails here.
                const auto next = std::ranges::find(edge, rim.end(), edge[-1].second, &DirectedEdge::first);
                if (next == rim.end()) return false;
                std::iter_swap(edge, next);
            }
            loop.push_back(edge->first);
        }
        rest.facets.push_back({plane, std::move(loop)});
        return true;
    }

    const CroppedBox& source;
    PhPlane plane;
    CroppedBox rest;
    GeoScratch<DirectedEdge> origins;  ///< Of each new vertex: the edge that it lies on, or its former number twice.
    GeoScratch<DirectedEdge> rim;
};

// The tolerance is a distance, and it is passed on to the solid that each cut builds.
CroppedBox::CroppedBox(const PhBounds3& box, float planeTolerance) : tolerance(planeTolerance) {
    const std::array<PhVec3, 8> corners = PhBox::fromBounds(box).corners();
    vertices.assign(corners.begin(), corners.end());
    const std::array<PhPlane, 6> planes = boxFacePlanes(PhBox::fromBounds(box));
    for (size_t side = 0; side < planes.size(); ++side) {
        facets.push_back({planes[side], {kBoxLoops[side].begin(), kBoxLoops[side].end()}});
    }
}

bool CroppedBox::crop(const PhPlane& plane) {
    if (std::ranges::none_of(vertices, [&](const PhVec3& vertex) { return plane.distance(vertex) > tolerance; }))
        return true;
    std::optional<CroppedBox> rest = Cut(*this, plane).run();
    if (rest) *this = std::move(*rest);
    return rest.has_value();
}

// Each corner must lie in its facet's plane and turn strictly to the left, so three corners in a
// row on a line fail. Each directed edge must occur once and have its opposite in another place. A
// solid with no facets fails too, which is how a cut that removes everything is refused.
bool CroppedBox::isIntact() const {
    GeoScratch<DirectedEdge> edges;
    for (const auto& [plane, loop] : facets) {
        for (size_t k = 0; k < loop.size(); ++k) {
            const TriangleIndices corner{loop[k], loop[(k + 1) % loop.size()], loop[(k + 2) % loop.size()]};
            if (std::fabs(plane.distance(vertices[corner[0]])) > tolerance) return false;
            if (dot(triangleAt(corner, vertices).scaledNormal(), plane.normal) <= 0) return false;
            edges.emplace_back(corner[0], corner[1]);
        }
    }
    std::ranges::sort(edges);
    const auto hasOpposite = [&](const DirectedEdge& edge) {
        return std::ranges::binary_search(edges, DirectedEdge{edge.second, edge.first});
    };
    return !edges.empty() && std::ranges::adjacent_find(edges) == edges.end() &&
           std::ranges::all_of(edges, hasOpposite);
}

}  // namespace ph
