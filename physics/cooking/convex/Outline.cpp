/*
 * Cancels edges that come in pairs, then walks along the rest from vertex to vertex, striking out
 * each edge as it is used.
 */
#include "physics/cooking/convex/Outline.h"

#include <algorithm>
#include <set>

namespace ph {

std::optional<GeoScratch<uint32_t>> outlineFromEdges(std::span<const OutlineEdge> edges) {
    // Every edge is filed under both of its vertices.
    std::set<OutlineEdge, std::less<>, PhStdAllocator<OutlineEdge, PhMemoryTag::kTemporary>> open;
    const auto toggle = [&](uint32_t a, uint32_t b) {
        for (const OutlineEdge& entry : {OutlineEdge{a, b}, OutlineEdge{b, a}}) {
            if (open.erase(entry) == 0) open.insert(entry);
        }
    };
    for (const auto& [a, b] : edges) toggle(a, b);
    if (open.empty()) return GeoScratch<uint32_t>();

    // The edges 1-2, 2-3 and 3-1 give 1, 2, 3, 1: one entry more than there are edges.
    OutlineEdge next = *std::ranges::find_if(edges, [&](const OutlineEdge& edge) { return open.contains(edge); });
    GeoScratch<uint32_t> outline{next[0]};
    while (true) {
        outline.push_back(next[1]);
        toggle(next[0], next[1]);
        if (open.empty()) return outline;

        // Entries sort by their first vertex, so this finds the open edge to the lowest-numbered
        // neighbour, if there is one.
        const auto found = open.lower_bound(OutlineEdge{outline.back(), 0});
        if (found == open.end() || (*found)[0] != outline.back()) return std::nullopt;
        next = *found;
    }
}

}  // namespace ph
