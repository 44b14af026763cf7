/*
 * Cooks a description of triangles into a finished mesh and writes it to a stream. Loading cleans
 * the input, measures it and builds the tree, and then derives planes, active edges, parts, edge
 * flags and materials. Building the tree reorders the triangles, so per-triangle data made
 * afterwards follows the new order, while faceRemap leads back to the caller's numbering. Saving
 * changes none of this state and needs a load that succeeded.
 */
#include "physics/cooking/triangle/TriangleMeshBuilder.h"

#include <cstring>
#include <numeric>

#include "physics/cooking/cleaning/BuriedSurfaces.h"
#include "physics/cooking/cleaning/MeshCleaning.h"
#include "physics/cooking/triangle/ConvexDecomposer.h"
#include "physics/mesh/stream/CookedChunk.h"
#include "physics/mesh/stream/StreamAdapters.h"

namespace ph {
namespace {

/// A surface that encloses less, as a share of the cube of its diagonal, is flat.
constexpr float kLeastVolume = 1e-6f;

/// Around a solid, the sides that face one way are as large as those that face the other.
bool isOpen(std::span<const PhVec3> vertices, std::span<const TriangleIndices> triangles) {
    // On a closed surface the cross products cancel, so their sum is near zero. A unit cube
    // without its lid leaves a sum of length 2 against a total of 10, a share of 0.2, and counts
    // as open. Both figures are twice the true area, which does not alter the ratio.
    constexpr float kMostMissing = 0.1f;
    PhVec3 missing{};
    float area = 0;
    for (const auto& [a, b, c] : triangles) {
        const PhVec3 side = cross(vertices[b] - vertices[a], vertices[c] - vertices[a]);
        missing += side;
        area += side.length();
    }
    // Without any area this compares 0 with 0, and the surface does not count as open.
    return missing.length() > kMostMissing * area;
}

// Takes a density of 1, so the mass equals the volume. The inertia is about the origin of the
// vertices, not about the centre of the box.
MeshMass massOfBox(const PhBounds3& box) {
    const PhVec3 size = box.max - box.min;
    const PhVec3 center = box.center();
    const float mass = size.x * size.y * size.z;
    MeshMass solid{.mass = mass, .centerOfMass = center};
    for (int row = 0; row < 3; ++row) {
        for (int col = 0; col < 3; ++col) {
            // The first term is the box's own inertia about its centre; the terms with `center`
            // shift it to the origin. For a box from 0 to (1, 2, 3) the xx entry is 6 * (13/12 +
            // 3.5 - 0.25) = 26, and the xy entry is 6 * (0 - 0.5 * 1) = -3.
            const float spread = row == col ? (dot(size, size) - size[row] * size[row]) / 12 + dot(center, center) : 0;
            solid.inertia(row, col) = mass * (spread - center[row] * center[col]);
        }
    }
    return solid;
}

// Three consecutive vertices make a triangle. The division drops one or two left over, so 7
// vertices give 2 triangles. The resize comes before the span is taken, since it may move the
// storage.
void makeImplicitTriangles(IndexedMesh& mesh, bool flip) {
    mesh.triangles.resize(mesh.vertices.size() / 3);
    const std::span<uint32_t> indices = flatIndices(std::span(mesh.triangles));
    std::iota(indices.begin(), indices.end(), 0);
    if (!flip) return;
    for (TriangleIndices& triangle : mesh.triangles) swapWinding(triangle);
}

// `triangle` counts in the caller's order, not in that of the tree. The stride is in bytes and
// need not keep the values aligned, hence the memcpy. With a stride of 6, triangle 2 is read at
// byte 12.
uint16_t materialOf(const TriangleMeshCookDesc& desc, size_t triangle) {
    uint16_t material;
    std::memcpy(&material, static_cast<const std::byte*>(desc.materialIndices) + triangle * desc.materialIndexStride,
                sizeof material);
    return material;
}

}  // namespace

bool TriangleMeshBuilder::loadFromDesc(const TriangleMeshCookDesc& desc) {
    if (const char* fault = desc.findFault()) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "TriangleMesh::loadFromDesc: desc.isValid() failed! %s",
                           fault);
        return false;
    }
    convexEdgeThreshold = desc.convexEdgeThreshold;
    if (!importCleaned(desc)) return false;
    measure(desc);
    // Relies on measure() having set the height field mode; a height field is never paged.
    paged = desc.flags.has(PhMeshFlag::kPaged) && !getHeightFieldMode();

    // The tree puts the triangles in its own order, so all else that is known of a triangle is worked out after it.
    if (!buildModel()) return false;
    planes = ComputeTrianglePlanes(triangles, vertices);
    edges.ComputeActiveEdges(triangles, vertices, planes);
    if (!getHeightFieldMode() && !computeParts()) return false;
    computeEdgeFlags();
    if (desc.materialIndices != nullptr) {
        // Cleaning and the tree have changed which triangle stands where, so the caller's array is
        // read at the original index.
        for (uint32_t index = 0; index < triangles.size(); ++index)
            materials.push_back(materialOf(desc, getOriginalIndex(index)));
    }
    if (desc.pmap != nullptr) loadPMap(*desc.pmap);
    return true;
}

