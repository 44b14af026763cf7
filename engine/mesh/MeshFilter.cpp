/*
 * Keeps the components beside a mesh filter drawing the filter's mesh. The filter holds the
 * reference and pushes it to its consumers when it is set, after loading, and when a component is
 * added. Consumers are looked up anew on each push, so no pointer to them can go stale.
 */
#include "engine/mesh/MeshFilter.h"

#include "engine/mesh/Mesh.h"
#include "engine/object/DefineTransfer.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"

namespace vexil {
namespace {

constexpr std::array kConsumerClasses = {ClassID::kMeshRenderer, ClassID::kMeshParticleEmitter};

}  // namespace

template <class TransferFunction>
void MeshFilter::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    // A clone may need another mesh than the one held here, so its reference is written from a
    // local and `m_Mesh` stays unchanged. Reading always goes straight into `m_Mesh`.
    const bool isCopied = TransferFunction::kIsWriting && transfer.HasFlag(kTransferCloning);
    PPtr<Mesh> meshOfCopy = isCopied ? GetMeshForCopiesOf(*this, m_Mesh) : nullptr;
    transfer.Transfer(isCopied ? meshOfCopy : m_Mesh, "m_Mesh", kMetaSimple | kMetaKeepOnRemap);
}
VEXIL_DEFINE_TRANSFER(MeshFilter)

void MeshFilter::InitializeClass() {
    RegisterMessageMethod<MeshFilter, &MeshFilter::AssignMeshToRenderers>(messages::kOnDidAddComponent);
}

void MeshFilter::AwakeAfterLoad(AwakeMode) {
    AssignMeshToRenderers();
}

void MeshFilter::SetSharedMesh(PPtr<Mesh> mesh) {
    m_Mesh = mesh;
    for (const ClassID id : kConsumerClasses) {
        if (MeshConsumer* consumer = FindConsumer(id)) consumer->SetSharedMesh(m_Mesh);
    }
}

Mesh& MeshFilter::GetInstantiatedMesh() {
    Mesh& instance = InstantiateMeshForComponent(m_Mesh.Dereference(), *this);
    // Once the filter holds its own instance, the same mesh comes back and the consumers are left
    // alone.
    if (m_Mesh != &instance) SetSharedMesh(&instance);
    return instance;
}

void MeshFilter::AssignMeshToRenderers() {
    for (const ClassID id : kConsumerClasses) {
        MeshConsumer* consumer = FindConsumer(id);
        // Runs on events that often change nothing, so a consumer that already has the mesh is not
        // set again.
        if (consumer && consumer->GetSharedMesh() != m_Mesh) consumer->SetSharedMesh(m_Mesh);
    }
}

MeshConsumer* MeshFilter::FindConsumer(ClassID id) const {
    const GameObject* gameObject = GetGameObject();
    // Null without a game object, without such a component, or if the component is no
    // `MeshConsumer`; `dynamic_cast` passes a null pointer through.
    return gameObject ? dynamic_cast<MeshConsumer*>(gameObject->FindComponentOfClass(id)) : nullptr;
}

}  // namespace vexil
