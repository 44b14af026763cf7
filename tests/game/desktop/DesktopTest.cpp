// The real executable in a real window, worked with real key and mouse events. It runs on the wall clock, so the test
// never waits for a time alone, but for something to appear on the screen.

#include <gmock/gmock.h>

#include <functional>

#include "base/Clock.h"
#include "base/text/Strings.h"
#include "base/threads/Thread.h"
#include "platform/storage/PreferenceStore.h"
#include "tests/base/TemporaryFolder.h"
#include "tests/support/Desktop.h"

namespace vexil {
namespace {

class DesktopGame : public testing::Test {
protected:
    DesktopGame() {
        setenv("XDG_DATA_HOME", folder.Path().c_str(), true);
        setenv("SDL_VIDEODRIVER", "x11", true);
        setenv("SDL_AUDIODRIVER", "dummy", true);
        // The GL driver and the managed runtime keep memory until the process ends.
        setenv("ASAN_OPTIONS", "detect_leaks=0", true);
    }

    /// Repeats `nudge` every second, as an impatient player would, until `isDone`.
    void Await(
        const std::string& what, const std::function<bool()>& isDone, const std::function<void()>& nudge = [] {}) {
        constexpr double kPatience = 90;
        const double start = TimeSinceLaunch();
        for (double nextNudge = start; !isDone(); Thread::Sleep(0.02)) {
            if (TimeSinceLaunch() > start + kPatience) throw std::runtime_error("Never saw " + what + ":\n" + GetLog());
            if (TimeSinceLaunch() < nextNudge) continue;
            nudge();
            nextNudge = TimeSinceLaunch() + 1;
        }
    }

    /// Lets the game run for a time, but for a few pictures at least. A busy machine shows few, each a third of a
    /// second of play at most: many of them would take the hero far out among the creatures.
    void Play(double seconds) {
        const double end = TimeSinceLaunch() + seconds;
        int pictures = 0;
        size_t last = desktop->HashPicture();
        Await("the picture move", [&] {
            const size_t now = desktop->HashPicture();
            pictures += std::exchange(last, now) != now;
            return pictures > 3 * seconds + 2 && TimeSinceLaunch() > end;
        });
    }

    /// Launches the game and clicks through the splash and the main page.
    void OpenPlayPage() {
        game.emplace(std::vector<std::string>{HALVANE_EXECUTABLE}, folder / "log");
        Await(
            "the play page", [&] { return desktop->FindWindow() && ShowsPlayPage(); },
            [&] {
                if (desktop->FindWindow()) desktop->Click(440, 213);
            });
    }

    static bool IsGold(ColorRGBA32 color) { return color.r > 240 && color.g > 180 && color.b < 100; }

    /// The gold "new game" button reaches from the middle of the screen to its edge.
    bool ShowsPlayPage() {
        const ColorRGBA32 newGame = desktop->GetPixel(230, 213), newGameEnd = desktop->GetPixel(476, 213);
        return IsGold(newGame) && newGame == newGameEnd;
    }

    /// The first red heart is in its corner.
    bool ShowsHud() {
        const ColorRGBA32 heart = desktop->GetPixel(11, 309);
        return heart.r > 200 && heart.g < 100 && heart.b < 100;
    }

    /// Opens the play page and chooses its gold button, and then that of each page that follows.
    void StartGame() {
        OpenPlayPage();
        Await("the stage", [&] { return ShowsHud(); }, [&] { PressKey("Return"); });
    }

    void PressKey(const char* key) {
        desktop->SetKey(key, true);
        desktop->SetKey(key, false);
    }

    /// Closes the window and answers what the game has stored.
    PreferenceStore Close() {
        desktop->CloseWindow();
        EXPECT_EQ(game->Wait(), 0) << GetLog();
        EXPECT_THAT(GetLog(), testing::Not(testing::HasSubstr("Exception")));
        return OpenStore();
    }

    PreferenceStore OpenStore() const {
        PreferenceStore store;
        store.Open(folder / "halvane/preferences");
        return store;
    }

    std::string GetLog() const {
        std::string log;
        ReadStringFromFile(log, folder / "log");
        return log;
    }

