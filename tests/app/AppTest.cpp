/*
 * Plays the part of the user: sends keys, clicks, fingers, focus changes and commands to a running
 * player, and checks what comes of them. Scripts, above all Witness, answer through PlayerPrefs,
 * so a test writes a command or queues a message on one side and reads strings such as touches on
 * the other. Input reaches scripts when a frame runs, whereas commands take effect within the
 * call. Pictures are captured from the window, and social records are read back from the disk.
 */
#include <SDL.h>
#include <gtest/gtest.h>

#include "app/FramePacer.h"
#include "app/PlayerEntryPoints.h"
#include "app/social/SocialBridge.h"
#include "base/text/PathNames.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/host/PlayerPrefs.h"
#include "engine/host/QuitRequest.h"
#include "engine/host/ScreenManager.h"
#include "engine/scene/PlayerState.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/messages/ScriptMessageQueue.h"
#include "engine/scripting/runtime/MonoRuntime.h"
#include "engine/scripting/scripts/MonoManager.h"
#include "engine/scripting/scripts/MonoScript.h"
#include "engine/settings/BuildSettings.h"
#include "engine/settings/PlayerSettings.h"
#include "engine/settings/QualitySettings.h"
#include "platform/GL.h"
#include "platform/overlay/Canvas.h"
#include "platform/overlay/Keyboard.h"
#include "platform/overlay/Overlay.h"
#include "platform/social/LocalSocialClient.h"
#include "platform/social/SocialRecords.h"
#include "platform/storage/PreferenceStore.h"
#include "platform/storage/SafeFile.h"
#include "platform/storage/UserFolders.h"
#include "platform/window/Window.h"
#include "tests/app/ScriptedApp.h"

