/*
 * Checks how requests for a resolution or full screen are handled, and how stored preferences
 * convert between kinds. The screen manager and the preference store are global, and the screen
 * tests read their results back through PlayerPrefs, so the fixture resets both after each test.
 */
#include <gtest/gtest.h>

#include "engine/host/PlayerPrefs.h"
#include "engine/host/ScreenManager.h"
#include "platform/storage/PreferenceStore.h"

namespace vexil {
namespace {

using enum ScreenOrientation;

struct HostTest : testing::Test {
    ~HostTest() override {
        screen = {};
        GetPreferenceStore() = {};
    }

    ScreenManager& screen = GetScreenManager();
};

TEST_F(HostTest, AskingForAResolutionOnlyTurnsTheScreen) {
    const std::tuple<ScreenOrientation, int, int, ScreenOrientation> cases[] = {
        {kPortrait, 480, 320, kLandscapeLeft},
        {kLandscapeLeft, 320, 480, kPortrait},
        {kLandscapeRight, 480, 320, kLandscapeRight},
        {kLandscapeRight, 1024, 768, kLandscapeLeft},
        {kPortrait, 1024, 768, kPortrait},
        {kUnknown, 800, 600, kUnknown}};
    for (const auto& [before, width, height, after] : cases) {
        screen.SetScreenOrientation(before);
        // The value 5 must leave the orientation as it was. The resolution request also waits: it
        // takes effect in ApplyPendingRequests.
        screen.SetScreenOrientation(ScreenOrientation{5});
        screen.RequestResolution(width, height);
        EXPECT_EQ(screen.GetScreenOrientation(), before);
        screen.ApplyPendingRequests();
        EXPECT_EQ(screen.GetScreenOrientation(), after);
        // The width recorded is the screen's own and not the one requested: asking for 1024 by 768
        // in portrait stores 320.
        EXPECT_EQ(PlayerPrefs::GetInt("Screenmanager Resolution Width"), IsLandscape(after) ? 480 : 320);
    }
}

TEST_F(HostTest, AskingForTheFullScreenOnlyRecordsThatThereIsNone) {
    screen.SetFullscreen(false);
    EXPECT_FALSE(PlayerPrefs::HasKey("Screenmanager Is Fullscreen mode"));
    screen.SetFullscreen(true);
    // The default of -1 tells a stored 0 from a missing key.
    EXPECT_EQ(PlayerPrefs::GetInt("Screenmanager Is Fullscreen mode", -1), 0);
}

TEST_F(HostTest, PreferencesReadAsAnyKind) {
    // Fractions are cut towards zero, and 3e9 is held at the largest int. Text gives its leading
    // number, so " +12abc" reads as 12. Text without a number reads as 0 and not as the default of
    // 9, because the key exists.
    const std::tuple<StoredValue, int, float, const char*> cases[] = {{7, 7, 7, "7"},
                                                                      {2.5f, 2, 2.5f, "2.5"},
                                                                      {-0.1f, 0, -0.1f, "-0.1"},
                                                                      {3e9f, INT32_MAX, 3e9f, "3000000000"},
                                                                      {" +12abc", 12, 12, " +12abc"},
                                                                      {"none", 0, 0, "none"}};
    for (const auto& [stored, integer, number, text] : cases) {
        GetPreferenceStore().Set("key", stored);
        EXPECT_EQ(PlayerPrefs::GetInt("key", 9), integer);
        EXPECT_EQ(PlayerPrefs::GetFloat("key", 9), number);
        EXPECT_EQ(PlayerPrefs::GetString("key"), text);
    }
    PlayerPrefs::DeleteKey("key");
    EXPECT_EQ(PlayerPrefs::GetInt("key", -1), -1);
}

}  // namespace
}  // namespace vexil
