/*
 * Checks how the engine and its managed scripts get on: exceptions, crashes, messages, coroutines,
 * recursion, calls by name, assemblies and the unloading of assets. A typical test creates a
 * ScriptTestEngine, adds scripts by class name, sends something or runs frames, and then looks at
 * the log or at the notes of the scripts. These notes are shared between scripts and are emptied
 * by TakeNotes, so tests call it once before the part that matters. Some tests do without the
 * engine, and one goes on after it has ended.
 */
#include <gmock/gmock.h>

#include <mono/metadata/image.h>

#include <cmath>
#include <csignal>
#include <filesystem>

#include "base/text/Strings.h"
#include "engine/assets/BuiltinResources.h"
#include "engine/assets/PersistentManager.h"
#include "engine/object/TextAsset.h"
#include "engine/object/UseClass.h"
#include "engine/render/lights/LightmapSettings.h"
#include "engine/scene/lifetime/GarbageCollectSharedAssets.h"
#include "engine/scene/messages/Messages.h"
#include "engine/scripting/bindings/math/RandomBindings.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/ExceptionLog.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/runtime/ManagedString.h"
#include "engine/scripting/runtime/MonoRuntime.h"
#include "engine/scripting/scripts/MonoManager.h"
#include "platform/overlay/Keyboard.h"
#include "tests/base/TemporaryFolder.h"
#include "tests/support/ScriptTestEngine.h"

