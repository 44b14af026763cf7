#pragma once

#include <span>

#include "base/math/Vector4.h"
#include "engine/render/camera/RenderManager.h"
#include "engine/render/lights/LightManager.h"
#include "engine/render/loop/DynamicBatcher.h"
#include "engine/render/loop/RenderingPath.h"

namespace vexil {

class Material;
class RenderTexture;

/// Draws what one camera sees, lit per vertex: the opaque queues grouped by material and near to far, the skybox, then
/// the transparent queues far to near. It keeps its arrays from frame to frame, so a steady frame allocates nothing.
class RenderLoop {
public:
    struct Options {
        Material* skybox = nullptr;
        RenderingPath path = RenderingPath::kVertexLit;  ///< Any other is reported, and only the skybox is drawn.
        bool skipRenderables = false;
    };

    ~RenderLoop() { ReleaseTemporaryTextures(); }

    /// Runs no script.
    void Render(const Camera& camera, std::span<VisibleNode* const> visible, const Options& options);

    /// Takes over a texture of the `RenderBufferManager` that later draws still need.
    void AddTemporaryTexture(RenderTexture& texture);
    /// Gives them all back; the camera does when it is done.
    void ReleaseTemporaryTextures();

private:
    /// One material slot of a visible renderer.
    struct RenderObject {
        const VisibleNode* node;
        BaseRenderer* renderer;
        Material* material;
        int subShaderIndex;
        int subMeshIndex;
        int lightmapIndex;
        Vector4f lightmapST;
        VertexLights lights;

        /// Whether the same pass of both needs the same device state.
        bool HasSameSetup(const RenderObject& other) const;
    };

    /// One pass of an object, with all that decides when it is drawn.
    struct PassRecord {
        int queue;
        bool isLaterPass;  ///< Not the first that its object draws.
        int staticBatchIndex;
        int slot;  ///< 0 in a static batch, whose sub-meshes may be drawn in any order.
        InstanceID material;
        int passIndex;
        /// Only its order means anything. Among the transparent ones, a pass that only hides comes first, as if it were
        /// the farthest.
        float distance;
        uint32_t objectIndex;
        bool mustDrawAlone;  ///< Batching some passes of an object and not others would make them fight over depth.
    };

    void AddRenderer(const Vector3f& eye, VisibleNode& node);
    void AddObject(const VisibleNode& node, int slot, float distance);
    static void SortPasses(std::vector<PassRecord>& records, bool isTransparent);

    void DrawPasses(std::span<const PassRecord> records);
    const ChannelAssigns* SetupPass(const RenderObject& object, int passIndex);
    /// Draws the renderables up to and including that queue which have not been drawn yet.
    void DrawRenderables(int lastQueue);

    const Camera* m_Camera = nullptr;  ///< During `Render`. Not the manager's current one if a script has disabled it.
    std::vector<RenderObject> m_Objects;
    std::vector<PassRecord> m_Opaque;
    std::vector<PassRecord> m_Transparent;
    uint32_t m_EnabledOptions = 0;  ///< `PassOptions` bits.
    RenderManager::Renderables::const_iterator m_NextRenderable;
    DynamicBatcher m_Batcher;
    std::vector<PPtr<RenderTexture>> m_TemporaryTextures;
};

}  // namespace vexil
