/*
 * Decides which renderers a camera sees and appends their visible nodes to the caller's list.
 * Registered renderers start in the dynamic list; the first cull after visibility data was decoded
 * builds a table from object IDs to nodes and shifts the renderers it finds into the static list.
 * When the camera is in a known cell, static nodes are reached through the IDs which that cell
 * lists, while dynamic, intermediate and camera-owned renderers have their bounds tested against
 * it. Without a cell, layer and frustum decide alone.
 */
#include "engine/render/culling/Scene.h"

#include <utility>

#include "base/Log.h"
#include "base/math/Intersection.h"
#include "engine/object/DefineTransfer.h"
#include "engine/render/culling/Frustum.h"
#include "engine/render/culling/VisibleNodePool.h"
#include "engine/render/renderers/Renderer.h"

namespace vexil {
namespace {

/// A camera's layer mask and frustum, whose far plane lies where each layer wants it.
class ViewTest {
public:
    explicit ViewTest(const CullParameters& parameters)
        : m_Parameters(parameters),
          m_Planes(ExtractProjectionPlanes(parameters.worldToClip)),
          m_FarDistance(m_Planes[kFarPlane].distance) {}

    /// Brings the bounds of a node on a wanted layer up to date.
    bool Passes(SceneNode& node) {
        if (node.layer < 0 || node.layer >= kLayerCount || !(m_Parameters.cullingMask & 1u << node.layer)) return false;
        // A node on an unwanted layer has returned by now and stays stale, so its bounds are not
        // worked out until a camera wants its layer.
        if (std::exchange(node.areBoundsStale, false)) node.bounds = node.renderer.GetWorldAABB();
        // Starts from the stored distance each time, as adding to the plane itself would pile up
        // the offsets of the nodes tested before.
        m_Planes[kFarPlane].distance = m_FarDistance + m_Parameters.layerFarOffsets[node.layer];
        return IntersectAABBPlanes(node.bounds, m_Planes);
    }

private:
    const CullParameters& m_Parameters;
    FrustumPlanes m_Planes;
    float m_FarDistance;
};

}  // namespace

Scene::~Scene() {
    // Puts the static nodes back into the dynamic list, so that the one loop below reaches them
    // too.
    CleanupPVS();
    while (!m_DynamicNodes.empty()) {
        GetVisibleNodePool().Detach(m_DynamicNodes.front());
        RemoveRenderer(m_DynamicNodes.front());
    }
}

template <class Pass>
void Scene::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_PVSData, "m_PVSData");
    transfer.Transfer(m_PVSObjectsArray, "m_PVSObjectsArray");
}
VEXIL_DEFINE_TRANSFER(Scene)

void Scene::AwakeAfterLoad(AwakeMode) {
    CleanupPVS();
    if (m_PVSData.empty()) return;
    m_PVS = PVSData::Decode(m_PVSData);
    m_IsTableStale = m_PVS.has_value();
    if (!m_PVS) LogError("The level's visibility data is damaged and will not be used", GetInstanceID());
}

void Scene::SetPVSData(std::vector<uint8_t> data, std::vector<PPtr<Renderer>> objects) {
    m_PVSData = std::move(data);
    m_PVSObjectsArray = std::move(objects);
}

void Scene::AddRenderer(SceneNode& node) {
    node.scene = this;
    node.Invalidate();
    m_DynamicNodes.push_back(node.link);
}

void Scene::RemoveRenderer(SceneNode& node) {
    node.scene = nullptr;
    node.link.RemoveFromList();
    // The slot is emptied rather than erased, because the decoded data goes on naming the other
    // renderers by their index.
    if (node.pvsIndex) m_PVSObjectTable[*node.pvsIndex] = nullptr;
    node.pvsIndex.reset();
}

void Scene::AddIntermediateRenderer(std::unique_ptr<BaseRenderer> renderer) {
    m_IntermediateRenderers.push_back(std::move(renderer));
}

void Scene::BuildPVSObjectTable() {
    m_PVSObjectTable.assign(m_PVSObjectsArray.size(), nullptr);
    for (size_t index = 0; index < m_PVSObjectsArray.size(); ++index) {
        Renderer* renderer = m_PVSObjectsArray[index].GetIfLoaded();
        SceneNode* node = renderer ? &renderer->GetSceneNode() : nullptr;
        // Passes over renderers that are not loaded, not registered here or already listed. One
        // that stands at IDs 2 and 5 keeps 2, so it cannot be appended twice.
        if (!node || node->scene != this || node->pvsIndex) continue;

        node->pvsIndex = index;
        m_PVSObjectTable[index] = node;
        m_StaticNodes.push_back(node->link);
    }
}

void Scene::CleanupPVS() {
    // The indices must go along with the table; one left behind would make RemoveRenderer write
    // past the end of the emptied table.
    for (SceneNode& node : m_StaticNodes) node.pvsIndex.reset();
    m_DynamicNodes.append(m_StaticNodes);
    m_PVSObjectTable.clear();
    m_IsTableStale = false;
    m_PVS.reset();
}

void Scene::Cull(const CullParameters& parameters, std::vector<VisibleNode*>& visible) {
    if (std::exchange(m_IsTableStale, false)) BuildPVSObjectTable();

    ViewTest view(parameters);
    VisibleNodePool& pool = GetVisibleNodePool();
    const int cell = m_PVS && parameters.usePVS ? m_PVS->FindCell(parameters.position) : PVSData::kNoCell;

    if (cell == PVSData::kNoCell) {
        for (SceneNode& node : m_StaticNodes) {
            if (view.Passes(node)) visible.push_back(&pool.EnsureVisibleNode(node));
        }
    } else {
        m_PVS->ForEachVisibleObject(cell, [&](uint32_t id) {
            SceneNode* node = id < m_PVSObjectTable.size() ? m_PVSObjectTable[id] : nullptr;
            if (node && view.Passes(*node)) visible.push_back(&pool.EnsureVisibleNode(*node));
        });
    }
    const auto cullMovable = [&](SceneNode& node) {
        // Passes goes first because it refreshes the bounds that the cell test reads. A cell other
        // than kNoCell implies that m_PVS holds a value.
        if (view.Passes(node) && (cell == PVSData::kNoCell || m_PVS->IsAABBVisible(cell, node.bounds))) {
            visible.push_back(&pool.EnsureVisibleNode(node));
        }
    };
    for (SceneNode& node : m_DynamicNodes) cullMovable(node);
    for (const auto& renderer : m_IntermediateRenderers) cullMovable(renderer->GetSceneNode());
    for (const auto& renderer : parameters.ownRenderers) cullMovable(renderer->GetSceneNode());
}

}  // namespace vexil
