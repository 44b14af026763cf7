/*
 * Places a grid of samples in the frame of a shape and answers what is solid there. Points are
 * multiplied by the inverse scale to reach the grid, and vertices by the scale to come back, so
 * each change of a scale must refresh the inverse. The range of heights is cached: changing the
 * samples drops it, and the next request for bounds measures it again. Edge and vertex queries
 * build on counting the solid triangles beside an edge.
 */
#include "physics/collision/heightfield/LowHeightField.h"

#include "physics/foundation/LowReport.h"
#include "physics/mesh/heightfield/HeightField.h"

namespace ph {
namespace {

PhBounds3 scaled(const PhBounds3& bounds, const PhVec3& scale) {
    // A negative scale swaps the corners, and the segment's bounds sort them again: x from 0 to 3
    // at scale -2 gives -6 to 0.
    return PhSegment{multiply(bounds.min, scale), multiply(bounds.max, scale)}.bounds();
}

}  // namespace

LowHeightField::LowHeightField(const HeightField& field, const LowHeightFieldDesc& description) {
    setGrid(field);
    setDesc(description);
}

void LowHeightField::setGrid(const HeightField& field) {
    layout = field.getLayout();
    heights = field.getHeightRange();
}

PhHeightFieldDesc& LowHeightField::editSamples() {
    // Dropped before the caller writes through the reference, since the old range need not fit the
    // new samples. Extent and thickness bypass this, as they leave the samples alone.
    heights.reset();
    return layout;
}

void LowHeightField::invertScales() {
    // An unusable scale gets a huge inverse instead of a division by zero. Spacings may be
    // negative, the height scale may not.
    inverseScale = {isUsableSpacing(desc.rowScale) ? 1 / desc.rowScale : kMaxFloat,
                    isUsableHeightScale(desc.heightScale) ? 1 / desc.heightScale : kMaxFloat,
                    isUsableSpacing(desc.columnScale) ? 1 / desc.columnScale : kMaxFloat};
}

void LowHeightField::setDesc(const LowHeightFieldDesc& value) {
    desc = value;
    invertScales();
}

void LowHeightField::setHeightScale(float value) {
    desc.heightScale = value;
    invertScales();
    if (!isUsableHeightScale(value))
        LowReportInternalError("LowHeightField::setHeightScale: Height scale must be positive!");
}

void LowHeightField::setRowScale(float value) {
    desc.rowScale = value;
    invertScales();
    if (!isUsableSpacing(value)) LowReportInternalError("LowHeightField::setRowScale: Row scale must be non-zero!");
}

void LowHeightField::setColumnScale(float value) {
    desc.columnScale = value;
    invertScales();
    if (!isUsableSpacing(value))
        LowReportInternalError("LowHeightField::setColumnScale: Column scale must be non-zero!");
}

void LowHeightField::setHoleMaterial(uint16_t material) {
    desc.holeMaterial = material;
    if (material > PhHeightFieldSample::kMaterialMask) {
        LowReportInternalError("LowHeightField::setHoleMaterial: Only the lower seven bits may be set!");
    }
}

void LowHeightField::setFlags(PhFlags<LowHeightFieldFlag> value) {
    using enum LowHeightFieldFlag;
    desc.flags = value;
    // Whatever remains besides the two known flags triggers the report, after the value has been
    // stored.
    if (value.without({kNoBoundaryEdges, kSmoothSphereCollisions}).any()) {
        LowReportInternalError(
            "LowHeightField::setFlags: The only allowed flags are LOW_MESH_SMOOTH_SPHERE_COLLISIONS and "
            "LOW_HF_NO_BOUNDARY_EDGES!");
    }
}

PhBounds3 LowHeightField::getBounds() const {
    // This writes to the cache although the method is const, so the first call after a change must
    // not run alongside other readers.
    if (!heights) heights = measureHeights(getWholeRange());
    PhBounds3 bounds =
        scaled({{0, heights->min, 0}, {static_cast<float>(lastRow()), heights->max, static_cast<float>(lastColumn())}},
               getScale());

    // Extent and thickness are in the shape's units, hence applied after scaling. The extent is a
    // level that the bounds must reach, while the thickness is added on top: a lowest height of 0
    // with extent -5 and thickness -2 ends at -7.
    if (layout.verticalExtent < 0) bounds.min.y = std::min(bounds.min.y, layout.verticalExtent);
    if (layout.verticalExtent > 0) bounds.max.y = std::max(bounds.max.y, layout.verticalExtent);
    (layout.thickness < 0 ? bounds.min.y : bounds.max.y) += layout.thickness;
    return bounds;
}

PhBounds3 LowHeightField::getSolidBounds() const {
    constexpr float kDepthShare = 0.125f;
    PhBounds3 bounds = getBounds();
    if (layout.thickness != 0 || layout.verticalExtent != 0) return bounds;
    const PhVec3 sides = bounds.max - bounds.min;
    // An eighth of the shorter level side: a field of 80 by 40 reaches 5 deeper.
    bounds.min.y -= kDepthShare * std::min(sides.x, sides.z);
    return bounds;
}

bool LowHeightField::isBeyondSolid(const PhBounds3& volume) const {
    if (layout.thickness == 0 && layout.verticalExtent == 0) return false;
    // A flipped field has its far side at the top. Merely touching the bounds is not beyond them.
    return isFlipped() ? volume.min.y > getBounds().max.y : volume.max.y < getBounds().min.y;
}

PhBounds3 LowHeightField::toSampleSpace(const PhBounds3& bounds) const {
    return scaled(bounds, inverseScale);
}

bool LowHeightField::isInsideExtents(const PhVec3& point) const {
    const PhVec3 sample = toSampleSpace(point);
    // With 5 rows, x may run from 0 up to but not including 4, so the point always falls within a
    // cell. A NaN fails the comparisons and counts as outside.
    return sample.x >= 0 && sample.z >= 0 && sample.x < static_cast<float>(lastRow()) &&
           sample.z < static_cast<float>(lastColumn());
}

std::optional<uint32_t> LowHeightField::getSolidTriangleAt(const PhVec3& point) const {
    if (!isInsideExtents(point)) return std::nullopt;
    const uint32_t triangle = getTriangleAt(locate(point));
    return isSolid(triangle) ? std::optional(triangle) : std::nullopt;
}

std::optional<float> LowHeightField::findSolidOffset(const PhVec3& point, float margin) const {
    if (!isInsideExtents(point)) return std::nullopt;
    // Negative below the surface, in a flipped field too.
    const float offset = point.y - getSurfaceHeight(point);
    return isSolidSide(offset, margin) ? std::optional(offset) : std::nullopt;
}

PhVec3 LowHeightField::getVertex(uint32_t vertex) const {
    const PhVec3 sample{static_cast<float>(rowOf(vertex)), getSampleHeight(vertex),
                        static_cast<float>(columnOf(vertex))};
    return multiply(sample, getScale());
}

PhSegment LowHeightField::getEdgeSegment(uint32_t edge) const {
    const auto [start, end] = getEdgeVertices(edge);
    return {getVertex(start), getVertex(end)};
}

PhTriangle LowHeightField::getTriangle(uint32_t triangle) const {
    // The grid's order is kept, and `projectOnTriangle` relies on the first vertex being the
    // right-angled corner seen from above. One negative spacing mirrors the winding.
    const auto [a, b, c] = getTriangleVertices(triangle);
    return {{getVertex(a), getVertex(b), getVertex(c)}};
}

uint32_t LowHeightField::countSolidTriangles(uint32_t edge) const {
    uint32_t count = 0;
    for (const uint32_t triangle : getEdgeTriangles(edge)) count += isSolid(triangle);
    return count;
}

std::optional<uint32_t> LowHeightField::getSolidEdgeTriangle(uint32_t edge) const {
    for (const uint32_t triangle : getEdgeTriangles(edge)) {
        if (isSolid(triangle)) return triangle;
    }
    return std::nullopt;
}

std::optional<uint32_t> LowHeightField::getSolidVertexTriangle(uint32_t vertex) const {
    // Every triangle lies between two neighbours of the list, so every other edge reaches them all.
    const auto edges = getVertexEdges(vertex);
    // With six edges, looking at 0, 2 and 4 is enough.
    for (size_t index = 0; index < edges.size(); index += 2) {
        if (const auto triangle = getSolidEdgeTriangle(edges[index])) return triangle;
    }
    return std::nullopt;
}

bool LowHeightField::isEdgeActive(uint32_t edge) const {
    if (desc.flags.has(LowHeightFieldFlag::kNoBoundaryEdges) && getEdgeTriangles(edge).size() < 2) return false;
    const uint32_t solids = countSolidTriangles(edge);
    // Next to a hole or the rim an edge is active whatever its shape. Convexity matters only
    // between two solid triangles, and an edge among holes is never active.
    return solids == 1 || (solids == 2 && isConvexEdge(edge));
}

bool LowHeightField::isVertexActive(uint32_t vertex) const {
    // Vertices of the last row and column own no cell; the first ones do, and need their own
    // tests.
    const bool onRim = !isCell(vertex) || rowOf(vertex) == 0 || columnOf(vertex) == 0;
    if (onRim && desc.flags.has(LowHeightFieldFlag::kNoBoundaryEdges)) return false;

    bool hasSolid = false;
    for (const uint32_t edge : getVertexEdges(vertex)) {
        const uint32_t solids = countSolidTriangles(edge);
        // One edge bordering on air settles it. Otherwise the vertex must be convex and touch
        // something solid, so one wholly among holes stays inactive.
        if (solids == 1) return true;
        hasSolid |= solids == 2;
    }
    return hasSolid && isConvexVertex(vertex);
}

}  // namespace ph
