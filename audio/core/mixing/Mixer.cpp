/*
 * Renders the output block by block and hands out a fixed set of voices to the sounds that are
 * played. For each block, under the lock, queued effect updates run first, then the root groups
 * add themselves to the output, and fade-outs, reverb, mono folding and limiter follow in that
 * order. Starting, stopping and placing voices take the same lock, so they fall between blocks.
 * The lock can be held more than once by its owner, which matters where a rolloff callback has to
 * run without it.
 */
#include "audio/core/mixing/Mixer.h"

#include <cmath>
#include <tuple>

#include "audio/core/mixing/ChannelGroup.h"
#include "base/math/Scalar.h"

namespace Chime {
namespace {

/// The longest that a reverb can take before it answers, so that silence since then means that it is empty.
constexpr uint32_t kSecondsInReverb = 1;

/// Orders voices by how little they would be missed: what is ending, the least important, the quietest, the oldest.
auto getClaim(const Voice& voice) {
    // Tuples compare from the left, so the smallest is the first to go. A leaving voice gives
    // false, which sorts before true; a higher priority number means less important, so 200
    // becomes -200 and sorts before -100.
    return std::tuple(!voice.isLeaving(), -voice.settings.priority, voice.getAudibility(), voice.getSerial());
}

}  // namespace

Mixer::Mixer(const MixFormat& format, int voiceCount, Destination destination)
    : m_Format(format),
      m_Destination(destination),
      m_Voices(voiceCount),
      m_ReverbInput(format.blockFrames * kMixChannels),
      m_ReverbBlock(format.blockFrames * kMixChannels),
      m_Limiter(format.rate) {}

void Mixer::mix(std::span<float> output) {
    // With blocks of 1024 frames, 2500 frames become 1024, 1024 and 452. The lock is taken anew
    // for each, so other threads get a turn in between.
    while (!output.empty()) {
        const size_t size = std::min<size_t>(output.size(), m_Format.blockFrames * m_Format.channels);
        mixBlock(output.first(size));
        output = output.subspan(size);
    }
}

void Mixer::processConnectionRequests() {
    for (DSP& effect : m_UpdateRequests) effect.update();
    m_UpdateRequests.clear();
}

void Mixer::mixBlock(std::span<float> output) {
    const auto frames = static_cast<uint32_t>(output.size() / m_Format.channels);
    const std::scoped_lock lock(*this);
    processConnectionRequests();

    std::ranges::fill(output, 0.0f);
    std::ranges::fill(m_ReverbInput, 0.0f);
    const MixTarget target{output.data(), m_ReverbFeed.restsAt(0) ? nullptr : m_ReverbInput.data()};
    for (ChannelGroup& group : m_RootGroups) group.mix(target, frames);
    m_FadeOuts.mixInto(target, frames, m_Format.channels);
    // Measured before the reverb is added, so it speaks of the dry mix alone. `setReverb` uses it
    // to decide whether the feed may jump.
    m_IsSilent = std::ranges::all_of(output.last(m_Format.channels), [](float sample) { return sample == 0; });

    if (isReverbRunning()) addReverb(output, frames);
    if (m_Format.speakers == SpeakerMode::kMono) {
        for (size_t i = 0; i < output.size(); i += 2) output[i] = output[i + 1] = (output[i] + output[i + 1]) / 2;
    }
    // Comes last, because the reverb and the mono folding still change the level.
    if (m_Destination == Destination::kSpeakers) m_Limiter.process(output, m_Format.channels);
    m_Clock += frames;
}

bool Mixer::isReverbRunning() const {
    return m_Reverb && (!m_ReverbFeed.restsAt(0) || m_ReverbSilence < kSecondsInReverb * m_Format.rate);
}

void Mixer::addReverb(std::span<float> output, uint32_t frames) {
    std::ranges::fill(m_ReverbBlock, 0.0f);
    m_ReverbFeed.addTo(m_ReverbBlock.data(), m_ReverbInput.data(), frames, kMixChannels);
    m_Reverb->process(m_ReverbBlock.data(), frames, kMixChannels);
    const auto isHeard = [](float sample) { return std::abs(sample) > kInaudible; };
    m_ReverbSilence = std::ranges::any_of(m_ReverbBlock, isHeard) ? 0 : m_ReverbSilence + frames;
    // Once the feed rests at 0 and the reverb has been silent for a second, 44100 frames at 44100
    // hertz, this is its last block. It is emptied here so that no old signal is left when it is
    // fed again.
    if (!isReverbRunning()) m_Reverb->reset();

    const auto addToPair = [&](int left, float gain) {
        for (uint32_t i = 0; i < frames * kMixChannels; ++i) {
            // Spreads a stereo block over wider frames. With six output channels, i = 5 is the
            // right sample of frame 2 and lands at 12 + `left` + 1.
            output[i / kMixChannels * m_Format.channels + left + i % kMixChannels] += m_ReverbBlock[i] * gain;
        }
    };
    if (m_Format.channels == kMixChannels) return addToPair(0, 1);

    // A room is all around, so the front and the rear each get half of its power.
    for (const int left : {0, getRearChannel(m_Format.speakers)}) addToPair(left, std::sqrt(0.5f));
}

void Mixer::mixVoice(Voice& voice, MixTarget target, uint32_t frames) {
    voice.mix(target, frames, m_Clock, m_Format, m_Scratch);
}

uint64_t Mixer::getClock() {
    const std::scoped_lock lock(*this);
    return m_Clock;
}

Voice* Mixer::findVoice() {
    const auto free = std::ranges::find(m_Voices, nullptr, &Voice::getSound);
    if (free != m_Voices.end()) return &*free;
    Voice& weakest = *std::ranges::min_element(m_Voices, {}, getClaim);
    // `getClaim` sorts leaving voices first and then the highest priority numbers, so if the
    // weakest may not be taken, no other may either. The lock must be held until the voice is
    // started, or another caller could be given the same one.
    return weakest.isLeaving() || weakest.settings.priority >= Voice::kDefaultPriority ? &weakest : nullptr;
}

CHIME_RESULT Mixer::play(Sound& sound, ChannelGroup& group, bool paused, Channel& channel) {
    if (!sound.belongsTo(*this)) return kInvalidHandle;
    // A stream is stopped wherever it plays before it is sent back to its start. That seek runs
    // outside the lock, so it does not hold up the mixing, and if it fails no voice has been
    // taken.
    if (sound.getMode() & kModeStream) stopVoicesOf(sound);
    sound.followMode(sound.getMode());
    CHIME_TRY(sound.prepareSeek(0));

    {
        const std::scoped_lock lock(*this);
        Voice* voice = findVoice();
        if (!voice) return kNoFreeChannel;
        channel = start(*voice, sound, group);
    }
    return channel.setPaused(paused);
}

Channel Mixer::playOn(int voiceIndex, Sound& sample, ChannelGroup& group) {
    const std::scoped_lock lock(*this);
    return start(m_Voices[voiceIndex], sample, group);
}

Channel Mixer::start(Voice& voice, Sound& sound, ChannelGroup& group) {
    // The serial grows with each start, which is how `getClaim` finds the oldest voice.
    voice.start(sound, ++m_LastSerial);
    group.addVoice(voice);
    return Channel(shared_from_this(), voice);
}

void Mixer::stopVoicesOf(const Sound& sound) {
    const std::scoped_lock lock(*this);
    for (Voice& voice : m_Voices) {
        if (voice.getSound() == &sound) voice.stop();
    }
}

void Mixer::stopAllVoices() {
    const std::scoped_lock lock(*this);
    for (Voice& voice : m_Voices) voice.stop();
}

int Mixer::countPlayingVoices() {
    const std::scoped_lock lock(*this);
    return static_cast<int>(std::ranges::count_if(m_Voices, &Voice::getSound));
}

void Mixer::setListener(const Listener& listener) {
    const std::scoped_lock lock(*this);
    m_Listener = listener;
}

void Mixer::setSpace(const SpaceSettings& settings, RolloffCallback rolloff) {
    const std::scoped_lock lock(*this);
    m_Space = settings;
    m_Rolloff = rolloff;
}

void Mixer::setReverb(DSP* reverb, bool isFed) {
    const std::scoped_lock lock(*this);
    m_Reverb = reverb;
    // In silence the feed may jump; otherwise it glides. With `isFed` false the reverb stays
    // connected and rings out, whereas a null `reverb` ends it at once. The mixer does not own it,
    // so it must live until it is replaced here.
    m_IsSilent ? void(m_ReverbFeed = GainRamp(isFed)) : m_ReverbFeed.moveTo(isFed);
}

void Mixer::setVoiceLowpasses(std::span<const std::unique_ptr<DSP>> lowpasses) {
    const std::scoped_lock lock(*this);
    // Needs one filter for each voice, or none at all to take them away. The voices keep bare
    // pointers, so the filters must outlive their use.
    for (size_t i = 0; i < m_Voices.size(); ++i) m_Voices[i].lowpass = lowpasses.empty() ? nullptr : lowpasses[i].get();
}

void Mixer::placeAll() {
    const std::scoped_lock lock(*this);
    for (Voice& voice : m_Voices) {
        if (voice.getSound()) place(voice);
    }
}

bool Mixer::updateRolloff(Voice& voice) {
    const Emitter& emitter = voice.settings.emitter;
    const float distance = Magnitude(emitter.position - m_Listener.position);
    const RolloffCallback callback = voice.getMode() & kModeRolloffCallback ? m_Rolloff : nullptr;
    if (!callback) {
        voice.rolloff = getInverseRolloff(emitter, distance, m_Space.rolloffScale);
        return true;
    }
    // Someone further out is holding the mixer still, so the last answer must do until the next update.
    if (m_LockDepth > 1) return true;

    // Made before the lock is released, so that it stands for the sound playing now. During the
    // callback the voice may be stopped or given to another sound; then the gain is dropped and
    // `place` leaves the voice alone.
    const Channel channel(shared_from_this(), voice);
    unlock();
    const float gain = callback(channel, distance);
    lock();
    if (!channel.isPlaying()) return false;
    voice.rolloff = gain;
    return true;
}

void Mixer::place(Voice& voice) {
    // `updateRolloff` comes last because it may run a callback and let go of the lock. The
    // listener is read after it, so a change made meanwhile counts.
    if (!voice.is3D() || voice.isLeaving() || !updateRolloff(voice)) return;
    Placement placement = Chime::place(voice.settings.emitter, m_Listener, m_Space);
    placement.gain *= vexil::Clamp01(voice.rolloff);
    // A NaN would stay in every filter that it reached.
    const bool isSound = std::isfinite(placement.gain + placement.pan + placement.depth + placement.pitch);
    voice.placement = isSound ? placement : Placement{.gain = 0};
}

}  // namespace Chime
