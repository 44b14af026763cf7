#pragma once

#include <array>

#include "engine/object/ManagerTable.h"

namespace vexil {

/// One level of quality.
struct QualitySetting {
    static const char* GetTypeString() { return "QualitySetting"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);

    void CheckConsistency();

    int pixelLightCount;
    int shadows;           ///< 0 to 2.
    int shadowResolution;  ///< 0 to 2.
    int shadowCascades;    ///< 1, 2 or 4.
    float shadowDistance;
    int blendWeights;         ///< Bones per skinned vertex: 1, 2 or 4.
    int textureQuality;       ///< How many of the largest mipmaps are skipped, 0 to 3.
    int anisotropicTextures;  ///< 0 off, 1 as each texture asks, 2 forced on.
    int antiAliasing;         ///< Samples per pixel.
    bool softParticles;
    bool softVegetation;
    bool syncToVBL;
};

/// How the quality settings reach the modules that obey them. A null hook is skipped.
struct QualityHooks {
    /// The integer preference `key`, or `fallback`.
    int (*readPreference)(const std::string& key, int fallback) = nullptr;
    void (*applyToTextures)(const QualitySetting& setting) = nullptr;
    /// Builds the render surface anew, for other anti-aliasing or synchronisation.
    void (*rebuildSurface)() = nullptr;
};

QualityHooks& GetQualityHooks();

/// Six levels of quality, from "Fastest" to "Fantastic", and the one in use.
class QualitySettings final : public GlobalGameManager {
    VEXIL_CLASS(QualitySettings, GlobalGameManager)
    VEXIL_DECLARE_TRANSFER()

public:
    static constexpr int kLevelCount = 6;
    static constexpr int kDefaultLevel = 3;
    static constexpr int kNoLevel = -1;

    QualitySettings() { Reset(); }

    void Reset() override;
    void CheckConsistency() override;
    /// Switches to the level that the user prefers, if any.
    void AwakeAfterLoad(AwakeMode mode) override;

    int GetCurrentLevel() const { return m_CurrentLevel; }
    const QualitySetting& GetCurrent() const { return levels[m_CurrentLevel]; }

    /// Puts the current level into effect. Rebuilding the render surface is the expensive change; it is done only if
    /// `previousLevel` had another.
    void ApplySettings(int previousLevel = kNoLevel, bool allowExpensiveChanges = false) const;

    std::array<QualitySetting, kLevelCount> levels;
    int defaultStandaloneQuality;
    int defaultWebPlayerQuality;
    int defaultMobileQuality;  ///< The level that this player starts with.

private:
    int m_CurrentLevel;
};

inline QualitySettings& GetQualitySettings() {
    return GetManager<QualitySettings>(kQualitySettingsIndex);
}

}  // namespace vexil
