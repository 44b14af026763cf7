// The native half of TestHost.cs: each test runs in the real application, on the game's own data.

#include <SDL.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <utility>

#include "app/PlayerEntryPoints.h"
#include "app/social/SocialCommands.h"
#include "base/text/PathNames.h"
#include "engine/animation/Animation.h"
#include "engine/audio/AudioManager.h"
#include "engine/graphics/shader/Shader.h"
#include "engine/host/PlayerPrefs.h"
#include "engine/render/camera/Camera.h"
#include "engine/scene/GameObject.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/bindings/math/RandomBindings.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "platform/social/SocialRecords.h"
#include "platform/storage/PreferenceStore.h"
#include "platform/storage/UserFolders.h"
#include "platform/window/Window.h"
#include "tests/support/AppTestEngine.h"
#include "tests/support/ScriptTests.h"
#include "tests/support/TestSounds.h"

namespace vexil {
namespace {

// The last address the game asked to open, until OpenedAddress takes it. It stands outside
// TestHost because the C function at the end of the file writes it.
std::string g_OpenedAddress;

// Needs a running test, since current_test_info() is null outside one. TestHost asks while its
// members are made, so it must be created within a test.
bool IsGallery() {
    return std::string_view(testing::UnitTest::GetInstance()->current_test_info()->test_suite_name()) == "Gallery";
}

class TestHost {
public:
    // The members are made before this body runs, so the application is already up when the
    // generator is seeded and the calls are registered.
    TestHost() {
        s_Current = this;
        if (const char* seed = std::getenv("HALVANE_SEED")) GetScriptRandom().SetSeed(std::atoi(seed));
        InternalCalls calls("TestHost", "");
        calls.Add<SetMouseButton>("SetMouseButton");
        calls.Add<MoveCursor>("MoveCursor");
        calls.Add<Listen>("Listen");
        calls.Add<HeardEnergy>("HeardEnergy");
        calls.Add<HeardPeak>("HeardPeak");
        calls.Add<SubmittedScores>("SubmittedScores");
        calls.Add<UnlockedAchievements>("UnlockedAchievements");
        calls.Add<OpenedAddress>("OpenedAddress");
        calls.Add<GoOffline>("GoOffline");
        calls.Add<IsPlaying>("IsPlaying");
        calls.Add<AllGameObjects>("AllGameObjects");
        calls.Add<OnlyCull>("OnlyCull");
    }

    void RunFrames(int count) { m_Engine.RunFrames(count); }

private:
    static void SetMouseButton(bool left, float x, float y, bool down) {
        const Vector2f point = ToWindow(x, y);
        SDL_Event event{};
        event.button = {.type = down ? SDL_MOUSEBUTTONDOWN : SDL_MOUSEBUTTONUP,
                        .button = static_cast<uint8_t>(left ? SDL_BUTTON_LEFT : SDL_BUTTON_RIGHT),
                        .x = static_cast<int32_t>(point.x),
                        .y = static_cast<int32_t>(point.y)};
        // Handed straight to the controller instead of SDL's queue, so events arrive in the order
        // in which a script makes its calls.
        s_Current->m_Engine.GetApp().GetController().HandleEvent(event);
    }

    static void MoveCursor(float x, float y) {
        const Vector2f point = ToWindow(x, y);
        SDL_Event event{};
        event.motion = {
            .type = SDL_MOUSEMOTION, .x = static_cast<int32_t>(point.x), .y = static_cast<int32_t>(point.y)};
        s_Current->m_Engine.GetApp().GetController().HandleEvent(event);
    }

    // Scripts count y upwards on a screen 320 high, SDL downwards from the top of the window. In a
    // window 640 high, (100, 20) becomes (100, 300) and, doubled, (200, 600).
    static Vector2f ToWindow(float x, float y) {
        constexpr float kScreenHeight = 320;
        return Vector2f{x, kScreenHeight - y} * (GetMainWindow().GetSize().y / kScreenHeight);
    }

    static void Listen() { s_Current->m_Heard.Start(GetAudioManager().GetSystem()); }

    // Sums the squares of the samples, so that both signs count: 0.5 and -0.5 give 0.5, and
    // silence gives 0.
    static float HeardEnergy() {
        const Signal& samples = s_Current->m_Heard.left;
        return std::inner_product(samples.begin(), samples.end(), samples.begin(), 0.0f);
    }

    static float HeardPeak() {
        const auto [lowest, highest] = std::ranges::minmax(s_Current->m_Heard.left);
        // Negating the lowest sample lets a deep trough count as a peak: samples from -0.8 to 0.5
        // give 0.8. There must be at least one sample, so a script has to call Listen and let
        // sound be recorded first.
        return std::max(-lowest, highest);
    }

    static std::string SubmittedScores() {
        SocialRecords records;
        // Opened anew at each call, so the answer is what the game has stored in the folder by
        // then.
        records.Open(AppendPathName(GetUserDataFolder(), "social"));
        std::string text;
        for (const auto& [id, scores] : records.leaderboards) {
            for (const SocialRecords::Score& entry : scores) text += " " + id + ":" + std::to_string(entry.score);
        }
        // Drops the space before the first entry: scores 5 and 9 under "a" give "a:5 a:9". Without
        // scores the text is empty, and erasing from position 0 is still allowed.
        return text.erase(0, 1);
    }

    static std::string UnlockedAchievements() {
        SocialRecords records;
        records.Open(AppendPathName(GetUserDataFolder(), "social"));
        std::string text;
        for (const auto& [id, percent] : records.achievements) text += " " + id;
        return text.erase(0, 1);
    }

    // Empties the address as it answers, so a second call tells whether another one was opened
    // since.
    static std::string OpenedAddress() { return std::exchange(g_OpenedAddress, {}); }

    static void GoOffline() {
        GetPreferenceStore().Observe("PLCommand", [] { PlayerPrefs::SetInt(SocialCommands::kResultKey, 0); });
    }

    static bool IsPlaying(Animation& animation, const std::string& clip) {
        return animation.FindStateByName(clip)->GetEnabled();
    }

    static MonoArray* AllGameObjects() {
        return CreateWrapperArray(Object::FindObjectsOfClass(ClassID::kGameObject),
                                  GetWrapperClass(ClassID::kGameObject));
    }

    // A replacement shader with a tag draws only objects whose own shader has that tag. As none
    // has this one, the camera still culls but draws none of them. It does not matter which shader
    // is given, but one must be loaded, or at(0) throws.
    static void OnlyCull(Camera& camera) {
        auto* anyShader = static_cast<Shader*>(Object::FindObjectsOfClass(ClassID::kShader).at(0));
        camera.SetReplacementShader(anyShader, "NoShaderHasThisTag");
    }

    static inline TestHost* s_Current = nullptr;

    // Must stay declared before m_Engine: members are destroyed in reverse order, so the recording
    // is still there while the engine shuts down.
    Recording m_Heard;  ///< Outlives the mixer.
    AppTestEngine m_Engine{HALVANE_BUNDLE, /*looksAtPixels=*/IsGallery()};
};

const UseScriptTestEngine<TestHost> kEngine;

}  // namespace
}  // namespace vexil

/// Takes the place of SDL's, so that no test starts a browser.
extern "C" int SDL_OpenURL(const char* url) {
    // Copies the text, since the pointer belongs to the caller. 0 is SDL's answer for success.
    vexil::g_OpenedAddress = url;
    return 0;
}
