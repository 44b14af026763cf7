/*
 * Turns a light's stored settings and its transform into what the renderer asks for: whether it
 * reaches an object, how it ranks there, and the values for the device. TransformChanged caches
 * position, direction and cone while the light is enabled, and the other methods read those
 * caches, so it must run again after a change of range or spot angle too. The same call passes the
 * new state on to the halo and the flare, whose entries live in their own managers and are held
 * here by optional handles.
 */
#include "engine/render/lights/Light.h"

#include "base/Log.h"
#include "base/math/Intersection.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/object/DefineTransfer.h"
#include "engine/render/culling/Frustum.h"
#include "engine/render/culling/SceneNode.h"
#include "engine/render/effects/Flare.h"
#include "engine/render/effects/FlareManager.h"
#include "engine/render/effects/HaloManager.h"
#include "engine/render/lights/RenderSettings.h"
#include "engine/scene/Transform.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"

namespace vexil {
namespace {

// Must stay above 0, since a perspective projection cannot start at its own apex.
constexpr float kConeNearPlane = 0.0001f;
constexpr float kShadowImportanceFactor = 16;
// Far larger than usual brightnesses, so the render mode decides first and brightness only ranks
// lights of the same mode.
constexpr float kRenderModeBias = 1000;

Vector4f WithW(const Vector3f& v, float w) {
    return {v.x, v.y, v.z, w};
}

}  // namespace

template <class TransferFunction>
void ShadowSettings::Transfer(TransferFunction& transfer) {
    transfer.Transfer(m_Type, "m_Type", kMetaSimple);
    transfer.Transfer(m_Resolution, "m_Resolution");
    transfer.Transfer(m_Strength, "m_Strength");
    transfer.Transfer(m_Projection, "m_Projection");
    transfer.Transfer(m_Bias, "m_Bias");
    transfer.Transfer(m_Softness, "m_Softness");
    transfer.Transfer(m_SoftnessFade, "m_SoftnessFade");
}

template <class Pass>
void Light::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(3);
    transfer.Transfer(m_Settings.type, "m_Type", kMetaSimple);
    transfer.Transfer(m_Settings.color, "m_Color", kMetaSimple);
    transfer.Transfer(m_Settings.intensity, "m_Intensity");
    transfer.Transfer(m_Settings.range, "m_Range", kMetaSimple);
    transfer.Transfer(m_Settings.spotAngle, "m_SpotAngle", kMetaSimple);
    transfer.Transfer(m_Settings.cookieSize, "m_CookieSize");
    transfer.Transfer(m_Settings.shadows, "m_Shadows");
    transfer.Transfer(m_Settings.cookie, "m_Cookie");
    transfer.Transfer(m_Settings.drawHalo, "m_DrawHalo", kMetaSimple);
    transfer.Transfer(m_Settings.actuallyLightmapped, "m_ActuallyLightmapped");
    // Pads after the two flags above. Moving them or this call changes the layout of the stored
    // data.
    transfer.Align();
    transfer.Transfer(m_Settings.flare, "m_Flare");
    transfer.Transfer(m_Settings.renderMode, "m_RenderMode");
    transfer.Transfer(m_Settings.cullingMask, "m_CullingMask");
    transfer.Transfer(m_Settings.lightmapping, "m_Lightmapping");
}
VEXIL_DEFINE_TRANSFER(Light)

void Light::InitializeClass() {
    RegisterMessageMethod<Light, &Light::TransformChanged>(messages::kOnTransformChanged);
    RegisterMessageMethod<Light, &Light::UpdateHaloAndFlare>(messages::kOnLayersChanged);
}

// The light manager holds plain pointers, so a light that stayed registered would leave a dangling
// one in its slot.
Light::~Light() {
    // A destruction that a script starts in the middle of another may not have deactivated the light.
    if (IsAddedToManager()) UpdateEnabledState(false);
}

void Light::CheckConsistency() {
    CheckCookie();
    m_Settings.range = std::max(m_Settings.range, 0.0f);
    // Keeps half the angle between 0.5 and 89.5 degrees, where the tangent in TransformChanged is
    // positive and finite.
    m_Settings.spotAngle = std::clamp(m_Settings.spotAngle, 1.0f, 179.0f);
    m_Settings.cookieSize = std::max(m_Settings.cookieSize, 0.0f);

    ShadowSettings& shadows = m_Settings.shadows;
    shadows.m_Bias = std::clamp(shadows.m_Bias, 0.0f, 10.0f);
    shadows.m_Softness = std::clamp(shadows.m_Softness, 1.0f, 8.0f);
    shadows.m_SoftnessFade = std::clamp(shadows.m_SoftnessFade, 0.1f, 5.0f);
}

