#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// Making signals and WAV files, and measuring what the mixer made of them.

namespace Chime {
class System;
}

namespace vexil {

inline constexpr int kTestSampleRate = 44100;

using Signal = std::vector<float>;

Signal MakeSine(float frequency, int frames, float amplitude = 0.5f);
/// Sample i is (i + 1) / 32768, so that each tells where it came from and survives 16 bits exactly.
Signal MakeRamp(int frames);

/// The bytes of a number or plain array.
template <class T>
std::string BytesOf(const T& value) {
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

std::string MakeRiffChunk(const std::string& id, const std::string& payload);
/// A mono 16-bit file. `extraChunks` go before the samples.
std::string MakeWav(const Signal& samples, const std::string& extraChunks = "");

float GetRms(std::span<const float> samples);
float ToDecibels(float gain);
float GetPeak(std::span<const float> samples);
/// The largest change from one sample to the next. A click is one that the music does not have.
float GetLargestStep(std::span<const float> samples);
/// In hertz, from the zero crossings.
float GetFrequency(std::span<const float> samples);
/// The index of the first sample that is not 0; the size if there is none.
size_t FindOnset(std::span<const float> samples);
/// One past the last sample that is not 0.
size_t FindEnd(std::span<const float> samples);

/// Keeps all that a system's no-sound output mixes. The system must not mix after the recording is gone.
struct Recording {
    /// Starts afresh.
    void Start(Chime::System& system);

    Signal left;
    Signal right;
};

}  // namespace vexil
