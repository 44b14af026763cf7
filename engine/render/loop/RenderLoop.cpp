#include "engine/render/loop/RenderLoop.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/Log.h"
#include "base/memory/FrameVector.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/texture/RenderBufferManager.h"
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

/// Once for the opaque queues and once for the transparent ones, which the pre-pass path too would draw forward.
void ReportMissingPath(RenderingPath path) {
    constexpr const char* kNoForward = "Forward rendering loop should never happen on this platform!";
    LogError(path == RenderingPath::kPrePass ? "Pre-pass rendering loop should never happen on this platform!"
                                             : kNoForward);
    LogError(kNoForward);
}

}  // namespace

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
        if (drawsScene && node->sceneNode) AddRenderer(eye, *node);
    }
    SortPasses(m_Opaque, /*isTransparent=*/false);
    SortPasses(m_Transparent, /*isTransparent=*/true);

    const RenderManager::Renderables& renderables = GetRenderManager().GetRenderables();
    m_NextRenderable = drawsScene && !options.skipRenderables ? renderables.begin() : renderables.end();
    GetGfxDevice().SetViewMatrix(camera.GetWorldToCameraMatrix());
    GetRenderSettings().ApplyAmbient();
    DrawPasses(m_Opaque);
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
    const float distance = m_Camera->GetSettings().orthographic
                               ? -m_Camera->GetWorldToCameraMatrix().MultiplyPoint3(centre).z
                               : SqrMagnitude(centre - eye);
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
    if (!subShaderIndex) return;

    const auto passes = shader.GetSubShaders()[*subShaderIndex].GetPasses();
    const auto isDrawn = [&](const auto& pass) { return ShouldRenderPass(*pass, m_EnabledOptions, hasLightmap); };
    const auto first = std::ranges::find_if(passes, isDrawn);
    const auto onlyHides = [&](const auto& pass) { return &pass != &*first && !pass->DrawsColor(); };
    const auto isInOrder = [&](const auto& pass) { return isDrawn(pass) && !onlyHides(pass); };
    const int batch = renderer.GetStaticBatchIndex();
    PassRecord record{.queue = material.GetRenderQueue(),
                      .isLaterPass = false,
                      .staticBatchIndex = batch,
                      .slot = batch == 0 ? slot : 0,
                      .material = material.GetInstanceID(),
                      .passIndex = 0,
                      .distance = distance,
                      .objectIndex = static_cast<uint32_t>(m_Objects.size()),
                      .onlyHides = false,
                      .mustDrawAlone = batch == 0 && std::ranges::count_if(passes, isInOrder) > 1};
    bool isLit = false;
    for (; record.passIndex < std::ssize(passes); ++record.passIndex) {
        if (!isDrawn(passes[record.passIndex])) continue;
        record.onlyHides = onlyHides(passes[record.passIndex]);
        (record.queue <= kLastOpaqueQueue ? m_Opaque : m_Transparent).push_back(record);
        record.isLaterPass = true;
        isLit = isLit || passes[record.passIndex]->UsesLights();
    }

    const LightManager& lights = GetRenderSettings().GetLightManager();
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
    std::ranges::sort(
        order, [](const Keyed& a, const Keyed& b) { return a.key != b.key ? a.key < b.key : a.index < b.index; });

    const FrameVector<PassRecord> unsorted(records.begin(), records.end());
    for (size_t i = 0; i < records.size(); ++i) records[i] = unsorted[order[i].index];
}

void RenderLoop::DrawPasses(std::span<const PassRecord> records) {
    const Matrix4x4f& view = m_Camera->GetWorldToCameraMatrix();
    const Vector3f forward = {-view.Get(2, 0), -view.Get(2, 1), -view.Get(2, 2)};
    const auto getDepth = [&](const PassRecord& record, float side) {
        const AABB& bounds = m_Objects[record.objectIndex].node->sceneNode->bounds;
        return Dot(forward, bounds.m_Center) + side * Dot(Abs(forward), bounds.m_Extent);
    };
    std::optional<int> queue;
    m_SetUp = nullptr;
    for (const PassRecord& record : records) {
        if (std::exchange(queue, record.queue) != record.queue) {
            FinishHiding();
            DrawRenderables(record.queue);
            m_SetUp = nullptr;
        }
        if (record.onlyHides) {
            m_Hiding.push_back(&record);
            m_HidingFrom = std::min(m_HidingFrom, getDepth(record, -1));
            continue;
        }
        const bool reachesBehind = record.isLaterPass || getDepth(record, 1) > m_HidingFrom;
        if (reachesBehind && !ContinuesRun(record)) FinishHiding();
        DrawPass(record);
    }
    FinishHiding();
    GetGfxDevice().SetWorldMatrix(Matrix4x4f::kIdentity);
}

bool RenderLoop::ContinuesRun(const PassRecord& record) const {
    const RenderObject& object = m_Objects[record.objectIndex];
    return m_SetUp && !object.renderer->GetPropertyBlock() && !record.mustDrawAlone &&
           m_SetUp->passIndex == record.passIndex && m_Objects[m_SetUp->objectIndex].HasSameSetup(object);
}

void RenderLoop::DrawPass(const PassRecord& record) {
    const RenderObject& object = m_Objects[record.objectIndex];
    if (!ContinuesRun(record)) {
        m_Batcher.Flush();
        m_Bindings = SetupPass(object, record.passIndex);
        m_SetUp = object.renderer->GetPropertyBlock() ? nullptr : &record;
    }
    if (m_Bindings) m_Batcher.Add(*object.renderer, object.subMeshIndex, *m_Bindings, *object.node);
}

void RenderLoop::FinishHiding() {
    std::ranges::sort(m_Hiding, {}, &PassRecord::material);
    for (const PassRecord* record : m_Hiding) DrawPass(*record);
    m_Batcher.Flush();
    m_Hiding.clear();
    m_HidingFrom = kInfinity;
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
    for (; m_NextRenderable != end && m_NextRenderable->first <= lastQueue; ++m_NextRenderable) {
        m_NextRenderable->second->RenderRenderable(*m_Camera);
    }
}

}  // namespace vexil
