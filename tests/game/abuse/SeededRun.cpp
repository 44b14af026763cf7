/*
 * Feeds a run's random choices from one generator: the constructor seeds it from the environment,
 * SeedScripts draws the scripts' seeds from it, and ChoosePoint draws from it too. The order of
 * draws is therefore part of a run, and one more or fewer changes what follows. RunFrame also
 * takes the timing of background loads out of play, unless the run is racing.
 */
#include "tests/game/abuse/SeededRun.h"

#include <gtest/gtest.h>
#include <mono/metadata/assembly.h>

#include <cstdio>
#include <cstdlib>

#include "engine/assets/loading/PreloadManager.h"
#include "engine/scripting/bindings/math/RandomBindings.h"
#include "tests/game/abuse/DryDrawing.h"

namespace vexil {
namespace {

constexpr int kPictureWidth = 480, kPictureHeight = 320;

int GetSetting(const char* name, int usual) {
    const char* text = std::getenv(name);
    return text ? std::atoi(text) : usual;
}

}  // namespace

SeededRun::SeededRun(int usualRounds)
    : random(GetSetting("VEXIL_SEED", 1)),
      m_Rounds(GetSetting("VEXIL_ROUNDS", usualRounds)),
      m_IsRacing(GetSetting("VEXIL_RACE", 0)) {}

bool SeededRun::NextRound() {
    // Counting starts at -1, so 8 rounds are numbered 0 to 7, and the call that ends them leaves
    // GetRound() at 8.
    if (++m_Round >= m_Rounds) return false;
    std::fprintf(stderr, "round %d\n", m_Round);
    return true;
}

void SeededRun::SeedScripts() {
    auto seed = static_cast<int>(random() % INT32_MAX);
    GetScriptRandom().SetSeed(seed);
    EXPECT_NE(CallTestScript("GameRandom", "Seed", {&seed}), nullptr);
}

void SeededRun::RunFrame(TestApp& app) const {
    if (!m_IsRacing) {
        GetPreloadManager().WaitForAllAsyncOperationsToComplete();
        // A loading thread that is left running would start on the next request at once.
        GetPreloadManager().Stop();
    }
    DrawDryly();
    app.RunFrames();
}

Vector2f SeededRun::ChoosePoint() {
    return {static_cast<float>(random() % kPictureWidth), static_cast<float>(random() % kPictureHeight)};
}

MonoObject* CallTestScript(const char* className, const char* method, ManagedArguments arguments) {
    MonoImage* image = mono_assembly_get_image(mono_domain_assembly_open(mono_domain_get(), ABUSE_SCRIPTS));
    // -1 accepts a method with whatever number of parameters.
    MonoClass* klass = mono_class_from_name(image, "", className);
    return CallStaticMonoMethod(mono_class_get_method_from_name(klass, method, -1), arguments);
}

}  // namespace vexil
