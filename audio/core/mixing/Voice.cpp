/*
 * Plays one sound into a block of the mix. For each stretch of a block, `mix` resamples the sound,
 * runs the effects over it and adds it to the speakers and the reverb under gains that move in a
 * straight line. The position is split between the playhead, which reads ahead, the few frames in
 * `m_Ahead` and a fraction. Whatever breaks the sound off goes through `fallSilent`, which hands
 * the last output to the group's `FadeOuts` and lets the gains rise again from 0. `start` must
 * come before `mix`, since mixing needs a sound.
 */
#include "audio/core/mixing/Voice.h"

#include <cmath>
#include <utility>

#include "base/math/Scalar.h"

namespace Chime {
namespace {

// With 32 bits, a cast to `uint32_t` leaves exactly the fraction of a position, which
// `interpolate` and `resample` both rely on.
constexpr int kFractionBits = 32;
constexpr uint64_t kUnitStep = uint64_t{1} << kFractionBits;

// Reads the frame at each position and the one after it, so the input must reach one frame beyond
// the last position. At position 1.5, the frames 1 and 2 count half each.
template <int kChannels>
void interpolate(const float* __restrict input, uint64_t position, uint64_t step, uint32_t frames,
                 float* __restrict output) {
    for (size_t frame = 0; frame < frames; ++frame, position += step) {
        const float* before = input + (position >> kFractionBits) * kChannels;
        const float t = static_cast<float>(static_cast<uint32_t>(position)) * (1.0f / kUnitStep);
        for (int channel = 0; channel < kChannels; ++channel) {
            output[frame * kChannels + channel] = before[channel] + (before[kChannels + channel] - before[channel]) * t;
        }
    }
}

/// Adds frames to a stereo block while the gains move evenly from `from` to `to`.
template <int kChannels>
void addPanned(const float* __restrict input, int frames, std::array<float, 4> from, std::array<float, 4> to,
               float* __restrict output) {
    std::array<float, 4> slope;
    // The last frame stays one slope short of `to`; the next stretch begins there, so no gain is
    // applied twice.
    for (size_t i = 0; i < slope.size(); ++i) slope[i] = (to[i] - from[i]) / frames;
    for (int frame = 0; frame < frames; ++frame) {
        const auto send = [&](int channel, int speaker) {
            const int route = channel * kMixChannels + speaker;
            output[frame * kMixChannels + speaker] +=
                input[frame * kChannels + channel] * (from[route] + slope[route] * frame);
        };
        // Written out, because the compiler vectorises only an innermost loop.
        send(0, 0);
        send(0, 1);
        if constexpr (kChannels == 2) {
            send(1, 0);
            send(1, 1);
        }
    }
}

}  // namespace

// `stop` has to come first: it fades out the old sound, and needs the old mode to know whether the
// reverb heard it.
void Voice::start(Sound& sound, uint64_t serial) {
    stop();
    m_Playhead.mode = sound.getMode();
    m_Playhead.music = {};
    sound.attach(m_Playhead);
    m_Sound = &sound;
    m_Serial = serial;
    m_IsFresh = true;
    m_IsHeld = false;
    m_IsCut = false;
    m_EndClock = UINT64_MAX;
    settings = {};
    settings.frequency = sound.getDefaultFrequency();
    settings.isPaused = true;
    placement = {.gain = 0};
    rolloff = 0;
    jumpTo(0);

    // The lowpass joins only after `jumpTo`, which empties the chain and treats the voice as fresh
    // only if it finds no effects.
    if (!lowpass) return;
    effects.add(*lowpass);
    lowpass->setParameter(0, lowpass->getDescription().parameters[0].maximum);
}

// Folds the pairs of speakers into one, as `mix` does for the reverb: four outputs of 0.1, 0.2,
// 0.3 and 0.4 give 0.4 and 0.6.
SpeakerFrame Voice::getLastReverbInput() const {
    SpeakerFrame sum{};
    if (!is3D()) return sum;
    for (int speaker = 0; speaker < kMaxSpeakers; ++speaker) sum[speaker % kMixChannels] += m_LastOutput[speaker];
    return sum;
}

// Scaling by 0 clears the last output too, so a second call adds nothing to the fade-outs.
// `fadeOuts` is touched only if something was heard, so a voice that has not sounded may lack it.
void Voice::fallSilent() {
    if (m_LastOutput != SpeakerFrame{}) {
        fadeOuts->speakers.add(m_LastOutput);
        fadeOuts->reverb.add(getLastReverbInput());
    }
    scaleGains(0);
}

// The last output is scaled along with the gains, so that a cut before the next block fades from
// the level that is heard now.
void Voice::scaleGains(float factor) {
    const auto scale = [&](Gains& gains) {
        for (PairGains& pair : gains) {
            for (float& gain : pair) gain *= factor;
        }
    };
    scale(m_Gains);
    if (isLeaving()) scale(m_TargetGains);  // It does not come back.
    m_RampFrames = kFadeFrames;
    m_LastOutput = m_LastOutput * factor;
}

void Voice::stop() {
    fallSilent();
    m_Sound = nullptr;
    m_Serial = 0;
    groupNode.RemoveFromList();
    effects.clear();
}

// An end that is not after the start leaves nothing to play, so the voice is freed at once.
void Voice::endAt(uint64_t clock) {
    if (settings.startClock >= clock) return stop();
    m_EndClock = clock;
}

void Voice::cut() {
    m_AheadFrames = 0;
    // Effects must not hear the jump, and ring on through it.
    effects.isEmpty() ? fallSilent() : void(m_IsCut = true);
}

// A fresh voice takes its gains without a ramp in the next block; any other comes up from silence
// or, with effects, carries on at its present gains.
void Voice::jumpTo(uint32_t frame) {
    cut();
    // The beginning of a sound needs no help, wherever it comes from.
    m_IsFresh = frame == 0 && effects.isEmpty();
    if (m_IsFresh) effects.clear();  // An effect that has left must not fade out into it.
    m_Playhead.frame = frame;
    m_Playhead.isReturning = false;
    m_Fraction = 0;
}

void Voice::setMode(CHIME_MODE mode) {
    const CHIME_MODE newMode = changeMode(m_Playhead.mode, mode);
    // Only a 3D voice goes to the reverb, which must not hear a cut.
    if ((newMode ^ m_Playhead.mode) & kSpaceModes) fallSilent();
    // Stored only now, because `fallSilent` asks the old mode whether the reverb was hearing this
    // voice.
    m_Playhead.mode = newMode;
    m_Sound->followMode(m_Playhead.mode);
}

// Takes back what was read ahead but not yet passed: at playhead 100 with 2 frames ahead it is 98
// forwards and 102 backwards. A result below 0 counts as 0.
uint32_t Voice::getPosition() const {
    const bool backwards = m_Playhead.isReversed != m_Playhead.isReturning;
    const int64_t frame = m_Playhead.frame + (backwards ? 1 : -1) * int64_t{m_AheadFrames};
    return static_cast<uint32_t>(std::max<int64_t>(frame, 0));
}

float Voice::getAudibility() const {
    if (settings.isMuted) return 0;
    return settings.volume * (is3D() ? vexil::Lerp(1, placement.gain, settings.emitter.panLevel) : 1);
}

Voice::Gains Voice::getTargetGains(const MixFormat& format) const {
    const bool isMono = m_Sound->getMixChannelCount() == 1;
    const auto [left, right] = getBalance(format.speakers == SpeakerMode::kMono ? 0 : settings.pan);
    // The other pairs start at 0, so a 2D sound reaches the first pair alone.
    Gains gains{isMono ? PairGains{left, right, 0, 0} : PairGains{left, 0, 0, right}};

    // A point in space has one signal, so the sides of a stereo sound are merged.
    const SpeakerFrame placed = getSpeakerGains(format.speakers, placement.pan, placement.depth);
    const float placedGain = placement.gain * (isMono ? 1 : 0.5f);
    const float volume = settings.isMuted ? 0 : settings.volume;
    for (int speaker = 0; speaker < format.channels; ++speaker) {
        for (int channel = 0; channel < kMixChannels; ++channel) {
            // Speaker 5 is the right one of pair 2, so what channel 1 sends there is route 3 of
            // that pair.
            float& gain = gains[speaker / kMixChannels][channel * kMixChannels + speaker % kMixChannels];
            if (is3D()) gain = vexil::Lerp(gain, placedGain * placed[speaker], settings.emitter.panLevel);
            gain *= volume;
        }
    }
    return gains;
}

// Each call starts from the present gains and the frames left, which still gives a straight line:
// from 0 to 1 over 200 frames, 50 frames give 0.25, and 50 of the remaining 150 then give 0.5. The
// early return also covers a finished ramp, which would divide by 0.
Voice::Gains Voice::getGainsAfter(uint32_t frames) const {
    if (frames >= m_RampFrames) return m_TargetGains;
    const float part = static_cast<float>(frames) / m_RampFrames;
    Gains gains = m_Gains;
    for (size_t pair = 0; pair < gains.size(); ++pair) {
        for (size_t route = 0; route < gains[pair].size(); ++route)
            gains[pair][route] += (m_TargetGains[pair][route] - gains[pair][route]) * part;
    }
    return gains;
}

// The sign is dropped, since the playhead keeps the direction. The cap bounds what `resample`
// reads into the scratch input: 256 frames at 16 each pass 4096 frames and need 4098, and there is
// room for 4099.
uint64_t Voice::getStep(int outputRate) const {
    const float pitch = is3D() ? vexil::Lerp(1, placement.pitch, settings.emitter.panLevel) : 1;
    const double step = std::abs(double{settings.frequency} * pitch) / outputRate;
    return std::min(vexil::SaturatingCast<uint64_t>(step * kUnitStep), kMaxStep * kUnitStep);
}

bool Voice::resample(uint32_t frames, uint64_t step, Scratch& scratch) {
    const int channels = m_Sound->getMixChannelCount();
    const uint64_t end = m_Fraction + step * frames;
    const auto consumed = static_cast<uint32_t>(end >> kFractionBits);
    // The two extra frames are those on both sides of the position where the next call begins.
    // They are kept in `m_Ahead`, which holds no more than two.
    const uint32_t needed = consumed + 2;

    float* input = scratch.input.data();
    std::copy_n(m_Ahead.data(), m_AheadFrames * channels, input);
    const uint32_t available =
        m_AheadFrames + m_Sound->read(m_Playhead, input + m_AheadFrames * channels, needed - m_AheadFrames);
    // The last frame keeps its level for as long as it lasts, since another sound may go on from there.
    for (uint32_t i = available * channels; available > 0 && i < needed * channels; ++i) input[i] = input[i - channels];

    if (step == kUnitStep && m_Fraction == 0) {
        std::copy_n(input, frames * channels, scratch.resampled.data());
    } else {
        (channels == 1 ? interpolate<1> : interpolate<2>)(input, m_Fraction, step, frames, scratch.resampled.data());
    }
    if (available < needed) {
        // A frame of output that the sound does not fill belongs to what follows.
        const uint64_t left = available > 0 ? ((uint64_t{available} << kFractionBits) - m_Fraction) / step : 0;
        // With 5 frames available, a step of 2 and no fraction, 2 frames of output are filled. If
        // more than `frames` could be filled, the sound goes on, and `available` is then surely
        // above `consumed`, so the subtraction below cannot wrap.
        if (left <= frames) {
            m_AheadFrames = 0;
            std::fill_n(scratch.resampled.data() + left * channels, (frames - left) * channels, 0.0f);
            return false;
        }
    }

    m_AheadFrames = available - consumed;
    std::copy_n(input + consumed * channels, m_AheadFrames * channels, m_Ahead.data());
    m_Fraction = static_cast<uint32_t>(end);
    return true;
}

void Voice::addToSpeakers(const float* input, uint32_t frames, const Gains& gains, float* output, int speakers,
                          Scratch& scratch) const {
    const auto add = m_Sound->getMixChannelCount() == 1 ? addPanned<1> : addPanned<2>;
    if (speakers == kMixChannels) return add(input, frames, m_Gains[0], gains[0], output);

    // `addPanned` writes plain stereo, so each pair is mixed apart and then added at the stride of
    // all the speakers.
    float* stereo = scratch.speakerPair.data();
    for (int pair = 0; pair < speakers / kMixChannels; ++pair, output += kMixChannels) {
        std::fill_n(stereo, frames * kMixChannels, 0.0f);
        add(input, frames, m_Gains[pair], gains[pair], stereo);
        for (uint32_t i = 0; i < frames * kMixChannels; ++i)
            output[i / kMixChannels * speakers + i % kMixChannels] += stereo[i];
    }
}

void Voice::mix(MixTarget target, uint32_t frames, uint64_t clock, const MixFormat& format, Scratch& scratch) {
    // A voice that still sounds at its end fades out first.
    if (m_EndClock <= clock && m_Gains == Gains{}) return stop();
    // Once it has an end and has been heard, a voice keeps its step and target gains, so later
    // changes of settings do not disturb its way out. A fresh one has yet to work them out.
    const bool isSettled = isLeaving() && !m_IsFresh;
    const uint64_t step = isSettled ? m_Step : (m_Step = getStep(format.rate));
    const bool isPaused = settings.isPaused || target.isPaused || m_IsHeld;
    // At a frequency of 0 it would hold one sample, which is not silence but an offset.
    if (isPaused || step == 0 || settings.startClock > clock) fallSilent();
    // A voice that is paused before its start still has as long to wait afterwards: what it is to follow is held, too.
    if ((target.isPaused || step == 0) && settings.startClock > clock)
        settings.startClock += std::min<uint64_t>(frames, UINT64_MAX - settings.startClock);
    // With a clock of 1000 and 512 frames, a start at 1512 waits for the next block, while one at
    // 1511 sounds in the last frame of this one.
    if (isPaused || step == 0 || settings.startClock >= clock + frames) return;
    if (!isSettled) m_Playhead.isReversed = settings.frequency < 0;
    // A sound that plays backwards starts at its end.
    if (m_Playhead.isReversed && m_Playhead.frame == 0 && m_AheadFrames == 0)
        m_Playhead.frame = int64_t{m_Sound->getLength(kTimeFrames)} - 1;
    if (m_Sound->hasLeftLoop(m_Playhead)) cut();

    const Gains targetGains = isSettled ? m_TargetGains : getTargetGains(format);
    // Only the first block takes its gains at once. Later a new target restarts the ramp from
    // wherever the gains are, even in the middle of another ramp, so they never jump.
    if (std::exchange(m_IsFresh, false)) {
        m_Gains = m_TargetGains = targetGains;
        m_RampFrames = 0;
    } else if (targetGains != m_TargetGains) {
        m_TargetGains = targetGains;
        m_RampFrames = kFadeFrames;
    }
    const int channels = m_Sound->getMixChannelCount();
    const auto add = channels == 1 ? addPanned<1> : addPanned<2>;
    const int pairsToReverb = target.reverb && is3D() ? format.channels / kMixChannels : 0;

    for (auto done = static_cast<uint32_t>(std::max(settings.startClock, clock) - clock); done < frames;) {
        const bool isEnding = m_EndClock <= clock + done;
        if (isEnding && m_TargetGains != Gains{}) {
            m_TargetGains = {};
            m_RampFrames = kFadeFrames;
        }
        // A stretch ends where the ramp or the sound's time does, so that its gains form one
        // straight line. With 100 frames of ramp left, a block of 512 is done as 100, 256 and 156.
        uint32_t count = std::min({frames - done, Scratch::kFrames, m_RampFrames > 0 ? m_RampFrames : UINT32_MAX});
        if (!isEnding) count = static_cast<uint32_t>(std::min<uint64_t>(count, m_EndClock - clock - done));
        const bool goesOn = resample(count, step, scratch);
        float* input = scratch.resampled.data();
        // If the sound ran out, the rest of the stretch is zeros, so the effects still process all
        // of it. The exchange tells them of a jump just once.
        effects.process(input, count, channels, std::exchange(m_IsCut, false));

        const Gains gains = getGainsAfter(count);
        addToSpeakers(input, count, gains, target.speakers + done * format.channels, format.channels, scratch);
        for (int pair = 0; pair < pairsToReverb; ++pair) {
            add(input, count, m_Gains[pair], gains[pair], target.reverb + done * kMixChannels);
        }
        // Only after both the speakers and the reverb have been served, since they ramp from the
        // old gains.
        m_Gains = gains;
        m_RampFrames -= std::min(count, m_RampFrames);
        done += count;

        // A sound that runs out ends as it was made to, but what its effects still hold fades out.
        m_LastOutput = {};
        // The end moves to here, so the next turn of the loop, or the next block, starts the fade
        // while the effects ring on over silence.
        if (!goesOn && !effects.isEmpty()) m_EndClock = std::min(m_EndClock, clock + done);
        // The last output has just been cleared, so `stop` hands nothing to the fade-outs.
        if ((!goesOn && effects.isEmpty()) || (isEnding && m_RampFrames == 0)) return stop();
        // Both ends of the ramp are equal by now, so this single frame gives the exact level that
        // a later cut has to fade from.
        if (done == frames)
            addToSpeakers(input + (count - 1) * channels, 1, gains, m_LastOutput.data(), format.channels, scratch);
    }
}

}  // namespace Chime
