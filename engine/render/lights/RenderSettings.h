#pragma once

#include "base/math/Color.h"
#include "engine/object/ManagerTable.h"
#include "engine/object/PPtr.h"
#include "engine/render/lights/LightManager.h"

namespace vexil {

class Material;
class Texture2D;

/// The look of a level as a whole: fog, ambient light, sky, and the strength of halos and flares. It also holds the
/// level's lights.
class RenderSettings final : public LevelGameManager {
    VEXIL_CLASS(RenderSettings, LevelGameManager)
    VEXIL_DECLARE_TRANSFER()

public:
    /// The stored settings.
    struct Settings {
        bool fog = false;
        ColorRGBAf fogColor = {0.5f, 0.5f, 0.5f, 1};
        FogMode fogMode = FogMode::kExp2;
        float fogDensity = 0.01f;
        float linearFogStart = 0;
        float linearFogEnd = 300;
        ColorRGBAf ambientLight = {0.2f, 0.2f, 0.2f, 1};
        PPtr<Material> skyboxMaterial{};
        float haloStrength = 0.5f;
        float flareStrength = 1;
        PPtr<Texture2D> haloTexture{};  ///< Without one, a generated disc.
        PPtr<Texture2D> spotCookie{};   ///< Stored only.
    };

    static void InitializeClass();
    void Reset() override { m_Settings = {}; }
    void CheckConsistency() override;
    void AwakeAfterLoad(AwakeMode mode) override;

    const Settings& GetSettings() const { return m_Settings; }
    void SetSettings(const Settings& settings);
    void SetFogColor(const ColorRGBAf& color);
    void SetFogDensity(float density);
    Material* GetSkyboxMaterial() const;
    float GetHaloStrength() const { return m_Settings.haloStrength; }
    float GetFlareStrength() const { return m_Settings.flareStrength; }
    LightManager& GetLightManager() { return m_LightManager; }

    /// The device gets half of it, because lit shaders double their result.
    void ApplyAmbient() const;
    /// How much of something at that distance squared-exponential fog would hide, from 0 to 1. 0 while there is no fog.
    float CalcFogFactor(float distance) const;

private:
    void ApplyFog() const;

    Settings m_Settings;
    LightManager m_LightManager;
};

inline RenderSettings& GetRenderSettings() {
    return GetManager<RenderSettings>(kRenderSettingsIndex);
}

/// Null between two levels.
inline RenderSettings* FindRenderSettings() {
    return static_cast<RenderSettings*>(GetManagerFromContext(kRenderSettingsIndex));
}

}  // namespace vexil