bool TriangleMeshBuilder::importCleaned(const TriangleMeshCookDesc& desc) {
    // The triangle count matters only when indices are given; otherwise the triangles follow from
    // the vertices.
    if (std::max(desc.numVertices, desc.triangles != nullptr ? desc.numTriangles : 0) > kMaxCount) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "TriangleMesh: mesh is too big for this algo!");
        return false;
    }
    std::optional<IndexedMesh> source = IndexedMesh::import(desc);
    if (!source) return false;
    // Has to precede the cleaning steps, because the numbering relies on the vertices standing in
    // the caller's order, three to a triangle.
    if (desc.triangles == nullptr) makeImplicitTriangles(*source, desc.flags.has(PhMeshFlag::kFlipNormals));

    joinCorners(*source);
    std::optional<CleanMesh> clean = consolidate(*source);
    if (!clean) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "Cooking failed: no triangle of the mesh has an area.");
        return false;
    }
    EdgeList remaining = dropBuriedSurfaces(*clean);
    // The split works on the mesh as well as on its edges, so the arrays are copied out of `clean`
    // only afterwards. Copied earlier, they could disagree with `edges`.
    edges = splitNonManifoldEdges(clean->mesh, std::move(remaining));
    vertices.assign(clean->mesh.vertices.begin(), clean->mesh.vertices.end());
    triangles.assign(clean->mesh.triangles.begin(), clean->mesh.triangles.end());
    faceRemap.assign(clean->faceRemap.begin(), clean->faceRemap.end());
    return true;
}

void TriangleMeshBuilder::measure(const TriangleMeshCookDesc& desc) {
    measures = measureVertices(vertices);
    std::optional<MeshMass> mass;
    if (isOpen(vertices, triangles)) {
        // It encloses no volume, so the box of its bounds stands in.
        mass = massOfBox(measures.bounds);
    } else if (const std::optional<SurfaceMass> solid = measureMass(vertices, triangles)) {
        mass = solid->properties;
    }
    // The cube of the diagonal makes the limit follow the mesh's scale: a diagonal of 10 asks for
    // more than 0.001. A mass of zero or less fails as well, as for the box around a flat sheet
    // that lies along two axes, and no mass is then assigned.
    const float diagonal = distance(measures.bounds.min, measures.bounds.max);
    const float leastVolume = kLeastVolume * diagonal * diagonal * diagonal;
    if (mass && mass->mass > leastVolume && mass->inertia.isFinite()) measures.mass = mass;

    // Comes after the mass, so that a box standing in for an open surface spans just the vertices.
    // From here on the bounds also reach to the vertical extent, on the side that the mode names
    // as solid.
    setHeightField(desc.heightFieldVerticalAxis, desc.heightFieldVerticalExtent);
    if (const std::optional<HeightFieldMode>& mode = getHeightFieldMode()) {
        (mode->solidAbove ? measures.bounds.max : measures.bounds.min)[mode->axis] = desc.heightFieldVerticalExtent;
    }
}

bool TriangleMeshBuilder::buildModel() {
    // Entry i of the permutation is the former index of the triangle now at i. With originals {4,
    // 7, 9} and a permutation {2, 0, 1}, the remap becomes {9, 4, 7}. It is built apart because
    // the lookups still need the old table, and the edges are renumbered along with it.
    const auto followReordering = [this](std::span<const uint32_t> permutation) {
        GeoContainer<uint32_t> remap(permutation.size());
        std::ranges::transform(permutation, remap.begin(),
                               [this](uint32_t former) { return getOriginalIndex(former); });
        faceRemap = std::move(remap);
        edges.reorderFaces(permutation);
        return true;
    };
    Spatial::ModelCreateParams params{.layout = {.quantized = !parameters.collisionSpeedHint}, .allowRemap = true};
    // The tree has to know the height field's axis and extent while it is being built, so this is
    // set before the call.
    if (getHeightFieldMode()) params.tree.clamp = {getHeightFieldMode()->axis, getHeightFieldVerticalExtent()};
    model = CollisionModel::build({triangles, vertices, followReordering}, params);
    return model != nullptr;
}

// Both counts are checked before a member is assigned, so a failure leaves the parts as they were.
// The limit lets a part number fit the 16 bits in which save() writes convex parts.
bool TriangleMeshBuilder::computeParts() {
    const auto [convex, flat] = ConvexDecomposer::compute(triangles, vertices, planes, edges);
    if (convex.partCount > kMaxPartCount) {
        PhFoundationReport(PhErrorCode::kInternalError,
                           "The mesh has more than 65536 convex parts. This is invalid. Please use a smaller mesh.");
        return false;
    }
    if (flat.partCount > kMaxPartCount) {
        PhFoundationReport(PhErrorCode::kInternalError,
                           "The mesh has a convex part made of more than 65536 flat parts. This is invalid. Please use "
                           "a smaller mesh.");
        return false;
    }
    convexPartCount = convex.partCount;
    flatPartCount = flat.partCount;
    convexParts.assign(convex.partOfTriangle.begin(), convex.partOfTriangle.end());
    flatParts.assign(flat.partOfTriangle.begin(), flat.partOfTriangle.end());
    return true;
}