namespace vexil {
namespace {

bool IsPaused() {
    return GetPlayerState() == PlayerState::kPaused;
}

// The name and its arguments are parted by |. The command is carried out while the preference is
// being set, so tests check the outcome without running a frame.
void Command(const std::string& text) {
    PlayerPrefs::SetString("PLCommand", text);
}

// Opens the files afresh, so a test sees what the player has stored, not what it holds in memory.
SocialRecords ReadSocialRecords() {
    SocialRecords records;
    records.Open(GetUserDataFolder() + "/social");
    return records;
}

// Merely queued: the script hears it when a frame runs, so a test must run one afterwards.
void SendToWitness(const char* method, ScriptMessageArgument argument = {}) {
    ScriptMessageQueue::Get().Add({"Witness", method, std::move(argument)});
}

/// Draws a red square about a point of the screen, turned as the graphics device turns everything.
void DrawMarker(Vector2f center) {
    const ScreenManager& screen = GetScreenManager();
    gl.ClearColor(0, 0, 0, 1);
    gl.Clear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    gl.Viewport(0, 0, GetMainWindow().GetWidth(), GetMainWindow().GetHeight());
    GetGfxDevice().SetScreenOrientation(screen.GetScreenOrientation());
    GetGfxDevice().SetProjectionMatrix(Matrix4x4f().SetOrtho(0, screen.GetWidth(), 0, screen.GetHeight(), -1, 1));
    GetGfxDevice().SetViewMatrix({});

    gl.Disable(GL_TEXTURE_2D);
    gl.Color4f(1, 0, 0, 1);
    gl.PointSize(8);
    gl.EnableClientState(GL_VERTEX_ARRAY);
    gl.VertexPointer(2, GL_FLOAT, 0, &center);
    gl.DrawArrays(GL_POINTS, 0, 1);
}

TEST(Window, ShowsThePictureUprightAndAClickHitsWhatIsDrawnThere) {
    for (const int orientationSetting : {0, 1, 2, 3, 7}) {
        ScriptedApp app(orientationSetting);
        app.AddScript("Witness");
        const Vector2f window = GetMainWindow().GetSize();
        EXPECT_EQ(window.x, orientationSetting < 2 ? 320 : 480);

        DrawMarker({50, 100});
        // The capture begins with the bottom row: at a width of 320, the point 50,100 is pixel 100
        // * 320 + 50 = 32050.
        EXPECT_EQ(GetMainWindow().Capture().at(100 * RoundToInt(window.x) + 50).r, 255) << orientationSetting;

        SDL_Event click{};
        click.button.type = SDL_MOUSEBUTTONDOWN;
        click.button.button = SDL_BUTTON_LEFT;
        click.button.x = 50;
        // SDL counts from the top. In a window 480 high the click is at 380, and the script must
        // hear 100.
        click.button.y = RoundToInt(window.y) - 100;
        app.GetController().HandleEvent(click);
        app.RunFrames();
        EXPECT_EQ(PlayerPrefs::GetString("touches"), "Began 50,100 x1;") << orientationSetting;
    }
}

TEST(Window, HasFourPixelsToAPointAtScaleTwo) {
    setenv("VEXIL_SCREEN_SCALE", "2", true);
    ScriptedApp app;
    unsetenv("VEXIL_SCREEN_SCALE");
    app.AddScript("Witness");

    EXPECT_EQ(GetScreenManager().GetCurrentResolution(), (Resolution{640, 960, 60}));
    app.Press(0, {10, 20});
    app.RunFrames();
    EXPECT_EQ(PlayerPrefs::GetString("touches"), "Began 20,40 x1;");
}

TEST(Window, ShowsASharperPictureOnceItIsEnlarged) {
    ScriptedApp app;
    const Vector2f size = GetMainWindow().GetSize();
    SDL_SetWindowSize(SDL_GL_GetCurrentWindow(), RoundToInt(2 * size.x), RoundToInt(2 * size.y));
    app.RunFrames();
    EXPECT_EQ(GetMainWindow().GetSharpness(), 2);
}

TEST(Window, ASharpScreenIsCutAndReadInTheEnginesPixels) {
    setenv("VEXIL_SHARPNESS", "3", true);
    const ScriptedApp app(0);
    unsetenv("VEXIL_SHARPNESS");
    GfxDevice& device = GetGfxDevice();

    device.Clear(kClearAll, ColorRGBAf::kBlack);
    device.SetScissorEnabled(true);
    // At sharpness 3, one engine pixel is three by three true ones: here the columns 30 to 32 and
    // the rows 60 to 62.
    device.SetScissorRect({10, 20, 1, 1});
    device.Clear(kClearAll, {1, 0, 0, 1});
    // Past the device and in true pixels: column 33 is one of the three of engine pixel 11. Read
    // back, that pixel is a third red, 255 / 3 = 85.
    gl.Scissor(33, 60, 1, 3);
    device.Clear(kClearAll, {1, 0, 0, 1});

    ColorRGBA32 row[4];
    device.ReadPixels({9, 20, 4, 1}, &row[0].r);
    EXPECT_EQ((std::vector{row[0].r, row[1].r, row[2].r, row[3].r}), (std::vector<uint8_t>{0, 255, 85, 0}));
}

TEST(Window, SmoothsAPictureThatIsStretchedByAPart) {
    const ScriptedApp app(0);
    SDL_SetWindowSize(SDL_GL_GetCurrentWindow(), 480, 720);
    DrawMarker({50, 100});
    // At a scale of 1.5 the edges of the square fall within window pixels. Without smoothing, the
    // red would be either 0 or 255.
    EXPECT_TRUE(std::ranges::any_of(GetMainWindow().Capture(), [](ColorRGBA32 c) { return c.r > 0 && c.r < 255; }));
}

TEST(Window, PaintsAnOverlayOnlyWhenItHasChanged) {
    struct Dot final : Overlay {
        Dot() { Present(); }
        // Overlays count from the top, so row 319 is the bottom one, with which the capture
        // begins. The green value tells how often it has been painted.
        void Draw(Canvas& canvas) const override { canvas.Fill({0, 319, 1, 1}, ColorRGBA32{0, ++paintings, 0, 255}); }
        bool HandleTap(Vector2f, Vector2f) override { return Invalidate(), true; }
        mutable uint8_t paintings = 0;
    };
    ScriptedApp app;
    const Dot dot;
    app.RunFrames(5);
    app.Tap({1, 1});
    app.RunFrames(5);
    EXPECT_EQ(GetMainWindow().Capture().front().g, 2);
}

TEST(Games, KeepTheirFilesApartAndFindTheirPreferencesFromTheStart) {
    const TestBundle bundle([](BundleAuthor&) { GetPlayerSettings().productName = "../Crates"; });
    TestApp game(bundle.GetPath());
    // Slashes and a leading dot become hyphens, so that the name cannot lead to another folder.
    EXPECT_EQ(GetLastPathNameComponent(GetUserDataFolder()), "-.-crates");
    EXPECT_STREQ(SDL_GetWindowTitle(SDL_GL_GetCurrentWindow()), "../Crates");

    // 1 if the level is 0, otherwise 0: in both cases another level than the present one.
    const int level = GetQualitySettings().GetCurrentLevel() == 0;
    PlayerPrefs::SetInt("VexilGraphicsQuality", level);
    game.RunFrames(35);
    // A second store reads the file while the game still runs, so it sees what a crash would
    // leave. At 30 frames a second, 35 frames are about 1.17 seconds.
    PreferenceStore afterCrash;
    afterCrash.Open(GetUserDataFolder() + "/preferences");
    EXPECT_TRUE(afterCrash.Find("VexilGraphicsQuality")) << "stored within little more than a second";
    game.Restart();
    EXPECT_EQ(GetQualitySettings().GetCurrentLevel(), level);

    std::string title;
    for (int i = 0; i < 200; ++i) title += "é";
    SetApplicationName(title);
    // An é takes two bytes, so the title has 400. File names commonly end at 255 bytes, which
    // would halve a letter; 127 letters make 254.
    EXPECT_EQ(GetLastPathNameComponent(GetUserDataFolder()), title.substr(0, 254)) << "whole characters";
}

/// A landscape game whose first level holds one script.
TestBundle MakeGameThatBeginsWith(const char* className) {
    return TestBundle([&](BundleAuthor& author) {
        GetPlayerSettings().defaultScreenOrientation = 2;
        MonoManager& scripts = CreateObject<MonoManager>();
        scripts.SetScriptAssemblies({"Assembly-CSharp-firstpass.dll", "app_test_scripts.dll"});
        author.managers[kMonoManagerIndex] = &scripts;
        MonoScript& script = MonoScript::Create(className, "", "app_test_scripts.dll");
        author.writer.Add("sharedassets0.assets", script);
        GameObject& owner = author.AddGameObject(kMainDataFileName, className);
        author.AddComponent<MonoBehaviour>(kMainDataFileName, owner).SetScript(&script);
    });
}

TEST(FirstLevel, AwakensOnTheScreenThatItWillBeShownOn) {
    const TestBundle bundle = MakeGameThatBeginsWith("Painter");
    const TestApp app(bundle.GetPath());
    // The script writes this as it awakens, so the landscape of the settings must be in force by
    // then, before its own wish for portrait.
    EXPECT_EQ(PlayerPrefs::GetString("canvas"), "480 x 320");
    EXPECT_EQ(GetScreenManager().GetScreenOrientation(), ScreenOrientation::kPortrait) << "as its script asked";
}

TEST(FirstLevel, CanTalkToTheSocialServiceFromTheStart) {
    const TestBundle bundle = MakeGameThatBeginsWith("Greeter");
    TestApp app(bundle.GetPath());
    app.RunFrames(2);
    EXPECT_EQ(PlayerPrefs::GetString("greeting"), "tester True");
    EXPECT_EQ(PlayerPrefs::GetString("logged in"), "1");
    EXPECT_EQ(PlayerPrefs::GetInt("PLAllowNotifications"), 0);
    EXPECT_EQ(ReadSocialRecords().achievements["77"], 100);
}

TEST(LogCallback, HearsAtOnceWhatGoesWrongAsTheGamePausesOrQuits) {
    ScriptedApp app;
    app.AddScript("BlackBox");
    app.SetFocus(false);
    // No frame has been run since the focus was lost, so the callback cannot have waited for one.
    EXPECT_EQ(PlayerPrefs::GetString("black box"), "BlackBox: Exception: pause;");
    app.Restart();
    EXPECT_EQ(PlayerPrefs::GetString("black box"), "BlackBox: Exception: pause;BlackBox: Exception: quit;");
}

TEST(FramePacer, RestsForWhatIsLeftOfTheFrame) {
    // A frame at 30 a second lasts 0.03333 seconds, of which 0.02333 are left after 0.010. A frame
    // that is barely late gets no rest, a very late one still a millisecond.
    EXPECT_NEAR(FramePacer::GetRestAfter(0.010), 0.02333, 1e-5);
    EXPECT_EQ(FramePacer::GetRestAfter(0.0338), 0);
    EXPECT_EQ(FramePacer::GetRestAfter(0.040), 0.001);
}

TEST(AccelerometerWatchdog, RegistersEveryNinetyFramesWhileNoSampleArrivesOrTheDelegateIsLost) {
    const CapturedLog log;
    Accelerometer accelerometer;
    AccelerometerWatchdog watchdog(accelerometer);
    const auto registrationsAfter = [&](int frames) {
        while (frames-- > 0) watchdog.Check();
        // Counts since the start of the test, not since the last call.
        return log.Count("-> force accelerometer registration\n");
    };
    // The first check registers at once, and the 90th after it does so again.
    EXPECT_EQ(registrationsAfter(1), 1);
    EXPECT_EQ(registrationsAfter(89), 1);
    EXPECT_EQ(registrationsAfter(1), 2);

    accelerometer.Poll();
    EXPECT_EQ(registrationsAfter(200), 2);

    accelerometer.SetDelegate(nullptr, 0);
    EXPECT_EQ(registrationsAfter(89), 2) << "the countdown stood still meanwhile";
    // The 90th frame without a delegate is the first of these. The new registration brings the
    // delegate back, or two more would follow in the other 199.
    EXPECT_EQ(registrationsAfter(200), 3);
}

// googletest makes a new object for each test, and so a new player with the script Witness.
class AppTest : public testing::Test {
protected:
    AppTest() { m_App.AddScript("Witness"); }

