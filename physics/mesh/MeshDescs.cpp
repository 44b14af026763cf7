/*
 * Checks mesh descriptions before cooking and returns a message for the first fault found, or
 * null. Convex and triangle meshes share the layout checks, which a convex description reaches by
 * being viewed as a simple triangle mesh; each kind then adds its own rules.
 */
#include "physics/mesh/MeshDescs.h"

namespace ph {
namespace {

const char* findLayoutFault(const PhSimpleTriangleMesh& mesh) {
    const bool narrow = mesh.flags.has(PhMeshFlag::k16BitIndices);
    // Three indices take 6 bytes when narrow and 12 otherwise.
    const size_t triangleBytes = 3 * (narrow ? sizeof(uint16_t) : sizeof(uint32_t));
    if (mesh.numVertices < 3) return "numVertices must be at least 3.";
    if (narrow && mesh.numVertices > UINT16_MAX) return "numVertices is too large for 16-bit indices.";
    if (mesh.points == nullptr) return "points must not be null.";
    if (mesh.pointStrideBytes < sizeof(PhVec3)) return "pointStrideBytes must be at least 12.";
    // The stride is checked only where there are triangles to step through.
    if (mesh.triangles != nullptr && mesh.triangleStrideBytes < triangleBytes)
        return "triangleStrideBytes must hold three indices.";
    return nullptr;
}

}  // namespace

const char* ConvexMeshCookDesc::findFault() const {
    if (const char* fault = findLayoutFault(asTriangleMesh())) return fault;
    if (triangles == nullptr && !flags.has(PhConvexFlag::kComputeHull))
        return "triangles must not be null, unless flags has kComputeHull.";
    // Without triangles the hull comes from the points, so `numTriangles` is not looked at.
    return triangles == nullptr || numTriangles >= 2 ? nullptr : "numTriangles must be at least 2.";
}

PhSimpleTriangleMesh ConvexMeshCookDesc::asTriangleMesh() const {
    PhSimpleTriangleMesh mesh{numVertices, numTriangles, pointStrideBytes, triangleStrideBytes, points, triangles};
    // Only the index width is carried over; the layout checks need no other convex flag.
    mesh.flags.set(PhMeshFlag::k16BitIndices, flags.has(PhConvexFlag::k16BitIndices));
    return mesh;
}

const char* TriangleMeshCookDesc::findFault() const {
    if (const char* fault = findLayoutFault(*this)) return fault;
    // Without indices every three vertices form a triangle, so 7 vertices would leave one over.
    if (triangles == nullptr && numVertices % 3 != 0)
        return "numVertices must be a multiple of 3 where triangles is null.";
    if (materialIndices != nullptr && materialIndexStride < sizeof(uint16_t))
        return "materialIndexStride must be at least 2.";
    // Without a vertical axis the extent is not checked, so it may hold anything.
    if (heightFieldVerticalAxis == PhHeightFieldAxis::kNone) return nullptr;
    // `kNone` has already returned, so this catches just the values that name no axis, such as 3.
    if (heightFieldVerticalAxis > PhHeightFieldAxis::kZ) return "heightFieldVerticalAxis is not an axis.";
    return std::isfinite(heightFieldVerticalExtent) ? nullptr : "heightFieldVerticalExtent must be finite.";
}

}  // namespace ph
