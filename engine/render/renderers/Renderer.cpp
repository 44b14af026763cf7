/*
 * Connects a renderer component to the scene: it enters when it should be drawn, leaves when it
 * should not, and tells its observer and game object when it is seen or lost from sight. Entering
 * is put off, as SetVisible and AwakeAfterLoad only put the renderer on gUpdateList, and
 * UpdateAllRenderers later adds it through UpdateSceneState. Leaving happens at once in
 * RemoveFromScene. The rest keeps materials and sub-mesh indices in step and fills in visible
 * nodes, for which a statically batched renderer takes the transform of the batch's root instead
 * of its own.
 */
#include "engine/render/renderers/Renderer.h"

#include "engine/graphics/material/Material.h"
#include "engine/object/DefineTransfer.h"
#include "engine/render/culling/Scene.h"
#include "engine/render/culling/VisibleNodePool.h"
#include "engine/scene/Transform.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"

namespace vexil {
namespace {

// Renderers whose place in the scene is looked at in the next UpdateAllRenderers. Each is linked
// by its own m_UpdateLink, so it can be listed only once.
List<Renderer> gUpdateList;

}  // namespace

Renderer::~Renderer() {
    if (m_Observer) m_Observer->RendererWillBeDeleted(*this);
}

template <class Pass>
void Renderer::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Enabled, "m_Enabled", kMetaHidden);
    transfer.Transfer(m_CastShadows, "m_CastShadows");
    transfer.Transfer(m_ReceiveShadows, "m_ReceiveShadows");
    transfer.Transfer(m_LightmapIndex, "m_LightmapIndex", kMetaHidden);
    transfer.Transfer(m_LightmapTilingOffset, "m_LightmapTilingOffset", kMetaHidden);
    // Only a clone being written gets the substitute list. Reading must go to m_Materials itself,
    // since whatever lands in the temporary is lost at the end of this function.
    const bool isCopied = Pass::kIsWriting && transfer.HasFlag(kTransferCloning);
    std::vector<PPtr<Material>> materialsOfCopy = isCopied ? ListMaterialsForCopies() : std::vector<PPtr<Material>>();
    transfer.Transfer(isCopied ? materialsOfCopy : m_Materials, "m_Materials", kMetaKeepOnRemap);
    transfer.Transfer(m_SubsetIndices, "m_SubsetIndices", kMetaHidden);
    transfer.Transfer(m_StaticBatchRoot, "m_StaticBatchRoot", kMetaHidden);
}
VEXIL_DEFINE_TRANSFER(Renderer)

void Renderer::InitializeClass() {
    RegisterMessageMethod<Renderer, &Renderer::TransformChanged>(messages::kOnTransformChanged);
    RegisterMessageMethod<Renderer, &Renderer::LayerChanged>(messages::kOnLayersChanged);
}

void Renderer::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    TransformChanged();
    SetInUpdateList(IsActive());
}

void Renderer::Deactivate(DeactivateOperation) {
    SetInUpdateList(false);
    RemoveFromScene();
}

void Renderer::SupportedMessagesDidChange(uint32_t mask) {
    // This only refreshes a node that exists already; GetTransformInfo works out the same flag
    // when it fills one in.
    if (HasVisibleNode()) m_SceneNode.visibleNode->wantsWillRender = mask & SupportsWillRenderObject;
}

void Renderer::UpdateAllRenderers() {
    // The renderers are worked through from a list of their own. One that is listed again during
    // its update goes to gUpdateList, and so waits for the next call instead of prolonging this
    // loop.
    List<Renderer> due;
    due.append(gUpdateList);
    while (!due.empty()) {
        Renderer& renderer = due.front();
        // It is unlinked before its update, because SetInUpdateList would ignore a renderer that
        // is still in a list.
        due.pop_front();
        renderer.UpdateSceneState();
    }
}

void Renderer::SetInUpdateList(bool listed) {
    if (!listed) {
        m_UpdateLink.RemoveFromList();
    } else if (!m_UpdateLink.IsInList()) {
        gUpdateList.push_front(m_UpdateLink);
    }
}

void Renderer::UpdateSceneState() {
    if (!ShouldBeInScene()) {
        RemoveFromScene();
    } else if (!m_SceneNode.scene) {
        // The node gets the current layer before the scene sees it; later changes arrive by
        // message.
        LayerChanged();
        GetScene().AddRenderer(m_SceneNode);
    }
}

void Renderer::SetEnabled(bool enabled) {
    m_Enabled = enabled;
    if (!enabled && m_SceneNode.scene) SetInUpdateList(false);  // A trail rests until it is enabled again.
    // The flag is passed back unchanged; the call is made for its check of whether the renderer
    // now belongs in the scene.
    SetVisible(m_HasSomethingToDraw);
}

void Renderer::SetVisible(bool visible) {
    m_HasSomethingToDraw = visible;
    if (!ShouldBeInScene()) {
        RemoveFromScene();
    } else if (!m_SceneNode.scene) {
        SetInUpdateList(true);
    }
}

void Renderer::RemoveFromScene() {
    // A renderer outside the scene stops here, so repeated removals send no second message.
    if (!m_SceneNode.scene) return;
    m_SceneNode.scene->RemoveRenderer(m_SceneNode);
    // This comes last because it may run scripts that destroy the renderer. By then neither the
    // scene nor the pool holds the node, and no member is touched afterwards.
    if (GetVisibleNodePool().Detach(m_SceneNode)) BecameInvisible();
}