void Light::CheckCookie() {
    const Texture* cookie = m_Settings.cookie.Dereference();
    if (!cookie) return;
    // A point light needs a cubemap and the other types must not have one. The comparison catches
    // both mismatches, and drops the cookie without a message.
    if (cookie->IsDerivedFrom(ClassID::kCubemap) != (m_Settings.type == LightType::kPoint)) {
        m_Settings.cookie = nullptr;
    } else if (m_Settings.type == LightType::kSpot && cookie->GetDataWidth() != cookie->GetDataHeight()) {
        LogError("Spotlight cookies must be square (width and height must be equal)", GetInstanceID());
        m_Settings.cookie = nullptr;
    }
}

void Light::AwakeAfterLoad(AwakeMode mode) {
    // Relies on kSpot being the first and kPoint the last enumerator. An unknown type is only
    // reported; Reaches then returns false for it.
    if (m_Settings.type < LightType::kSpot || m_Settings.type > LightType::kPoint) {
        LogError("Unsupported light type", GetInstanceID());
    }
    Super::AwakeAfterLoad(mode);
    TransformChanged();
}

void Light::SetSettings(const Settings& settings) {
    m_Settings = settings;
    // Has to come before awakening, which derives the cone from the clamped angle and range.
    CheckConsistency();
    AwakeAfterLoad(AwakeMode::kDefault);
}

void Light::AddToManager() {
    GetRenderSettings().GetLightManager().AddLight(*this);
    TransformChanged();
}

void Light::RemoveFromManager() {
    // The level's render settings can already be gone when the light goes, and then there is no
    // slot to clear.
    if (RenderSettings* level = FindRenderSettings()) level->GetLightManager().RemoveLight(*this);
    // Counts on IsAddedToManager being false by now, which is what makes both updates delete their
    // entries.
    UpdateHaloAndFlare();
}

void Light::TransformChanged() {
    // A disabled light keeps outdated caches. AddToManager calls this again, so they are fresh
    // before the light is used.
    if (!IsAddedToManager()) return;

    const Transform& transform = *FindComponent<Transform>();
    m_Position = transform.GetPosition();
    m_Direction = transform.TransformDirection(Vector3f::kZAxis);
    // For a spot angle of 90 degrees this is 1 / tan(45), or 1; a narrower cone gives a larger
    // value.
    const float cotangent = 1 / std::tan(Deg2Rad(m_Settings.spotAngle / 2));
    // Read from right to left: world space to the light's space, then a flip of z, because the
    // projection looks along -z while the light shines along +z.
    m_WorldToCone = Matrix4x4f().SetPerspectiveCotan(cotangent, kConeNearPlane, m_Settings.range).Scale({1, 1, -1}) *
                    transform.GetInverseWorldTRMatrix();
    UpdateHaloAndFlare();
}

bool Light::Affects(const VisibleNode& object, bool isLightmapped) const {
    const LightmappingMode mode =
        m_Settings.actuallyLightmapped ? m_Settings.lightmapping : LightmappingMode::kRealtimeOnly;
    if (mode == LightmappingMode::kBakedOnly || (mode == LightmappingMode::kAutomatic && isLightmapped)) return false;
    // The shift binds tighter than the &, so layer 8 tests bit 256 of the mask.
    return (m_Settings.cullingMask.m_Bits & 1u << object.sceneNode->layer) && Reaches(object);
}

// The exact tests run in the object's own space, where its box is tight and only the light has to be transformed.
bool Light::Reaches(const VisibleNode& object) const {
    if (m_Settings.type == LightType::kDirectional) return true;
    // A cheap test in world space, with the box around the light's range, spares most distant
    // objects the exact ones below.
    if (!IntersectAABBAABB(object.sceneNode->bounds, {m_Position, Vector3f::kOne * m_Settings.range})) return false;

    const Matrix4x4f& toWorld = object.worldMatrix;
    if (m_Settings.type == LightType::kSpot) {
        // Planes taken from the combined matrix are already in object space, so the local box
        // needs no transformation.
        return IntersectAABBPlanes(object.localBounds, ExtractProjectionPlanes(m_WorldToCone * toWorld));
    }
    const Vector3f offset = m_Position - toWorld.GetPosition();
    // Each axis carries the object's scale, so the dot product is too large by its square once
    // divided down. At scale 2, an offset of 6 gives 12, and 12 * 0.25 is 3, the distance in
    // object space. This needs a uniform scale.
    const Vector3f alongAxes = {Dot(toWorld.GetAxisX(), offset), Dot(toWorld.GetAxisY(), offset),
                                Dot(toWorld.GetAxisZ(), offset)};
    return m_Settings.type == LightType::kPoint &&
           IntersectSphereAABB(object.localBounds, alongAxes * Sqr(object.inverseScale),
                               m_Settings.range * object.inverseScale);
}

