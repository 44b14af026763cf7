/*
 * Times frames with 10,000 instances of one script, and the destruction of 16,000 objects whose
 * coroutines are waiting. The benchmarks share one script runtime, while each run gets an engine
 * of its own. Two frames pass before the timing starts, to keep start-up work out of it.
 */
#include <benchmark/benchmark.h>

#include <mutex>

#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/time/DelayedCallManager.h"
#include "tests/support/ScriptTestEngine.h"

namespace vexil {
namespace {

constexpr int kScriptCount = 10000;

void StartRuntimeOnce() {
    static std::once_flag runtimeStarted;
    // The library may call a benchmark function several times while it settles on an iteration
    // count, yet the runtime must start once.
    std::call_once(runtimeStarted, StartTestRuntime, std::vector<std::string>{"BenchScripts"});
}

/// One iteration is a frame with many instances of a script.
void RunScripts(benchmark::State& state, const char* className) {
    StartRuntimeOnce();
    ScriptTestEngine engine;
    for (int i = 0; i < kScriptCount; ++i) engine.AddScript(className);
    engine.RunFrames(2);
    for (auto _ : state) engine.RunFrames();
    // Any log output counts as a failure.
    if (!engine.log.Text().empty()) state.SkipWithError(engine.log.Text().c_str());
}

void movers(benchmark::State& state) {
    RunScripts(state, "Mover");
}
BENCHMARK(movers)->UseRealTime()->Unit(benchmark::kMillisecond);

void coroutines(benchmark::State& state) {
    RunScripts(state, "Yielder");
}
BENCHMARK(coroutines)->UseRealTime()->Unit(benchmark::kMillisecond);

/// One iteration destroys many objects, each with a waiting coroutine.
void destroy(benchmark::State& state) {
    constexpr int kObjectCount = 16000;
    StartRuntimeOnce();
    ScriptTestEngine engine;
    for (auto _ : state) {
        state.PauseTiming();
        std::vector<GameObject*> objects;
        for (int i = 0; i < kObjectCount; ++i) objects.push_back(engine.AddScript("Yielder").GetGameObject());
        engine.RunFrames(2);
        // Counted after the coroutines have begun to wait. Each object accounts for one call, so
        // destroying them all must lower the count by exactly 16,000.
        const size_t waiting = GetDelayedCallManager().GetCallCount();
        state.ResumeTiming();

        for (GameObject* object : objects) DestroyObjectWithChecks(object);
        if (waiting - GetDelayedCallManager().GetCallCount() != kObjectCount)
            state.SkipWithError("a coroutine is left");
    }
}
// Fixed, because the untimed set-up of each iteration would otherwise be repeated until the timed
// part alone had run long enough.
BENCHMARK(destroy)->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(5);

}  // namespace
}  // namespace vexil
