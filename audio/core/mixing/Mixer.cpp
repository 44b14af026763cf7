#include "audio/core/mixing/Mixer.h"

#include <cmath>
#include <tuple>

#include "audio/core/mixing/ChannelGroup.h"
#include "base/math/Scalar.h"

namespace Chime {
namespace {

/// Orders voices by how little they would be missed: the least important, then the quietest, then the oldest.
auto getClaim(const Voice& voice) {
    return std::tuple(-voice.settings.priority, voice.getAudibility(), voice.getSerial());
}

}  // namespace

Mixer::Mixer(const MixFormat& format, int voiceCount, Destination destination)
    : m_Format(format),
      m_Destination(destination),
      m_Voices(voiceCount),
      m_ReverbBlock(format.blockFrames * kMixChannels),
      m_Limiter(format.rate) {}

void Mixer::mix(std::span<float> output) {
    while (!output.empty()) {
        const size_t size = std::min<size_t>(output.size(), m_Format.blockFrames * kMixChannels);
        mixBlock(output.first(size));
        output = output.subspan(size);
    }
}

void Mixer::processConnectionRequests() {
    for (DSP& effect : m_UpdateRequests) effect.update();
    m_UpdateRequests.clear();
}

void Mixer::mixBlock(std::span<float> output) {
    const auto frames = static_cast<uint32_t>(output.size() / kMixChannels);
    const std::scoped_lock lock(m_Mutex);
    processConnectionRequests();

    std::ranges::fill(output, 0.0f);
    if (m_Reverb) std::ranges::fill(m_ReverbBlock, 0.0f);
    const MixTarget reverb{m_Reverb ? m_ReverbBlock.data() : nullptr};
    for (ChannelGroup& group : m_RootGroups) group.mix({output.data()}, reverb, frames);

    if (m_Reverb) {
        m_Reverb->process(m_ReverbBlock.data(), frames, kMixChannels);
        for (size_t i = 0; i < output.size(); ++i) output[i] += m_ReverbBlock[i];
    }
    if (m_Destination == Destination::kMono) {
        for (size_t i = 0; i < output.size(); i += 2) output[i] = output[i + 1] = (output[i] + output[i + 1]) / 2;
    }
    if (m_Destination != Destination::kNextMixer) m_Limiter.process(output);
    m_Clock += frames;
}

void Mixer::mixVoice(Voice& voice, MixTarget target, MixTarget reverb, uint32_t frames) {
    voice.mix(target, reverb, frames, m_Clock, m_Format.rate, m_Scratch);
}

uint64_t Mixer::getClock() {
    const std::scoped_lock lock(m_Mutex);
    return m_Clock;
}

Voice* Mixer::findVoice() {
    const auto free = std::ranges::find(m_Voices, nullptr, &Voice::getSound);
    if (free != m_Voices.end()) return &*free;
    Voice& weakest = *std::ranges::min_element(m_Voices, {}, getClaim);
    return weakest.settings.priority >= Voice::kDefaultPriority ? &weakest : nullptr;
}

CHIME_RESULT Mixer::play(Sound& sound, ChannelGroup& group, bool paused, Channel& channel) {
    if (!sound.belongsTo(*this)) return kInvalidHandle;
    if (sound.getMode() & kModeStream) stopVoicesOf(sound);
    sound.followMode(sound.getMode());
    CHIME_TRY(sound.prepareSeek(0));

    const std::scoped_lock lock(m_Mutex);
    Voice* voice = findVoice();
    if (!voice) return kNoFreeChannel;
    channel = start(*voice, sound, group, paused);
    return kOk;
}

Channel Mixer::playOn(int voiceIndex, Sound& sample, ChannelGroup& group) {
    const std::scoped_lock lock(m_Mutex);
    return start(m_Voices[voiceIndex], sample, group, true);
}

Channel Mixer::start(Voice& voice, Sound& sound, ChannelGroup& group, bool paused) {
    voice.start(sound, ++m_LastSerial, paused);
    group.addVoice(voice);
    place(voice);
    return Channel(shared_from_this(), voice);
}

void Mixer::stopVoicesOf(const Sound& sound) {
    const std::scoped_lock lock(m_Mutex);
    for (Voice& voice : m_Voices) {
        if (voice.getSound() == &sound) voice.stop();
    }
}

void Mixer::stopAllVoices() {
    const std::scoped_lock lock(m_Mutex);
    for (Voice& voice : m_Voices) voice.stop();
}

int Mixer::countPlayingVoices() {
    const std::scoped_lock lock(m_Mutex);
    return static_cast<int>(std::ranges::count_if(m_Voices, &Voice::getSound));
}

void Mixer::setListener(const Listener& listener) {
    const std::scoped_lock lock(m_Mutex);
    m_Listener = listener;
}

void Mixer::setSpace(const SpaceSettings& settings, RolloffCallback rolloff) {
    const std::scoped_lock lock(m_Mutex);
    m_Space = settings;
    m_Rolloff = rolloff;
}

void Mixer::setReverb(DSP* reverb) {
    const std::scoped_lock lock(m_Mutex);
    if (m_Reverb && m_Reverb != reverb) m_Reverb->reset();
    m_Reverb = reverb;
}

void Mixer::placeAll() {
    const std::scoped_lock lock(m_Mutex);
    for (Voice& voice : m_Voices) {
        if (voice.getSound()) place(voice);
    }
}

void Mixer::place(Voice& voice) {
    if (!voice.is3D()) return;
    const Emitter& emitter = voice.settings.emitter;
    const float distance = Magnitude(emitter.position - m_Listener.position);
    const bool usesCallback = m_Rolloff && (voice.getMode() & kModeRolloffCallback);
    const float rolloff = usesCallback ? m_Rolloff(Channel(shared_from_this(), voice), distance)
                                       : getInverseRolloff(emitter, distance, m_Space.rolloffScale);

    Placement placement = Chime::place(emitter, m_Listener, m_Space);
    placement.gain *= vexil::Clamp01(rolloff);
    // A NaN would stay in every filter that it reached.
    const bool isSound = std::isfinite(placement.gain + placement.pan + placement.pitch);
    voice.placement = isSound ? placement : Placement{.gain = 0};
}

}  // namespace Chime
