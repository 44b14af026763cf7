/*
 * Keeps a table of quality levels and puts the one in use into effect through hooks. Reading the
 * file selects the level that mobile players start with; `AwakeAfterLoad` then lets the user's
 * preference replace it and calls `ApplySettings`. Both steps clamp the level, because
 * `GetCurrent` indexes the array without a check. Hooks have to be set before awakening, since a
 * null one is passed over without a later retry.
 */
#include "engine/settings/QualitySettings.h"

#include <algorithm>

#include "engine/object/DefineTransfer.h"

namespace vexil {
namespace {

constexpr const char* kPreferenceKey = "VexilGraphicsQuality";

// `Transfer` also uses these names as the keys of the stored levels, so renaming one changes the
// file format.
constexpr const char* kLevelNames[QualitySettings::kLevelCount] = {"Fastest", "Fast",      "Simple",
                                                                   "Good",    "Beautiful", "Fantastic"};

// The values stand in the order of the members of `QualitySetting`, so moving a member there
// shifts their meaning here.
constexpr std::array<QualitySetting, QualitySettings::kLevelCount> kDefaultLevels = {{
    {0, 0, 0, 1, 30, 1, 1, 0, 0, false, false, false},
    {0, 0, 0, 1, 30, 2, 0, 0, 0, false, false, false},
    {1, 1, 0, 1, 30, 2, 0, 1, 0, false, false, false},
    {2, 2, 1, 2, 100, 2, 0, 1, 0, false, true, true},
    {3, 2, 2, 2, 150, 4, 0, 2, 2, true, true, true},
    {4, 2, 2, 4, 300, 4, 0, 2, 2, true, true, true},
}};

QualityHooks gHooks;

// Rounds down to a permitted count: 0 gives 1, 3 gives 2 and 7 gives 4.
int FloorToOneTwoOrFour(int value) {
    return value >= 4 ? 4 : std::clamp(value, 1, 2);
}

int ClampLevel(int level) {
    return std::clamp(level, 0, QualitySettings::kLevelCount - 1);
}

}  // namespace

QualityHooks& GetQualityHooks() {
    return gHooks;
}

template <class TransferFunction>
void QualitySetting::Transfer(TransferFunction& transfer) {
    transfer.Transfer(pixelLightCount, "pixelLightCount");
    transfer.Transfer(shadows, "shadows");
    transfer.Transfer(shadowResolution, "shadowResolution");
    transfer.Transfer(shadowCascades, "shadowCascades");
    transfer.Transfer(shadowDistance, "shadowDistance");
    transfer.Transfer(blendWeights, "blendWeights");
    transfer.Transfer(textureQuality, "textureQuality");
    transfer.Transfer(anisotropicTextures, "anisotropicTextures");
    transfer.Transfer(antiAliasing, "antiAliasing");
    transfer.Transfer(softParticles, "softParticles");
    transfer.Transfer(softVegetation, "softVegetation", kMetaHidden);
    transfer.Transfer(syncToVBL, "syncToVBL");
    transfer.Align();
}

void QualitySetting::CheckConsistency() {
    pixelLightCount = std::max(pixelLightCount, 0);
    shadows = std::clamp(shadows, 0, 2);
    shadowResolution = std::clamp(shadowResolution, 0, 2);
    shadowCascades = FloorToOneTwoOrFour(shadowCascades);
    shadowDistance = std::max(shadowDistance, 0.0f);
    blendWeights = FloorToOneTwoOrFour(blendWeights);
    textureQuality = std::clamp(textureQuality, 0, 3);
    anisotropicTextures = std::clamp(anisotropicTextures, 0, 3);
}

template <class TransferFunction>
void QualitySettings::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(defaultStandaloneQuality, "m_DefaultStandaloneQuality", kMetaSimple);
    transfer.Transfer(defaultWebPlayerQuality, "m_DefaultWebPlayerQuality", kMetaSimple);
    transfer.Transfer(defaultMobileQuality, "m_DefaultMobileQuality", kMetaSimple);
    transfer.Transfer(m_CurrentLevel, "m_EditorQuality", kMetaSimple);
    for (int level = 0; level < kLevelCount; ++level) transfer.Transfer(levels[level], kLevelNames[level], kMetaSimple);

    // The level just read from the file gives way to the mobile default, clamped to the table: a
    // stored 9 becomes 5.
    if constexpr (TransferFunction::kIsReading) m_CurrentLevel = ClampLevel(defaultMobileQuality);
}
VEXIL_DEFINE_TRANSFER(QualitySettings)

void QualitySettings::Reset() {
    levels = kDefaultLevels;
    defaultStandaloneQuality = defaultWebPlayerQuality = defaultMobileQuality = m_CurrentLevel = kDefaultLevel;
}

void QualitySettings::CheckConsistency() {
    for (QualitySetting& level : levels) level.CheckConsistency();
}

void QualitySettings::AwakeAfterLoad(AwakeMode) {
    if (gHooks.readPreference) m_CurrentLevel = ClampLevel(gHooks.readPreference(kPreferenceKey, m_CurrentLevel));
    ApplySettings();
}

void QualitySettings::ApplySettings(int previousLevel, bool allowExpensiveChanges) const {
    const QualitySetting& current = GetCurrent();
    if (gHooks.applyToTextures) gHooks.applyToTextures(current);
    if (!allowExpensiveChanges || !gHooks.rebuildSurface) return;

    // Without a previous level the current one is compared with itself, so nothing is rebuilt. Of
    // the two values compared, the default levels 2 and 3 differ in `syncToVBL`, which is enough
    // for a rebuild; 4 and 5 agree in both, so the surface stays.
    const QualitySetting& previous = previousLevel == kNoLevel ? current : levels.at(previousLevel);
    if (previous.antiAliasing != current.antiAliasing || previous.syncToVBL != current.syncToVBL)
        gHooks.rebuildSurface();
}

}  // namespace vexil
