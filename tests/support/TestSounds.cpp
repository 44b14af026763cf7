/*
 * Makes test signals, wraps them as WAV files and measures what comes back from the mixer. Samples
 * are floats in which 1 is full scale, and the code that writes 16 bits and the ramp share one
 * scale, so values survive the trip. The measures take any span of one channel; a recording splits
 * the mixer's output into two such channels. Silence means exactly 0 here, not merely quiet.
 */
#include "tests/support/TestSounds.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "audio/System.h"

namespace vexil {
namespace {

constexpr float kFullScale = 32768;

bool IsSounding(float sample) {
    return sample != 0;
}

}  // namespace

Signal MakeSine(float frequency, int frames, float amplitude) {
    Signal samples(frames);
    for (int i = 0; i < frames; ++i) {
        samples[i] = amplitude * static_cast<float>(std::sin(2 * std::numbers::pi * frequency * i / kTestSampleRate));
    }
    return samples;
}

Signal MakeRamp(int frames) {
    Signal samples(frames);
    // It starts at 1 and not 0, so that no sample counts as silence. Up to 32767 frames stay
    // within 16 bits.
    for (int i = 0; i < frames; ++i) samples[i] = static_cast<float>(i + 1) / kFullScale;
    return samples;
}

std::string MakeRiffChunk(const std::string& id, const std::string& payload) {
    // Chunks begin at even places. A payload of 3 bytes is followed by one more, yet its size
    // still says 3.
    return id + BytesOf(static_cast<uint32_t>(payload.size())) + payload + std::string(payload.size() % 2, '\0');
}

std::string MakeWav(const Signal& samples, const std::string& extraChunks) {
    // The members pack into 16 bytes without gaps, just as the format chunk wants them.
    const struct {
        uint16_t tag = 1, channels = 1;
        uint32_t frequency = kTestSampleRate, bytesPerSecond = 2 * kTestSampleRate;
        uint16_t blockAlign = 2, bits = 16;
    } format;
    std::string data;
    // Samples must stay below 1, which would become 32768 and not fit.
    for (const float sample : samples) data += BytesOf(static_cast<int16_t>(std::lround(sample * kFullScale)));
    return MakeRiffChunk("RIFF",
                         "WAVE" + MakeRiffChunk("fmt ", BytesOf(format)) + extraChunks + MakeRiffChunk("data", data));
}

float GetRms(std::span<const float> samples) {
    double energy = 0;
    for (const float sample : samples) energy += double{sample} * sample;
    // An empty span divides 0 by 0 and gives NaN.
    return static_cast<float>(std::sqrt(energy / samples.size()));
}

float ToDecibels(float gain) {
    // A gain of 0.5 gives about -6, and 0 gives minus infinity.
    return 20 * std::log10(gain);
}

float GetPeak(std::span<const float> samples) {
    float peak = 0;
    for (const float sample : samples) peak = std::max(peak, std::abs(sample));
    return peak;
}

float GetLargestStep(std::span<const float> samples) {
    float step = 0;
    for (size_t i = 1; i < samples.size(); ++i) step = std::max(step, std::abs(samples[i] - samples[i - 1]));
    return step;
}

float GetFrequency(std::span<const float> samples) {
    std::vector<size_t> rises;
    for (size_t i = 1; i < samples.size(); ++i) {
        if (samples[i - 1] < 0 && samples[i] > 0) rises.push_back(i);
        // A wave may pass through a sample that is exactly 0. The test above misses that rise
        // because neither pair of neighbours changes its sign.
        if (i + 1 < samples.size() && samples[i - 1] < 0 && samples[i] == 0 && samples[i + 1] > 0) rises.push_back(i);
    }
    if (rises.size() < 2) return 0;
    // Three rises at 100, 541 and 982 span two cycles: 2 * 44100 / 882 = 100 Hz. Fewer than two
    // rises span none.
    return static_cast<float>(rises.size() - 1) * kTestSampleRate / static_cast<float>(rises.back() - rises.front());
}

size_t FindOnset(std::span<const float> samples) {
    return std::ranges::find_if(samples, IsSounding) - samples.begin();
}

size_t FindEnd(std::span<const float> samples) {
    // Searching backwards, {0, 1, 0} stops at index 1, whose distance to the reverse end is 2.
    // Pure silence gives 0.
    return samples.rend() - std::find_if(samples.rbegin(), samples.rend(), IsSounding);
}

void Recording::Start(Chime::System& system) {
    left.clear();
    right.clear();
    // The output passes left and right in turn. The tap keeps a pointer to this recording, which
    // therefore must not be moved or copied away while the system mixes.
    system.getNoSoundOutput()->setTap([this](std::span<const float> samples) {
        for (size_t i = 0; i < samples.size(); i += 2) {
            left.push_back(samples[i]);
            right.push_back(samples[i + 1]);
        }
    });
}

}  // namespace vexil
