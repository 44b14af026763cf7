#include "physics/mesh/MeshDescs.h"

namespace ph {
namespace {

bool hasValidLayout(const PhSimpleTriangleMesh& mesh) {
    const bool narrow = mesh.flags.has(PhMeshFlag::k16BitIndices);
    const size_t triangleBytes = 3 * (narrow ? sizeof(uint16_t) : sizeof(uint32_t));
    return mesh.numVertices >= 3 && !(narrow && mesh.numVertices > UINT16_MAX) && mesh.points != nullptr &&
           mesh.pointStrideBytes >= sizeof(PhVec3) &&
           (mesh.triangles == nullptr || mesh.triangleStrideBytes >= triangleBytes);
}

}  // namespace

bool ConvexMeshCookDesc::isValid() const {
    return hasValidLayout(asTriangleMesh()) &&
           (triangles != nullptr ? numTriangles >= 2 : flags.has(PhConvexFlag::kComputeHull));
}

PhSimpleTriangleMesh ConvexMeshCookDesc::asTriangleMesh() const {
    PhSimpleTriangleMesh mesh{numVertices, numTriangles, pointStrideBytes, triangleStrideBytes, points, triangles};
    mesh.flags.set(PhMeshFlag::k16BitIndices, flags.has(PhConvexFlag::k16BitIndices));
    return mesh;
}

bool TriangleMeshCookDesc::isValid() const {
    return hasValidLayout(*this) && (triangles != nullptr || numVertices % 3 == 0) &&
           (materialIndices == nullptr || materialIndexStride >= sizeof(uint16_t)) &&
           (heightFieldVerticalAxis == PhHeightFieldAxis::kNone ||
            (heightFieldVerticalAxis <= PhHeightFieldAxis::kZ && std::isfinite(heightFieldVerticalExtent)));
}

}  // namespace ph
