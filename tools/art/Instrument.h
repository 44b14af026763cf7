#pragma once

#include <vector>

#include "base/math/XorshiftRandom.h"

namespace vexil {

class SourceNode;

/// The sound of one voice of a recipe: an oscillator, a filter and an envelope. Times are in seconds.
class Instrument {
public:
    explicit Instrument(const SourceNode& voice);

    /// The samples of one note, `semitones` above the instrument's pitch, held for `duration` and then released. One
    /// that `goesRound` has a whole number of cycles, and its end and its beginning add up to a steady tone.
    std::vector<float> Play(float semitones, float duration, bool goesRound = false);

private:
    enum class Wave { kSine, kTriangle, kSquare, kSaw, kNoise };

    /// A frequency in Hz that slides from one value to another by equal musical intervals.
    struct Sweep {
        float from, to;
        float At(float progress) const { return from * std::pow(to / from, progress); }
    };

    static Wave ReadWave(const SourceNode& voice);
    static Sweep ReadSweep(const SourceNode& voice, const char* key, float fallback);

    /// `phase` and `step` (its advance per sample) are in cycles.
    float Oscillate(double phase, float step, double bellRatio, float bellDepth);
    float Envelope(float time, float duration, bool goesRound) const;

    Wave m_Wave;
    Sweep m_Pitch;
    Sweep m_Cutoff;            ///< Of the low-pass filter.
    float m_Glide;             ///< How long both sweeps take; 0 for the whole note.
    float m_Highpass;          ///< Hz; 0 for none.
    float m_Resonance;         ///< The filter's Q.
    float m_Detune;            ///< Semitones to a second oscillator; 0 for none.
    float m_VibratoRate = 0;   ///< Hz.
    float m_VibratoDepth = 0;  ///< Semitones.
    float m_BellRatio = 0;     ///< Of a sine that modulates the phase; odd ratios sound like metal.
    float m_BellDepth = 0;     ///< Cycles.
    float m_Attack;
    float m_Decay;  ///< The time to fall to about a third; 0 to sustain.
    float m_Release;
    float m_Volume;
    XorshiftRandom m_Noise;  ///< Another on the right than on the left, so that rain on both sides is wide.
};

}  // namespace vexil
