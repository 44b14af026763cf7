#include "audio/core/mixing/EffectChain.h"

#include <utility>

namespace Chime {

void EffectChain::add(DSP& effect) {
    effect.reset();
    effect.join(m_LastFrame);
    m_Effects.push_back(effect.getGroupNode());
    ++m_EffectCount;
}

void EffectChain::clear() {
    m_Effects.clear();
    m_EffectCount = 0;
    m_HadInput = false;
    m_LastFrame = {};
    m_Step = {};
}

void EffectChain::process(float* samples, uint32_t frames, int channels, bool isCut) {
    const std::span lastFrame(samples + (frames - 1) * channels, channels);
    // After silence there is nothing to join, and a sound may start as it likes.
    const bool wasHeard = m_HadInput || m_LastFrame != SpeakerFrame{};
    m_HadInput = std::ranges::any_of(lastFrame, [](float sample) { return sample != 0; });

    if (isActive()) {
        int count = 0;
        for ([[maybe_unused]] const DSP& effect : m_Effects) ++count;
        // One that left may have stood before any of the others.
        bool hasJumped = std::exchange(m_EffectCount, count) != count && wasHeard;
        for (DSP& effect : m_Effects)
            hasJumped |= effect.process(samples, frames, channels, isCut || hasJumped) && wasHeard;

        if (hasJumped) {
            for (int channel = 0; channel < channels; ++channel) m_LastFrame[channel] -= samples[channel];
            m_Step = {};
            m_Step.add(m_LastFrame);
        }
        m_Step.mixInto(samples, frames, channels);
    }
    std::ranges::copy(lastFrame, m_LastFrame.data());
}

}  // namespace Chime
