/*
 * Builds a running game whose steps each write a line to Probe's journal, then compares that list
 * with the order a frame has to keep. Recording versions of the physics manager, network manager
 * and GUI host take the places of the usual ones, and repeating delayed calls mark the four call
 * passes. The fixture empties the journal once all is set up, so a test reads only what its own
 * frames noted. Other tests here use the same game to measure time, key state and sound.
 */
#include "engine/player/PlayerLoop.h"

#include "audio/System.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioManager.h"
#include "engine/audio/AudioSource.h"
#include "engine/gui/GUIManager.h"
#include "engine/gui/GUIScriptHost.h"
#include "engine/host/ScreenManager.h"
#include "engine/input/InputManager.h"
#include "engine/player/Player.h"
#include "engine/scene/ComponentRules.h"
#include "engine/scene/time/DelayedCallManager.h"
#include "engine/scene/time/TimeManager.h"
#include "engine/scripting/objects/FinalizerQueue.h"
#include "tests/engine/player/PlayerFixture.h"
#include "tests/support/OffscreenGraphics.h"
#include "tests/support/TestSounds.h"

namespace vexil {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Not;

/// Writes the hooks of the physics manager into the journal.
class RecordingPhysics final : public GlobalGameManager {
    void ZeroTimeStep() override { Probe::Note("physics: no time"); }
    void BeforeFirstFixedStep() override { Probe::Note("physics: prepare"); }
    void FixedStep() override { Probe::Note("physics: step"); }
    void AfterFixedSteps() override { Probe::Note("physics: interpolate"); }
    void UpdateAfterAnimation() override { Probe::Note("physics: after animation"); }
    void BeforeRendererUpdate() override { Probe::Note("physics: before renderers"); }
};

// Its single line shows where the network falls between the two script updates.
class RecordingNetwork final : public GlobalGameManager {
    void NetworkUpdate() override { Probe::Note("network"); }
};

class RecordingGUIHost final : public GUIScriptHost {
public:
    bool hasFocusedTextField = false;

private:
    bool UsesLayout(const Behaviour&) override { return false; }
    bool DoGUI(Behaviour& script, const InputEvent&, bool, bool) override {
        Probe::Note(script.GetName() + ":OnGUI");
        // Reports the focus to the input manager from inside the GUI pass, so a change of the flag
        // has no effect until a frame draws its GUI.
        GetInputManager().textFieldInput = hasFocusedTextField;
        return false;
    }
    bool DoWindows(const InputEvent&) override { return false; }
    void BeginTabControlSearch() override {}
    void EndTabControlSearch(int) override {}
    void ClearKeyboardControl() override {}
    void ClearHotControl() override {}
};

/// A running game in which every step of a frame leaves a line in the journal.
class PlayerLoopTest : public PlayerFixture {
protected:
    // The order matters: the present hook is set before the engine starts, and the hero can be
    // found only once the game runs. The camera is what gives the hero its culling and rendering
    // callbacks.
    PlayerLoopTest() {
        m_Graphics.onPresent = [] { Probe::Note("present"); };
        EXPECT_TRUE(Start());
        Probe& hero = FindProbe("hero");
        AddComponentByName(*hero.GetGameObject(), "Camera");
        GetScreenManager().SetScreenSize(m_Graphics.GetWidth(), m_Graphics.GetHeight());

        InitGUIManager(m_GUIHost);
        GetGUIManager().AddGUIScript(m_GUINode.emplace(&hero));
        // The loop reaches its managers through this table, so replacing two entries is enough to
        // record their hooks.
        GetManagerTable().managers[kPhysicsManagerIndex] = &m_Physics;
        GetManagerTable().managers[kNetworkManagerIndex] = &m_Network;

        NoteEachPass(hero, kCallAtFrameStart, "calls: frame start");
        NoteEachPass(hero, kCallInFixedStep, "calls: fixed step");
        NoteEachPass(hero, kCallAfterUpdate, "calls: after update");
        NoteEachPass(hero, kCallAtEndOfFrame, "calls: end of frame");
        // Starting the game has already left lines behind; they are thrown away here.
        Probe::TakeJournal();
    }

    // The table still points at members of this class, and those die before the base class
    // destructor runs. So the entries are rebuilt first and the game is shut down here, while
    // m_Graphics and the GUI node still exist.
    ~PlayerLoopTest() override {
        RebuildManagerTable();
        PlayerShutdown();
    }

    // With no delay and endless repeats, the call runs in each pass of its mode. The text travels
    // as the untyped user data, so it must outlive the game, as string literals do; the const_cast
    // is harmless because the callback only reads it.
    static void NoteEachPass(Object& object, CallMode mode, const char* text) {
        const auto note = [](Object*, void* entry) { Probe::Note(static_cast<const char*>(entry)); };
        GetDelayedCallManager().ScheduleCall(note, &object, 0, const_cast<char*>(text),
                                             DelayedCallManager::kRepeatAlways, nullptr, mode);
    }

    std::vector<std::string> RecordFrame(double seconds = 0.02) {
        RunFrame(seconds);
        return Probe::TakeJournal();
    }