float Light::GetQuadraticAttenuation() const {
    // At range 10 this is 0.25, so at distance 5 the light is divided by 1 + 0.25 * 25, or 7.25.
    // Zero means no falloff.
    return m_Settings.type == LightType::kDirectional ? 0 : 25 / Sqr(m_Settings.range);
}

float Light::GetImportance(const Vector3f& point) const {
    const ColorRGBAf& color = m_Settings.color;
    // The weights add up to 1, so white at intensity 1 starts from an importance of 1.
    float importance = (0.3f * color.r + 0.59f * color.g + 0.11f * color.b) * m_Settings.intensity;
    importance /= 1 + GetQuadraticAttenuation() * SqrMagnitude(point - m_Position);
    if (m_Settings.type == LightType::kDirectional && m_Settings.shadows.m_Type != 0)
        importance *= kShadowImportanceFactor;

    if (m_Settings.renderMode == LightRenderMode::kImportant) return importance + kRenderModeBias;
    return m_Settings.renderMode == LightRenderMode::kNotImportant ? importance - kRenderModeBias : importance;
}

GfxLight Light::ComputeVertexLight() const {
    // A lamp at the very place of a corner has no direction, and GL paints that black. So it shines from 1 cm above.
    const Vector3f lamp = m_Position + Vector3f{0, 0.01f, 0};
    // The last component tells the two kinds apart: 0 marks a direction, 1 a point.
    return {.position = m_Settings.type == LightType::kDirectional ? WithW(m_Direction, 0) : WithW(lamp, 1),
            .spotDirection = WithW(m_Direction, 0),
            .color = m_Settings.color * m_Settings.intensity,
            .quadraticAttenuation = GetQuadraticAttenuation(),
            .spotAngle = m_Settings.type == LightType::kSpot ? std::optional(m_Settings.spotAngle) : std::nullopt};
}

void Light::UpdateHaloAndFlare() {
    UpdateHalo();
    UpdateFlare();
}

void Light::UpdateHalo() {
    HaloManager* halos = FindHaloManager();
    if (!halos || !IsAddedToManager() || !m_Settings.drawHalo) {
        // Without a manager there is no entry to delete, but the handle must still be forgotten,
        // or it would be used on the next level's manager.
        if (halos && m_HaloHandle) halos->DeleteHalo(*m_HaloHandle);
        m_HaloHandle.reset();
        return;
    }
    if (!m_HaloHandle) m_HaloHandle = halos->AddHalo();
    // The level's halo strength scales both brightness and size: at 0.5, a light of range 10 gets
    // a halo of radius 5.
    const float strength = GetRenderSettings().GetHaloStrength();
    const ColorRGBAf color = m_Settings.color * (strength * m_Settings.intensity * m_Settings.color.a);
    halos->UpdateHalo(*m_HaloHandle, {m_Position, color.ToColorRGBA32(), strength * m_Settings.range,
                                      GetGameObject()->GetLayerMask()});
}

void Light::UpdateFlare() {
    FlareManager& flares = GetFlareManager();
    if (!IsAddedToManager() || !m_Settings.flare.Dereference()) {
        if (m_FlareHandle) flares.DeleteFlare(*m_FlareHandle);
        m_FlareHandle.reset();
        return;
    }
    if (!m_FlareHandle) m_FlareHandle = flares.AddFlare();
    const bool isDirectional = m_Settings.type == LightType::kDirectional;
    // Intensity goes into the colour, since the brightness is the level's. The layers to ignore
    // are not given, so the entry keeps its default.
    flares.UpdateFlare(*m_FlareHandle, {.flare = m_Settings.flare,
                                        .position = isDirectional ? m_Direction : m_Position,
                                        .isDirectional = isDirectional,
                                        .brightness = GetRenderSettings().GetFlareStrength(),
                                        .color = m_Settings.color * m_Settings.intensity,
                                        .layerMask = GetGameObject()->GetLayerMask()});
}

}  // namespace vexil
