/*
 * Makes the shape of a collider from a cooked mesh, which is either shared by the mesh asset or
 * cooked for this collider alone. The mesh, the cooked form and the scale matrix that the shape
 * came from are kept, and `CanResizeShape` compares them with the present settings to tell whether
 * a new shape is due. A shape uses its cooked mesh without owning it, so a former one is let go
 * only after the shape has been replaced or released.
 */
#include "engine/physics/colliders/MeshCollider.h"

#include "engine/mesh/Mesh.h"
#include "engine/mesh/MeshFilter.h"
#include "engine/object/DefineTransfer.h"
#include "engine/physics/colliders/PhysicsCooker.h"
#include "engine/scene/Transform.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"
#include "physics/api/meshes/PhMeshShape.h"

namespace vexil {
namespace {

/// A turn alone changes a scale matrix by its rounding, which is no reason to cook.
bool IsSameScale(const Matrix4x4f& a, const Matrix4x4f& b, const Vector3f& size) {
    // The tolerance grows with the largest factor, so at a scale of (1, 200, 1) it is 0.002.
    constexpr float kRelativeTolerance = 1e-5f;
    return CompareApproximately(a, b, kRelativeTolerance * std::max({size.x, size.y, size.z}));
}

}  // namespace

void MeshCollider::InitializeClass() {
    RegisterMessageMethod<MeshCollider, &MeshCollider::OnMeshDeleted>(messages::kOnDidModifyMeshDelete);
}

MeshCollider::~MeshCollider() {
    ReleaseShape();  // Before the cooked mesh that it uses.
}

template <class TransferFunction>
void MeshCollider::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Convex, "m_Convex", kMetaSimple);
    transfer.Align();
    // Only writing for a clone puts another mesh in place of `m_Mesh`. Reading must fill the
    // member itself, and other writing stores it as it is.
    const bool isCopied = TransferFunction::kIsWriting && transfer.HasFlag(kTransferCloning);
    PPtr<Mesh> meshOfCopy = isCopied ? GetMeshForCopiesOf(*this, m_Mesh) : nullptr;
    transfer.Transfer(isCopied ? meshOfCopy : m_Mesh, "m_Mesh", kMetaSimple);
}
VEXIL_DEFINE_TRANSFER(MeshCollider)

void MeshCollider::ResetWithContext() {
    const MeshFilter* filter = FindComponent<MeshFilter>();
    // A reference that leads to no mesh counts as none, and is replaced too.
    if (filter && !m_Mesh.Dereference()) m_Mesh = filter->GetSharedMeshRef();
}

void MeshCollider::SetSharedMesh(PPtr<Mesh> mesh) {
    m_Mesh = mesh;
    // Not through `Change`, which returns early for an equal value: giving the same mesh again
    // must still make a new shape.
    Recreate();
}

void MeshCollider::OnMeshDeleted() {
    // The shape goes first, since it uses the cooked mesh until then.
    ReleaseShape();
    m_Cooked.reset();
}

// Reads `m_CookedScale`, so the scale matrix must have been fetched before. The shared forms are
// unscaled, hence any scaling calls for a separate one, as does a mesh whose collision data is
// dirty.
std::shared_ptr<CollisionMesh> MeshCollider::Cook(Mesh& mesh, uint32_t scaleKind) const {
    if (scaleKind & (kScaleUniform | kScaleNonUniform) || mesh.IsCollisionDirty()) {
        const CollisionMeshKind kind = m_Convex ? CollisionMeshKind::kConvex : CollisionMeshKind::kTriangles;
        return mesh.CreateCollisionMesh(kind, m_CookedScale, scaleKind);
    }
    return m_Convex ? mesh.GetSharedConvexMesh() : mesh.GetSharedTriangleMesh();
}

void MeshCollider::CreateShapeOfScale(const Vector3f& scale) {
    // An object that is to grow may begin without a size.
    if (scale == Vector3f::kZero) return ReleaseShape();
    const std::shared_ptr<CollisionMesh> former = std::move(m_Cooked);  // Its shape still needs it.
    m_Link.Set(m_Mesh.Dereference());
    const uint32_t scaleKind = FindComponent<Transform>()->GetScaleMatrix(m_CookedScale);
    // Without a mesh, or when cooking fails, the collider is left with no shape at all rather than
    // the former one.
    m_Cooked = m_Link.Get() ? Cook(*m_Link.Get(), scaleKind) : nullptr;
    if (!m_Cooked) return ReleaseShape();

    const auto& cooked = static_cast<const PhysicsMesh&>(*m_Cooked);
    // `Cook` chose the kind by the same flag, so the getter used here is the one that has a mesh.
    if (m_Convex) {
        ph::PhConvexShapeDesc desc(cooked.GetConvexMesh());
        CreateShape(desc);
    } else {
        ph::PhTriangleMeshShapeDesc desc(cooked.GetTriangleMesh());
        CreateShape(desc);
    }
}

// `ResizeShape` does nothing for this class, so true means that the shape fits as it is. Which
// kind was cooked is read from the pointer that is set. `m_Cooked` is dereferenced, so it must not
// be empty.
bool MeshCollider::CanResizeShape(const Vector3f& scale) const {
    const bool wasConvex = static_cast<const PhysicsMesh&>(*m_Cooked).GetConvexMesh() != nullptr;
    Matrix4x4f scaleMatrix;
    FindComponent<Transform>()->GetScaleMatrix(scaleMatrix);
    return m_Mesh == m_Link.Get() && m_Convex == wasConvex && IsSameScale(scaleMatrix, m_CookedScale, scale);
}

}  // namespace vexil
