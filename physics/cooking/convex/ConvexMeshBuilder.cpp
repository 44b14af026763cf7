/*
 * Loads a convex mesh from a description, scales it and writes it to a stream. The hull comes from
 * the points or from the given surface, and the collision model, valencies, support map, bounds
 * and mass are derived from it, so the hull has to be complete first. A change to the hull, such
 * as `scale`, has to carry the model and the measures along. `save` writes what a successful load
 * has left.
 */
#include "physics/cooking/convex/ConvexMeshBuilder.h"

#include "physics/cooking/hull/PointCloudHull.h"
#include "physics/mesh/stream/CookedChunk.h"
#include "physics/mesh/stream/StreamAdapters.h"

namespace ph {
namespace {

constexpr uint32_t kSupportMapSubdivision = 16;

bool isTooLarge(HullOutcome outcome) {
    return outcome == HullOutcome::kTooManyPolygons || outcome == HullOutcome::kTooManyVertices;
}

std::optional<IndexedMesh> approximateHull(std::span<const PhVec3> points, float skinWidth, uint32_t vertexLimit) {
    std::optional<PointHullResult> found =
        PointCloudHull({.points = points,
                        .flags = {PointHullFlag::kTriangles, PointHullFlag::kUseSkinWidth},
                        .skinWidth = skinWidth,
                        .vertexLimit = vertexLimit});
    if (!found) return std::nullopt;
    IndexedMesh surface{std::move(found->vertices), GeoScratch<TriangleIndices>(found->faceCount)};
    std::ranges::copy(found->indices, flatIndices(std::span(surface.triangles)).begin());
    return surface;
}

}  // namespace

bool ConvexMeshBuilder::loadFromDesc(const ConvexMeshCookDesc& desc) {
    if (const char* fault = desc.findFault()) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "ConvexMesh::loadFromDesc: desc.isValid() failed! %s",
                           fault);
        return false;
    }
    const std::optional<IndexedMesh> source = IndexedMesh::import(desc.asTriangleMesh());
    if (!source) return false;

    // `kComputeHull` uses just the points; otherwise the triangles have to form a convex surface
    // already.
    const HullOutcome outcome = desc.flags.has(PhConvexFlag::kComputeHull)
                                    ? computeConvexHull(source->vertices, desc.flags.has(PhConvexFlag::kInflateHull))
                                    : loadConvexHull(*source);
    if (isTooLarge(outcome)) {
        PhFoundationReport(PhErrorCode::kInternalError, "The hull has more than 255 %s. This is invalid.",
                           outcome == HullOutcome::kTooManyPolygons ? "polygons" : "vertices");
    }
    if (outcome != HullOutcome::kBuilt || !buildModel()) return false;

    const auto vertexCount = static_cast<uint32_t>(hull.vertices.size());
    valencies = *Valencies::build(vertexCount, getTriangles());
    if (vertexCount > kMaxSmallCount) supportMap = SupportVertexMap::build(hull.vertices, kSupportMapSubdivision);
    // Replaces the measures as a whole, so `computeMass` has to come after it.
    measures = measureVertices(hull.vertices);
    computeMass();
    return true;
}

/// The exact hull has more faces and takes longer, so it serves only when the approximate one comes to nothing.
HullOutcome ConvexMeshBuilder::computeConvexHull(std::span<const PhVec3> points, bool inflate) {
    std::optional<IndexedMesh> surface;
    const auto approximate = [&](uint32_t vertexLimit) {
        surface = approximateHull(points, inflate ? parameters.skinWidth : 0, vertexLimit);
        return surface ? ConvexHullBuilder(hull).init(*surface) : HullOutcome::kFailed;
    };
    // A hull that is too large gets one more try. A limit of 255 polygons gives (255 + 4) / 2 =
    // 129 vertices, which make at most 254 polygons.
    HullOutcome outcome = approximate(PointHullDesc().vertexLimit);
    // Of n vertices a hull has at most 2n - 4 polygons.
    if (isTooLarge(outcome)) outcome = approximate((kMaxHullPolygons + 4) / 2);
    // A hull that is still too large after the second try does not come here, as the exact one
    // would have more faces.
    if (outcome == HullOutcome::kFailed)
        outcome = ConvexHullBuilder(hull).computeHull(surface ? surface->vertices : points);
    if (outcome == HullOutcome::kFailed) {
        PhFoundationReport(PhErrorCode::kInternalError, "createHull: convex hull computation failed!");
        PhFoundationReport(PhErrorCode::kInternalError, "ConvexMesh::computeConvexHull: convex hull creation failed!");
    }
    return outcome;
}

