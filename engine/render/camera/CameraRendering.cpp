/*
 * Takes a camera through a frame in two steps. Culling leaves a list of visible nodes in the
 * culler, and rendering selects the target, publishes matrices and shader values, clears, draws
 * that list and empties it, so each render needs a cull of its own. Scripts run in between and may
 * destroy the camera, which is why its members are used after a message only if a PPtr to it still
 * resolves. Intermediate renderers last until EndRender.
 */
#include "base/Clock.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/shader/Shader.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "engine/graphics/texture/RenderTexture.h"
#include "engine/render/camera/Camera.h"
#include "engine/render/camera/RenderLayer.h"
#include "engine/render/camera/RenderManager.h"
#include "engine/render/camera/Viewport.h"
#include "engine/render/culling/Culler.h"
#include "engine/render/loop/RenderLoop.h"
#include "engine/render/loop/ReplacementRendering.h"
#include "engine/render/renderers/BaseRenderer.h"
#include "engine/scene/Transform.h"
#include "engine/scene/messages/Messages.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

/// False if a script destroyed the camera.
bool Notify(Camera& camera, const MessageIdentifier& message) {
    const PPtr<Camera> reference = &camera;
    camera.SendMessageToGameObject(message);
    return reference.GetIfLoaded();
}

void PublishTime(ShaderLang::BuiltinShaderParamValues& values) {
    const auto t = static_cast<float>(GetTimeManager().GetTime());
    values.SetVector("_Time", {t / 20, t, 2 * t, 3 * t});
    values.SetVector("_SinTime", {std::sin(t / 8), std::sin(t / 4), std::sin(t / 2), std::sin(t)});
    values.SetVector("_CosTime", {std::cos(t / 8), std::cos(t / 4), std::cos(t / 2), std::cos(t)});
    values.SetVector("_PiTime",
                     {std::fmod(t, kPi), std::fmod(2 * t, kPi), std::fmod(3 * t, kPi), std::fmod(4 * t, kPi)});
}

void PublishClipPlanes(ShaderLang::BuiltinShaderParamValues& values, float nearClip, float farClip) {
    const double ratio = double{farClip} / nearClip;
    values.SetVector("_ProjectionParams", {1, nearClip, farClip, 1 / farClip});
    // Planes at 0.3 and 1000 give a ratio of about 3333.3. With the first two components as x and
    // y, 1 / (x * depth + y) turns a depth of 0 into 0.0003, which is near over far, and a depth
    // of 1 into 1.
    values.SetVector("_ZBufferParams",
                     {static_cast<float>(1 - ratio), static_cast<float>(ratio),
                      static_cast<float>((1 - ratio) / farClip), static_cast<float>(ratio / farClip)});
}

}  // namespace

// The view is taken after "OnPreCull", in which a script may move the camera.
void Camera::Cull() {
    if (BeginCull(false)) CullScene({GetPosition(), GetWorldToClipMatrix()});
}

void Camera::CullWithParameters(const CullView& view) {
    if (BeginCull(view.evenIfDisabled)) CullScene(view);
}

bool Camera::BeginCull(bool evenIfDisabled) {
    if (m_Culler->IsCulling()) return true;  // It will refuse, and must keep its list.
    // Emptied before the tests, so that a cull that does not go ahead leaves Render nothing to
    // draw instead of an earlier list.
    m_Culler->Clear();
    const RenderingInProgress rendering;
    // The order matters: whether the camera is enabled is asked after the message, because the
    // script may change it, and a destroyed camera ends the chain before its members are touched.
    return IsValidToRender() && Notify(*this, messages::kOnPreCull) && (evenIfDisabled || IsAddedToManager());
}

void Camera::CullScene(const CullView& view) {
    const std::shared_ptr<Culler> culler = m_Culler;
    culler->Cull({view.position, view.worldToClip, GetCullingMask(), GetLayerCullOffsets(), view.usePVS,
                  m_IntermediateRenderers});
}

