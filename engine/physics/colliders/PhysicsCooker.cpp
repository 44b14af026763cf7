/*
 * Cooks the points and triangles of a mesh into a stream of bytes, and makes physics meshes from
 * such streams. The two steps are separate, so a stream can be kept between them. The cooker
 * registers itself on construction and withdraws on destruction, while each mesh it has made holds
 * its own reference to the SDK and may outlive it.
 */
#include "engine/physics/colliders/PhysicsCooker.h"

#include "base/Log.h"
#include "physics/api/PhPhysicsSDK.h"
#include "physics/cooking/Cooking.h"
#include "physics/mesh/stream/MemoryStream.h"

namespace vexil {
namespace {

// Serves both kinds of description, which name these fields alike. Nothing is copied: the
// description points into `source`, which must stay alive until cooking is done. Every three
// indices are a triangle, so 12 of them give 4 triangles, each 12 bytes after the last.
template <class Desc>
Desc Describe(const CollisionCooker::Source& source) {
    Desc desc;
    desc.numVertices = static_cast<uint32_t>(source.points.size());
    desc.pointStrideBytes = sizeof(Vector3f);
    desc.points = source.points.data();
    desc.numTriangles = static_cast<uint32_t>(source.triangles.size() / 3);
    desc.triangleStrideBytes = 3 * sizeof(uint32_t);
    desc.triangles = source.triangles.data();
    return desc;
}

bool CookConvex(const CollisionCooker::Source& source, ph::PhStream& stream) {
    auto desc = Describe<ph::ConvexMeshCookDesc>(source);
    // The source is an ordinary mesh and need not be convex, so the library is asked to compute
    // the hull.
    desc.flags.set(ph::PhConvexFlag::kComputeHull);
    return ph::CookConvexMeshToStream(desc, stream);
}

bool CookTriangles(const CollisionCooker::Source& source, ph::PhStream& stream) {
    auto desc = Describe<ph::TriangleMeshCookDesc>(source);
    // Triangles collide from the front only, so the side they face matters here, unlike for a
    // hull.
    desc.flags.set(ph::PhMeshFlag::kFlipNormals, source.flipNormals);
    return ph::CookTriangleMeshToStream(desc, stream);
}

}  // namespace

PhysicsMesh::PhysicsMesh(ph::PhPhysicsSDK& sdk, ph::PhTriangleMesh* triangles, ph::PhConvexMesh* convex)
    : m_SDK(sdk.addReference()), m_Triangles(triangles), m_Convex(convex) {}

PhysicsMesh::~PhysicsMesh() {
    if (m_Triangles) m_SDK.releaseTriangleMesh(*m_Triangles);
    if (m_Convex) m_SDK.releaseConvexMesh(*m_Convex);
    // Last, because the meshes are released through the SDK.
    m_SDK.release();
}

PhysicsCooker::PhysicsCooker(ph::PhPhysicsSDK& sdk, ph::PhUserOutputStream& errors)
    : m_SDK(sdk), m_IsLibraryOpen(ph::PhInitCooking(nullptr, &errors)) {
    if (!m_IsLibraryOpen) LogError("Couldn't load physics ");
    SetCollisionCooker(this);
}

PhysicsCooker::~PhysicsCooker() {
    // Withdrawn before the library closes, so that nothing is cooked through this object
    // afterwards.
    SetCollisionCooker(nullptr);
    if (m_IsLibraryOpen) ph::PhCloseCooking();
}

bool PhysicsCooker::Cook(const Source& source, std::vector<uint8_t>& stream) {
    ph::MemoryStream cooked;
    if (!(source.kind == CollisionMeshKind::kConvex ? CookConvex(source, cooked) : CookTriangles(source, cooked))) {
        // Leaves `stream` as it was, since bytes are added only on success.
        return false;
    }
    const auto* bytes = reinterpret_cast<const uint8_t*>(cooked.getBytes().data());
    // Appends, so whatever the caller already has in `stream` stays in front.
    stream.insert(stream.end(), bytes, bytes + cooked.getBytes().size());
    return true;
}

std::unique_ptr<CollisionMesh> PhysicsCooker::CreateMesh(CollisionMeshKind kind, std::span<const uint8_t> stream) {
    ph::MemoryStream cooked(std::as_bytes(stream));
    ph::PhTriangleMesh* triangles = kind == CollisionMeshKind::kTriangles ? m_SDK.createTriangleMesh(cooked) : nullptr;
    ph::PhConvexMesh* convex = kind == CollisionMeshKind::kConvex ? m_SDK.createConvexMesh(cooked) : nullptr;
    // Only the mesh of the requested kind was tried. If the SDK could not make it, both pointers
    // are null and so is the result.
    return triangles || convex ? std::make_unique<PhysicsMesh>(m_SDK, triangles, convex) : nullptr;
}

}  // namespace vexil