    // The touches of one frame alone, as phase, place and tap count; an empty string means none.
    std::string NextTouches() {
        m_App.RunFrames();
        return PlayerPrefs::GetString("touches");
    }

    ScriptedApp m_App;
};

TEST_F(AppTest, KeysAreFingersThatSlideInOrTap) {
    m_App.SetKey("W", true);
    // The finger lands far below the screen and slides to its place a frame later.
    EXPECT_EQ(NextTouches(), "Began 0,-1680 x1;");
    EXPECT_FALSE(SDL_IsTextInputActive()) << "an input method would hold the keys back";
    EXPECT_EQ(NextTouches(), "Moved 70,100 x1;");

    m_App.SetKey("D", true);
    m_App.PressKey("Left Shift");
    // The values fit a finger 40 from a centre at 70,60. W alone is 40 above it; with D it goes 40
    // / √2, about 28, both ways: 98,88.
    EXPECT_EQ(NextTouches(), "Moved 98,88 x1;Began 240,30 x1;");
    EXPECT_EQ(NextTouches(), "Stationary 98,88 x1;Ended 240,30 x1;");
    // A player who turns round presses the new key before the old one is up.
    m_App.SetKey("A", true);
    // The newer of two opposite keys wins, so x is 70 - 28 = 42. Once A is up, D counts again.
    EXPECT_EQ(NextTouches(), "Moved 42,88 x1;");
    m_App.SetKey("A", false);
    EXPECT_EQ(NextTouches(), "Moved 98,88 x1;");
    m_App.PressKey("Left Shift");
    EXPECT_EQ(NextTouches(), "Stationary 98,88 x1;Began 240,30 x2;");

    m_App.SetFocus(false);
    m_App.SetFocus(true);
    EXPECT_EQ(NextTouches(), "Canceled 98,88 x1;Canceled 240,30 x2;");
    // W and D are still down, but after the loss of focus they hold no finger.
    EXPECT_EQ(NextTouches(), "");
}

TEST_F(AppTest, AMouseButtonHoldsAFingerThatFollowsTheCursorOverThePicture) {
    const auto send = [&](uint32_t type, int x, int y) {
        SDL_Event event{.button = {.type = type, .button = SDL_BUTTON_RIGHT, .x = x, .y = y}};
        if (type == SDL_MOUSEMOTION) event.motion = {.type = type, .x = x, .y = y};
        m_App.GetController().HandleEvent(event);
    };
    send(SDL_MOUSEBUTTONDOWN, 240 + 60, 160 - 40);
    // This finger is 1000 to the right of the cursor and 20 above it: 300 + 1000, and 320 - 120 +
    // 20 = 220.
    EXPECT_EQ(NextTouches(), "Began 1300,220 x1;");
    send(SDL_MOUSEMOTION, 510, -30);
    // The cursor is held at 479,319, the last pixel, before the shift is added.
    EXPECT_EQ(NextTouches(), "Moved 1479,339 x1;") << "it stays on the picture";
    send(SDL_MOUSEBUTTONUP, 510, -30);
    EXPECT_EQ(NextTouches(), "Ended 1479,339 x1;");

    send(SDL_MOUSEBUTTONDOWN, 240, 300);
    send(SDL_MOUSEBUTTONUP, 240, 300);
    // Both events come before the frame. The touch begins in it and must not be dropped because
    // the button is up again.
    EXPECT_EQ(NextTouches(), "Began 1240,40 x1;") << "the briefest click arrives, too";
}

TEST_F(AppTest, TheClickThatClosesAnOverlayIsNotMeantForTheGame) {
    m_App.SetKey("W", true);
    m_App.RunFrames(2);
    OpenKeyboard({});
    EXPECT_EQ(NextTouches(), "Ended 70,100 x1;") << "nor is a key that was held before";
    // The click comes while the keyboard is open, which then closes before a frame runs. What
    // counts is the state at the click, not at the frame.
    m_App.GetController().HandleEvent({.button = {.type = SDL_MOUSEBUTTONDOWN, .button = SDL_BUTTON_RIGHT}});
    HideKeyboard();
    m_App.GetController().HandleEvent(
        {.key = {.type = SDL_KEYDOWN, .repeat = 1, .keysym = {.scancode = SDL_SCANCODE_W}}});
    EXPECT_EQ(NextTouches(), "") << "nor is a key that repeats";
}

TEST_F(AppTest, ATouchScreenGivesEachFingerInSharesOfTheWindow) {
    const auto send = [&](uint32_t type, SDL_FingerID finger, float x, float y) {
        m_App.GetController().HandleEvent({.tfinger = {.type = type, .fingerId = finger, .x = x, .y = y}});
    };
    send(SDL_FINGERDOWN, 7, 0.25f, 0.25f);
    send(SDL_FINGERDOWN, 9, 0.75f, 0.5f);
    // Shares are counted from the top: 0.25 * 480 = 120 and (1 - 0.25) * 320 = 240.
    EXPECT_EQ(NextTouches(), "Began 120,240 x1;Began 360,160 x1;");
    send(SDL_FINGERUP, 7, 0.25f, 0.25f);
    send(SDL_FINGERMOTION, 9, 0.5f, 0.75f);
    EXPECT_EQ(NextTouches(), "Ended 120,240 x1;Moved 240,80 x1;");
    EXPECT_EQ(PlayerPrefs::GetString("drag"), "-120,-80");
}

TEST_F(AppTest, ThePlayerResumesOnlyWhenNothingHoldsItPaused) {
    Command("LaunchDashboard|0");
    m_App.SetFocus(false);
    m_App.SetFocus(true);
    // This tap hits nothing that closes the dashboard, so the player stays paused although the
    // focus is back.
    m_App.Tap({5, 5});
    EXPECT_FALSE(PlayerPrefs::HasKey("frames"));

    m_App.SetFocus(false);
    // This one closes the dashboard, but the focus is still away. Both holds must be gone before a
    // frame counts.
    m_App.Tap({450, 300});
    EXPECT_TRUE(IsPaused());
    m_App.SetFocus(true);
    EXPECT_EQ(NextTouches(), "");
    EXPECT_EQ(PlayerPrefs::GetInt("frames"), 1);
}

TEST_F(AppTest, AGameMayRunOnInTheBackground) {
    for (const bool runs : {true, false}) {
        GetPlayerSettings().runInBackground = runs;
        m_App.SetFocus(false);
        EXPECT_EQ(IsPaused(), !runs);
        m_App.SetFocus(true);
        EXPECT_FALSE(IsPaused());
    }

    m_App.SetFocus(false);
    GetPlayerSettings().runInBackground = true;
    // The setting may change while the player is paused; it takes effect with the next frame.
    m_App.RunFrames();
    EXPECT_FALSE(IsPaused());
    GetPlayerSettings().runInBackground = false;
    SendToWitness("ShowScoresAndRunOn");
    m_App.RunFrames(2);
    EXPECT_TRUE(IsPaused()) << "behind the dashboard it does not run on";
}

TEST_F(AppTest, AChallengeSentTodayCanBePlayedAfterARestart) {
    PlayerPrefs::SetInt("score", 1200);
    // 5000000000 does not fit into 32 bits, so a shortened ID would show below. The last argument
    // names the preference that goes along.
    Command("DisplaySendChallengeModalWithPlayerPrefs|5000000000|Try this|score");
    m_App.PressKey("Return");
    EXPECT_FALSE(IsPaused());

    m_App.Restart();
    EXPECT_EQ(PlayerPrefs::GetInt("PLBootedWithUnviewedChallenges"), 1) << "already in the first frame";
    m_App.AddScript("Witness");
    m_App.RunFrames();
    EXPECT_EQ(PlayerPrefs::GetString("last words"), "goodbye");

    Command("LaunchDashboard|3");
    m_App.Tap({240, 260});
    EXPECT_FALSE(IsPaused());
    EXPECT_EQ(PlayerPrefs::GetString("challenge"), "Beat my score 5000000000 True");
    EXPECT_EQ(PlayerPrefs::GetInt("score to beat"), 1200);

    // Copies the received data to a file, which the second form sends back. At the end the data of
    // both challenges must be equal.
    Command("GetChallengeDataToFile|copy");
    Command("SubmitChallengeResult|1|Won");
    for (const char* form : {"WithPlayerPrefs|1|Won|Again|score", "WithFile|1|Won|Once more|copy"}) {
        Command(std::string("DisplayChallengeCompletedModal") + form);
        EXPECT_TRUE(IsPaused());
        m_App.Tap({240, 226});
        EXPECT_FALSE(IsPaused());
    }
    const std::vector<SocialRecords::Challenge> challenges = ReadSocialRecords().challenges;
    ASSERT_EQ(challenges.size(), 3u);
    EXPECT_EQ(challenges[0].outcome + challenges[1].text + challenges[2].text, "WonAgainOnce more");
    EXPECT_EQ(challenges[2].data, challenges[0].data);
}

TEST_F(AppTest, SocialCommandsLeaveTheirMarkInTheRecords) {
    WriteFileAtomically(GetDocumentsPath() + "/replay", "moves");
    for (const char* command :
         {"UpdateAchievement|77|40|True", "UpdateAchievement|77|10|False", "SendSocialNotification|Hello|sun",
          "UploadBlobFromFile|key|replay", "DisplaySendChallengeModalWithFile|5000000000|Try this|replay"}) {
        Command(command);
    }
    // The last command opens a window that waits for Enter, so it has to stay last.
    m_App.PressKey("Keypad Enter");

    SocialRecords records = ReadSocialRecords();
    // The later report of 10 does not lower the 40.
    EXPECT_EQ(records.achievements["77"], 40);
    EXPECT_EQ(records.posts, std::vector<std::string>{"Hello [sun]"});
    EXPECT_EQ(records.blobs["key"], "moves");
    EXPECT_EQ(records.challenges.at(0).data, "moves");

    for (const char* command : {"LaunchDashboardWithLeaderboardID|55", "PresentUserParlaneApprovalModal"}) {
        Command("SetDashboardOrientation|3");
        Command(command);
        EXPECT_TRUE(IsPaused()) << command;
        m_App.PressKey("Escape");
        EXPECT_FALSE(IsPaused()) << command;
    }
}

TEST_F(AppTest, TheDashboardLeadsToAScoreAndBackPageByPage) {
    Command("SubmitHighScore|12|12|55|True");
    Command("LaunchDashboard|0");
    std::vector<std::vector<ColorRGBA32>> pages = {GetMainWindow().Capture()};
    for (int depth = 0; depth < 2; ++depth) {
        m_App.Tap({240, 260});
        pages.push_back(GetMainWindow().Capture());
        EXPECT_FALSE(pages[depth + 1] == pages[depth]) << depth;
    }
    for (int depth = 1; depth >= 0; --depth) {
        m_App.PressKey("Backspace");
        EXPECT_TRUE(GetMainWindow().Capture() == pages[depth]) << depth;
    }
    m_App.PressKey("Escape");

    const auto leadsTo = [&](const std::string& command, const std::vector<ColorRGBA32>& page) {
        Command(command);
        const std::vector<ColorRGBA32> direct = GetMainWindow().Capture();
        m_App.PressKey("Escape");
        // The lower 280 rows of 480 pixels; the title above them may differ by the way the page
        // was reached.
        constexpr size_t kBelowTheTitle = 480 * 280;
        return std::equal(direct.begin(), direct.begin() + kBelowTheTitle, page.begin());
    };
    EXPECT_TRUE(leadsTo("LaunchDashboardWithLeaderboardID|55", pages[2]));
    Command("SubmitHighScore|5|5|55|True");
    EXPECT_FALSE(leadsTo("LaunchDashboardWithLeaderboardID|55", pages[2])) << "the new score";
    // 12 is still the best score after the 5, so this page has not changed.
    EXPECT_TRUE(leadsTo("LaunchDashboard|1", pages[1])) << "the best score stands beside the leaderboard's name";
}

TEST_F(AppTest, AUserNameCannotForgeScoreRows) {
    setenv("USER", "eve,999:bob", true);
    m_App.Restart();
    m_App.AddScript("Witness");
    Command("SubmitHighScore|12|12|55|True");
    Command("GetHighScoreForLeaderboardIDAndPageNumber|55|1|True");
    m_App.RunFrames();
    // A comma parts name and score, and a colon ends a row. With its own signs kept, the name
    // would read as a row of eve with 999.
    EXPECT_EQ(PlayerPrefs::GetString("rows"), "eve_999_bob,12:");
}

TEST_F(AppTest, OfADividedPageOfScoresOnlyTheSecondSectionCounts) {
    struct DividingClient final : LocalSocialClient {
        DividingClient() : LocalSocialClient("", "", "me") {}
        void GetHighScores(const std::string& id, int sectionCount, bool, Answer<HighScorePage> answer) override {
            HighScorePage page;
            // Section i holds one score of i. With one section there is no second and no answer,
            // with three the second brings 2.
            for (int i = 1; i <= sectionCount; ++i) page.sections.push_back({{id, "section", i, ""}});
            answer(page);
        }
    };
    const SocialBridge bridge(std::make_unique<DividingClient>());
    Command("GetHighScoreForLeaderboardIDAndPageNumber|55|1|True");
    EXPECT_FALSE(PlayerPrefs::HasKey("rows"));
    Command("GetHighScoreForLeaderboardIDAndPageNumber|55|3|True");
    EXPECT_EQ(PlayerPrefs::GetString("rows"), "section,2:");
}

TEST_F(AppTest, ANoticeWaitsWhileTheWindowIsNotInFocus) {
    const auto noticesAfterAWhile = [&] {
        m_App.RunFrames();
        // The clock of the test jumps, so nothing has to wait. Ten seconds are enough for a notice
        // to leave, as the last check shows, but not while the focus is away.
        m_App.clock.Advance(10);
        m_App.RunFrames();
        return Overlay::GetPresented().size();
    };
    Command("SubmitHighScore|12|12|55|False");
    m_App.SetFocus(false);
    EXPECT_EQ(noticesAfterAWhile(), 1u);
    const std::vector<ColorRGBA32> ofTheBest = GetMainWindow().Capture();
    Command("SubmitHighScore|12|12|55|False");
    m_App.RunFrames();
    EXPECT_FALSE(GetMainWindow().Capture() == ofTheBest) << "its equal is no new best score";
    m_App.SetFocus(true);
    EXPECT_EQ(noticesAfterAWhile(), 0u);
}

TEST_F(AppTest, TypingReachesOnlyTheKeyboardThatIsOpen) {
    SendToWitness("AskTwice");
    m_App.RunFrames(2);
    m_App.SetKey("W", true);
    m_App.Type("wäß€");
    // Takes away the whole €, three bytes in UTF-8, so that the pasted signs follow the ß.
    m_App.PressKey("Backspace");
    m_App.Press(0, {100, 20});
    EXPECT_EQ(NextTouches(), "");

    SDL_SetClipboardText("!?");
    m_App.GetController().HandleEvent({.key = {.type = SDL_KEYDOWN, .keysym = {.sym = SDLK_v, .mod = KMOD_CTRL}}});
    m_App.PressKey("Return");
    m_App.RunFrames();
    EXPECT_EQ(PlayerPrefs::GetString("typed"), "Ann True wäß!?");
}

TEST_F(AppTest, AQuitMayBeCancelledWithinItsFrame) {
    SendToWitness("Quit");
    // Both messages are heard in the same frame, so the quit must not take effect before its end.
    SendToWitness("CancelQuit");
    m_App.RunFrames();
    EXPECT_FALSE(IsQuitRequested());
}

TEST_F(AppTest, AScriptMayEndTheProcessWithAStatus) {
    SendToWitness("Exit");
    m_App.GetController().Run();
    EXPECT_EQ(PlayerPrefs::GetString("before exit"), "yes");
    EXPECT_EQ(PlayerPrefs::GetString("after exit"), "");
    EXPECT_TRUE(m_App.log.Contains("The game ends, because a script called Environment.Exit(3)."));

    // The thread that the script has left behind would hold up an ordinary end.
    TemporaryFolder folder;
    // The threadsafe style runs this test anew in a child process, which ends without clearing up,
    // so its temporary folders are taken over here. A plain fork would copy just the calling
    // thread.
    folder.TakeThoseOfChildren();
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(EndProcess(), testing::ExitedWithCode(3), "");
}

TEST_F(AppTest, QueuedMessagesReachScriptsOrAreReported) {
    using List = std::vector<ScriptMessageArgument>;
    ScriptMessageArgument deep = 1;
    // Wraps the number in nine lists, which lie in a tenth below. At that depth the value arrives
    // as null, though the lists themselves are kept. Round brackets matter: braces would make a
    // list of two elements.
    for (int level = 0; level < 9; ++level) deep = List(1, deep);
    SendToWitness("Describe", List{7, 0.5f, std::string("text"), deep});
    SendToWitness("Unheard");
    ScriptMessageQueue::Get().Add({"Nobody", "Describe", {}});
    SendToWitness("Quit");
    m_App.GetController().Run();

    EXPECT_EQ(PlayerPrefs::GetString("argument"), "[Int32 Single String [[[[[[[[[null]]]]]]]]]]");
    EXPECT_TRUE(m_App.log.Contains("SendMessage: object Witness does not have receiver for function Unheard!\n"));
    EXPECT_TRUE(m_App.log.Contains("SendMessage: object Nobody not found!\n"));
    // The messages are handled in order within one frame, so Quit comes last.
    EXPECT_EQ(PlayerPrefs::GetInt("frames"), 1);
}

}  // namespace
}  // namespace vexil
