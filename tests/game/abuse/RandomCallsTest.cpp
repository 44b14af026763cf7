// While the game runs, RandomCalls.cs calls whatever the scripting API offers, with whatever comes to hand.

#include <gtest/gtest.h>

#include <map>

#include "engine/object/GameManager.h"
#include "engine/physics/Joint.h"
#include "engine/physics/colliders/Collider.h"
#include "engine/scene/lifetime/Levels.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/settings/BuildSettings.h"
#include "tests/game/abuse/DamagedBundle.h"
#include "tests/game/abuse/SeededRun.h"

namespace vexil {
namespace {

constexpr int kUsualRounds = 8;
constexpr int kRoundsPerLevel = 15;
constexpr int kRoundsBeforeDamage = 2 * kRoundsPerLevel;
constexpr int kFinger = 0;

/// One object of each of a few classes, assets included; none that a script could never get hold of.
MonoArray* SampleObjects(std::mt19937& random) {
    std::map<ClassID, std::vector<Object*>> byClass;
    for (const InstanceID id : Object::FindInstanceIDsOfClass(ClassID::kObject)) {
        Object* object = Object::FindLoadedObject(id);
        const ClassID classID = object->GetClassID();
        if (GetWrapperClass(classID) != GetCommonClasses().object && classID != ClassID::kMonoScript &&
            !ObjectCast<GameManager>(object)) {
            byClass[classID].push_back(object);
        }
    }
    std::vector<Object*> sample;
    for (const auto& [classID, objects] : byClass) {
        if (random() % 3 == 0) sample.push_back(objects[random() % objects.size()]);
    }
    return CreateWrapperArray(sample, GetCommonClasses().object);
}

/// Switches on what only a level's author could, so that the messages that depend on it are sent too.
void ArmNewComponents(std::mt19937& random) {
    for (const InstanceID id : Object::FindInstanceIDsOfClass(ClassID::kComponent)) {
        Object* component = id < 0 && random() % 8 == 0 ? Object::FindLoadedObject(id) : nullptr;
        if (auto* collider = ObjectCast<Collider>(component)) collider->SetTrigger(random() % 3 == 0);
        if (auto* joint = ObjectCast<Joint>(component)) joint->SetBreakForce(1);
    }
}

/// What a player might do meanwhile.
void Fidget(TestApp& app, SeededRun& run) {
    constexpr const char* kKeys[] = {"W", "Left", "Tab", "Return", "Backspace", "Escape"};
    switch (run.random() % 8) {
        case 0: return app.PressKey(kKeys[run.random() % std::size(kKeys)]);
        case 1: return app.Type("a\u00e9");
        case 2: return app.Move(kFinger, run.ChoosePoint());
        case 3: return app.clock.Advance(0.25);
        case 4: app.SetFocus(false); return app.SetFocus(true);
    }
}

/// A round is a burst of calls and two frames, in whose callbacks more are made.
TEST(RandomCalls, NeverBringTheEngineDown) {
    SeededRun run(kUsualRounds);
    DamagedBundle bundle;
    {
        TestApp app(bundle.GetPath());
        run.SeedScripts();
        auto seed = static_cast<int>(run.random() % INT32_MAX);
        CallTestScript("RandomCalls", "Begin", {&seed});
        while (run.NextRound()) {
            if (run.GetRound() % kRoundsPerLevel == 0) {
                // Scripts also get hold of what the repair of a level has cut loose.
                if (run.GetRound() >= kRoundsBeforeDamage) bundle.Damage(run.random);
                LoadLevel({}, run.random() % GetBuildSettings().GetLevelCount(), LevelLoadMode::kSingle, true);
                run.RunFrame(app);
            }
            CallTestScript("RandomCalls", "BeginRound", {SampleObjects(run.random)});
            ArmNewComponents(run.random);
            app.Press(kFinger, run.ChoosePoint());
            run.RunFrame(app);
            Fidget(app, run);
            app.Release(kFinger);
            run.RunFrame(app);
            app.log.Clear();
        }
        // The scripts go on meddling while the application quits.
    }
    const int completed = Unbox<int>(CallTestScript("RandomCalls", "End"));
    EXPECT_GT(completed, 50 * run.GetRound());
    std::fprintf(stderr, "%d calls ran to their end\n", completed);
}

}  // namespace
}  // namespace vexil