    OffscreenGraphics m_Graphics{16, 16};
    RecordingPhysics m_Physics;
    RecordingNetwork m_Network;
    RecordingGUIHost m_GUIHost;
    // Optional because the node needs the hero, who does not exist until the constructor body has
    // started the game.
    std::optional<BehaviourListNode> m_GUINode;
};

TEST_F(PlayerLoopTest, AFrameRunsItsStepsInTheOrderScriptsRelyOn) {
    // A frame begins by presenting the picture drawn in the one before, and the first frame has
    // none to show.
    EXPECT_THAT(RecordFrame(), Not(Contains("present")));
    RecordFrame();

    // A nested call has to return without running any step: it leaves one message in the log and
    // nothing in the journal. The 0.05 seconds below give two fixed steps, so the fixed-step group
    // appears twice as a whole, while "prepare" and "interpolate" stand once around it.
    FindProbe("hero").on["Update"] = [] { PlayerLoop(); };
    for (int record = 0; record < 2; ++record) {
        QueueFinalizedRecord(nullptr, [](void*) { Probe::Note("release: what scripts let go"); });
    }
    // clang-format off
    EXPECT_THAT(RecordFrame(0.05), ElementsAre(
        "present", "calls: frame start", "physics: prepare",
        "hero:FixedUpdate", "physics: step", "calls: fixed step",
        "hero:FixedUpdate", "physics: step", "calls: fixed step",
        "physics: interpolate",
        "hero:Update", "calls: after update", "physics: after animation", "network",
        "hero:LateUpdate", "calls: after update", "physics: before renderers",
        "hero:OnPreCull", "hero:OnPreRender", "hero:OnPostRender", "hero:OnGUI", "calls: end of frame",
        "release: what scripts let go", "release: what scripts let go"));
    // clang-format on
    EXPECT_EQ(m_Log.Count("PlayerLoop called recursively!"), 1);
}

TEST_F(PlayerLoopTest, WithoutTimeOrRenderingOnlyTheUpdatesRemain) {
    RecordFrame();
    GetTimeManager().SetTimeScale(0);
    // With a time scale of 0 the fixed steps give way to a single "no time" hook, yet
    // interpolation still runs. Without rendering there is no presenting, camera, GUI or
    // end-of-frame pass.
    PlayerLoop(/*batchMode=*/true, /*performRendering=*/false);
    EXPECT_THAT(Probe::TakeJournal(), ElementsAre("calls: frame start", "physics: no time", "physics: interpolate",
                                                  "hero:Update", "calls: after update", "physics: after animation",
                                                  "network", "hero:LateUpdate", "calls: after update"));
}

TEST_F(PlayerLoopTest, TellsWhatPresentingAndDrawingTookButNotTheScripts) {
    RecordFrame();
    m_Graphics.onPresent = [this] { m_Clock.Advance(0.25); };
    auto& on = FindProbe("hero").on;
    on["Update"] = [this] { m_Clock.Advance(1); };
    on["OnPreRender"] = [this] { m_Clock.Advance(0.5); };
    // Presenting takes 0.25 and drawing 0.5, which makes 0.75; the whole second spent in Update is
    // left out.
    EXPECT_NEAR(PlayerLoop(), 0.75, 1e-6);
}

TEST_F(PlayerLoopTest, HeldKeysAreLetGoWhenATextFieldTakesTheFocus) {
    InputManager& input = GetInputManager();
    input.SetKeyState('w', true);
    RecordFrame();
    EXPECT_TRUE(input.GetKey('w'));

    // The focus goes from false to true during this frame's GUI pass, and the key is already up
    // when the frame returns.
    m_GUIHost.hasFocusedTextField = true;
    RecordFrame();
    EXPECT_FALSE(input.GetKey('w'));

    input.SetKeyState('w', true);
    RecordFrame();
    EXPECT_TRUE(input.GetKey('w')) << "only the change of focus resets";
}

TEST_F(PlayerLoopTest, AButtonThatLoadsALevelIsHeardBeforehand) {
    const std::string steady = MakeWav(Signal(kTestSampleRate, 0.25f));
    AudioClip& clip = CreateObject<AudioClip>();
    clip.SetAudioData({.is3D = false}, {steady.begin(), steady.end()});
    clip.AwakeAfterLoad(AwakeMode::kCreated);
    AudioSource& button = *AddComponent<AudioSource>(*FindProbe("hero").GetGameObject());
    // Only the scheduled call may start the sound, so waking the source must not.
    button.SetPlayOnAwake(false);
    button.SetAudioClip(&clip);

    const auto play = [](Object* source, void*) { static_cast<AudioSource*>(source)->Play(); };
    // No repeats, so Play runs once, in the last call pass of the frame. The recording starts
    // after that frame and no other frame follows: the sound has to be playing already, without
    // waiting for the next update.
    GetDelayedCallManager().ScheduleCall(play, &button, 0, nullptr, 0, nullptr, kCallAtEndOfFrame);
    RunFrame();
    Recording heard;
    heard.Start(GetAudioManager().GetSystem());
    GetAudioManager().GetSystem().getNoSoundOutput()->advance(100);
    EXPECT_THAT(heard.left, testing::Each(0.25f));
}

}  // namespace
}  // namespace vexil
