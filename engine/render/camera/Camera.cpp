/*
 * Turns a camera's stored settings into what drawing and scripts ask for. The target's size and
 * the viewport fractions give a pixel rectangle, its shape gives the aspect, and the aspect, lens
 * settings and transform give the matrices. These are built on first use and kept in `m_Matrices`,
 * so a change to any of their inputs has to be followed by InvalidateMatrices, directly or through
 * ResetAspect. The point conversions work from the same rectangle and matrices.
 */
#include "engine/render/camera/Camera.h"

#include "engine/graphics/material/Material.h"
#include "engine/graphics/texture/RenderTexture.h"
#include "engine/object/DefineTransfer.h"
#include "engine/render/camera/RenderManager.h"
#include "engine/render/camera/Viewport.h"
#include "engine/render/culling/Culler.h"
#include "engine/render/effects/Skybox.h"
#include "engine/render/lights/RenderSettings.h"
#include "engine/render/loop/RenderLoop.h"
#include "engine/render/renderers/BaseRenderer.h"
#include "engine/scene/Transform.h"
#include "engine/scene/lifetime/DoomedBehaviours.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"

namespace vexil {
namespace {

constexpr float kMinClipDistance = 0.01f;
constexpr int32_t kLastRenderingPath = 2;

/// Cameras in data files may have GL's clear mask in place of the flags.
Camera::ClearFlags FromGLClearMask(uint32_t mask) {
    // The values of GL_DEPTH_BUFFER_BIT and GL_COLOR_BUFFER_BIT. A mask with a further bit, such
    // as 0x4400 with the stencil, falls to the default.
    constexpr uint32_t kDepthBit = 0x100, kColorBit = 0x4000;
    switch (mask) {
        case 0: return Camera::ClearFlags::kNothing;
        case kDepthBit: return Camera::ClearFlags::kDepthOnly;
        case kColorBit:
        case kColorBit | kDepthBit: return Camera::ClearFlags::kSolidColor;
        default: return Camera::ClearFlags::kSkybox;
    }
}

// WorldToScreenPoint and ScreenToWorldPoint both go through this, so they agree on the rectangle's
// edges and one undoes the other.
Rectf SnapToPixels(const Rectf& rect) {
    const auto [x, y, width, height] = RoundRect(rect);
    return {static_cast<float>(x), static_cast<float>(y), static_cast<float>(width), static_cast<float>(height)};
}

const Skybox* FindEnabledSkybox(const Camera& camera) {
    const Skybox* skybox = camera.FindComponent<Skybox>();
    return skybox && skybox->GetEnabled() ? skybox : nullptr;
}

}  // namespace

Camera::Camera() : m_Culler(std::make_shared<Culler>()), m_RenderLoop(std::make_unique<RenderLoop>()) {}

Camera::~Camera() {
    if (RenderManager* manager = FindRenderManager()) manager->RemoveCamera(*this);
}

template <class Pass>
void Camera::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(2);
    transfer.Transfer(m_Settings.clearFlags, "m_ClearFlags", kMetaSimple);
    transfer.Transfer(m_Settings.backgroundColor, "m_BackGroundColor", kMetaSimple);
    transfer.Transfer(m_Settings.viewport, "m_NormalizedViewPortRect");
    transfer.Transfer(m_Settings.nearClip, "near clip plane");
    transfer.Transfer(m_Settings.farClip, "far clip plane");
    transfer.Transfer(m_Settings.fieldOfView, "field of view", kMetaSimple);
    transfer.Transfer(m_Settings.orthographic, "orthographic");
    transfer.Align();
    transfer.Transfer(m_Settings.orthographicSize, "orthographic size");
    transfer.Transfer(m_Settings.depth, "m_Depth");
    transfer.Transfer(m_Settings.cullingMask, "m_CullingMask");
    transfer.Transfer(m_Settings.renderingPath, "m_RenderingPath");
    transfer.Transfer(m_Settings.targetTexture, "m_TargetTexture");
}
VEXIL_DEFINE_TRANSFER(Camera)

void Camera::InitializeClass() {
    RegisterMessageMethod<Camera, &Camera::InvalidateMatrices>(messages::kOnTransformChanged);
}

void Camera::Reset() {
    m_Settings = {.cullingMask = m_Settings.cullingMask};
    m_Aspect = 1;
    InvalidateMatrices();
}

void Camera::CheckConsistency() {
    m_Settings.renderingPath = std::clamp(m_Settings.renderingPath, -1, kLastRenderingPath);
    // Near is settled first because far is measured from it: a perspective camera with both at 0
    // ends with 0.01 and 0.02. An orthographic one may keep a near plane at or behind the eye.
    if (!m_Settings.orthographic) m_Settings.nearClip = std::max(m_Settings.nearClip, kMinClipDistance);
    m_Settings.farClip = std::max(m_Settings.farClip, m_Settings.nearClip + kMinClipDistance);
}

void Camera::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    if (!IsLoadedFromFile(mode) && IsAddedToManager()) GetRenderManager().AddCamera(*this);
    ResetAspect();
    UpgradeLegacyClearFlags();
}

