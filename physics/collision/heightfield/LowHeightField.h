#pragma once

#include <optional>

#include "physics/foundation/LowMemory.h"
#include "physics/mesh/heightfield/HeightGrid.h"

namespace ph {

class HeightField;

enum class LowHeightFieldFlag : uint32_t {
    kNoBoundaryEdges = 1,
    kSmoothSphereCollisions = 2,  ///< Spheres and capsules get normals that are blended between the vertices.
};

/// What a shape makes of a grid.
struct LowHeightFieldDesc {
    float heightScale = 1;
    float rowScale = 1;  ///< A negative one lays the grid along -x.
    float columnScale = 1;
    uint16_t holeMaterial = 0;
    PhFlags<LowHeightFieldFlag> flags{};
};

/// A vertex, edge or triangle of a height field.
struct SurfaceFeature {
    enum class Kind { kVertex, kEdge, kTriangle };

    Kind kind;
    uint32_t index;
};

/// The point of a feature that lies closest to another.
struct FeaturePoint {
    SurfaceFeature feature;
    PhVec3 point;
    uint32_t triangle;  ///< A solid one that the feature belongs to.
};

/// A cell has two triangles, five edges and four vertices.
using CellFeatures = FixedList<FeaturePoint, 11>;

/// A grid of heights as a surface in the frame of its shape: scaled, and with holes where a triangle has the hole
/// material. The other triangles are "solid". The samples must outlive it.
///
/// Any number of threads may read it, once `getBounds` has been called after the last change.
class LowHeightField : public HeightGrid, public LowAllocateable {
public:
    LowHeightField(const HeightField& field, const LowHeightFieldDesc& desc);

    /// Whether a scale is large enough to divide by. With one that is not, nearly every point lies beside the field.
    static constexpr bool isUsableHeightScale(float value) { return value > kFloatEpsilon; }
    static bool isUsableSpacing(float value) { return std::fabs(value) > kFloatEpsilon; }

    /// Takes over the samples and all that describes them.
    void setGrid(const HeightField& field);
    void setNbRows(uint32_t count) { editSamples().nbRows = count; }
    void setNbColumns(uint32_t count) { editSamples().nbColumns = count; }
    void setSampleStride(uint32_t bytes) { editSamples().sampleStride = bytes; }
    void setSamples(const void* samples) { editSamples().samples = samples; }
    void setVerticalExtent(float value) { layout.verticalExtent = value; }
    void setThickness(float value) { layout.thickness = value; }
    void setConvexEdgeThreshold(float value) { layout.convexEdgeThreshold = value; }

    void setDesc(const LowHeightFieldDesc& value);

    // These report an unusable value, and keep it.
    void setHeightScale(float value);
    void setRowScale(float value);
    void setColumnScale(float value);
    void setHoleMaterial(uint16_t material);
    void setFlags(PhFlags<LowHeightFieldFlag> value);

    const LowHeightFieldDesc& getDesc() const { return desc; }
    /// Along x, y and z.
    PhVec3 getScale() const { return {desc.rowScale, desc.heightScale, desc.columnScale}; }

    /// They reach to the vertical extent, or through the thickness.
    PhBounds3 getBounds() const;
    /// The same, but a solid without an end reaches far enough to hold a body that has fallen onto it within a step.
    PhBounds3 getSolidBounds() const;
    /// Whether a volume lies wholly past the far side of the solid. Without a thickness or an extent there is none.
    bool isBeyondSolid(const PhBounds3& volume) const;

    // From the shape's frame to the grid. These take the x and z of a point.

    PhVec3 toSampleSpace(const PhVec3& point) const { return multiply(point, inverseScale); }
    PhBounds3 toSampleSpace(const PhBounds3& bounds) const;
    GridRange getRangeUnder(const PhBounds3& bounds) const { return getRangeAround(toSampleSpace(bounds)); }
    GridPoint locate(const PhVec3& point) const {
        return getCellAt(point.x * inverseScale.x, point.z * inverseScale.z);
    }

    /// The last row and the last column are outside.
    bool isInsideExtents(const PhVec3& point) const;
    float getSurfaceHeight(const PhVec3& point) const { return desc.heightScale * getHeight(locate(point)); }
    /// Nothing beside the field and over a hole.
    std::optional<uint32_t> getSolidTriangleAt(const PhVec3& point) const;

    /// The point's height above the surface, if it lies over the grid and on the solid side. Holes count as solid.
    std::optional<float> findSolidOffset(const PhVec3& point, float margin = 0) const;

    // From the grid to the shape's frame.

    PhVec3 getVertex(uint32_t vertex) const;
    PhSegment getEdgeSegment(uint32_t edge) const;
    /// In the order of `getTriangleVertices`.
    PhTriangle getTriangle(uint32_t triangle) const;

    // Holes. A feature is active where it may be the first to touch a flat face: where it is convex or borders on air.

    bool isSolid(uint32_t triangle) const { return getTriangleMaterial(triangle) != desc.holeMaterial; }
    std::optional<uint32_t> getSolidEdgeTriangle(uint32_t edge) const;
    std::optional<uint32_t> getSolidVertexTriangle(uint32_t vertex) const;

    /// Whether the edge has exactly one solid triangle.
    bool isBoundaryEdge(uint32_t edge) const { return countSolidTriangles(edge) == 1; }
    bool isEdgeActive(uint32_t edge) const;
    bool isVertexActive(uint32_t vertex) const;

    // Normals. None has length 1, and all point to the free side unless they say otherwise.

    PhVec3 getFaceNormal(uint32_t triangle) const { return toFreeSide(toLocalNormal(getTriangleNormal(triangle))); }
    PhVec3 getSurfaceNormal(const PhVec3& point) const { return toLocalNormal(getTriangleNormalAt(locate(point))); }
    PhVec3 getSmoothNormal(const PhVec3& point) const;

    /// The mean over the solid triangles around the vertex. It points to +y, also in a flipped field.
    PhVec3 getVertexNormal(uint32_t vertex) const;
    PhVec3 toFreeSide(const PhVec3& upward) const { return isFlipped() ? -upward : upward; }

    // Closest points.

    /// The point moved along the triangle's normal onto it, if that ends strictly inside.
    std::optional<PhVec3> projectOnTriangle(uint32_t triangle, const PhVec3& point) const;

    /// The closest points of one cell's triangles and, on request, of its edges and vertices. Those that a cell shares
    /// are left to the later of the two, so a walk over a range of cells meets none twice.
    CellFeatures findClosestFeatures(uint32_t row, uint32_t column, const PhVec3& point, bool withEdges) const;

    /// Whether a point that lies `offset` from the feature is no closer to the surface right beside it.
    bool isLocallyClosest(const SurfaceFeature& feature, const PhVec3& offset) const;

    /// Takes from a normal the part that leans over the edge's solid triangles.
    [[nodiscard]] PhVec3 clampNormalAtEdge(uint32_t edge, PhVec3 normal) const;

private:
    PhHeightFieldDesc& editSamples();
    void invertScales();
    PhVec3 toLocalNormal(const PhVec3& sampleNormal) const { return multiply(sampleNormal, inverseScale); }
    uint32_t countSolidTriangles(uint32_t edge) const;

    /// The directions, at right angles to an edge, in which its solid triangles lead away from it.
    FixedList<PhVec3, 2> getWaysOffEdge(uint32_t edge) const;

    LowHeightFieldDesc desc;
    PhVec3 inverseScale;
    mutable std::optional<HeightRange> heights;  ///< Nothing while they must be measured again.
};

}  // namespace ph
