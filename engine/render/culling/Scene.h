#pragma once

#include "engine/object/ManagerTable.h"
#include "engine/object/PPtr.h"
#include "engine/render/culling/Culler.h"
#include "engine/render/culling/PVSData.h"
#include "engine/render/renderers/BaseRenderer.h"

namespace vexil {

class Renderer;

/// The renderers of the level that have something to draw, and the level's precomputed visibility, if any.
class Scene final : public LevelGameManager {
    VEXIL_CLASS(Scene, LevelGameManager)
    VEXIL_DECLARE_TRANSFER()

public:
    ~Scene() override;

    /// Decodes the visibility data. Data that is damaged is reported and then done without.
    void AwakeAfterLoad(AwakeMode mode) override;
    /// `objects` are the renderers that the data numbers. Takes effect with the next awakening.
    void SetPVSData(std::vector<uint8_t> data, std::vector<PPtr<Renderer>> objects);

    void AddRenderer(SceneNode& node);
    /// Leaves the renderer's visible node to the caller.
    void RemoveRenderer(SceneNode& node);

    /// For every camera that still culls in this frame.
    void AddIntermediateRenderer(std::unique_ptr<BaseRenderer> renderer);
    /// Once a frame, after the cameras.
    void ClearIntermediateRenderers() { m_IntermediateRenderers.clear(); }

    /// Appends the nodes of the renderers that pass the layer, frustum and visibility tests. Runs no script.
    void Cull(const CullParameters& parameters, std::vector<VisibleNode*>& visible);

private:
    void BuildPVSObjectTable();
    void CleanupPVS();

    std::vector<uint8_t> m_PVSData;
    std::vector<PPtr<Renderer>> m_PVSObjectsArray;

    std::optional<PVSData> m_PVS;
    std::vector<SceneNode*> m_PVSObjectTable;  ///< By object ID; null for a renderer that is not in the static list.
    bool m_IsTableStale = false;
    List<SceneNode> m_StaticNodes;  ///< Those in the table.
    List<SceneNode> m_DynamicNodes;
    IntermediateRenderers m_IntermediateRenderers;
};

inline Scene& GetScene() {
    return GetManager<Scene>(kSceneIndex);
}

}  // namespace vexil