HullOutcome ConvexMeshBuilder::loadConvexHull(const IndexedMesh& surface) {
    const HullOutcome outcome = ConvexHullBuilder(hull).init(surface);
    if (outcome == HullOutcome::kFailed) {
        PhFoundationReport(PhErrorCode::kInternalError, "ConvexMesh::loadConvexHull: convex hull init failed!");
    }
    return outcome;
}

bool ConvexMeshBuilder::buildModel() {
    model = CollisionModel::build({hull.edit().triangles, hull.vertices},
                                  {.layout = {.quantized = !parameters.collisionSpeedHint}});
    return model != nullptr;
}

void ConvexMeshBuilder::computeMass() {
    const std::optional<SurfaceMass> mass = measureMass(getVertices(), getTriangles());
    if (!mass) return;
    if (mass->facesInward) {
        PhFoundationReport(
            PhErrorCode::kWarning,
            "ConvexMesh: Mesh has a negative volume! Is it open or do (some) faces have reversed winding? "
            "(Taking absolute value.)");
    }
    measures.mass = mass->properties;
}

bool ConvexMeshBuilder::scale(float factor) {
    // Both ends of the bounds are tested before anything changes, so a refused factor leaves the
    // mesh as it was.
    if (!model || !isCookable(getBounds().min * factor) || !isCookable(getBounds().max * factor)) return false;
    hull.center *= factor;
    for (PhVec3& vertex : hull.edit().vertices) vertex *= factor;
    for (HullPolygon& polygon : hull.edit().polygons) {
        // Normals keep their direction for a factor above 0, and distances along them grow with
        // it: factor 2 turns d = -3 into -6.
        polygon.plane.d *= factor;
        polygon.projection = {polygon.projection.min * factor, polygon.projection.max * factor};
    }

    measures.bounds = {measures.bounds.min * factor, measures.bounds.max * factor};
    measures.sphere = {measures.sphere.center * factor, measures.sphere.radius * factor};
    measures.geometricEpsilon = geometricEpsilonOf(measures.bounds);
    if (std::optional<MeshMass>& mass = measures.mass) {
        mass->centerOfMass *= factor;
        // Goes with the square of lengths at an unchanged mass, so factor 2 gives four times the
        // inertia. An overflow drops the mass properties, and the next call to `scale` tries to
        // measure them anew.
        mass->inertia = mass->inertia * square(factor);
        if (!mass->inertia.isFinite()) mass.reset();
    } else {
        computeMass();
    }

    // Comes last because the model is built from the scaled vertices. A failure leaves the hull
    // scaled and no model, so a later `scale` returns false.
    if (buildModel()) return true;
    PhFoundationReport(PhErrorCode::kInternalError, "Failed to rebuild collision model.");
    return false;
}

void ConvexMeshBuilder::save(PhStream& stream, bool fullPrecisionNormals) const {
    StreamSave output(stream);
    ChunkWriter writer(output, parameters.getByteOrder());
    writer.WriteOuterHeader(kChunkId, kChunkVersion);
    writer.Write(uint32_t{0});  // Reserved flags.
    writer.WriteInnerHeader(kCollisionHullChunkId, 0);
    hull.save(writer, fullPrecisionNormals);
    valencies.save(writer);
    // Needs a model, so a load must have succeeded before.
    model->save(writer);
    measures.save(writer);
    // Loading makes no map for a hull of up to `kMaxSmallCount` vertices, so the measures can be
    // the last part.
    if (supportMap) supportMap->save(writer);
}

}  // namespace ph
