// While the game runs, RandomCalls.cs calls whatever the scripting API offers, with whatever comes to hand.

#include <gtest/gtest.h>
#include <mono/metadata/assembly.h>

#include <algorithm>
#include <random>

#include "engine/object/GameManager.h"
#include "engine/scene/lifetime/Levels.h"
#include "engine/scripting/bindings/math/RandomBindings.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/settings/BuildSettings.h"
#include "tests/game/abuse/Rounds.h"
#include "tests/support/TestApp.h"

namespace vexil {
namespace {

constexpr int kTapsPerLaunch = 20;

MonoObject* CallRandomCalls(const char* method, ManagedArguments arguments = {}) {
    MonoImage* image = mono_assembly_get_image(mono_domain_assembly_open(mono_domain_get(), RANDOM_CALLS_ASSEMBLY));
    MonoClass* klass = mono_class_from_name(image, "", "RandomCalls");
    return CallStaticMonoMethod(mono_class_get_method_from_name(klass, method, -1), arguments);
}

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

TEST(RandomCalls, NeverBringTheEngineDown) {
    // One seed does not make the same calls in every run, so a failure would come and go.
    if (!std::getenv("VEXIL_ROUNDS")) GTEST_SKIP() << "a search for faults, to be run by hand with VEXIL_ROUNDS";

    int calls = 0;
    ForEachSeed(2, [&](int seed) {
        std::mt19937 random(seed);
        GetScriptRandom().SetSeed(seed);
        TestApp app(HALVANE_BUNDLE);
        LoadLevel({}, seed % GetBuildSettings().GetLevelCount(), LevelLoadMode::kSingle, true);
        app.RunFrames();

        CallRandomCalls("Begin", {&seed});
        for (int tap = 0; tap < kTapsPerLaunch; ++tap) {
            CallRandomCalls("BeforeFrame", {SampleObjects(random)});
            app.Tap({static_cast<float>(random() % 480), static_cast<float>(random() % 320)});
            app.log.Clear();
        }
        const int completed = Unbox<int>(CallRandomCalls("End"));
        EXPECT_GT(completed, 100) << "calls that threw no exception";
        calls += completed;
    });
    std::fprintf(stderr, "%d calls ran to their end\n", calls);
}

}  // namespace
}  // namespace vexil
