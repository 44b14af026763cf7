#include <benchmark/benchmark.h>

#include <mutex>

#include "tests/support/ScriptTestEngine.h"

namespace vexil {
namespace {

constexpr int kScriptCount = 10000;

/// One iteration is a frame with many instances of a script.
void RunScripts(benchmark::State& state, const char* className) {
    static std::once_flag runtimeStarted;
    std::call_once(runtimeStarted, StartTestRuntime, std::vector<std::string>{"BenchScripts"});

    ScriptTestEngine engine;
    for (int i = 0; i < kScriptCount; ++i) engine.AddScript(className);
    engine.RunFrames(2);
    for (auto _ : state) engine.RunFrames();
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

}  // namespace
}  // namespace vexil
