/*
 * Turns the settings of one voice into the samples of single notes. The constructor reads and
 * checks them; Play then goes sample by sample: the pitch gives a step in cycles, the oscillator
 * reads the phase that these steps add up to, the filters shape its output, and envelope and
 * volume scale it last. For a loop, Play first measures one turn to fit whole cycles into it, then
 * runs a turn that is thrown away. The noise generator belongs to the instrument, so each note of
 * noise goes on where the one before stopped.
 */
#include "tools/art/Instrument.h"

#include <algorithm>

#include "audio/effects/StateVariableFilter.h"
#include "tools/art/Sound.h"
#include "tools/yaml/SourceNode.h"

namespace vexil {
namespace {

constexpr float kSecondsPerSample = 1.0f / kSoundSampleRate;
constexpr float kOpenFilter = 16000;

float FrequencyRatio(float semitones) {
    return std::exp2(semitones / 12);
}

// Phases below 0, which the bell's modulation can cause, wrap as well: -0.25 gives 0.75. The whole
// cycles are taken off in double, so that a long note keeps its precision.
float Fraction(double phase) {
    return static_cast<float>(phase - std::floor(phase));
}

/// A rising ramp whose jump is rounded off over one sample, which keeps it from aliasing.
float Saw(float phase, float step) {
    float value = 2 * phase - 1;
    // Both ends of the ramp are bent to meet at 0: at phase 0 the value is -1 + 1, and just before
    // phase 1 it nears 1 - 1.
    if (phase < step) value += Sqr(1 - phase / step);
    if (phase > 1 - step) value -= Sqr(1 - (1 - phase) / step);
    return value;
}

Chime::StateVariableFilter::Tuning Tune(float cutoff, float resonance) {
    return {std::min(cutoff, kOpenFilter) * kSecondsPerSample, 1 / resonance};
}

}  // namespace

Instrument::Instrument(const SourceNode& voice)
    : m_Wave(ReadWave(voice)),
      m_Pitch(ReadSweep(voice, "pitch", 440)),
      m_Cutoff(ReadSweep(voice, "cutoff", kOpenFilter)),
      m_Glide(voice.Number("glide", 0)),
      m_Highpass(voice.Number("highpass", 0)),
      m_Resonance(voice.Number("resonance", 0.7f)),
      m_Detune(voice.Number("detune", 0)),
      m_Attack(voice.Number("attack", 0.002f)),
      m_Decay(voice.Number("decay", 0)),
      m_Release(voice.Number("release", 0.02f)),
      m_Volume(voice.Number("volume", 1)),
      m_Noise(voice.Number("pan", 0) > 0 ? 2 : 1) {
    if (const auto vibrato = voice.Find("vibrato")) {
        m_VibratoRate = vibrato->Numbers(2)[0];
        m_VibratoDepth = vibrato->Numbers(2)[1];
    }
    if (const auto bell = voice.Find("bell")) {
        m_BellRatio = bell->Numbers(2)[0];
        m_BellDepth = bell->Numbers(2)[1];
    }
    // Tune and Envelope divide by these. Put as a negation, the test refuses NaN too.
    if (!(m_Attack > 0 && m_Release > 0 && m_Resonance > 0))
        voice.Fail("attack, release and resonance must be above 0");
}

Instrument::Wave Instrument::ReadWave(const SourceNode& voice) {
    using enum Wave;
    const std::string name = voice["wave"].Text();
    for (const auto& [text, wave] :
         {std::pair{"sine", kSine}, {"triangle", kTriangle}, {"square", kSquare}, {"saw", kSaw}, {"noise", kNoise}}) {
        if (name == text) return wave;
    }
    voice.Fail("no wave '" + name + "'");
}

Instrument::Sweep Instrument::ReadSweep(const SourceNode& voice, const char* key, float fallback) {
    const std::vector<float> ends = voice.Find(key) ? voice[key].Numbers(2) : std::vector{fallback, fallback};
    // Sweep::At divides by the first end and raises their ratio to a power. From 440 to 880, it is
    // at about 622 halfway.
    if (!(ends[0] > 0 && ends[1] > 0)) voice.Fail("a frequency must be above 0");
    return {ends[0], ends[1]};
}

std::vector<float> Instrument::Play(float semitones, float duration, bool goesRound) {
    std::vector<float> samples(SaturatingCast<uint32_t>((duration + m_Release) * kSoundSampleRate));
    const auto getProgress = [&](float time) { return std::min(1.0f, time / (m_Glide > 0 ? m_Glide : duration)); };
    // A looped sound has to end where it began, and so do its vibrato and each oscillator.
    const float vibratoRate =
        goesRound ? std::max(std::round(m_VibratoRate * duration), 1.0f) / duration : m_VibratoRate;
    const auto getStep = [&](size_t sample) {
        const float time = static_cast<float>(sample) * kSecondsPerSample;
        const float vibrato = m_VibratoDepth * std::sin(2 * kPi * vibratoRate * time);
        return m_Pitch.At(getProgress(time)) * FrequencyRatio(semitones + vibrato) * kSecondsPerSample;
    };
    float fit = 1;
    double detune = FrequencyRatio(m_Detune);
    double bellRatio = m_BellRatio;
    const size_t turn = goesRound ? SaturatingCast<uint32_t>(duration * kSoundSampleRate + 0.5f) : 0;
    // Glide and vibrato make the steps uneven, so those of one turn are added up. If they come to
    // 100.4 cycles, `fit` is 100 / 100.4, and the turn ends on 100.
    if (goesRound) {
        double cycles = 0;
        for (size_t i = 0; i < turn; ++i) cycles += getStep(i);
        const double wholeCycles = std::max(std::round(cycles), 1.0);
        fit = static_cast<float>(wholeCycles / cycles);
        // Half a semitone is a ratio of 1.0293; over 100 cycles it becomes 103 / 100, so that the
        // second oscillator closes its turn as well.
        for (double* ratio : {&detune, &bellRatio}) *ratio = std::round(wholeCycles * *ratio) / wholeCycles;
    }
    Chime::StateVariableFilter lowpass, rumble;
    double phase = 0;
    // Has to be called for one sample after the other, as the phase, both filters and the noise
    // carry over. The envelope comes after the filters, so a loop's fades leave their state alone.
    const auto play = [&](size_t i) {
        const float time = static_cast<float>(i) * kSecondsPerSample;
        const float progress = getProgress(time);
        const float step = fit * getStep(i);
        const float envelope = Envelope(time, duration, goesRound);

        // A struck bell mellows as it dies away.
        const float bellDepth = goesRound ? m_BellDepth : m_BellDepth * envelope;
        float value = Oscillate(phase, step, bellRatio, bellDepth);
        if (m_Detune != 0) {
            // The head start of 0.3 cycles keeps the two from setting out in step, and halving the
            // sum keeps the volume.
            value += Oscillate(phase * detune + 0.3, step * static_cast<float>(detune), bellRatio, bellDepth);
            value /= 2;
        }
        value = static_cast<float>(lowpass.process(value, Tune(m_Cutoff.At(progress), m_Resonance)).low);
        // What a second low-pass lets through is taken away, which leaves the part above
        // `highpass`.
        if (m_Highpass > 0) value -= static_cast<float>(rumble.process(value, Tune(m_Highpass, 0.5f)).low);
        phase += step;
        return value * envelope * m_Volume;
    };
    // Filters ring when a tone sets in, which must not be heard in each turn. So they have heard one before.
    for (size_t i = 0; i < turn; ++i) play(i);
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = play(i);
    return samples;
}

float Instrument::Oscillate(double phase, float step, double bellRatio, float bellDepth) {
    if (bellDepth != 0) phase += bellDepth * std::sin(2 * kPi * Fraction(phase * bellRatio));
    switch (m_Wave) {
        case Wave::kSine: return std::sin(2 * kPi * Fraction(phase));
        // The shift by 0.75 makes it start like the sine: 0 at phase 0, and 1 at phase 0.25.
        case Wave::kTriangle: return 4 * std::abs(Fraction(phase + 0.75) - 0.5f) - 1;
        // Two ramps half a cycle apart differ by a constant between their jumps: at phase 0.25 it
        // is -0.5 - 0.5 = -1, at 0.75 it is 1.
        case Wave::kSquare: return Saw(Fraction(phase), step) - Saw(Fraction(phase + 0.5), step);
        case Wave::kSaw: return Saw(Fraction(phase), step);
        case Wave::kNoise: break;
    }
    return m_Noise.RangeFloat(-1, 1);
}

float Instrument::Envelope(float time, float duration, bool goesRound) const {
    if (goesRound) {
        // The tail that runs past `duration` complements the start: with a release of 0.5 and a
        // duration of 2, the shares at 0.1 and 2.1 are 0.2 and 0.8. `duration` caps the share
        // where the release is longer and more than two turns overlap, so that they still add up
        // to 1.
        const float share = Clamp01(std::min({time, duration, duration + m_Release - time}) / m_Release);
        // Noise has nothing in common with its own beginning, so their powers add up.
        return m_Wave == Wave::kNoise ? std::sin(share * kPi / 2) : share;
    }
    const float rise = std::min(1.0f, time / m_Attack);
    const float decay = m_Decay > 0 ? std::exp(-time / m_Decay) : 1;
    // Stays 1 until `duration`, as the clamp cuts off what is above; halfway through the release
    // it is 0.25.
    const float release = Sqr(Clamp01(1 - (time - duration) / m_Release));
    return rise * decay * release;
}

}  // namespace vexil
