/*
 * Checks how versions are packed, how levels are named, how large the stored settings are and how
 * the quality level is chosen and applied. The quality tests share a fixture with an engine of its
 * own; they replace global hooks to stand in for the user's preference and the rebuilding of the
 * surface, and the fixture clears these hooks afterwards.
 */
#include <gtest/gtest.h>

#include "engine/assets/TransferUtility.h"
#include "engine/settings/BuildSettings.h"
#include "engine/settings/NumericVersion.h"
#include "engine/settings/PlayerSettings.h"
#include "engine/settings/QualitySettings.h"
#include "tests/support/TestEngine.h"

namespace vexil {
namespace {

std::vector<uint8_t> Store(Object& object) {
    std::vector<uint8_t> bytes;
    WriteObjectToVector(object, bytes);
    return bytes;
}

TEST(NumericVersion, PacksItsFields) {
    // Each decimal digit fills four bits: two digits for the first number, one each for the next
    // two, then a code for the letter and three digits. So 10.2.1f12 becomes 10, 2, 1, 8, 012. The
    // letters d, a, b and f give 2, 4, 6 and 8, the unknown k gives 0, and no letter counts as f.
    // Of 1234 only 123 fits.
    const std::pair<const char*, uint32_t> cases[] = {{"", 0},
                                                      {"3", 0x03008000},
                                                      {"3.", 0x03008000},
                                                      {"7.1a2", 0x07104002},
                                                      {"9.4.0k2", 0x09400002},
                                                      {"10.2.1f12", 0x10218012},
                                                      {"19.1.0B1234", 0x19106123},
                                                      {"2d7", 0x02002007}};
    for (const auto& [text, packed] : cases) EXPECT_EQ(ParseNumericVersion(text), packed) << text;
}

TEST(BuildSettings, NamesTheFilesOfItsLevels) {
    TestEngine engine;
    BuildSettings& settings = GetBuildSettings();
    EXPECT_EQ(settings.GetLevelCount(), 1);

    settings.levels = {"A/Title.x", "A.b/Stage.x"};
    // The folder, the extension and the case do not matter, but the rest must match in full. The
    // dot in the folder A.b must not be taken for the start of the extension.
    EXPECT_EQ(settings.GetLevelIndex("stage"), 1);
    EXPECT_EQ(settings.GetLevelIndex("Stag"), -1);
    EXPECT_EQ(settings.GetLevelFileName(0), "mainData");
    // The first level has a name of its own, so the number in the others is one less than their
    // index.
    EXPECT_EQ(settings.GetLevelFileName(1), "level0");
    EXPECT_EQ(settings.GetLevelFileName(2), "");
}

TEST(Settings, HaveTheStoredSizesOfTheFileFormat) {
    TestEngine engine;
    EXPECT_EQ(Store(GetBuildSettings()).size(), 8 + 8 + 12 + 4u);
    EXPECT_EQ(Store(GetPlayerSettings()).size(), 4 + 16 + 12 + 24 + 8 + 8u);
    // 16 bytes and six levels of 40 bytes each, 256 in all.
    EXPECT_EQ(Store(GetQualitySettings()).size(), 16 + 6 * 40u);
}

class QualitySettingsTest : public testing::Test {
protected:
    // The hooks are global and would otherwise reach into the next test.
    ~QualitySettingsTest() override { GetQualityHooks() = {}; }

    TestEngine m_Engine;
    QualitySettings& m_Quality = GetQualitySettings();
};

TEST_F(QualitySettingsTest, StartsAtTheMobileLevelUnlessTheUserPrefersAnother) {
    m_Quality.defaultMobileQuality = 1;
    m_Quality.levels[1].shadowCascades = 3;
    m_Quality.levels[1].blendWeights = 7;
    // Reading makes the mobile default, level 1, the current one; the consistency check then
    // brings 3 cascades down to 2 and 7 weights down to 4.
    ReadObjectFromVector(m_Quality, Store(m_Quality));
    m_Quality.CheckConsistency();
    EXPECT_EQ(m_Quality.GetCurrent().shadowCascades, 2);
    EXPECT_EQ(m_Quality.GetCurrent().blendWeights, 4);

    GetQualityHooks().readPreference = [](const std::string&, int) { return 9; };
    m_Quality.AwakeAfterLoad(AwakeMode::kLoaded);
    // The preferred 9 is beyond the six levels, so the last one is taken.
    EXPECT_EQ(m_Quality.GetCurrentLevel(), 5);
}

TEST_F(QualitySettingsTest, RebuildsTheSurfaceOnlyWhenAllowedAndNeeded) {
    // Static, because the hook is a lambda without captures, and set to 0 below because it keeps
    // its value if the test is repeated.
    static int rebuilds;
    rebuilds = 0;
    GetQualityHooks().rebuildSurface = [] { ++rebuilds; };
    // A copy of the current level that differs only in its lights, so that changing to it gives no
    // reason to rebuild.
    m_Quality.levels[2] = m_Quality.GetCurrent();
    m_Quality.levels[2].pixelLightCount = 0;

    m_Quality.ApplySettings(2, true);
    m_Quality.ApplySettings(5, false);
    EXPECT_EQ(rebuilds, 0);
    // The level is already 5, but the rebuilding that was not allowed before is still due and is
    // made up for now.
    m_Quality.ApplySettings(5, true);
    EXPECT_EQ(rebuilds, 1);
    m_Quality.levels[2].syncToVBL = !m_Quality.GetCurrent().syncToVBL;
    m_Quality.ApplySettings(2, true);
    EXPECT_EQ(rebuilds, 2);
}

}  // namespace
}  // namespace vexil
