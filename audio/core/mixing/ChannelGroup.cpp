/*
 * Sums voices and child groups, passes the sum through the group's effects and volume, and adds it
 * to the target that `mix` is given. A transparent group does without a block of its own and lets
 * its inputs add straight to that target. When a group moves or goes away, sound that would be cut
 * off is put into a `FadeOuts`, which `mixInputs` adds to the mix. `scaleVolume` and `addVoice`
 * take no lock, so their callers hold the mixer's.
 */
#include "audio/core/mixing/ChannelGroup.h"

#include <cmath>

#include "audio/core/mixing/DSP.h"
#include "audio/core/mixing/Mixer.h"
#include "base/math/Scalar.h"

namespace Chime {

ChannelGroup::ChannelGroup(std::shared_ptr<Mixer> mixer, std::string name)
    : m_Mixer(std::move(mixer)), m_Name(std::move(name)) {
    const std::scoped_lock lock(*m_Mixer);
    m_Mixer->getRootGroups().push_back(m_SiblingNode);
}

ChannelGroup::~ChannelGroup() {
    const std::scoped_lock lock(*m_Mixer);
    // Without its effects the sum is another signal, which comes up as this one fades out.
    const float volume = m_Parent && !m_Effects.isActive() ? m_Volume.get() : 0;
    FadeOuts& fadeOuts = getParentsFadeOuts();
    // A group without active effects and with a volume of 0.5 passes that on: its fade-outs,
    // voices and children are scaled by 0.5 and go on as loud as before. If `volume` is 0, the
    // group's whole last output fades out a level higher instead, and its inputs start from 0.
    fadeOuts.speakers.add(volume != 0 ? m_FadeOuts.speakers.getLevel() * volume : getLastOutput());
    fadeOuts.reverb.add(volume != 0 ? m_FadeOuts.reverb.getLevel() * volume : getLastReverbInput());
    for (Voice& voice : m_Voices) voice.scaleGains(volume);
    for (ChannelGroup& child : m_Children) child.scaleVolume(volume);

    m_Effects.clear();
    m_SiblingNode.RemoveFromList();
    // The children learn their new parent while they are still in this list. Voices move up as
    // well, or stop if there is no parent.
    for (ChannelGroup& child : m_Children) child.m_Parent = m_Parent;
    (m_Parent ? m_Parent->m_Children : m_Mixer->getRootGroups()).append(m_Children);
    while (!m_Voices.empty()) m_Parent ? m_Parent->addVoice(m_Voices.front()) : m_Voices.front().stop();
}

FadeOuts& ChannelGroup::getParentsFadeOuts() const {
    return m_Parent ? m_Parent->m_FadeOuts : m_Mixer->getFadeOuts();
}

void ChannelGroup::makeBlock() {
    if (isTransparent()) {
        // `mix` does not set `m_LastOutput` while the group is transparent, so it is worked out
        // from the inputs here.
        m_LastOutput = getLastInput();
        m_Effects.setLastFrame(m_LastOutput);
    }
    const MixFormat& format = m_Mixer->getFormat();
    m_Block.resize(format.blockFrames * (format.channels + kMixChannels));
}

CHIME_RESULT ChannelGroup::setVolume(float volume) {
    if (!std::isfinite(volume)) return kInvalidFloat;
    volume = vexil::Clamp01(volume);
    const std::scoped_lock lock(*m_Mixer);
    if (volume != 1) makeBlock();
    // After silence there is no step to be heard, so the new volume holds at once; otherwise it is
    // approached in a ramp.
    const bool isSilent = m_Effects.getLastFrame() == SpeakerFrame{};
    isSilent ? void(m_Volume = GainRamp(volume)) : m_Volume.moveTo(volume);
    return kOk;
}

void ChannelGroup::scaleVolume(float factor) {
    makeBlock();
    m_Volume.scale(factor);
    m_LastOutput = m_LastOutput * factor;
}

void ChannelGroup::setPaused(bool paused) {
    const std::scoped_lock lock(*m_Mixer);
    m_IsPaused = paused;
}

bool ChannelGroup::getPaused() const {
    const std::scoped_lock lock(*m_Mixer);
    return m_IsPaused;
}

CHIME_RESULT ChannelGroup::addGroup(ChannelGroup& child) {
    if (!child.belongsTo(*m_Mixer)) return kInvalidHandle;
    const std::scoped_lock lock(*m_Mixer);
    for (const ChannelGroup* ancestor = this; ancestor; ancestor = ancestor->m_Parent) {
        if (ancestor == &child) return kBadConnection;
    }
    // The reverb level is read before `scaleVolume(0)`, which would bring it to 0. All of this
    // comes before `m_Parent` changes, because the fade-out belongs with the old parent.
    if (const SpeakerFrame last = child.getLastOutput(); child.m_Parent != this && last != SpeakerFrame{}) {
        child.getParentsFadeOuts().speakers.add(last);
        child.getParentsFadeOuts().reverb.add(child.getLastReverbInput());
        child.scaleVolume(0);
    }
    child.m_Parent = this;
    m_Children.push_back(child.m_SiblingNode);
    return kOk;
}

CHIME_RESULT ChannelGroup::addDSP(DSP& effect) {
    if (!effect.belongsTo(*m_Mixer)) return kInvalidHandle;
    const std::scoped_lock lock(*m_Mixer);
    makeBlock();
    m_Effects.add(effect);
    return kOk;
}

void ChannelGroup::addVoice(Voice& voice) {
    m_Voices.push_back(voice.groupNode);
    voice.fadeOuts = &m_FadeOuts;
}

SpeakerFrame ChannelGroup::getLastInput() const {
    SpeakerFrame sum = m_FadeOuts.speakers.getLevel();
    for (const Voice& voice : m_Voices) sum = sum + voice.getLastOutput();
    for (const ChannelGroup& child : m_Children) sum = sum + child.getLastOutput();
    return sum;
}

SpeakerFrame ChannelGroup::getLastReverbInput() const {
    SpeakerFrame sum = m_FadeOuts.reverb.getLevel();
    for (const Voice& voice : m_Voices) sum = sum + voice.getLastReverbInput();
    for (const ChannelGroup& child : m_Children) sum = sum + child.getLastReverbInput();
    return sum * m_Volume.get();
}

void ChannelGroup::mixInputs(MixTarget target, uint32_t frames) {
    for (ChannelGroup& child : m_Children) child.mix(target, frames);
    // A voice leaves the list when its sound ends.
    for (auto next = m_Voices.begin(); next != m_Voices.end();) {
        Voice& voice = *next;
        ++next;
        m_Mixer->mixVoice(voice, target, frames);
    }
    m_FadeOuts.mixInto(target, frames, m_Mixer->getFormat().channels);
}

void ChannelGroup::mix(MixTarget target, uint32_t frames) {
    // `target` is a copy, so the pause reaches this group's inputs but not its siblings.
    target.isPaused |= m_IsPaused;
    if (isTransparent()) return mixInputs(target, frames);

    const int channels = m_Mixer->getFormat().channels;
    float* sum = m_Block.data();
    float* reverb = sum + frames * channels;
    std::fill_n(sum, frames * (channels + kMixChannels), 0.0f);
    mixInputs({sum, target.reverb ? reverb : nullptr, target.isPaused}, frames);

    // The reverb hears the group's volume, but not its effects.
    if (target.reverb) GainRamp(m_Volume).addTo(target.reverb, reverb, frames, kMixChannels);
    // Runs during a pause too, so that effects can ring out.
    m_Effects.process(sum, frames, channels);
    m_Volume.addTo(target.speakers, sum, frames, channels);
    m_LastOutput = m_Effects.getLastFrame() * m_Volume.get();
}

}  // namespace Chime
