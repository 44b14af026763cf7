/*
 * Keeps the neighbours of all hull vertices in one byte array, with offsets marking each vertex's
 * run, and climbs over them to a support vertex. Building counts the edge ends at each vertex,
 * turns the counts into offsets and then fills the runs. The stream holds counts instead of
 * offsets, so loading goes through the same summation.
 */
#include "physics/mesh/convex/Valencies.h"

#include <numeric>

#include "physics/foundation/Report.h"
#include "physics/mesh/convex/VertexStamps.h"
#include "physics/mesh/stream/CookedChunk.h"
#include "physics/mesh/topology/EdgeList.h"

namespace ph {
namespace {

constexpr std::string_view kValenciesId = "VALE";
constexpr uint32_t kValenciesVersion = 2;

}  // namespace

std::optional<Valencies> Valencies::build(uint32_t vertexCount, std::span<const TriangleIndices> triangles) {
    const std::optional<EdgeList> list = EdgeList::Build(triangles);
    if (!list) return std::nullopt;

    // Each index in `triangles` must be below `vertexCount`, because the edges index this array
    // directly.
    GeoScratch<uint16_t> counts(vertexCount);
    for (const EdgeList::Edge& edge : list->getEdges()) {
        if (edge.ref1 > UINT8_MAX) {
            PhReportAssertFailure(edge.ref0 > UINT8_MAX ? "Ref0<256" : "Ref1<256");
            return std::nullopt;
        }
        ++counts[edge.ref0];
        ++counts[edge.ref1];
    }

    Valencies valencies;
    valencies.computeOffsets(counts);
    valencies.neighbours.resize(valencies.offsets.back());
    // A copy of the offsets serves as a write position per vertex, so `offsets` itself stays
    // intact. Each edge is entered at both ends, which lets a climb cross it either way.
    GeoScratch<uint32_t> next(valencies.offsets.begin(), valencies.offsets.end());
    for (const EdgeList::Edge& edge : list->getEdges()) {
        valencies.neighbours[next[edge.ref0]++] = static_cast<uint8_t>(edge.ref1);
        valencies.neighbours[next[edge.ref1]++] = static_cast<uint8_t>(edge.ref0);
    }
    return valencies;
}

std::optional<Valencies> Valencies::load(ChunkReader& reader, uint32_t vertexCount) {
    const std::optional<uint32_t> version = reader.ReadInnerHeader(kValenciesId);
    if (!version || reader.Read<uint32_t>() != vertexCount) return std::nullopt;
    if (*version != kValenciesVersion) PhReportAssertFailure("Version==2");

    const auto neighbourCount = reader.Read<uint32_t>();
    GeoScratch<uint16_t> counts(vertexCount);
    reader.ReadIndicesCompact<uint16_t>(counts);
    Valencies valencies;
    valencies.computeOffsets(counts);
    // The counts must add up to the stored total, or the runs given by `getNeighbours` would not
    // match the array.
    if (neighbourCount == 0 || neighbourCount != valencies.offsets.back()) return std::nullopt;

    valencies.neighbours.resize(neighbourCount);
    reader.ReadArray<uint8_t>(valencies.neighbours);
    // The climb uses neighbours as vertex indices without another check.
    if (!reader.IsGood() || !allBelow(valencies.neighbours, vertexCount)) return std::nullopt;
    return valencies;
}

void Valencies::save(ChunkWriter& writer) const {
    GeoScratch<uint16_t> counts(offsets.size() - 1);
    for (uint32_t vertex = 0; vertex < counts.size(); ++vertex) {
        counts[vertex] = static_cast<uint16_t>(getNeighbours(vertex).size());
    }
    writer.WriteInnerHeader(kValenciesId, kValenciesVersion);
    writer.Write(static_cast<uint32_t>(counts.size()));
    writer.Write(static_cast<uint32_t>(neighbours.size()));
    writer.WriteIndicesCompact<uint16_t>(counts);
    writer.WriteArray<uint8_t>(neighbours);
}

void Valencies::computeOffsets(std::span<const uint16_t> counts) {
    offsets.assign(counts.size() + 1, 0);
    // The leading 0 stays in place and the running sums follow: counts 3, 2, 4 give offsets 0, 3,
    // 5, 9. The unsigned start value makes the sum 32 bits wide, so it does not wrap at 65536 like
    // the counts.
    std::inclusive_scan(counts.begin(), counts.end(), offsets.begin() + 1, std::plus(), 0u);
}

// On a convex hull a vertex with no higher neighbour is the highest, so a local search is enough.
// `start` must be a valid vertex index.
uint32_t LowHillClimbSupportVertex(uint32_t start, const PhVec3& direction, std::span<const PhVec3> vertices,
                                   const Valencies& valencies, VertexStamps& stamps) {
    // Must come before the first visit, or marks from the previous search would hide vertices.
    stamps.begin(vertices.size());
    stamps.visit(start);
    uint32_t best = start;
    float bestHeight = dot(vertices[best], direction);
    uint32_t current;
    do {
        current = best;
        for (const uint8_t neighbour : valencies.getNeighbours(current)) {
            // A vertex seen before was already compared with a best height that has only risen
            // since, so skipping it loses nothing.
            if (!stamps.visit(neighbour)) continue;
            const float height = dot(vertices[neighbour], direction);
            // Requiring a strict gain ends the walk on flat ground instead of letting it move
            // between equally high vertices.
            if (height > bestHeight) {
                bestHeight = height;
                best = neighbour;
            }
        }
    } while (best != current);
    return best;
}

}  // namespace ph
