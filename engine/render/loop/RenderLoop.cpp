/*
 * Turns the visible nodes of a camera into sorted passes and draws them. `AddRenderer` and
 * `AddObject` make one object for each usable material slot and one record for each pass to draw,
 * kept apart as opaque and transparent. `SortPasses` orders both lists, and `DrawPasses` walks
 * them, setting a pass only when it differs and leaving the meshes to `m_Batcher`. Renderables are
 * woven in by queue through `m_NextRenderable`, which only moves forward during a `Render`.
 */
#include "engine/render/loop/RenderLoop.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/Log.h"
#include "base/math/Scalar.h"
#include "base/memory/FrameVector.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/texture/RenderBufferManager.h"
#include "engine/mesh/Mesh.h"
#include "engine/render/camera/Camera.h"
#include "engine/render/effects/Skybox.h"
#include "engine/render/lights/LightmapSettings.h"
#include "engine/render/lights/RenderSettings.h"
#include "engine/render/loop/SortKey.h"
#include "engine/render/renderers/BaseRenderer.h"
#include "engine/settings/QualitySettings.h"

namespace vexil {
namespace {

using ShaderLang::LightMode;

// Every option the pass requires must be enabled. After that the light mode decides: an object
// with a lightmap draws the `kAlways` passes and those of the one lightmap mode that fits the
// device, never the `kVertex` ones.
bool ShouldRenderPass(const ShaderLang::Pass& pass, uint32_t enabledOptions, bool hasLightmap) {
    if (pass.GetRequiredOptions() & ~enabledOptions) return false;
    switch (pass.GetLightMode()) {
        case LightMode::kAlways: return true;
        case LightMode::kVertex: return !hasLightmap;
        case LightMode::kVertexLM: return hasLightmap && !gGraphicsCaps.hasRGBMLightmaps;
        case LightMode::kVertexLMRGBM: return hasLightmap && gGraphicsCaps.hasRGBMLightmaps;
        default: return false;
    }
}

/// Whether several of its materials are drawn over one part of its mesh.
bool HasFurtherMaterials(BaseRenderer& renderer) {
    const int count = renderer.GetMaterialCount();
    // The mesh is fetched only if there is more than one material. Three materials on two
    // sub-meshes give true.
    const Mesh* mesh = count > 1 ? renderer.GetMeshUsedForRendering() : nullptr;
    return mesh && static_cast<size_t>(count) > mesh->GetSubMeshCount();
}

/// Once for the opaque queues and once for the transparent ones, which the pre-pass path too would draw forward.
void ReportMissingPath(RenderingPath path) {
    constexpr const char* kNoForward = "Forward rendering loop should never happen on this platform!";
    LogError(path == RenderingPath::kPrePass ? "Pre-pass rendering loop should never happen on this platform!"
                                             : kNoForward);
    LogError(kNoForward);
}

}  // namespace

// Compares what `SetupPass` reads from an object, apart from the property block, which
// `DrawPasses` checks itself. Anything new that `SetupPass` depends on must be compared here too,
// or objects would be drawn with the state of the one before.
bool RenderLoop::RenderObject::HasSameSetup(const RenderObject& other) const {
    return material == other.material && subShaderIndex == other.subShaderIndex &&
           lightmapIndex == other.lightmapIndex && lightmapST == other.lightmapST && lights.HasSameLights(other.lights);
}

void RenderLoop::Render(const Camera& camera, std::span<VisibleNode* const> visible, const Options& options) {
    const bool drawsScene = options.path == RenderingPath::kVertexLit;
    if (!drawsScene) ReportMissingPath(options.path);

    m_Camera = &camera;
    m_Objects.clear();
    m_Opaque.clear();
    m_Transparent.clear();
    m_EnabledOptions =
        GetQualitySettings().GetCurrent().softVegetation ? uint32_t{ShaderLang::kPassOptionSoftVegetation} : 0;
    const Vector3f eye = camera.GetPosition();
    for (VisibleNode* node : visible) {
        // For a path other than vertex lit nothing is added, so the steps below run on empty
        // lists.
        if (drawsScene && node->sceneNode) AddRenderer(eye, *node);
    }
    SortPasses(m_Opaque, /*isTransparent=*/false);
    SortPasses(m_Transparent, /*isTransparent=*/true);

    const RenderManager::Renderables& renderables = GetRenderManager().GetRenderables();
    // Starting at the end turns every later `DrawRenderables` into a no-op.
    m_NextRenderable = drawsScene && !options.skipRenderables ? renderables.begin() : renderables.end();
    // Must come before any drawing: the batcher reads this matrix back from the device to move
    // vertices to camera space.
    GetGfxDevice().SetViewMatrix(camera.GetWorldToCameraMatrix());
    GetRenderSettings().ApplyAmbient();
    DrawPasses(m_Opaque);
    // Catches renderables in opaque queues behind the last opaque object, so that they still come
    // before the skybox.
    DrawRenderables(kLastOpaqueQueue);
    if (options.skybox) Skybox::RenderSkybox(*options.skybox, camera);
    DrawPasses(m_Transparent);
    DrawRenderables(kRenderQueueEnd - 1);
}

void RenderLoop::AddTemporaryTexture(RenderTexture& texture) {
    m_TemporaryTextures.emplace_back(&texture);
}

void RenderLoop::ReleaseTemporaryTextures() {
    for (const PPtr<RenderTexture> texture : m_TemporaryTextures)
        GetRenderBufferManager().ReleaseTempBuffer(texture.GetIfLoaded());
    m_TemporaryTextures.clear();
}

void RenderLoop::AddRenderer(const Vector3f& eye, VisibleNode& node) {
    BaseRenderer& renderer = node.sceneNode->renderer;
    if (node.isStale) renderer.GetTransformInfo(node);  // A script has moved it since the cull.

    const Vector3f& centre = node.sceneNode->bounds.m_Center;
    // An orthographic camera sorts by depth along its view, negated because it looks down the
    // negative z axis. Otherwise the squared distance to the eye will do, as it gives the same
    // order as the distance.
    const float distance = m_Camera->GetSettings().orthographic
                               ? -m_Camera->GetWorldToCameraMatrix().MultiplyPoint3(centre).z
                               : SqrMagnitude(centre - eye);
    // A distance that is not a number has no place in an order, so it counts as 0.
    for (int slot = 0; slot < renderer.GetMaterialCount(); ++slot)
        AddObject(node, slot, std::isnan(distance) ? 0 : distance);
}

void RenderLoop::AddObject(const VisibleNode& node, int slot, float distance) {
    BaseRenderer& renderer = node.sceneNode->renderer;
    Material& material = Material::OrDefault(renderer.GetMaterial(slot).Dereference());
    const bool hasLightmap = GetLightmapSettings().GetLightmapTexturePair(renderer.GetLightmapIndex()).lightmap != 0;

    const ShaderLang::IntShader& shader = material.GetShader().GetParsedShader();
    const std::optional<int> subShaderIndex =
        shader.GetSubShaderIndex(hasLightmap ? ShaderLang::kPathLightmapped : ShaderLang::kPathVertexLit);
    // A shader without a suitable sub-shader leaves this slot undrawn.
    if (!subShaderIndex) return;

    const auto passes = shader.GetSubShaders()[*subShaderIndex].GetPasses();
    const auto isDrawn = [&](const auto& pass) { return ShouldRenderPass(*pass, m_EnabledOptions, hasLightmap); };
    const auto needsPlace = [&](const auto& pass) { return isDrawn(pass) && !pass->OnlyHides(); };
    const int batch = renderer.GetStaticBatchIndex();
    // The loop below reuses this record for every pass, changing only a few fields. `objectIndex`
    // names the object that is added at the end of this method, so nothing else may be added to
    // `m_Objects` before then. Outside a static batch, two passes that do more than hide are
    // enough to make the object draw alone: merged vertices are transformed on the CPU and could
    // get slightly different depths. A static batch keeps its vertices as they are.
    PassRecord record{.queue = material.GetRenderQueue(),
                      .isLaterPass = false,
                      .staticBatchIndex = batch,
                      .slot = batch == 0 ? slot : 0,
                      .material = material.GetInstanceID(),
                      .passIndex = 0,
                      .distance = distance,
                      .objectIndex = static_cast<uint32_t>(m_Objects.size()),
                      .mustDrawAlone = batch == 0 && (std::ranges::count_if(passes, needsPlace) > 1 ||
                                                      HasFurtherMaterials(renderer))};
    bool isLit = false;
    for (; record.passIndex < std::ssize(passes); ++record.passIndex) {
        const ShaderLang::Pass& pass = *passes[record.passIndex];
        if (!isDrawn(&pass)) continue;
        record.distance = pass.OnlyHides() ? kInfinity : distance;
        (record.queue <= kLastOpaqueQueue ? m_Opaque : m_Transparent).push_back(record);
        // Set after the push, so it is false just for the first pass that is drawn, even if
        // earlier ones were skipped.
        record.isLaterPass = true;
        isLit = isLit || pass.UsesLights();
    }

    const LightManager& lights = GetRenderSettings().GetLightManager();
    // Lights are looked up only if a drawn pass uses them.
    m_Objects.push_back({&node, &renderer, &material, *subShaderIndex, renderer.GetSubsetIndex(slot),
                         renderer.GetLightmapIndex(), renderer.GetLightmapST(),
                         isLit ? lights.FindVertexLightsForObject(node, hasLightmap) : VertexLights()});
}

void RenderLoop::SortPasses(std::vector<PassRecord>& records, bool isTransparent) {
    // Each field of the order takes its bits in one wide number, so that a comparison is cheap.
    struct Keyed {
        SortKey::Bits key;
        uint32_t index;
    };
    FrameVector<Keyed> order;
    order.reserve(records.size());
    for (const PassRecord& record : records) {
        // The fields appended first weigh the most. Transparent passes put distance right after
        // the queue, negated so that the farthest comes first: -100 sorts before -4. Opaque ones
        // put it last, so it only orders passes that agree on batch, slot, material and pass, and
        // the first passes of all objects in a queue precede the later ones.
        SortKey key;
        key.Append(record.queue, 16);
        if (isTransparent) key.Append(-record.distance);
        key.Append(record.isLaterPass);
        key.Append(record.staticBatchIndex, 24);
        key.Append(record.slot, 15);
        key.Append(record.material, 32);
        key.Append(record.passIndex, 8);
        if (!isTransparent) key.Append(record.distance);
        order.push_back({key.Get(), static_cast<uint32_t>(order.size())});
    }
    // The sort is not stable by itself. Comparing the original positions on a tie keeps equal
    // records in the order they were added, so they don't swap from frame to frame.
    std::ranges::sort(
        order, [](const Keyed& a, const Keyed& b) { return a.key != b.key ? a.key < b.key : a.index < b.index; });

    // The copy is needed because writing in place would overwrite records that are still to be
    // read.
    const FrameVector<PassRecord> unsorted(records.begin(), records.end());
    for (size_t i = 0; i < records.size(); ++i) records[i] = unsorted[order[i].index];
}

void RenderLoop::DrawPasses(std::span<const PassRecord> records) {
    const PassRecord* setUp = nullptr;  // The record whose pass the device holds, if others may share it.
    const ChannelAssigns* bindings = nullptr;
    std::optional<int> queue;

    for (const PassRecord& record : records) {
        // `queue` starts empty, so the first record always enters here. Renderables of a queue are
        // thus drawn before the objects of the same queue.
        if (std::exchange(queue, record.queue) != record.queue) {
            m_Batcher.Flush();
            DrawRenderables(record.queue);
            // A renderable may have changed the device's state, so the next record has to set its
            // pass again.
            setUp = nullptr;
        }
        const RenderObject& object = m_Objects[record.objectIndex];
        const bool hasOwnProperties = object.renderer->GetPropertyBlock() != nullptr;
        const bool continuesRun = setUp && !hasOwnProperties && !record.mustDrawAlone &&
                                  setUp->passIndex == record.passIndex &&
                                  m_Objects[setUp->objectIndex].HasSameSetup(object);
        if (!continuesRun) {
            // The waiting meshes belong to the old pass and must be drawn before it is replaced.
            m_Batcher.Flush();
            bindings = SetupPass(object, record.passIndex);
            // A record with its own properties or one that must be drawn alone is never offered
            // for sharing, so the next record starts afresh even if it looks the same.
            setUp = hasOwnProperties || record.mustDrawAlone ? nullptr : &record;
        }
        // Null bindings mean that the pass cannot be used; records that continue the run are then
        // skipped as well.
        if (bindings) m_Batcher.Add(*object.renderer, object.subMeshIndex, *bindings, *object.node);
    }
    // The last run has no successor to flush it. The world matrix is reset afterwards, so that
    // what follows does not inherit an object's placement.
    m_Batcher.Flush();
    GetGfxDevice().SetWorldMatrix(Matrix4x4f::kIdentity);
}

const ChannelAssigns* RenderLoop::SetupPass(const RenderObject& object, int passIndex) {
    // The lightmap and its placement reach the texture stages through built-in properties, not through the material.
    GetLightmapSettings().SetupLightmaps(object.lightmapIndex, object.lightmapST);
    object.lights.SetupVertexLights();
    return object.material->SetPassWithShader(passIndex, object.material->GetShader(), object.subShaderIndex,
                                              object.renderer->GetPropertyBlock());
}

void RenderLoop::DrawRenderables(int lastQueue) {
    const auto end = GetRenderManager().GetRenderables().end();
    // Relies on the renderables being in ascending queue order. With queues 5, 10 and 20, a call
    // with 10 draws the first two, and a later one with 20 draws only the third.
    for (; m_NextRenderable != end && m_NextRenderable->first <= lastQueue; ++m_NextRenderable) {
        m_NextRenderable->second->RenderRenderable(*m_Camera);
    }
}

}  // namespace vexil
