#include <benchmark/benchmark.h>
#include <mono/metadata/assembly.h>
#include <sys/resource.h>

#include <chrono>
#include <cstdlib>

#include "base/text/PathNames.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/runtime/MonoRuntime.h"
#include "tests/support/ScriptTestEngine.h"
#include "tests/support/TestApp.h"

namespace vexil {
namespace {

constexpr int kFramesPerSecond = 30;

double GetPeakResidentMegabytes() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return static_cast<double>(usage.ru_maxrss) / 1024;
}

/// The game's own list of scripts knows nothing of Rush.cs.
void BeginRush() {
    const std::string path = AppendPathName(GetManagedFolder(), "BenchGame.dll");
    MonoImage* image = mono_assembly_get_image(mono_domain_assembly_open(mono_domain_get(), path.c_str()));
    MonoClass* rush = mono_class_from_name(image, "", "Rush");
    CallScriptMethod(mono_class_get_method_from_name(rush, "Begin", 0), nullptr, nullptr, 0);
}

/// One iteration is a drawn frame of Rush.cs, with the hero firing all around. The counters give the time from the
/// launch to the first frames, and the memory. They mean most in the first repetition.
void Rush(benchmark::State& state, const char* sharpness) {
    setenv("VEXIL_SHARPNESS", sharpness, true);
    const auto launched = std::chrono::steady_clock::now();
    [[maybe_unused]] static const bool isRuntimeUp =
        (StartTestRuntime({"Assembly-CSharp-firstpass", "halvane", "BenchGame"}), true);
    TestApp app(HALVANE_BUNDLE);
    state.counters["launch_s"] = std::chrono::duration<double>(std::chrono::steady_clock::now() - launched).count();

    BeginRush();
    app.RunFrames(kFramesPerSecond);
    app.Tap({240, 160});
    app.RunFrames(10 * kFramesPerSecond);

    const char* const fireKeys[] = {"Up", "Right", "Down", "Left"};
    size_t frame = 0;
    for (auto _ : state) {
        if (frame % kFramesPerSecond == 0) {
            const size_t second = frame / kFramesPerSecond;
            app.SetKey(fireKeys[second % 4], false);
            app.SetKey(fireKeys[(second + 1) % 4], true);
        }
        app.RunFrames();
        ++frame;
    }
    state.counters["peak_MB"] = GetPeakResidentMegabytes();
    if (app.log.Text().find("Exception") != std::string::npos) state.SkipWithError(app.log.Text().c_str());
}

void PlayOneMinute(benchmark::internal::Benchmark* run) {
    run->Iterations(60 * kFramesPerSecond)->UseRealTime()->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(Rush, plain, "1")->Name("rush")->Apply(PlayOneMinute);
BENCHMARK_CAPTURE(Rush, sharp, "2")->Name("rush_sharp")->Apply(PlayOneMinute);

}  // namespace
}  // namespace vexil
