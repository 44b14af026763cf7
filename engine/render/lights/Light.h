#pragma once

#include <optional>

#include "base/math/Color.h"
#include "base/math/Matrix4x4.h"
#include "engine/object/PPtr.h"
#include "engine/scene/Behaviour.h"
#include "engine/transfer/BitField.h"

namespace vexil {

class Flare;
class Texture;
struct GfxLight;
struct VisibleNode;

enum class LightType : int32_t { kSpot, kDirectional, kPoint };

/// Which lights an object keeps when it is touched by more than the device can handle.
enum class LightRenderMode : int32_t { kAutomatic, kImportant, kNotImportant };

/// What a light that was baked into the lightmaps still does at run time.
enum class LightmappingMode : int32_t {
    kRealtimeOnly,  ///< Lights everything.
    kAutomatic,     ///< Lights only renderers without a lightmap.
    kBakedOnly,     ///< Lights nothing.
};

/// Nothing casts shadows here; a directional light that would is only ranked higher.
struct ShadowSettings {
    static const char* GetTypeString() { return "ShadowSettings"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);

    int32_t m_Type = 0;  ///< 0: none.
    int32_t m_Resolution = -1;
    float m_Strength = 1;
    int32_t m_Projection = 1;
    float m_Bias = 0.05f;
    float m_Softness = 4;
    float m_SoftnessFade = 1;
};

/// A light that shines from its transform, along the +z axis. It may also show a halo and a lens flare.
class Light final : public Behaviour {
    VEXIL_CLASS(Light, Behaviour)
    VEXIL_DECLARE_TRANSFER()

public:
    /// The stored settings.
    struct Settings {
        LightType type = LightType::kPoint;
        ColorRGBAf color = ColorRGBAf::kWhite;
        float intensity = 1;
        float range = 10;      ///< Of a point or spot light, which is down to 1/26 there.
        float spotAngle = 30;  ///< The whole cone, in degrees.
        float cookieSize = 10;
        ShadowSettings shadows{};
        PPtr<Texture> cookie{};  ///< Checked, but never drawn.
        bool drawHalo = false;
        bool actuallyLightmapped = false;  ///< Otherwise `lightmapping` does not count.
        PPtr<Flare> flare{};
        LightRenderMode renderMode = LightRenderMode::kAutomatic;
        BitField cullingMask = {~0u};
        LightmappingMode lightmapping = LightmappingMode::kAutomatic;
    };

    static void InitializeClass();

    ~Light() override;
    void Reset() override { m_Settings = {}; }
    void CheckConsistency() override;
    void AwakeAfterLoad(AwakeMode mode) override;

    const Settings& GetSettings() const { return m_Settings; }
    void SetSettings(const Settings& settings);

    /// Whether it reaches a visible renderer.
    bool Affects(const VisibleNode& object, bool isLightmapped) const;
    /// How much it matters at a point: its brightness there, moved far up or down by its render mode.
    float GetImportance(const Vector3f& point) const;
    GfxLight ComputeVertexLight() const;

    /// Brings its halo and its flare in line with the light and with the level's render settings.
    void UpdateHaloAndFlare();

private:
    void AddToManager() override;
    void RemoveFromManager() override;
    void TransformChanged();
    void CheckCookie();

    bool Reaches(const VisibleNode& object) const;
    float GetQuadraticAttenuation() const;
    void UpdateHalo();
    void UpdateFlare();

    Settings m_Settings;

    // Follow the transform while the light is enabled.
    Vector3f m_Position;
    Vector3f m_Direction;
    Matrix4x4f m_WorldToCone;  ///< A spot light's cone as a square frustum.

    std::optional<int> m_HaloHandle;
    std::optional<size_t> m_FlareHandle;
};

}  // namespace vexil
