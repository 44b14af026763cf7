/*
 * Measures one mixed block of 100 looping 3D voices whose positions change before each block. All
 * voices take their samples from the same callback but have their own sound, channel and
 * frequency. The output has no device, so the loop itself drives the mixer, and a final count
 * confirms that the voices are still playing.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "audio/System.h"

namespace Chime {
namespace {

constexpr int kVoiceCount = 100;
constexpr int kSoundRate = 22050;

CHIME_RESULT writeTone(Sound&, void* buffer, uint32_t bytes) {
    auto* samples = static_cast<int16_t*>(buffer);
    // A step of 0.1 radians at 22050 samples a second is a tone of about 351 Hz.
    for (size_t i = 0; i < bytes / sizeof *samples; ++i) samples[i] = static_cast<int16_t>(8000 * std::sin(0.1 * i));
    return kOk;
}

/// Moving 3D voices, each at its own pitch, placed and mixed into one block.
void voices(benchmark::State& state) {
    System system;
    system.setOutput(OutputType::kNoSound);
    system.init(kVoiceCount);

    // The length is in bytes: one second of mono 16-bit samples is 44,100.
    const CHIME_CREATESOUNDEXINFO info{.length = kSoundRate * sizeof(int16_t),
                                       .channels = 1,
                                       .defaultFrequency = kSoundRate,
                                       .format = CHIME_SOUND_FORMAT::kPcm16,
                                       .pcmRead = writeTone};
    std::vector<std::unique_ptr<Sound>> sounds(kVoiceCount);
    std::vector<Channel> channels(kVoiceCount);
    for (int i = 0; i < kVoiceCount; ++i) {
        system.createSound(nullptr, kModeUser | kMode3D | kModeLoop, info, sounds[i]);
        system.playSound(*sounds[i], false, channels[i]);
        // The rates run from 22050 for the first voice to 2.98 times that for the last.
        channels[i].setFrequency(kSoundRate * (1 + 0.02f * i));
    }

    float angle = 0;
    const CHIME_VECTOR velocity{1, 0, 2};
    for (auto _ : state) {
        for (const Channel& channel : channels) {
            // The angle runs on across voices and blocks. A hundred steps make 7 radians, so each
            // voice moves about 0.72 radians round its circle per block.
            angle += 0.07f;
            channel.set3DAttributes({5 * std::cos(angle), 0, 5 * std::sin(angle)}, &velocity);
        }
        system.getNoSoundOutput()->advance(system.getSoftwareFormat().blockFrames);
    }
    if (system.getChannelsPlaying() != kVoiceCount) state.SkipWithError("a voice fell silent");
}
BENCHMARK(voices)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Chime
