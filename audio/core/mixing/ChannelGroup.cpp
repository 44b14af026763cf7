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
    m_SiblingNode.RemoveFromList();
    const bool leavesNothing = m_Voices.empty() && m_Children.empty();
    if (m_Parent && leavesNothing)
        m_Parent->m_FadeOut.add(m_Effects.empty() ? m_FadeOut.getLevel() : m_LastEffectOutput);
    m_Effects.clear();

    for (ChannelGroup& child : m_Children) child.m_Parent = m_Parent;
    (m_Parent ? m_Parent->m_Children : m_Mixer->getRootGroups()).append(m_Children);
    while (!m_Voices.empty()) m_Parent ? m_Parent->addVoice(m_Voices.front()) : m_Voices.front().stop();
}

CHIME_RESULT ChannelGroup::setVolume(float volume) {
    if (!std::isfinite(volume)) return kInvalidFloat;
    const std::scoped_lock lock(*m_Mixer);
    m_Volume = vexil::Clamp01(volume);
    return kOk;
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
    child.m_Parent = this;
    m_Children.push_back(child.m_SiblingNode);
    return kOk;
}

CHIME_RESULT ChannelGroup::addDSP(DSP& effect) {
    if (!effect.belongsTo(*m_Mixer)) return kInvalidHandle;
    const std::scoped_lock lock(*m_Mixer);
    m_Block.resize(m_Mixer->getFormat().blockFrames * m_Mixer->getFormat().channels);
    m_Effects.push_back(effect.getGroupNode());
    return kOk;
}

void ChannelGroup::addVoice(Voice& voice) {
    m_Voices.push_back(voice.groupNode);
    voice.fadeOut = &m_FadeOut;
}

void ChannelGroup::mixInputs(MixTarget target, MixTarget reverb, uint32_t frames) {
    for (ChannelGroup& child : m_Children) child.mix(target, reverb, frames);
    // A voice leaves the list when its sound ends.
    for (auto next = m_Voices.begin(); next != m_Voices.end();) {
        Voice& voice = *next;
        ++next;
        m_Mixer->mixVoice(voice, target, reverb, frames);
    }
    m_FadeOut.mixInto(target.samples, frames, m_Mixer->getFormat().channels);
}

void ChannelGroup::mix(MixTarget target, MixTarget reverb, uint32_t frames) {
    target.gain *= m_Volume;
    target.isPaused |= m_IsPaused;
    if (m_Effects.empty()) return mixInputs(target, reverb, frames);

    // The voices' gains now leave out this group and those above it, which the reverb must still hear.
    const int channels = m_Mixer->getFormat().channels;
    const uint32_t sampleCount = frames * channels;
    std::fill_n(m_Block.data(), sampleCount, 0.0f);
    mixInputs({m_Block.data(), 1, target.isPaused}, {reverb.samples, reverb.gain * target.gain}, frames);
    for (DSP& effect : m_Effects) effect.process(m_Block.data(), frames, channels);
    for (uint32_t i = 0; i < sampleCount; ++i) target.samples[i] += m_Block[i] * target.gain;
    for (int i = 0; i < channels; ++i) m_LastEffectOutput[i] = m_Block[sampleCount - channels + i] * target.gain;
}

}  // namespace Chime