void Camera::UpgradeLegacyClearFlags() {
    ClearFlags& flags = m_Settings.clearFlags;
    // Flags from 1 to 4 stay. The legacy masks 0, 0x100, 0x4000 and 0x4100 all lie outside that
    // range, so none is ambiguous, and a second call changes nothing.
    if (flags >= ClearFlags::kSkybox && flags <= ClearFlags::kNothing) return;
    const bool showsSky =
        FindEnabledSkybox(*this) && GetRenderSettings().GetSkyboxMaterial() && !m_Settings.orthographic;
    flags = showsSky ? ClearFlags::kSkybox : FromGLClearMask(static_cast<uint32_t>(flags));
}

void Camera::AddToManager() {
    GetRenderManager().AddCamera(*this);
    ResetAspect();
    // BeginRender measures the velocity from here, so a camera that moved while it was off does
    // not start with a leap.
    m_LastPosition = GetPosition();
    m_Velocity = Vector3f::kZero;
}

void Camera::RemoveFromManager() {
    // The culler is handed the intermediate renderers, so it lets go of its results before they
    // are destroyed.
    m_Culler->Flush();
    m_IntermediateRenderers.clear();
    if (RenderManager* manager = FindRenderManager()) manager->RemoveCamera(*this);
}

void Camera::SetSettings(const Settings& settings) {
    m_Settings = settings;
    AwakeAfterLoad(AwakeMode::kDefault);
}

void Camera::SetFieldOfView(float degrees) {
    m_Settings.fieldOfView = degrees;
    InvalidateMatrices();
}

std::array<float, kLayerCount> Camera::GetLayerCullOffsets() const {
    std::array<float, kLayerCount> offsets = m_LayerCullDistances;
    for (float& offset : offsets) {
        // With the far plane at 1000, a distance of 200 becomes -800. Zero stays zero, which
        // stands for the far plane itself.
        if (offset != 0) offset -= m_Settings.farClip;
    }
    return offsets;
}

RenderTexture* Camera::GetTargetTexture() const {
    return m_Settings.targetTexture.Dereference();
}

void Camera::SetReplacementShader(Shader* shader, std::string_view tag) {
    m_ReplacementShader = shader;
    m_ReplacementTag = tag;
}

Material* Camera::GetSkyboxMaterial() const {
    const Skybox* skybox = FindEnabledSkybox(*this);
    return skybox && skybox->GetMaterial() ? skybox->GetMaterial() : GetRenderSettings().GetSkyboxMaterial();
}

// The reference points into the cache and is good only until the next InvalidateMatrices; copy the
// matrix to keep it longer.
const Camera::Matrices& Camera::GetMatrices() const {
    if (!m_Matrices) {
        // The transform looks along +z and camera space along -z, hence the flip: a point 5 units
        // ahead gets z = -5. Standing on the left, it acts last.
        const Matrix4x4f view =
            Matrix4x4f().SetScale({1, 1, -1}) * FindComponent<Transform>()->GetInverseWorldTRMatrix();
        const Matrix4x4f projection = CalculateProjectionMatrix(m_Settings.nearClip);
        m_Matrices = {view, projection, projection * view};
    }
    return *m_Matrices;
}

Matrix4x4f Camera::GetCameraToWorldMatrix() const {
    // Inverts the view without a general inversion: flipping z undoes itself, so it only moves to
    // the other side, where it acts first.
    return FindComponent<Transform>()->GetWorldTRMatrix().Scale({1, 1, -1});
}

Matrix4x4f Camera::GetClipToWorldMatrix() const {
    Matrix4x4f inverse;
    InvertMatrix4x4_Full(GetWorldToClipMatrix(), inverse);
    return inverse;
}

Matrix4x4f Camera::CalculateProjectionMatrix(float nearClip) const {
    if (!m_Settings.orthographic) {
        return Matrix4x4f().SetPerspective(m_Settings.fieldOfView, m_Aspect, nearClip, m_Settings.farClip);
    }
    const float size = m_Settings.orthographicSize;
    return Matrix4x4f().SetOrtho(-size * m_Aspect, size * m_Aspect, -size, size, nearClip, m_Settings.farClip);
}

Vector3f Camera::GetPosition() const {
    return FindComponent<Transform>()->GetPosition();
}

Rectf Camera::GetScreenViewportRect() const {
    Rectf target = {0, 0, GetRenderManager().GetWindowRect().width, GetRenderManager().GetWindowRect().height};
    if (const RenderTexture* texture = GetTargetTexture()) {
        target = {0, 0, static_cast<float>(texture->GetDataWidth()), static_cast<float>(texture->GetDataHeight())};
    }
    const Rectf& viewport = m_Settings.viewport;
    Rectf rect = {viewport.x * target.width, viewport.y * target.height, viewport.width * target.width,
                  viewport.height * target.height};
    // Clipping also changes the aspect that ResetAspect takes: a viewport of {0.5, 0, 0.75, 1} on
    // 800 by 600 gives {400, 0, 600, 600}, cut to {400, 0, 400, 600}.
    rect.Clip(target);
    return rect;
}