void Renderer::LayerChanged() {
    m_SceneNode.layer = GetGameObject()->GetLayer();
}

void Renderer::BecameVisible() {
    // An animation catches up at once, and its events may destroy the renderer.
    const PPtr<Renderer> self = this;
    if (m_Observer) m_Observer->RendererBecameVisible();
    if (self.GetIfLoaded()) SendMessageToGameObject(messages::kOnBecameVisible);
}

void Renderer::BecameInvisible() {
    if (m_Observer) m_Observer->RendererBecameInvisible();
    SendMessageToGameObject(messages::kOnBecameInvisible);
}

void Renderer::WillRender() {
    SendMessageToGameObject(messages::kOnWillRenderObject);
}

void Renderer::SetMaterialCount(int count) {
    m_Materials.resize(count);
    UpdateSubsetIndices();
}

void Renderer::SetMaterial(PPtr<Material> material, int slot) {
    // Setting a slot past the end adds empty ones before it: with two materials, slot 4 makes the
    // count 5 and leaves slots 2 and 3 empty.
    if (slot >= GetMaterialCount()) SetMaterialCount(slot + 1);
    m_Materials[slot] = material;
}

Material& Renderer::GetAndAssignInstantiatedMaterial(int slot) {
    // A slot past the end counts as having no shared material; SetMaterial then grows the list to
    // hold the new one.
    Material* shared = slot < GetMaterialCount() ? m_Materials[slot].Dereference() : nullptr;
    Material& own = Material::GetInstantiatedMaterial(shared, this);
    SetMaterial(&own, slot);
    return own;
}

std::vector<PPtr<Material>> Renderer::ListMaterialsForCopies() const {
    std::vector<PPtr<Material>> materials = m_Materials;
    for (PPtr<Material>& material : materials) {
        // A material that is not loaded yet has no owner.
        if (Material* loaded = material.GetIfLoaded()) material = &loaded->GetForCopiesOf(*this);
    }
    return materials;
}

void Renderer::SetStaticBatch(std::vector<uint32_t> subMeshOfSlot, PPtr<Transform> root) {
    m_SubsetIndices = std::move(subMeshOfSlot);
    m_StaticBatchRoot = root;
    // Both fields must be set by now, since this does nothing for a renderer that is not batched.
    UpdateSubsetIndices();
    TransformChanged();
}

void Renderer::UpdateSubsetIndices() {
    if (!IsStaticallyBatched()) return;
    // Slots without an index get their own number, and surplus indices are dropped. Indices {4, 5}
    // become {4, 5, 2} with three materials, and {4} with one.
    for (size_t slot = m_SubsetIndices.size(); slot < m_Materials.size(); ++slot) {
        m_SubsetIndices.push_back(static_cast<uint32_t>(slot));
    }
    m_SubsetIndices.resize(m_Materials.size());
}

int Renderer::GetSubsetIndex(int slot) const {
    return slot < std::ssize(m_SubsetIndices) ? static_cast<int>(m_SubsetIndices[slot]) : slot;
}

Transform* Renderer::GetRenderTransform() const {
    // The root may be gone, so callers must be ready for null; those below fall back to an
    // identity matrix, default values or untransformed bounds.
    return IsStaticallyBatched() ? m_StaticBatchRoot.Dereference() : FindComponent<Transform>();
}

std::pair<Vector3f, Quaternionf> Renderer::GetWorldPositionAndRotation() const {
    const Transform* transform = GetRenderTransform();
    if (!transform) return {};
    return {transform->GetPosition(), transform->GetRotation()};
}

Renderer::RenderMatrices Renderer::GetRenderMatrices() const {
    const Transform* transform = GetRenderTransform();
    return {GetWorldMatrix(), transform ? transform->GetInverseWorldTRMatrix() : Matrix4x4f::kIdentity};
}

AABB Renderer::GetWorldAABB() {
    const Transform* transform = GetRenderTransform();
    return transform ? GetLocalAABB().Transform(transform->GetLocalToWorldMatrixCopy()) : GetLocalAABB();
}

void Renderer::GetTransformInfo(VisibleNode& node) {
    uint32_t supported = GetGameObject()->GetSupportedMessages();
    // The mask may not have been collected yet, and testing the placeholder would give a
    // meaningless answer.
    if (supported == kSupportedMessagesUnknown) supported = GetGameObject()->CollectSupportedMessages();
    node.wantsWillRender = supported & SupportsWillRenderObject;
    node.localBounds = GetLocalAABB();
    node.isStale = false;

    const Transform* transform = GetRenderTransform();
    float scale = 1;
    node.worldMatrix.SetIdentity();
    node.transformType = transform ? transform->GetWorldMatrixAndUniformScale(node.worldMatrix, scale) : kScaleNone;
    // A uniform scale of 2 gives 0.5 here.
    node.inverseScale = 1 / scale;
    // The node's matrix carries no stretch, so the bounds take it on instead, as the vertices of
    // MeshRenderer's scaled copy do. A scale of (1, 3, 1) turns extents of (1, 1, 1) into (1, 3,
    // 1). The transform is not null here, because without one the type is kScaleNone.
    if (node.transformType & kScaleNonUniform) {
        Matrix4x4f scaleMatrix;
        transform->GetNonUniformScaleMatrix(scaleMatrix);
        node.localBounds = node.localBounds.Transform(scaleMatrix);
    }
}

}  // namespace vexil
