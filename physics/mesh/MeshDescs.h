#pragma once

#include <span>

#include "physics/foundation/math/SimpleTriangleMesh.h"

// What the user tells cooking about a mesh, and what a loaded mesh tells the user about itself.

namespace ph {

enum class PhConvexFlag : uint32_t {
    kFlipNormals = 1,  ///< Accepted and without effect: a hull's triangles are always turned outward.
    k16BitIndices = 2,
    /// Take the hull of the points, a little coarser if it would have more than 255 polygons. Without it the triangles
    /// must be a closed convex surface.
    kComputeHull = 4,
    kInflateHull = 8,  ///< Push the faces of a computed hull out by the cooking skin width.
    kFullPrecisionNormals = 0x20,
};

struct ConvexMeshCookDesc {
    uint32_t numVertices = 0;
    uint32_t numTriangles = 0;
    uint32_t pointStrideBytes = sizeof(PhVec3);
    uint32_t triangleStrideBytes = sizeof(TriangleIndices);
    const void* points = nullptr;
    const void* triangles = nullptr;
    PhFlags<PhConvexFlag> flags{};

    /// Names the first field that is wrong. Null if the description can be cooked.
    const char* findFault() const;
    bool isValid() const { return !findFault(); }
    PhSimpleTriangleMesh asTriangleMesh() const;
};

/// A penetration map in its stored form.
struct PhPMap {
    uint32_t dataSize = 0;
    void* data = nullptr;
};

/// The vertical axis of a mesh that is treated as a terrain, solid from its surface to its vertical extent.
enum class PhHeightFieldAxis : uint32_t { kX = 0, kY = 1, kZ = 2, kNone = 255 };

/// Without `triangles`, every three vertices make one.
struct TriangleMeshCookDesc : PhSimpleTriangleMesh {
    uint32_t materialIndexStride = sizeof(uint16_t);
    const void* materialIndices = nullptr;  ///< One 16-bit index for each triangle, or null.
    PhHeightFieldAxis heightFieldVerticalAxis = PhHeightFieldAxis::kNone;
    float heightFieldVerticalExtent = 0;  ///< A coordinate on that axis, outside the range of the vertices.
    const PhPMap* pmap = nullptr;
    float convexEdgeThreshold = 0.001f;  ///< Two faces count as flat when the cosine between them is this close to 1.

    const char* findFault() const;
    bool isValid() const { return !findFault(); }
};

enum class PhInternalArray : uint32_t {
    kTriangles = 0,
    kVertices = 1,
    kNormals = 2,
    kHullVertices = 3,
    kHullPolygons = 4,
    kTriangleRemap = 5,
};

enum class PhInternalFormat : uint32_t { kNoData = 0, kFloat = 1, kByte = 2, kShort = 3, kInt = 4 };

/// One of a mesh's own arrays. The default stands for an array that the mesh does not have.
struct PhInternalArrayView {
    uint32_t count = 0;
    PhInternalFormat format = PhInternalFormat::kNoData;
    const void* base = nullptr;
    uint32_t stride = 0;

    template <typename T>
    static PhInternalArrayView of(std::span<const T> array, PhInternalFormat format) {
        return {static_cast<uint32_t>(array.size()), format, array.data(), sizeof(T)};
    }
};

}  // namespace ph
