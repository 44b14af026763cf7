#include "audio/core/mixing/DSP.h"

#include <cmath>

#include "audio/core/MemoryTracker.h"
#include "audio/core/mixing/Mixer.h"
#include "base/text/Strings.h"

namespace Chime {

std::string Effect::getParameterText(int index) const {
    return vexil::Format("%.02f", getParameter(index));
}

DSP::DSP(std::shared_ptr<Mixer> mixer, const CHIME_DSP_PLUGIN_DESC& description)
    : m_Mixer(std::move(mixer)), m_Description(description), m_Effect(description.create(m_Mixer->getFormat())) {
    for (int index = 0; hasParameter(index); ++index) {
        const float value = description.parameters[index].defaultValue;
        m_Effect->m_Buffer.resize(m_Effect->getBufferSize(index, value));
        m_Effect->setParameter(index, value);
    }
    m_Effect->start();
}

DSP::~DSP() {
    const std::scoped_lock lock(*m_Mixer);
    m_GroupNode.RemoveFromList();
    m_RequestNode.RemoveFromList();
}

void DSP::getMemoryUsed(MemoryTracker& tracker) const {
    const std::scoped_lock lock(*m_Mixer);
    tracker.add(this, MemoryTracker::kEffectBuffers, m_Effect->getMemoryUsed());
}

CHIME_RESULT DSP::setParameter(int index, float value) {
    if (!hasParameter(index)) return kInvalidParameter;
    if (std::isnan(value)) return kInvalidFloat;

    const ParameterDescription& parameter = m_Description.parameters[index];
    value = std::clamp(value, parameter.minimum, parameter.maximum);

    // Declared first, so that the old buffer is also freed outside the lock.
    Effect::Buffer spare;
    std::unique_lock lock(*m_Mixer);
    for (size_t size; (size = m_Effect->getBufferSize(index, value)) != m_Effect->m_Buffer.size();) {
        if (spare.size() == size) {
            m_Effect->m_Buffer.swap(spare);
            break;
        }
        lock.unlock();
        try {
            spare = Effect::Buffer(size);
        } catch (const std::bad_alloc&) {
            return kOutOfMemory;
        }
        lock.lock();
    }
    m_Effect->setParameter(index, value);
    m_Mixer->getUpdateRequests().push_back(m_RequestNode);
    return kOk;
}

CHIME_RESULT DSP::getParameter(int index, float& value, std::string* text) const {
    if (!hasParameter(index)) return kInvalidParameter;
    const std::scoped_lock lock(*m_Mixer);
    value = m_Effect->getParameter(index);
    if (text) *text = m_Effect->getParameterText(index);
    return kOk;
}

void DSP::setBypass(bool bypass) {
    const std::scoped_lock lock(*m_Mixer);
    m_IsBypassed = bypass;
}

void DSP::setChannelMask(ChannelMask mask) {
    const std::scoped_lock lock(*m_Mixer);
    m_ChannelMask = mask;
}

void DSP::reset() {
    const std::scoped_lock lock(*m_Mixer);
    m_Effect->reset();
}

void DSP::remove() {
    const std::scoped_lock lock(*m_Mixer);
    m_GroupNode.RemoveFromList();
}

void DSP::process(float* samples, uint32_t frames, int channels) {
    // Bits beyond the signal's channels are cleared, so that a mask of 0 means nothing to do.
    if (!m_IsBypassed) m_Effect->read(samples, frames, channels, m_ChannelMask & ((1u << channels) - 1));
}

}  // namespace Chime
