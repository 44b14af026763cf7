#include "audio/core/mixing/EffectChain.h"

#include <utility>

namespace Chime {

void EffectChain::add(DSP& effect) {
    effect.reset();
    effect.join(m_LastFrame == SpeakerFrame{});
    m_Effects.push_back(effect.getGroupNode());
    ++m_EffectCount;
}

void EffectChain::clear() {
    m_Effects.clear();
    m_EffectCount = 0;
    m_LastFrame = {};
    m_Step = {};
}

void EffectChain::process(float* samples, uint32_t frames, int channels) {
    if (isActive()) {
        int count = 0;
        bool hasJumped = false;
        for (DSP& effect : m_Effects) {
            hasJumped |= effect.process(samples, frames, channels);
            ++count;
        }
        hasJumped |= std::exchange(m_EffectCount, count) != count;

        // After silence there is nothing to join, and a sound may start as it likes.
        if (hasJumped && m_LastFrame != SpeakerFrame{}) {
            for (int channel = 0; channel < channels; ++channel) m_LastFrame[channel] -= samples[channel];
            m_Step = {};
            m_Step.add(m_LastFrame);
        }
        m_Step.mixInto(samples, frames, channels);
    }
    std::copy_n(samples + (frames - 1) * channels, channels, m_LastFrame.data());
}

}  // namespace Chime