void Camera::AddIntermediateRenderer(std::unique_ptr<BaseRenderer> renderer) {
    // Has to happen before CullScene hands the list to the culler, so "OnPreCull" is the last
    // chance in a frame.
    m_IntermediateRenderers.push_back(std::move(renderer));
}

void Camera::Render(uint32_t flags) {
    if (!IsValidToRender()) return EndRender();
    const RenderingInProgress rendering;
    BeginRender();
    // Comes before SetupRender, whose SelectTarget asks the filters for their first target.
    if (flags & kRenderSetsTarget) m_ImageFilters.Prepare();
    SetupRender(flags);

    // Decided once, so that PreRender and Render of the layers stay paired even if "OnPreRender"
    // changes the shader. DrawScene looks the shader up anew and does follow that change.
    const bool withLayers = !m_ReplacementShader.Dereference();
    for (auto layer = m_RenderLayers.rbegin(); withLayers && layer != m_RenderLayers.rend(); ++layer)
        (*layer)->PreRender();

    // A destroyed camera leaves without EndRender, which would touch its freed members.
    if (!Notify(*this, messages::kOnPreRender)) return;
    DrawScene(m_ReplacementShader.Dereference(), m_ReplacementTag);
    if (!Notify(*this, messages::kOnPostRender)) return;

    const auto goesOn = [&] { return GetEnabled() || (flags & kRenderEvenIfDisabled); };
    if (goesOn() && !RenderAfterScene(withLayers)) return;

    // With the first target released, SelectTarget goes back to the camera's own target, so the
    // GUI layer is drawn over the filtered picture and not into the filters' input.
    m_ImageFilters.ReleaseFirstTarget();
    if (flags & kRenderSetsTarget) SelectTarget();
    auto* guiLayer = static_cast<RenderLayer*>(GetGameObject()->FindComponentOfClass(ClassID::kGUILayer));
    if (goesOn() && guiLayer) guiLayer->Render();
    EndRender();
}

void Camera::RenderWithShader(Shader& shader, std::string_view tag, uint32_t flags) {
    if (IsValidToRender()) {
        const RenderingInProgress rendering;
        BeginRender();
        SetupRender(flags);
        DrawScene(&shader, tag);
    }
    EndRender();
}

void Camera::BeginRender() {
    const Vector3f position = GetPosition();
    // A move from x = 2 to x = 3 at an inverse delta time of 50 gives 50 units per second. A
    // second render from the same place gives 0.
    m_Velocity = (position - std::exchange(m_LastPosition, position)) * GetTimeManager().GetInverseDeltaTime();
    GetRenderManager().SetCurrentCamera(this);
}

void Camera::EndRender() {
    m_IntermediateRenderers.clear();
    m_RenderLoop->ReleaseTemporaryTextures();
}

void Camera::SetupRender(uint32_t flags) {
    if (flags & kRenderSetsTarget) SelectTarget();
    GetGfxDevice().SetProjectionMatrix(GetProjectionMatrix());
    GetGfxDevice().SetViewMatrix(GetWorldToCameraMatrix());
    SetupShaderParameters();
}

void Camera::SelectTarget() const {
    RenderTexture* filtered = NeedsScreenGrabForFilters() ? nullptr : m_ImageFilters.GetFirstTarget();
    RenderTexture::SetActive(filtered ? filtered : GetTargetTexture(), RenderTexture::Viewport::kKeep);
    // Follows SetActive because the rectangle is mirrored for the target that is current.
    SetViewportFromRect(GetRenderTargetRect());
}

