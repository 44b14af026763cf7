// The native half of TestHost.cs: each test runs in the real application, on the game's own data.

#include <SDL.h>
#include <gtest/gtest.h>
#include <mono/metadata/loader.h>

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
#include "tests/support/ScriptTests.h"
#include "tests/support/TestApp.h"
#include "tests/support/TestSounds.h"

namespace vexil {
namespace {

std::string g_OpenedAddress;

/// Filling pixels is most of a scenario's cost, so Mesa is told to leave that out unless the pictures matter. The
/// engine culls, sorts and draws as ever. (Mesa's null driver would be cheaper still, but it writes into vertex
/// arrays.)
struct NoPixels {
    NoPixels() {
        const std::string_view suite = testing::UnitTest::GetInstance()->current_test_info()->test_suite_name();
        if (suite == "Gallery" || std::getenv("HALVANE_PICTURES")) return;
        setenv("LP_NO_RAST", "true", true);
        setenv("LP_NUM_THREADS", "0", true);  // They would have nothing to do.
    }

    ~NoPixels() {
        unsetenv("LP_NO_RAST");
        unsetenv("LP_NUM_THREADS");
    }
};

class TestHost {
public:
    TestHost() {
        s_Current = this;
        // Every run plays the same game, unless HALVANE_SEED asks for another.
        const char* seed = std::getenv("HALVANE_SEED");
        GetScriptRandom().SetSeed(seed ? std::atoi(seed) : 1);
        Bind<Press>("Press");
        Bind<Move>("Move");
        Bind<Release>("Release");
        Bind<SetKey>("SetKey");
        Bind<SetMouseButton>("SetMouseButton");
        Bind<MoveCursor>("MoveCursor");
        Bind<Listen>("Listen");
        Bind<HeardEnergy>("HeardEnergy");
        Bind<HeardPeak>("HeardPeak");
        Bind<SubmittedScores>("SubmittedScores");
        Bind<UnlockedAchievements>("UnlockedAchievements");
        Bind<OpenedAddress>("OpenedAddress");
        Bind<GoOffline>("GoOffline");
        Bind<IsPlaying>("IsPlaying");
        Bind<AllGameObjects>("AllGameObjects");
        Bind<OnlyCull>("OnlyCull");
        Bind<Photograph>("Photograph");
    }

    void RunFrames(int count) {
        m_App.RunFrames(count);
        if (!m_PicturePath.empty()) m_App.SavePicture(std::exchange(m_PicturePath, {}));
    }

private:
    template <auto Body>
    static void Bind(const std::string& name) {
        const auto call = &Signature<decltype(Body)>::template Call<Body>;
        mono_add_internal_call(("TestHost::" + name).c_str(), reinterpret_cast<const void*>(call));
    }

    static void Press(int finger, float x, float y) { s_Current->m_App.Press(finger, {x, y}); }
    static void Move(int finger, float x, float y) { s_Current->m_App.Move(finger, {x, y}); }
    static void Release(int finger) { s_Current->m_App.Release(finger); }
    static void SetKey(const std::string& key, bool down) { s_Current->m_App.SetKey(key.c_str(), down); }

    static void SetMouseButton(bool left, float x, float y, bool down) {
        const Vector2f point = ToWindow(x, y);
        SDL_Event event{};
        event.button = {.type = down ? SDL_MOUSEBUTTONDOWN : SDL_MOUSEBUTTONUP,
                        .button = static_cast<uint8_t>(left ? SDL_BUTTON_LEFT : SDL_BUTTON_RIGHT),
                        .x = static_cast<int32_t>(point.x),
                        .y = static_cast<int32_t>(point.y)};
        s_Current->m_App.GetController().HandleEvent(event);
    }

    static void MoveCursor(float x, float y) {
        const Vector2f point = ToWindow(x, y);
        SDL_Event event{};
        event.motion = {
            .type = SDL_MOUSEMOTION, .x = static_cast<int32_t>(point.x), .y = static_cast<int32_t>(point.y)};
        s_Current->m_App.GetController().HandleEvent(event);
    }

    static Vector2f ToWindow(float x, float y) {
        constexpr float kScreenHeight = 320;
        return Vector2f{x, kScreenHeight - y} * (GetMainWindow().GetSize().y / kScreenHeight);
    }

    static void Listen() { s_Current->m_Heard.Start(GetAudioManager().GetSystem()); }

    static float HeardEnergy() {
        const Signal& samples = s_Current->m_Heard.left;
        return std::inner_product(samples.begin(), samples.end(), samples.begin(), 0.0f);
    }

    static float HeardPeak() {
        const auto [lowest, highest] = std::ranges::minmax(s_Current->m_Heard.left);
        return std::max(-lowest, highest);
    }

    static std::string SubmittedScores() {
        SocialRecords records;
        records.Open(AppendPathName(GetUserDataFolder(), "social"));
        std::string text;
        for (const auto& [id, scores] : records.leaderboards) {
            for (const SocialRecords::Score& entry : scores) text += " " + id + ":" + std::to_string(entry.score);
        }
        return text.erase(0, 1);
    }

    static std::string UnlockedAchievements() {
        SocialRecords records;
        records.Open(AppendPathName(GetUserDataFolder(), "social"));
        std::string text;
        for (const auto& [id, percent] : records.achievements) text += " " + id;
        return text.erase(0, 1);
    }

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

    static void OnlyCull(Camera& camera) {
        auto* anyShader = static_cast<Shader*>(Object::FindObjectsOfClass(ClassID::kShader).at(0));
        camera.SetReplacementShader(anyShader, "NoShaderHasThisTag");
    }

    static void Photograph(const std::string& name) {
        if (const char* folder = std::getenv("HALVANE_PICTURES")) {
            s_Current->m_PicturePath = AppendPathName(folder, name + ".png");
        }
    }

    static inline TestHost* s_Current = nullptr;

    Recording m_Heard;  ///< Outlives the mixer.
    NoPixels m_Driver;
    TestApp m_App{HALVANE_BUNDLE};
    std::string m_PicturePath;
};

const UseScriptTestEngine<TestHost> kEngine;

}  // namespace
}  // namespace vexil

/// Takes the place of SDL's, so that no test starts a browser.
extern "C" int SDL_OpenURL(const char* url) {
    vexil::g_OpenedAddress = url;
    return 0;
}
