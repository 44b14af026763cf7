#pragma once

#include <array>

#include "audio/core/mixing/DSP.h"
#include "audio/effects/DelayLine.h"
#include "audio/effects/DenormalGuard.h"
#include "audio/effects/GlidingValues.h"

namespace Chime {

/// The core of the reverb: a feedback delay network of eight lines.
///
///     input -> room filters -> delay -+-> early taps ----------------------------------------+-> output
///                                     +-> late taps -> [line -> damping -> all-pass -> mix] -+
///
/// The all-passes and the mix lose no energy, so the pass gains and the damping alone decide how the tail decays.
///
/// New settings are picked up at the next block. The coefficients then glide, and new delays fade in over the old ones.
class ASfxDsp {
public:
    static constexpr int kLineCount = 8;
    template <class T>
    using PerLine = std::array<T, kLineCount>;

    /// All are floats. A lowpass coefficient of 1 lets everything through.
    struct Coefficients {
        float dryGain = 1;
        float roomHF = 1;  ///< Of the input's one-pole lowpass.
        /// The input's low shelf: three weights of the input, then two of the output.
        std::array<float, 5> lowShelf{1};
        PerLine<float> damping{};    ///< Of each line's one-pole lowpass.
        PerLine<float> passGains{};  ///< Of one pass through each line.
        float diffusion = 0;         ///< tan θ, where pairs of lines are mixed by turning them through θ.
        float allPassGain = 1;       ///< cos³ θ, which makes up for leaving the cosine out of the three mixing stages.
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

    /// The next settings need not glide: nothing sounds.
    void Settle() { m_MayJump = true; }
    void Clear();
    size_t GetMemoryUsed() const;
    /// Hears the mean of the masked channels, and adds the reverberation to them.
    void Process(float* samples, uint32_t frames, int channels, ChannelMask mask);

    Coefficients coefficients;

private:
    static constexpr int kCoefficientCount = sizeof(Coefficients) / sizeof(float);

    /// In frames.
    struct Delays {
        bool operator==(const Delays&) const = default;

        PerLine<uint32_t> length, allPass, early, late;
    };

    struct Line {
        DelayLine memory;
        DelayLine allPassMemory;
        float damped = 0;
    };

    uint32_t ToFrames(float seconds) const;
    void FollowSettings();
    float FilterInput(float input);
    /// What a line gives after a delay, of which there may be an old one and a new one.
    float Tap(const DelayLine& line, PerLine<uint32_t> Delays::* delay, int index) const;
    /// Runs the network for one frame, and answers what each line contributes to the output.
    PerLine<float> Step(float input);

    float m_Rate;
    float m_Lowpassed = 0;
    std::array<float, 2> m_ShelfHistory{};
    DelayLine m_Input;
    GlidingValues<kCoefficientCount> m_GlidingCoefficients;
    Coefficients m_Present;
    Delays m_WantedDelays;
    Delays m_OldDelays;
    Delays m_Delays;
    GainRamp m_DelayFade{1};
    bool m_MayJump = true;
    PerLine<Line> m_Lines;
    DenormalGuard m_DenormalGuard;
};

}  // namespace Chime
