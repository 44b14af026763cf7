/*
 * Measures mixing one block of a tracker module with 32 sounding channels. The module is composed
 * in memory, turned into file bytes and loaded through the normal sound path, then played on an
 * output without a device that moves only when advance is called. A last block after the timed
 * loop checks that the song is still audible.
 */
#include <benchmark/benchmark.h>

#include "audio/System.h"
#include "tests/support/TestModule.h"

namespace Chime {
namespace {

constexpr int kChannelCount = 32;

/// A module whose channels all sound, each at its own pitch and with both envelopes, decoded and mixed into one block.
void tracker(benchmark::State& state) {
    std::string chord;
    for (int channel = 0; channel < kChannelCount; ++channel) {
        // Seven notes to an octave, starting at octave 2: channel 0 plays "C-2", channel 7 "C-3"
        // and channel 31 "F-6".
        chord += std::string(1, "CDEFGAB"[channel % 7]) + "-" + std::to_string(2 + channel / 7) + " 01 14 442|";
    }
    vexil::TestModule module{.patterns = {vexil::TestModule::Pattern(4)},
                             .channelCount = kChannelCount,
                             .volumeEnvelope = {5, {0, 64, 5, 20, 10, 64}, 0, 0, 2},
                             .panEnvelope = {5, {0, 0, 8, 64, 16, 0}, 0, 0, 2}};
    module.patterns[0][0] = chord;
    module.sample.clear();
    // Joins 64 sine cycles into one longer sample.
    for (int cycle = 0; cycle < 64; ++cycle) {
        for (const int16_t value : vexil::TestModule::MakeSineCycle()) module.sample.push_back(value);
    }
    const std::string file = module.ToBytes();

    System system;
    system.setOutput(OutputType::kNoSound);
    system.init(1);
    std::unique_ptr<Sound> sound;
    Channel channel;
    system.createSound(file.data(), kModeMemory, {.length = static_cast<uint32_t>(file.size())}, sound);
    if (!sound) return state.SkipWithError("the module did not load");
    system.playSound(*sound, false, channel);

    NoSoundOutput& output = *system.getNoSoundOutput();
    const uint32_t block = system.getSoftwareFormat().blockFrames;
    for (auto _ : state) output.advance(block);

    float peak = 0;
    // Installed after timing, so the peak search costs the measurement nothing.
    output.setTap([&](std::span<const float> samples) { peak = std::ranges::max(samples); });
    output.advance(block);
    if (peak < 0.02f) state.SkipWithError("the song fell silent");
}
BENCHMARK(tracker)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Chime