/// Whether a shape that comes from outside can meet the edge before it meets one of its two triangles.
bool TriangleMeshBuilder::standsOut(uint32_t index) const {
    // The edge must have two faces; computeEdgeFlags() tests for a lone one before it calls this.
    const std::span<const uint32_t> faces = edges.getFacesOfEdge(index);
    const PhVec3& normal = planes[faces[0]].normal;
    // Nearly parallel normals mean a flat edge, where the faces themselves are met first. A
    // threshold of 0.001 rules out bends below about 2.6 degrees.
    if (dot(normal, planes[faces[1]].normal) > 1 - convexEdgeThreshold) return false;

    const EdgeList::Edge& edge = edges.getEdges()[index];
    const uint32_t farVertex = oppositeVertex(triangles[faces[1]], edge);
    // The sign tells a ridge from a valley. With the first normal along +z and the edge at z = 0,
    // a far vertex at z = -1 gives -1 and the edge stands out; at z = 1 it gives 1 and does not.
    return dot(normal, vertices[farVertex] - vertices[edge.ref0]) <= 0;
}

void TriangleMeshBuilder::computeEdgeFlags() {
    using enum TriangleEdgeFlag;
    // Both tables follow the order of a triangle's face links. Their last entries, 02 and 20,
    // concern the same edge.
    constexpr TriangleEdgeFlag kNotOwned[] = {kNotOwned01, kNotOwned12, kNotOwned02};
    constexpr TriangleEdgeFlag kActive[] = {kActive01, kActive12, kActive20};

    for (uint32_t triangle = 0; triangle < triangles.size(); ++triangle) {
        PhFlags<TriangleEdgeFlag> flags;
        for (size_t k = 0; k < 3; ++k) {
            const EdgeList::Link link = edges.getFaceLinks(triangle)[k];
            const std::span<const uint32_t> faces = edges.getFacesOfEdge(link.edge);
            // Just the first face of an edge may own it, so that two neighbours do not both claim
            // it. A border edge belongs to its one triangle, and a shared edge that is flat or
            // concave has no owner.
            const bool owned = faces[0] == triangle && (faces.size() == 1 || standsOut(link.edge));
            flags.set(kNotOwned[k], !owned);
            flags.set(kActive[k], link.edgeActive);
        }
        edgeFlags.push_back(flags.bits());
    }
}

// The order of the writes is the format, so a change here needs a matching change in the reader.
// The flags go first, as they tell which optional arrays follow and how wide the indices are.
void TriangleMeshBuilder::save(PhStream& stream) const {
    const std::span<const uint32_t> indices = flatIndices(getTriangles());
    const uint32_t largestIndex = ComputeMaxIndex(indices);
    PhFlags<SerialFlag> flags;
    flags.set(SerialFlag::kMaterials, !materials.empty());
    flags.set(SerialFlag::kFaceRemap, !faceRemap.empty());
    flags.set(SerialFlag::kPaged, paged);
    // At most one width flag is set: a largest index of 255 selects 8 bits, 256 selects 16, and
    // 65536 sets neither. StoreIndices() receives the same largest index, which keeps the data in
    // step with the flags.
    flags.set(SerialFlag::k8BitIndices, largestIndex <= UINT8_MAX);
    flags.set(SerialFlag::k16BitIndices, largestIndex > UINT8_MAX && largestIndex <= UINT16_MAX);

    StreamSave output(stream);
    ChunkWriter writer(output, parameters.getByteOrder());
    writer.WriteOuterHeader(kChunkId, kChunkVersion);
    writer.Write(flags.bits());
    writer.Write(convexEdgeThreshold);
    writer.Write(static_cast<uint32_t>(getHeightFieldVerticalAxis()));
    writer.Write(getHeightFieldVerticalExtent());
    writer.Write(static_cast<uint32_t>(vertices.size()));
    writer.Write(getTriangleCount());
    writer.WriteFloatArray<PhVec3>(vertices);
    writer.StoreIndices(largestIndex, indices);

    writer.WriteArray<uint16_t>(materials);
    if (!faceRemap.empty()) writer.WriteIndicesCompact<uint32_t>(faceRemap);
    writer.Write(convexPartCount);
    writer.Write(flatPartCount);
    writer.WriteArray<uint16_t>(convexParts);
    writer.StoreIndices<uint16_t>(getFlatPartWidth(), flatParts);

    model->save(writer);
    measures.save(writer);
    writer.Write(static_cast<uint32_t>(edgeFlags.size()));
    writer.WriteArray<uint8_t>(edgeFlags);
}

}  // namespace ph
