#pragma once

#include <array>

#include "audio/core/mixing/DSP.h"
#include "audio/effects/DelayLine.h"
#include "audio/effects/DenormalGuard.h"

namespace Chime {

/// The core of the reverb: a feedback delay network of eight lines.
///
///     input -> room filters -> delay -+-> early taps ----------------------------------------+-> output
///                                     +-> late taps -> [line -> damping -> all-pass -> mix] -+
///
/// The all-passes and the mix lose no energy, so the pass gains and the damping alone decide how the tail decays.
class ASfxDsp {
public:
    static constexpr int kLineCount = 8;
    template <class T>
    using PerLine = std::array<T, kLineCount>;

    /// What may change between blocks without further ado. A lowpass coefficient of 1 lets everything through.
    struct Coefficients {
        float roomHF = 1;  ///< Of the input's one-pole lowpass.
        /// The input's low shelf: three weights of the input, then two of the output.
        std::array<float, 5> lowShelf{1};
        PerLine<float> damping{};    ///< Of each line's one-pole lowpass.
        PerLine<float> passGains{};  ///< Of one pass through each line.
        float diffusion = 0;         ///< tan θ, where pairs of lines are mixed by turning them through θ.
        float allPassGain = 1;  ///< cos³ θ, which makes up for leaving the cosine out of the three mixing stages.
        float reflectionsGain = 0;
        float reverbGain = 0;
    };

    /// `rate` is in hertz. Allocates for the longest delays, so that no setting needs more.
    explicit ASfxDsp(float rate);

    // All times are in seconds.

    /// Up to 0.3 s.
    void SetReflectionsDelay(float delay);
    /// The lines are fed one after another, the first after `start`, which may be up to 0.4 s.
    void SetLateDelays(float start);
    /// The first line's length, up to 0.061 s; each further one is longer.
    void SetLineLengths(float base);
    /// The time of one pass through a line, with its all-pass.
    float GetLineLength(int line) const;

    void Clear();
    size_t GetMemoryUsed() const;
    /// Hears the mean of the masked channels, and adds the reverberation to them.
    void Process(float* samples, uint32_t frames, int channels, float dryGain, ChannelMask mask);

    Coefficients coefficients;

private:
    struct Line {
        DelayLine memory;
        DelayLine allPassMemory;
        uint32_t length = 1;  ///< This and the other delays are in frames.
        uint32_t allPassLength = 1;
        uint32_t earlyDelay = 1;
        uint32_t lateDelay = 1;
        float damped = 0;
    };

    uint32_t ToFrames(float seconds) const;
    float FilterInput(float input);
    /// Runs the network for one frame, and answers what each line contributes to the output.
    PerLine<float> Step(float input);

    float m_Rate;
    float m_Lowpassed = 0;
    std::array<float, 2> m_ShelfHistory{};
    DelayLine m_Input;
    PerLine<Line> m_Lines;
    DenormalGuard m_DenormalGuard;
};

}  // namespace Chime
