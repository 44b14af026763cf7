#pragma once

#include <optional>
#include <span>

#include "physics/foundation/Allocator.h"
#include "physics/foundation/math/SimpleTriangleMesh.h"

namespace ph {

/// An edge as a triangle names it.
class CCDEdgeRef {
public:
    CCDEdgeRef() = default;
    constexpr CCDEdgeRef(uint32_t edge, bool reversed) : bits(edge | (reversed ? kReversed : 0)) {}

    constexpr uint32_t edge() const { return bits & ~kReversed; }
    /// Whether the triangle runs the edge from its vertex 1 to its vertex 0.
    constexpr bool isReversed() const { return (bits & kReversed) != 0; }

private:
    static constexpr uint32_t kReversed = 0x80000000;
    uint32_t bits = 0;
};

// The two records are stored byte for byte.

struct CCDSkeletonTriangle {
    PhPlane plane;                    ///< Faces outward.
    std::array<CCDEdgeRef, 3> edges;  ///< Edge i leads from corner i to the next.
};

struct CCDSkeletonEdge {
    PhVec3 normal;
    uint32_t lowerWord;  ///< Its top byte is not part of the index.
    uint32_t higher;

    uint32_t vertex(bool second) const { return second ? higher : lowerWord & 0xFFFFFF; }
};

/// The unit vector that points out of an edge, evenly between the triangles beside it.
PhVec3 computeEdgeNormal(const PhSegment& edge, const PhTriangle& first, const std::optional<PhTriangle>& second);

/// The small triangle mesh that stands for a shape in continuous collision, in the shape's frame. The tests only read
/// it, so any number of shapes and threads may share it.
class SourceCCDSkeleton : public PhAllocateable<PhMemoryTag{101}> {
public:
    static constexpr uint32_t kMaxVertices = 64;  ///< Of what the SDK builds; stored data may have more.
    static constexpr uint32_t kMaxEdges = 256;

    // Both return false, and leave the skeleton empty, for what they cannot take.

    /// Drops the triangles that name a vertex twice. Reports why it fails.
    bool build(const PhSimpleTriangleMesh& mesh);
    bool load(std::span<const std::byte> data);

    /// Returns `getDataSize()`, or 0 when that does not fit.
    size_t save(std::span<std::byte> buffer) const;
    size_t getDataSize() const;

    /// Points into the skeleton; it is empty without triangles.
    PhSimpleTriangleMesh getTriangleData() const;

    std::span<const CCDSkeletonTriangle> getTriangles() const { return triangles; }
    std::span<const CCDSkeletonEdge> getEdges() const { return edges; }
    std::span<const PhVec3> getVertices() const { return vertices; }
    PhTriangle getCorners(size_t triangle) const;

private:
    template <typename T>
    using Array = PhArray<T, PhMemoryTag{266}>;

    bool addFaces(std::span<const TriangleIndices> faces);
    bool hasValidIndices() const;
    void listCorners();

    Array<CCDSkeletonTriangle> triangles;
    Array<CCDSkeletonEdge> edges;
    Array<PhVec3> vertices;
    Array<TriangleIndices> corners;  ///< Parallel to `triangles`.
};

}  // namespace ph