namespace vexil {
namespace {

using testing::ContainsRegex;

// Returns what the scripts have noted since the last call and clears it. Where the result is not
// used, the call only drops earlier notes.
std::string TakeNotes() {
    return CallScript("Recorder", "TakeNotes");
}

TEST(ScriptHost, AnExceptionIsLoggedWithItsLineAndTheFrameGoesOn) {
    ScriptTestEngine engine;
    engine.AddScript("Thrower");
    engine.AddScript("Recorder");
    TakeNotes();
    engine.RunFrames(1);

    // The folder and the line number are left open, so that the test does not depend on where the
    // scripts were built or on edits to them.
    EXPECT_THAT(engine.log.Text(),
                ContainsRegex("NullReferenceException.*Thrower.Update.*Filename: [^ ]*/MessageTests.cs Line: [0-9]+"));
    // The script that throws does not keep the Recorder from getting its update, nor the later
    // phase of the same frame.
    EXPECT_THAT(TakeNotes(), testing::EndsWith(" Update LateUpdate"));
}

TEST(ScriptHost, AnExceptionIsBlamedOnTheFirstLineOfTheGamesOwnCode) {
    // A relative path, or one below the given folder, counts as the game's own. In the first case
    // /usr/lib.cs is passed over for game/B.cs. If no line is the game's own, the first location
    // stands, and a trace without any gives an empty path and -1.
    const std::pair<const char*, SourceLocation> cases[] = {
        {"A () (at /usr/lib.cs:1)\nB () (at game/B.cs:2)\n", {"game/B.cs", 2}},
        {"A () (at /data/A.cs:1)\nB () (at game/B.cs:2)\n", {"/data/A.cs", 1}},
        {"A () (at /usr/lib.cs:1)\nB () (at /usr/other.cs:2)\n", {"/usr/lib.cs", 1}},
        {"A ()\n", {"", -1}},
    };
    for (const auto& [trace, expected] : cases) EXPECT_EQ(FindSourceLocation(trace, "/data"), expected) << trace;
}

TEST(ScriptHost, ACrashOfTheEngineTellsWhichCallsLedThere) {
    // In this style the child process starts the test program anew instead of going on from a
    // fork, which matters once there are other threads.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // Newer linkers keep the name of `main` to themselves. A sanitizer's own list may break off: its search for names
    // can take more room than the runtime gives to handlers of signals.
    constexpr const char* kOutermostCall = "[( ](main|__libc_start_main)[+ ]|Sanitizer";
    // No engine has been created here yet, so only native calls can be expected. The last check
    // wants the managed method by its name as well.
    for (const int signal : {SIGSEGV, SIGABRT}) EXPECT_DEATH(std::raise(signal), kOutermostCall) << signal;
    ScriptTestEngine engine;
    EXPECT_DEATH(CallScript("Wrecker", "Wreck"), "Wrecker.Wreck\n|Sanitizer");
}

TEST(ScriptHost, AThreadMayStillAskForTheTimeWhenTheGameHasEnded) {
    // The optional lets the engine end in the middle of the test.
    std::optional<ScriptTestEngine> engine(std::in_place);
    CallScript("Clock", "Start");
    // The method is looked up while the engine still exists, because only the runtime is left when
    // it is invoked.
    MonoMethod* end = mono_class_get_method_from_name(GetTestScript("Clock").GetClass(), "End", 0);
    engine.reset();
    MonoObject* wasAnswered = mono_runtime_invoke(end, nullptr, nullptr, nullptr);
    // A bool comes back boxed, so the value has to be read from inside the object.
    EXPECT_TRUE(*static_cast<MonoBoolean*>(mono_object_unbox(wasAnswered)));
}

TEST(ScriptHost, EngineMessagesArriveInTheFormThatTheParameterAsksFor) {
    ScriptTestEngine engine;
    MonoBehaviour& receiver = engine.AddScript("Receiver");
    GameObject& target = *receiver.GetGameObject();
    TakeNotes();

    target.SendMessageToComponents(messages::kOnPreCull);
    receiver.SetEnabled(false);
    target.SendMessageToComponents(messages::kOnPreCull);
    target.SendMessageToComponents(messages::kOnLevelWasLoaded, MessageData::Integer(3));
    target.SendMessageToComponents(messages::kOnApplicationPause, MessageData::Boolean(true));
    target.SendMessageToComponents(messages::kOnJointBreak, MessageData::Float(8));
    target.SendMessageToComponents(messages::kOnParticleCollision,
                                   MessageData::EngineObject(ClassID::kGameObject, &target));
    // The parameter wants a Transform but gets the Receiver itself, so the call is dropped and
    // logged rather than made with a wrong object.
    target.SendMessageToComponents(messages::kOnControllerColliderHit, MessageData::Managed(receiver.GetInstance()));

    // OnPreCull is noted once, because the second one was sent to a disabled script. The later
    // messages reach the script although it is still disabled: 3, True and 8 are their values, and
    // the last word comes from the game object of the particle collision.
    EXPECT_EQ(TakeNotes(), "OnPreCull 3 True 8 Receiver");
    EXPECT_TRUE(engine.log.Contains(
        "OnControllerColliderHit couldn't be called because the expected parameter Receiver doesn't match Transform."));
}

TEST(ScriptHost, ACoroutineThatYieldsAKeyboardWaitsUntilItIsClosed) {
    ScriptTestEngine engine;
    MonoBehaviour& typist = engine.AddScript("Typist");
    TakeNotes();
    // With 0 the keyboard is closed before a single frame has passed since the question.
    for (const int framesOpen : {3, 0}) {
        CallScript(typist, "Ask");
        engine.RunFrames(framesOpen);
        EXPECT_TRUE(IsKeyboardActive());
        EXPECT_EQ(TakeNotes(), "");
        HideKeyboard();
        // One frame is enough for the coroutine to notice.
        engine.RunFrames(1);
        EXPECT_EQ(TakeNotes(), "closed");
    }

    CallScript(typist, "Ask");
    // The script gives up before the keyboard closes. Closing it must then neither continue the
    // coroutine nor log a failure to do so.
    CallScript(typist, "GiveUp");
    HideKeyboard();
    engine.RunFrames(2);
    EXPECT_EQ(TakeNotes(), "");
    EXPECT_FALSE(engine.log.Contains("Coroutine continue failure"));
}

TEST(ScriptHost, AStartedScriptIsNotUpdatedOnAnInactiveObject) {
    ScriptTestEngine engine;
    MonoBehaviour& recorder = engine.AddScript("Recorder");
    // The script has to have started; otherwise it might be silent below for that reason alone.
    engine.RunFrames(1);
    recorder.GetGameObject()->DeactivateComponents();
    // Called after the deactivation, so that notes made on that occasion are dropped too.
    TakeNotes();

    // The methods are called directly and not through a frame, so each of them has to check for
    // itself that the object is active.
    recorder.FixedUpdate();
    recorder.Update();
    recorder.LateUpdate();
    EXPECT_EQ(TakeNotes(), "");
}

TEST(ScriptHost, AnEndlessRecursionEndsHoweverItBranches) {
    ScriptTestEngine engine;
    engine.AddScript("Rabbit");
    // No frame is run: adding the script awakes it, and that alone sets off the whole chain.
    EXPECT_TRUE(engine.log.Contains("100 objects have instantiated each other as they awoke."));
    // A limit on depth alone would not do: if each object made two more, 100 levels would mean
    // about 2 to the power of 100 objects. So the total is checked as well.
    EXPECT_LT(Object::FindObjectsOfClass(ClassID::kGameObject).size(), 1000u) << "large ones would fill the memory";

    engine.AddScript("Doll");
    EXPECT_TRUE(engine.log.Contains("no way to open this one"));
    EXPECT_LT(engine.log.Count("no way to open this one"), 100) << "each takes long in a deep recursion";

    // The guards against recursion must not stay in force, or this harmless script would get no
    // answer.
    MonoBehaviour& next = engine.AddScript("Recorder");
    EXPECT_EQ(CallScript(next, "get_name"), "Recorder") << "the engine answers again";
}

TEST(ScriptHost, MethodsAreCalledByNameOrTheMissIsLogged) {
    ScriptTestEngine engine;
    MonoObject* text = reinterpret_cast<MonoObject*>(MonoStringNew("hello"));
    CallStaticMethodByName("Debug", "LogWarning", {text});
    EXPECT_TRUE(engine.log.Contains("hello"));
    EXPECT_FALSE(CallStaticMethodByName("Nobody", "Wave"));
    EXPECT_TRUE(engine.log.Contains("Couldn't call method Wave because the class Nobody couldn't be found."));

    MonoBehaviour& script = engine.AddScript("Recorder");
    // A property is set through its setter, which goes by the name set_name. The new name arrives
    // in the native object.
    CallMethodByName(script.GetInstance(), "set_name", text);
    EXPECT_EQ(script.GetName(), "hello");
    // The number of arguments is compared first, and the method is not run if it differs.
    EXPECT_FALSE(CallMethodByName(script.GetInstance(), "set_name"));
    EXPECT_TRUE(engine.log.Contains("Calling function set_name with no parameters but the function requires 1."));
    EXPECT_FALSE(CallMethodByName(nullptr, "Wave"));
    EXPECT_TRUE(engine.log.Contains("Failed to call function Wave because the instance was null"));
}

TEST(ScriptHost, OnlyTheBuiltInTerrainScriptHearsThatItsLightmapsHaveMoved) {
    ScriptTestEngine engine(UseClass<LightmapSettings>);
    // Makes Ground the script that counts as the built-in terrain; Lawn is an ordinary one and
    // must never appear in the notes.
    ProvideBuiltinResource("Terrain", GetTestScript("Ground"));
    // In the first round no lightmaps were there before, so nothing moves and nobody is told. In
    // the second the three of the first round come before the new ones, and Ground hears of a
    // shift by 3.
    for (const char* expected : {"", "Ground 3"}) {
        LightmapSettings& loaded = CreateObject<LightmapSettings>();
        loaded.AppendLightmaps(std::vector<LightmapData>(3));
        const InstanceID level[] = {engine.AddScript("Ground").GetInstanceID(),
                                    engine.AddScript("Lawn").GetInstanceID(), loaded.GetInstanceID()};
        TakeNotes();
        MergeAdditiveLevelLightmaps(level);
        EXPECT_EQ(TakeNotes(), expected);
    }
    // What was provided outlives the engine unless it is taken back, and its script belongs to
    // this engine.
    CleanupBuiltinResources();
}

TEST(ScriptHost, ASecondManagerLoadsNothing) {
    ScriptTestEngine engine;
    MonoBehaviour& script = engine.AddScript("Recorder");
    const MonoObject* instance = script.GetInstance();
    MonoManager& second = CreateObject<MonoManager>();
    // If this empty list took effect, the classes would be gone and the instance replaced.
    // Deleting the second manager must not tear down what the first has set up either.
    second.SetScriptAssemblies({});
    second.AwakeAfterLoad(AwakeMode::kLoaded);
    Object::DeleteObject(&second);

    EXPECT_EQ(script.GetInstance(), instance);
    engine.RunFrames(1);
    EXPECT_THAT(TakeNotes(), testing::EndsWith(" Update LateUpdate"));
}

TEST(ScriptHost, AnAssemblyThatTheRuntimeOpensIsReportedWithItsOrigin) {
    const CapturedLog log;
    const TemporaryFolder elsewhere;
    const std::string copy = elsewhere.Path() + "/Copy.dll";
    // The folder decides what is reported, so a copy of a platform assembly outside the managed
    // folder will do.
    std::filesystem::copy_file(GetManagedFolder() + "/VexilEngine.Testing.dll", copy);
    mono_image_close(mono_image_open(copy.c_str(), nullptr));

    // The whole log is compared, so the message has to come exactly once.
    EXPECT_EQ(log.Text(), "Non platform assembly: " + copy + " (this message is harmless)\n");
    EXPECT_TRUE(IsPlatformAssemblyFolder(GetManagedFolder()));
}

TEST(ScriptHost, ABehaviourWithoutAUsableScriptStaysInert) {
    ScriptTestEngine engine;
    MonoBehaviour& behaviour = engine.AddScript("Recorder");
    MonoObject* former = behaviour.GetInstance();
    Object::DeleteObject(behaviour.GetScript());
    EXPECT_FALSE(behaviour.GetInstance());
    // The wrapper outlives the script in managed memory, but it must no longer lead to the native
    // object.
    EXPECT_EQ(GetWrapperInstanceID(former), 0);

    // The assembly exists but has no such class, so the behaviour has a script and still gets no
    // instance.
    behaviour.SetScript(&MonoScript::Create("Nobody", "", "engine_scripting_test_scripts.dll"));
    TakeNotes();
    engine.RunFrames(2);
    EXPECT_EQ(TakeNotes(), "");
    EXPECT_TRUE(engine.log.Contains("The class defined in script file named 'Nobody' does not match the file name!"));
}

TEST(ScriptHost, AnAssemblyThatIsNotShippedIsSkippedAndABrokenOneReported) {
    ScriptTestEngine engine;
    MonoManager& manager = GetMonoManager();
    // A file that does not exist is no error.
    manager.SetScriptAssemblies({"Absent.dll"});
    EXPECT_EQ(manager.ReloadAssemblies(), MonoManager::LoadResult::kLoaded);

    // This file exists but holds debug symbols and no assembly, so it counts as a failure.
    manager.SetScriptAssemblies({"VexilEngine.dll.mdb"});
    EXPECT_EQ(manager.ReloadAssemblies(), MonoManager::LoadResult::kSomeFailed);
    EXPECT_TRUE(engine.log.Contains("Loading script assembly \"Managed/VexilEngine.dll.mdb\" failed!"));
}

TEST(ScriptHost, EveryAssetThatScriptsHaveLetGoOfIsUnloaded) {
    // Declared before the engine, so that it is destroyed after it.
    PersistentManager persistent;
    ScriptTestEngine engine;
    std::vector<PPtr<TextAsset>> assets;
    for (int i = 0; i < 100; ++i) {
        assets.emplace_back(&CreateObject<TextAsset>());
        // The wrapper is the only managed object that knows the asset, and no script keeps it. A
        // wrapper alone must not hold an asset in memory.
        GetOrCreateScriptWrapper(assets.back().GetIfLoaded());
    }
    assets.pop_back();  // This function's own frame may still hold it.
    GarbageCollectSharedAssets();
    // A PPtr can be asked about an object that is gone, which a plain pointer could not.
    for (const PPtr<TextAsset> asset : assets) EXPECT_FALSE(asset.GetIfLoaded());
}

TEST(ScriptHost, TextsSurviveTheCrossingAndBadOnesBecomeEmpty) {
    for (const char* text : {"", "plain", "grüße 🙂"}) EXPECT_EQ(MonoStringToString(MonoStringNew(text)), text);
    // The length is given, as the text would otherwise end at its first zero.
    const std::string cells("\0cell\0", 6);
    EXPECT_EQ(MonoStringToString(MonoStringNew(cells)), cells);
    // These two bytes are a longer form of the zero character, which UTF-8 forbids. The whole text
    // becomes empty, not only the bad part.
    EXPECT_EQ(MonoStringToString(MonoStringNew("\xC0\x80 overlong")), "");
}

TEST(ScriptHost, RandomNumbersFollowThePublishedXorshiftSequence) {
    ScriptTestEngine engine;
    // The state is set here, so that the four rolls below use the first four numbers of the
    // sequence, one each.
    GetScriptRandom() = XorshiftRandom({123456789, 362436069, 521288629, 88675123});
    const std::vector<std::string> rolls = SplitString(CallScript("Dice", "Roll"), ' ');

    // 3701687786 % 1000 leaves 786.
    EXPECT_EQ(StringToInt(rolls[0]), 3701687786u % 1000);
    // The remainder is taken off the top: 458299110 % 10 is 0, which gives 10.
    EXPECT_EQ(StringToInt(rolls[1]), 10 - 458299110 % 10);
    // Only the low 23 bits are used, again counted from the top: 8388607 - 1067434 = 7321173. The
    // result passes through a float, hence the tolerance of 1.
    EXPECT_NEAR(StringToInt(rolls[2]), 0x7FFFFF - (2500872618u & 0x7FFFFF), 1);
    // Within the ball, not on its skin: the cube root spreads them evenly.
    EXPECT_NEAR(StringToInt(rolls[3]), 1000 * std::cbrt((2377269574u & 0x7FFFFF) / 8388607.0), 1);
}

}  // namespace
}  // namespace vexil