void Camera::SetupShaderParameters() const {
    static const FastPropertyName kReflection("_Reflection");
    ShaderLang::BuiltinShaderParamValues& values = ShaderLang::GetBuiltinParams();
    PublishTime(values);
    PublishClipPlanes(values, m_Settings.nearClip, m_Settings.farClip);
    const Rectf rect = GetScreenViewportRect();
    values.SetVector("_ScreenParams", {rect.width, rect.height, 1 + 1 / rect.width, 1 + 1 / rect.height});

    const Transform& transform = *FindComponent<Transform>();
    Matrix4x4f pose = transform.GetWorldTRMatrix();
    const Vector3f position = pose.GetPosition();
    values.SetVector("_WorldSpaceCameraPos", {position.x, position.y, position.z, 0});
    // The plain pose, without the z flip of GetCameraToWorldMatrix. It is published before the
    // reflection matrix below, which alters `pose` in place.
    values.SetMatrix("_CameraToWorld", pose);
    values.SetMatrix("_WorldToCamera", transform.GetInverseWorldTRMatrix());
    ShaderLang::GetShaderGlobals().properties.SetMatrix(kReflection,
                                                        pose.SetPosition(Vector3f::kZero).Scale({1, -1, 1}));
}

void Camera::DrawScene(Shader* replacement, std::string_view tag) {
    // If a camera set to kSkybox gets null here, for a replacement shader or for want of a
    // material, ClearTarget fills in the background colour instead.
    Material* skybox = !replacement && m_Settings.clearFlags == ClearFlags::kSkybox ? GetSkyboxMaterial() : nullptr;
    ClearTarget(skybox != nullptr);
    if (replacement) {
        RenderWithReplacementShader(*this, m_Culler->GetVisibleNodes(), *replacement, tag);
    } else {
        m_RenderLoop->Render(*this, m_Culler->GetVisibleNodes(), {skybox, GetRenderingPath()});
    }
    m_Culler->Clear();
    GetGfxDevice().SetWorldTransformFlags(NormalizationMode::kNone, false);
}

void Camera::ClearTarget(bool hasSkybox) const {
    if (m_Settings.clearFlags == ClearFlags::kNothing) return;
    const bool keepsColor = hasSkybox || m_Settings.clearFlags == ClearFlags::kDepthOnly;

    GfxDevice& device = GetGfxDevice();
    const double start = TimeSinceLaunch();
    // Confines the clear to the camera's rectangle, so that cameras sharing a target do not wipe
    // each other's part.
    device.SetScissorEnabled(true);
    device.SetScissorRect(OrientScreenRect(RoundRect(GetRenderTargetRect())));
    device.Clear(keepsColor ? kClearDepth | kClearStencil : kClearAll, m_Settings.backgroundColor);
    device.SetScissorEnabled(false);
    device.GetFrameStats().clearSeconds += TimeSinceLaunch() - start;
}

bool Camera::RenderAfterScene(bool withLayers) {
    const PPtr<Camera> self = this;
    if (withLayers) {
        for (const PPtr<RenderLayer> layer : m_RenderLayers) layer->Render();
        GetRenderManager().InvokeOnRenderObjectCallbacks();
        if (!self.GetIfLoaded()) return false;
    }
    RenderTexture* filtered = m_ImageFilters.GetFirstTarget();
    if (filtered && NeedsScreenGrabForFilters()) filtered->GrabPixels(RoundRect(GetPhysicalViewportRect()));
    m_ImageFilters.DoRender(GetTargetTexture());
    return self.GetIfLoaded();
}

// A camera that leaves the colour alone draws over what is already on the target, and its filters
// have to read both together. Drawn straight into the filters' texture, the picture would lack
// what lies beneath.
bool Camera::NeedsScreenGrabForFilters() const {
    const bool clearsColor =
        m_Settings.clearFlags == ClearFlags::kSkybox || m_Settings.clearFlags == ClearFlags::kSolidColor;
    return !clearsColor;
}

void Camera::AddRenderLayer(RenderLayer& layer) {
    m_RenderLayers.emplace_back(&layer);
}

void Camera::RemoveRenderLayer(RenderLayer& layer) {
    // AddRenderLayer does not look for duplicates; this drops every entry of the layer at once.
    std::erase(m_RenderLayers, &layer);
}

}  // namespace vexil