Rectf Camera::GetPhysicalViewportRect() const {
    return MirrorScreenRect(GetScreenViewportRect());
}

Rectf Camera::GetRenderTargetRect() const {
    const RenderTexture* filtered = NeedsScreenGrabForFilters() ? nullptr : m_ImageFilters.GetFirstTarget();
    if (!filtered) return GetPhysicalViewportRect();
    return {0, 0, static_cast<float>(filtered->GetDataWidth()), static_cast<float>(filtered->GetDataHeight())};
}

void Camera::ResetAspect() {
    const Rectf rect = GetScreenViewportRect();
    m_Aspect = rect.width / rect.height;
    InvalidateMatrices();
}

// Each comparison is false for NaN, so a tested setting that is NaN fails. The least area applies
// to each side, not to their product, and a viewport that just touches the target's edge still
// counts as on it.
bool Camera::IsValidToRender() const {
    constexpr float kLeastArea = 1e-5f, kLeastExtent = 1e-6f;
    const Rectf& viewport = m_Settings.viewport;
    const bool hasArea = viewport.width > kLeastArea && viewport.height > kLeastArea;
    const bool isOnTarget = viewport.x <= 1 && viewport.GetXMax() >= 0 && viewport.y <= 1 && viewport.GetYMax() >= 0;
    const bool hasVolume = m_Settings.orthographic
                               ? std::abs(m_Settings.orthographicSize) >= kLeastExtent
                               : m_Settings.nearClip > 0 && std::abs(m_Settings.fieldOfView) >= kLeastExtent;
    return hasArea && isOnTarget && hasVolume && m_Settings.nearClip < m_Settings.farClip;
}

Vector3f Camera::WorldToScreenPoint(const Vector3f& world, bool* succeeded) const {
    Vector3f clip;
    const bool isProjected = GetWorldToClipMatrix().PerspectiveMultiplyPoint3(world, clip);
    if (succeeded) *succeeded = isProjected;
    if (!isProjected) return Vector3f::kZero;

    const Rectf rect = SnapToPixels(GetScreenViewportRect());
    // Clip x and y run from -1 to 1: on an 800 by 600 rectangle at the origin, clip (0.5, 0) lands
    // on (600, 300). The z is not the clip depth but the distance along the view axis, so it is
    // negative behind the eye.
    return {rect.x + (clip.x + 1) * rect.width / 2, rect.y + (clip.y + 1) * rect.height / 2,
            -GetWorldToCameraMatrix().MultiplyPoint3(world).z};
}

Vector3f Camera::ScreenToWorldPoint(const Vector3f& screen) const {
    const Rectf rect = SnapToPixels(GetScreenViewportRect());
    const Vector2f clip = {(screen.x - rect.x) * 2 / rect.width - 1, (screen.y - rect.y) * 2 / rect.height - 1};

    // The projection is symmetric, so it only scales x and y; a perspective one also divides them by the distance.
    const Matrix4x4f& projection = GetProjectionMatrix();
    const float spread = m_Settings.orthographic ? 1 : screen.z;
    // With a 60 degree view Get(1, 1) is about 1.732, so the top edge at distance 10 lies 5.77
    // units above the axis.
    const Vector3f inCamera = {clip.x / projection.Get(0, 0) * spread, clip.y / projection.Get(1, 1) * spread,
                               -screen.z};
    // An empty rectangle or a zero projection scale has divided by zero above; that is caught
    // here, before the matrix spreads it.
    return IsFinite(inCamera) ? GetCameraToWorldMatrix().MultiplyPoint3(inCamera) : Vector3f::kZero;
}

Vector3f Camera::ScreenToViewportPoint(const Vector3f& screen) const {
    const Rectf rect = GetScreenViewportRect();
    return {(screen.x - rect.x) / rect.width, (screen.y - rect.y) / rect.height, screen.z};
}

float Camera::GetFarPlaneWidth() const {
    const Rectf rect = GetScreenViewportRect();
    // Both points share their y and depth, so their distance is the width alone: 60 degrees, an
    // aspect of 1 and a far plane at 1000 give about 1155.
    return Magnitude(ScreenToWorldPoint({rect.GetXMax(), rect.y, m_Settings.farClip}) -
                     ScreenToWorldPoint({rect.x, rect.y, m_Settings.farClip}));
}

Camera* FindMainCamera() {
    Camera* doomed = nullptr;
    for (const GameObject& gameObject : GetActiveTaggedGameObjects()) {
        Camera* camera = gameObject.GetTag() == kMainCameraTag ? gameObject.FindComponent<Camera>() : nullptr;
        if (!camera) continue;
        // An enabled camera wins at once, even over a doomed one met earlier, which is returned
        // only when the whole search finds no better.
        if (camera->GetEnabled()) return camera;
        // A script that finds it may still save it.
        if (!doomed && IsOffAsDoomed(*camera)) doomed = camera;
    }
    return doomed;
}

}  // namespace vexil
