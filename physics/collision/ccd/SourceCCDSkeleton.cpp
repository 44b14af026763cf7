/*
 * Builds a skeleton from a triangle mesh or from a stored block, and writes it out in the form
 * that loading reads. Building checks the indices, copies the vertices and makes the edges before
 * the triangles, since a triangle names its edges by number. Loading copies the same three arrays
 * as raw bytes and checks their indices afterwards. Both start from an empty skeleton and derive
 * the corners of the triangles last; these are not stored.
 */
#include "physics/collision/ccd/SourceCCDSkeleton.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "physics/foundation/Report.h"
#include "physics/foundation/containers/FixedList.h"
#include "physics/geo/TriangleGeometry.h"
#include "physics/mesh/topology/EdgeList.h"

namespace ph {
namespace {

/// The stored form is this header, then the triangles, the edges and the vertices.
struct StoredHeader {
    uint32_t trianglesEnd;  ///< In bytes after the header.
    // Also counted from the end of the header, so it includes the triangles; the vertices take the
    // rest. Four triangles, six edges and four vertices give 112, 232 and a block of 280 bytes.
    uint32_t edgesEnd;
};

static_assert(std::endian::native == std::endian::little);
static_assert(sizeof(CCDSkeletonTriangle) == 28 && sizeof(CCDSkeletonEdge) == 20 && sizeof(PhVec3) == 12);

template <typename Array>
size_t bytesOf(const Array& records) {
    return std::span(records).size_bytes();
}

template <typename Array>
bool readRecords(std::span<const std::byte> bytes, Array& records) {
    records.resize(bytes.size() / sizeof(records[0]));
    // The division rounds down, so a block that ends within a record is caught here: 30 bytes make
    // one triangle of 28.
    if (bytesOf(records) != bytes.size()) return false;
    std::ranges::copy(bytes, std::as_writable_bytes(std::span(records)).begin());
    return true;
}

bool isDegenerate(const TriangleIndices& face) {
    return face[0] == face[1] || face[1] == face[2] || face[2] == face[0];
}

/// Zero for an edge that only degenerate faces name.
PhVec3 normalOfEdge(const EdgeList& list, uint32_t edge, std::span<const TriangleIndices> faces,
                    std::span<const PhVec3> vertices) {
    FixedList<PhTriangle, 2> beside;
    for (const uint32_t face : list.getFacesOfEdge(edge)) {
        if (beside.size() < 2 && !isDegenerate(faces[face])) beside.push_back(triangleAt(faces[face], vertices));
    }
    if (beside.empty()) return {};
    const EdgeList::Edge& ends = list.getEdges()[edge];
    return computeEdgeNormal({vertices[ends.ref0], vertices[ends.ref1]}, beside[0],
                             beside.size() == 2 ? std::optional(beside[1]) : std::nullopt);
}

bool refuse(const char* reason) {
    PhFoundationReport(PhErrorCode::kInvalidParameter, "%s", reason);
    return false;
}

}  // namespace

PhVec3 computeEdgeNormal(const PhSegment& edge, const PhTriangle& first, const std::optional<PhTriangle>& second) {
    // A cosine, for about 172 degrees between the normals. Beyond it their sum is too short to
    // give a steady direction.
    constexpr float kFoldedBack = -0.99f;
    const PhVec3 firstNormal = first.unitNormal();
    if (!second) return firstNormal;
    const PhVec3 secondNormal = second->unitNormal();
    if (dot(firstNormal, secondNormal) > kFoldedBack) return (firstNormal + secondNormal).unit();

    // The two sides of a blade, whose normals cancel.
    const PhVec3 across = cross(edge.direction(), secondNormal).unit();
    // `across` is at right angles to the edge, in the second triangle's plane, but may point
    // either way. The sign that leads away from that triangle's centroid points out of the blade.
    return dot(second->centroid() - edge.p0, across) > 0 ? -across : across;
}

bool SourceCCDSkeleton::build(const PhSimpleTriangleMesh& mesh) {
    *this = {};
    PhArray<TriangleIndices, PhMemoryTag{265}> faces(mesh.triangles != nullptr ? mesh.numTriangles : 0);
    for (uint32_t i = 0; i < faces.size(); ++i) {
        faces[i] = mesh.getIndices(i);
        if (std::ranges::max(faces[i]) >= mesh.numVertices) return refuse("CCD skeleton: vertex index out of range!");
    }
    vertices.resize(mesh.numVertices);
    for (uint32_t i = 0; i < mesh.numVertices; ++i) vertices[i] = mesh.getVertex(i);

    if (faces.empty() || addFaces(faces)) return true;
    *this = {};
    return false;
}

bool SourceCCDSkeleton::addFaces(std::span<const TriangleIndices> faces) {
    const std::optional<EdgeList> list = EdgeList::Build(faces);
    if (!list) return false;
    // Tested before any edge is dropped, and also what keeps the index into `renumbered` in range.
    if (list->getEdges().size() > kMaxEdges) return refuse("CCD skeletons must have <= 256 edges!");

    std::array<uint32_t, kMaxEdges> renumbered{};
    for (uint32_t i = 0; i < list->getEdges().size(); ++i) {
        const EdgeList::Edge& edge = list->getEdges()[i];
        // Only a face that names a vertex twice has such an edge, and that face is skipped below,
        // so the 0 left in `renumbered` is not read. Later edges move down: if edge 2 is dropped,
        // 3 becomes 2.
        if (edge.ref0 == edge.ref1) continue;
        renumbered[i] = static_cast<uint32_t>(edges.size());
        edges.push_back({normalOfEdge(*list, i, faces, vertices), edge.ref0, edge.ref1});
    }

    for (uint32_t i = 0; i < faces.size(); ++i) {
        if (isDegenerate(faces[i])) continue;
        const PhTriangle face = triangleAt(faces[i], vertices);
        CCDSkeletonTriangle& triangle = triangles.emplace_back();
        triangle.plane = PhPlane::through(face.verts[0], face.unitNormal());
        for (size_t k = 0; k < 3; ++k) {
            const uint32_t edge = renumbered[list->getFaceLinks(i)[k].edge];
            // Triangles share an edge, so each notes its own direction: if the edge is stored from
            // 2 to 5, a face that goes from 5 to 2 has it reversed.
            triangle.edges[k] = {edge, faces[i][k] == edges[edge].higher};
        }
    }
    listCorners();
    return true;
}

// Appends, so `corners` must be empty, and reads `edges` unchecked, so the references must be
// valid by now.
void SourceCCDSkeleton::listCorners() {
    const auto start = [this](CCDEdgeRef ref) { return edges[ref.edge()].vertex(ref.isReversed()); };
    for (const auto& [plane, refs] : triangles) corners.push_back({start(refs[0]), start(refs[1]), start(refs[2])});
}

bool SourceCCDSkeleton::load(std::span<const std::byte> data) {
    *this = {};
    StoredHeader header;
    if (data.size() < sizeof(header)) return false;
    std::memcpy(&header, data.data(), sizeof(header));
    const std::span<const std::byte> block = data.subspan(sizeof(header));
    // Must come before the block is split, as the spans taken below may not reach past its end.
    if (header.trianglesEnd > header.edgesEnd || header.edgesEnd > block.size()) return false;

    if (readRecords(block.first(header.trianglesEnd), triangles) &&
        readRecords(block.first(header.edgesEnd).subspan(header.trianglesEnd), edges) &&
        readRecords(block.subspan(header.edgesEnd), vertices) && hasValidIndices()) {
        listCorners();
        return true;
    }
    *this = {};
    return false;
}

bool SourceCCDSkeleton::hasValidIndices() const {
    for (const CCDSkeletonEdge& edge : edges) {
        if (std::max(edge.vertex(false), edge.vertex(true)) >= vertices.size()) return false;
    }
    return std::ranges::all_of(triangles, [this](const CCDSkeletonTriangle& triangle) {
        // Compares edge numbers without the direction bit, which would make a reversed reference
        // look far out of range.
        return std::ranges::max(triangle.edges, {}, &CCDEdgeRef::edge).edge() < edges.size();
    });
}

size_t SourceCCDSkeleton::getDataSize() const {
    return sizeof(StoredHeader) + bytesOf(triangles) + bytesOf(edges) + bytesOf(vertices);
}

size_t SourceCCDSkeleton::save(std::span<std::byte> buffer) const {
    // A larger buffer is accepted, but only the returned number of bytes may go to `load`, which
    // takes all that follows the edges as vertices.
    if (buffer.size() < getDataSize()) return 0;
    const StoredHeader header{static_cast<uint32_t>(bytesOf(triangles)),
                              static_cast<uint32_t>(bytesOf(triangles) + bytesOf(edges))};
    auto next = buffer.begin();
    const auto write = [&next](auto records) { next = std::ranges::copy(std::as_bytes(records), next).out; };
    write(std::span(&header, 1));
    write(getTriangles());
    write(getEdges());
    write(getVertices());
    return getDataSize();
}

PhSimpleTriangleMesh SourceCCDSkeleton::getTriangleData() const {
    return corners.empty() ? PhSimpleTriangleMesh() : PhSimpleTriangleMesh::of(vertices, corners);
}

PhTriangle SourceCCDSkeleton::getCorners(size_t triangle) const {
    return triangleAt(corners[triangle], vertices);
}

}  // namespace ph
