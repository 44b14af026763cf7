/*
 * Lets one `Effect` be set, bypassed, masked or moved while sound runs through it, without a
 * click. The setters take the mixer's lock and touch no samples: they leave ramps, a mask and a
 * jump flag behind, which `process` works off in the next blocks. `join`, `process` and the
 * private helpers expect the lock to be held already. `process` also counts silent frames, and
 * once enough have passed, a new parameter settles instead of gliding.
 */
#include "audio/core/mixing/DSP.h"

#include <cmath>
#include <utility>

#include "audio/core/MemoryTracker.h"
#include "audio/core/mixing/Mixer.h"
#include "base/math/Scalar.h"
#include "base/text/Strings.h"

namespace Chime {
namespace {

constexpr uint32_t kFadedFrames = 64;  ///< At a time.
/// The longest that an effect can take before it answers, so that silence since then means that it is empty.
constexpr uint32_t kSecondsInEffect = 10;

}  // namespace

std::string Effect::getParameterText(int index) const {
    return vexil::Format("%.02f", getParameter(index));
}

DSP::DSP(std::shared_ptr<Mixer> mixer, const CHIME_DSP_PLUGIN_DESC& description)
    : m_Mixer(std::move(mixer)), m_Description(description), m_Effect(description.create(m_Mixer->getFormat())) {
    // The buffer gets its size before each value is set, because the effect may count on it.
    // Nothing has been heard yet, so the defaults settle at once, and a `forget` on the way is not
    // reported as a jump.
    for (int index = 0; hasParameter(index); ++index) {
        const float value = description.parameters[index].defaultValue;
        m_Effect->m_Buffer.resize(m_Effect->getBufferSize(index, value));
        m_Effect->setParameter(index, value);
    }
    m_Effect->settle();
    m_Effect->m_HasForgotten = false;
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
    // Allocates with the lock released, then asks for the size again, since another thread may
    // have changed the effect meanwhile. From 4096 to 8192 bytes, the first pass allocates and the
    // second swaps `spare` in. A failed allocation returns before anything has changed.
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
    if (m_SilentFrames > uint64_t{kSecondsInEffect} * m_Mixer->getFormat().rate) m_Effect->settle();
    if (std::exchange(m_Effect->m_HasForgotten, false)) startAnew();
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
    // A bypassed effect is not read, so what it remembers is stale. It is emptied and put at full
    // output, while `fadeIn` lets it hear a growing share of the signal and passes the rest around
    // it. A bypass that is still fading just turns back.
    if (!bypass && m_Output.restsAt(0)) {
        forget();
        m_Output = GainRamp(1);
        fadeIn();
    }
    m_Output.moveTo(!bypass);
    if (m_IsSilent) m_Output = GainRamp(!bypass);
}

void DSP::setChannelMask(ChannelMask mask) {
    const std::scoped_lock lock(*m_Mixer);
    const ChannelMask oldMask = std::exchange(m_ChannelMask, mask);
    // Only channels new to the effect fade in: from 0b0011 to 0b0110 that is 0b0100. Removal alone
    // passes 0, which still reports the jump.
    if (oldMask != mask) startAnew(mask & ~oldMask);
}

void DSP::reset() {
    const std::scoped_lock lock(*m_Mixer);
    forget();
    startAnew();
}

void DSP::forget() {
    m_Effect->reset();
    m_SilentFrames = kForever;
}

void DSP::join(const SpeakerFrame& lastFrame) {
    m_Start = Splice(lastFrame);
    m_IsSilent = lastFrame == SpeakerFrame{};
    fadeIn();
}

void DSP::fadeIn(ChannelMask channels) {
    // Channels that are still coming up must stay in the set, or they would leap to full gain.
    // They start over together with the new ones.
    m_Joining = m_Input.isMoving() ? m_Joining | channels : channels;
    m_Input = GainRamp(m_IsSilent);
    m_Input.moveTo(1);
    m_PassesRest = true;
}

void DSP::startAnew(ChannelMask channels) {
    // At 0 a fade has been set up but no frame of it played, so there is no jump to report, and
    // that fade stands.
    if (m_Input.get() == 0) return;
    fadeIn(channels);
    m_PassesRest = false;
    m_HasJumped = true;
}

void DSP::remove() {
    const std::scoped_lock lock(*m_Mixer);
    m_GroupNode.RemoveFromList();
}

bool DSP::process(float* samples, uint32_t frames, int channels, bool isCut) {
    m_Start.process(samples, frames, channels, isCut);
    const auto isSilent = [&] {
        const std::span lastFrame(samples + (frames - 1) * channels, channels);
        return std::ranges::all_of(lastFrame, [](float sample) { return std::abs(sample) < kInaudible; });
    };
    m_IsSilent = isSilent();

    // Bits beyond the signal's channels are cleared, so that a mask of 0 means nothing to do.
    const ChannelMask mask = m_ChannelMask & ((1u << channels) - 1);
    uint32_t done = 0;
    // Only frames under a moving ramp take the slow path, in pieces that fit the arrays in `fade`.
    // With a fresh ramp of 256 frames, a block of 1024 takes four pieces, and the effect reads the
    // other 768 at once.
    for (; done < frames && (m_Input.isMoving() || m_Output.isMoving());
         done += std::min(frames - done, kFadedFrames)) {
        fade(samples + done * channels, std::min(frames - done, kFadedFrames), channels, mask);
    }
    if (done < frames && !m_Output.restsAt(0)) m_Effect->read(samples + done * channels, frames - done, channels, mask);
    m_IsSilent &= isSilent();
    m_SilentFrames = m_IsSilent ? m_SilentFrames + frames : 0;
    return std::exchange(m_HasJumped, false);
}

void DSP::fade(float* samples, uint32_t frames, int channels, ChannelMask mask) {
    std::array<float, kFadedFrames * kMaxEffectChannels> unheard;
    std::array<float, kFadedFrames * kMaxEffectChannels> input;
    for (uint32_t frame = 0; frame < frames; ++frame) {
        const float gain = m_Input.next();
        for (uint32_t i = frame * channels; i < (frame + 1) * channels; ++i) {
            input[i] = samples[i];
            if (hasChannel(m_Joining, i % channels)) samples[i] *= gain;
            // What the effect does not hear is kept and added back behind it. A sample of 0.8 at
            // gain 0.25 gives it 0.2 and keeps 0.6; if it answers 0.4, the sum is 1.0, and an
            // output gain of 0.5 blends that with the 0.8 to 0.9.
            unheard[i] = m_PassesRest ? input[i] - samples[i] : 0;
        }
    }
    m_Effect->read(samples, frames, channels, mask);
    for (uint32_t frame = 0; frame < frames; ++frame) {
        const float gain = m_Output.next();
        for (uint32_t i = frame * channels; i < (frame + 1) * channels; ++i)
            samples[i] = vexil::Lerp(input[i], samples[i] + unheard[i], gain);
    }
}

}  // namespace Chime
