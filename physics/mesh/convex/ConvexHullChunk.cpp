// The stored form of a `ConvexHull`.

#include "physics/mesh/convex/CompressedNormal.h"
#include "physics/mesh/convex/ConvexHull.h"
#include "physics/mesh/stream/CookedChunk.h"

namespace ph {
namespace {

// Reads and writes a hull as a versioned chunk. `load` takes the counts first, checks them, and
// lets `allocate` lay out the arrays that the later reads fill. Polygon references are stored as
// offsets, which become spans over tables shared by the whole hull; `save` turns the spans back
// into offsets. Saving uses the current version, while loading branches on the stored one. Both
// sides depend on the same sequence of fields, so a change to one needs its match in the other.
constexpr std::string_view kChunkId = "CVHL";

/// The version that brought each change.
enum Version : uint32_t {
    // Vertex normals from before this version are negated on load.
    kOutwardNormals = 2,
    kReferenceTables = 3,
    kCompressedNormals = 4,
    // From here on a 16-bit switch tells whether the normals are stored as floats or compressed.
    kPrecisionSwitch = 5,
    kCurrentVersion = kPrecisionSwitch,
};

constexpr uint16_t kPolygonsPerEdge = 2;

/// Where a polygon's references start: in bytes, counted from a base that is stored later.
struct ReferenceOffsets {
    uint32_t vertex;
    uint32_t edge;
    uint16_t count;
};

// Runs before `allocate`, so that damaged counts cannot ask for a huge block. The limits match the
// widths of the indices: bytes for vertices and polygons, 16 bits for edges. An empty array is
// refused too.
bool isPlausible(const ConvexHull::Counts& counts) {
    const auto within = [](uint32_t count, uint32_t most) { return count > 0 && count <= most; };
    return within(counts.vertices, kMaxHullVertices) && within(counts.polygons, kMaxHullPolygons) &&
           within(counts.triangles, UINT16_MAX) && within(counts.edges, UINT16_MAX) &&
           within(counts.corners, UINT16_MAX);
}

PhVec3 readNormal(ChunkReader& reader, bool compressed) {
    return compressed ? decompressNormal(reader.Read<uint16_t>()) : reader.ReadFloats<PhVec3>();
}

void writeNormal(ChunkWriter& writer, const PhVec3& normal, bool fullPrecision) {
    if (fullPrecision) return writer.WriteFloats(normal);
    writer.Write(compressNormal(normal));
}

bool readPolygons(ChunkReader& reader, uint32_t version, const ConvexHull::Arrays& hull) {
    // The offsets are held back because their bases come only after the records and the tables.
    GeoScratch<ReferenceOffsets> offsets;
    for (HullPolygon& polygon : hull.polygons) {
        const auto count = reader.Read<uint16_t>();
        polygon.flags = reader.Read<uint16_t>();
        // Braces evaluate from left to right, so the vertex offset is read before the edge offset.
        offsets.push_back({reader.Read<uint32_t>(), reader.Read<uint32_t>(), count});
        polygon.plane = reader.ReadFloats<PhPlane>();
        polygon.projection = reader.ReadFloats<Projection>();
    }
    if (version >= kReferenceTables) {
        reader.ReadArray(hull.vertexRefs);
        reader.ReadIndicesCompact(hull.edgeRefs);
    }

    const auto vertexBase = reader.Read<uint32_t>();
    const auto edgeBase = reader.Read<uint32_t>();
    for (size_t index = 0; index < offsets.size(); ++index) {
        const size_t count = offsets[index].count;
        // The subtraction is unsigned: an offset of 4 with a base of 8 becomes 4294967292, far
        // beyond the table, and with 64-bit sizes the test below refuses it.
        const size_t firstVertex = offsets[index].vertex - vertexBase;
        const size_t edgeBytes = offsets[index].edge - edgeBase;
        // Edge offsets count bytes, so 12 bytes mean entry 6.
        const size_t firstEdge = edgeBytes / sizeof(uint16_t);
        // Both tables have one entry for each corner, so testing the later start covers both. A
        // start of 6 with 4 corners needs at least 10 entries.
        const bool fits = std::max(firstVertex, firstEdge) + count <= hull.vertexRefs.size();
        // An odd byte offset would point into the middle of an edge reference.
        if (count < 3 || edgeBytes % sizeof(uint16_t) != 0 || !fits) return false;
        hull.polygons[index].vertexRefs = hull.vertexRefs.subspan(firstVertex, count);
        hull.polygons[index].edgeRefs = hull.edgeRefs.subspan(firstEdge, count);
    }
    // The spans only guarantee places in the tables; this checks that the values there name
    // existing vertices and edges.
    return allBelow(hull.vertexRefs, hull.vertices.size()) && allBelow(hull.edgeRefs, hull.edges.size());
}

void writePolygons(ChunkWriter& writer, const ConvexHull::Arrays& hull) {
    for (const HullPolygon& polygon : hull.polygons) {
        writer.Write(static_cast<uint16_t>(polygon.vertexRefs.size()));
        writer.Write(polygon.flags);
        // Pointer differences give the offsets, so the spans of each polygon must lie in this
        // hull's own tables.
        writer.Write(static_cast<uint32_t>(polygon.vertexRefs.data() - hull.vertexRefs.data()));
        writer.Write(static_cast<uint32_t>((polygon.edgeRefs.data() - hull.edgeRefs.data()) * sizeof(uint16_t)));
        writer.WriteFloats(polygon.plane);
        writer.WriteFloats(polygon.projection);
    }
    writer.WriteArray<uint8_t>(hull.vertexRefs);
    writer.WriteIndicesCompact<uint16_t>(hull.edgeRefs);
    // The offsets already count from the start of the tables, so zero bases leave them unchanged
    // on load.
    writer.Write(uint32_t{0});  // The two bases.
    writer.Write(uint32_t{0});
}

/// The polygons of the edges are stored as one list, with a reserved value, a count and an offset for each edge.
bool readPolygonsOfEdges(ChunkReader& reader, uint32_t listSize, const ConvexHull::Arrays& hull) {
    GeoScratch<uint16_t> counts(hull.edges.size());
    GeoScratch<uint32_t> offsets(hull.edges.size());
    // `load` has limited the size to two entries for each edge.
    GeoScratch<uint8_t> list(listSize);
    reader.ReadIndicesCompact<uint16_t>(counts);  // The reserved values.
    // Overwrites the reserved values in the same buffer; only the second array is used.
    reader.ReadIndicesCompact<uint16_t>(counts);
    reader.ReadIndicesCompact<uint32_t>(offsets);
    reader.ReadArray<uint8_t>(list);

    for (size_t edge = 0; edge < hull.edges.size(); ++edge) {
        const size_t offset = offsets[edge];
        // With a list of 6 entries, 4 is the last offset that leaves room for both polygons.
        if (counts[edge] != kPolygonsPerEdge || offset + kPolygonsPerEdge > list.size()) return false;
        hull.edges[edge].polygons = {list[offset], list[offset + 1]};
    }
    // Checks the whole list, including entries that no edge refers to.
    return allBelow(list, hull.polygons.size());
}

void writePolygonsOfEdges(ChunkWriter& writer, std::span<const HullEdge> edges) {
    GeoScratch<uint32_t> offsets(edges.size());
    // Edges 0, 1 and 2 get the offsets 0, 2 and 4, matching the order in which the pairs are
    // written at the end.
    for (uint32_t edge = 0; edge < edges.size(); ++edge) offsets[edge] = kPolygonsPerEdge * edge;
    writer.WriteIndicesCompact<uint16_t>(GeoScratch<uint16_t>(edges.size(), 0));
    writer.WriteIndicesCompact<uint16_t>(GeoScratch<uint16_t>(edges.size(), kPolygonsPerEdge));
    writer.WriteIndicesCompact<uint32_t>(offsets);
    for (const HullEdge& edge : edges) writer.WriteArray<uint8_t>(edge.polygons);
}

}  // namespace

// A false result after `allocate` leaves the hull with new arrays that are only partly filled, so
// the caller must not use it.
bool ConvexHull::load(ChunkReader& reader) {
    const std::optional<uint32_t> version = reader.ReadInnerHeader(kChunkId);
    if (!version) return false;

    std::array<uint32_t, 6> stored;
    reader.ReadArray<uint32_t>(stored);
    // The stored order is that of the members of `Counts`, followed by the size of the edge list;
    // `save` writes the same order.
    const Counts counts{stored[0], stored[1], stored[2], stored[3], stored[4]};
    const uint32_t edgeListSize = stored[5];
    // The counts are checked first, which also keeps the product with the edge count small.
    if (!isPlausible(counts) || edgeListSize > kPolygonsPerEdge * counts.edges) return false;
    allocate(counts);

    reader.ReadFloatArray(arrays.vertices);
    reader.ReadIndicesCompact(flatIndices(arrays.triangles));
    if (!areTrianglesSound(arrays.triangles, counts.vertices)) return false;

    // The switch is read only where the version has it; reading it from an older chunk would shift
    // everything that follows.
    const bool fullPrecision = *version >= kPrecisionSwitch && reader.Read<uint16_t>() != 0;
    // Version 4 always compresses, version 5 does so when the switch is 0, and earlier versions
    // hold floats.
    const bool compressed = *version >= kCompressedNormals && !fullPrecision;
    const float outward = *version >= kOutwardNormals ? 1 : -1;
    for (PhVec3& normal : arrays.vertexNormals) normal = readNormal(reader, compressed) * outward;
    center = reader.ReadFloats<PhVec3>();
    if (!readPolygons(reader, *version, arrays)) return false;

    for (HullEdge& edge : arrays.edges) {
        if (*version >= kReferenceTables) reader.ReadArray<uint8_t>(edge.vertices);
        if (!allBelow(edge.vertices, counts.vertices)) return false;
    }
    // A second loop, because the normals are stored after the vertices of all edges.
    for (HullEdge& edge : arrays.edges) edge.normal = readNormal(reader, compressed);
    // Reads before this are not checked one by one, so a stream that ended early is caught here at
    // the latest.
    return readPolygonsOfEdges(reader, edgeListSize, arrays) && reader.IsGood();
}

void ConvexHull::save(ChunkWriter& writer, bool fullPrecisionNormals) const {
    writer.WriteInnerHeader(kChunkId, kCurrentVersion);
    // Both reference tables have the same length, so one corner count serves for them.
    for (const size_t count : {vertices.size(), arrays.triangles.size(), edges.size(), polygons.size(),
                               arrays.vertexRefs.size(), kPolygonsPerEdge * edges.size()}) {
        writer.Write(static_cast<uint32_t>(count));
    }
    writer.WriteFloatArray(vertices);
    writer.WriteIndicesCompact(flatIndices(getTriangles()));
    // Stored as 0 or 1 in 16 bits. The choice holds for vertex and edge normals alike; the planes
    // of the polygons stay in floats.
    writer.Write<uint16_t>(fullPrecisionNormals);
    for (const PhVec3& normal : arrays.vertexNormals) writeNormal(writer, normal, fullPrecisionNormals);
    writer.WriteFloats(center);
    writePolygons(writer, arrays);
    for (const HullEdge& edge : edges) writer.WriteArray<uint8_t>(edge.vertices);
    for (const HullEdge& edge : edges) writeNormal(writer, edge.normal, fullPrecisionNormals);
    writePolygonsOfEdges(writer, edges);
}

}  // namespace ph