    TemporaryFolder folder;
    std::optional<Desktop> desktop{std::in_place, folder.Path()};
    std::optional<ChildProcess> game;
};

template <class T>
T Stored(const PreferenceStore& store, const std::string& key) {
    const std::optional<StoredValue> value = store.Find(key);
    if (!value) throw std::runtime_error(key + " was not stored.");
    return std::get<T>(*value);
}

TEST_F(DesktopGame, AGameSurvivesClosingTheWindow) {
    StartGame();
    desktop->DragFromClosedWindow();  // The X server refuses the game's answer.
    Play(1.5);                        // The hero lands.
    desktop->SetKey("w", true);
    Play(0.6);
    desktop->SetKey("w", false);
    PressKey("r");
    Play(1);  // The flare goes off.

    const PreferenceStore first = Close();
    EXPECT_GT(Stored<float>(first, "SavedPlayerZ"), 30);
    EXPECT_LT(Stored<int>(first, "SavedItemBCount"), 5);

    StartGame();  // The gold button is CONTINUE now.

    const PreferenceStore second = Close();
    EXPECT_EQ(Stored<int>(second, "GamesStarted"), 2);
    EXPECT_NEAR(Stored<float>(second, "SavedPlayerZ"), Stored<float>(first, "SavedPlayerZ"), 1);
    EXPECT_LE(Stored<int>(second, "SavedItemBCount"), Stored<int>(first, "SavedItemBCount"));
}

TEST_F(DesktopGame, LeavesTheDesktopItsEffectsAndKeysAndRestsWhileTheScreenIsLocked) {
    OpenPlayPage();
    EXPECT_FALSE(desktop->SwitchesOffEffects());
    const auto isAtRest = [this] { return GetLog().find("applicationDidResignActive") != std::string::npos; };
    desktop->SetKeyboardTaken(true);
    desktop->SetKeyboardTaken(false);
    Play(3);
    EXPECT_FALSE(isAtRest());

    desktop->SetKeyboardTaken(true);
    Await("it rest", isAtRest);
    desktop->SetKeyboardTaken(false);
    Play(0.1);
}

TEST_F(DesktopGame, FillsAWideWindowWithAFrameAlsoWhileItIsPaused) {
    OpenPlayPage();
    desktop->SetKeyboardTaken(true);
    Await("it rest", [this] { return GetLog().find("applicationDidResignActive") != std::string::npos; });
    desktop->Resize(600, 320);
    const auto isDarkViolet = [](ColorRGBA32 color) { return color.r < 40 && color.b > 20 && color.b < 60; };
    Await("the frame where the beacon stood", [&] { return isDarkViolet(desktop->GetPixel(20, 130)); });
    desktop->Cover();
    Await("the frame once more", [&] { return isDarkViolet(desktop->GetPixel(20, 130)); });
}

TEST_F(DesktopGame, IsKeptAndEndsWhenItsWindowOrDisplayGoes) {
    StartGame();
    desktop->DestroyWindow();
    EXPECT_EQ(game->Wait(), 1) << GetLog();
    EXPECT_EQ(Stored<float>(OpenStore(), "SavedGauge"), 108);

    setenv("VEXIL_SHARPNESS", "4", true);  // It is nearly always busy with a frame, and so loses the display in one.
    StartGame();
    desktop.reset();
    EXPECT_EQ(game->Wait(), 1) << GetLog();
    EXPECT_EQ(Stored<float>(OpenStore(), "SavedGauge"), 108);
}

TEST_F(DesktopGame, HasItsColorsOnDesktopsWithFewerOrMoreOfThemOrWithoutGLX) {
    for (const auto& [depth, hasGLX] : {std::pair{16, true}, {24, false}, {30, true}}) {
        const TemporaryFolder displayFolder;
        Desktop display(displayFolder.Path(), depth, hasGLX);
        game.emplace(std::vector<std::string>{HALVANE_EXECUTABLE}, folder / "log");
        Await(Format("a golden button in %d bits", depth),
              [&] { return display.FindWindow() && IsGold(display.GetPixel(440, 213)); });
        game.reset();
    }
}

TEST_F(DesktopGame, ABrokenDriverIsNamed) {
    game.emplace(std::vector<std::string>{"timeout", "90", "env", "GALLIUM_DRIVER=none", HALVANE_EXECUTABLE},
                 folder / "log");
    EXPECT_EQ(game->Wait(), 1);
    EXPECT_THAT(GetLog(), testing::HasSubstr("Could not open a window: no OpenGL ES 1.1"));
}

}  // namespace
}  // namespace vexil
