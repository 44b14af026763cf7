#include "audio/effects/ReverbModel.h"

#include "audio/effects/DenormalGuard.h"

namespace Chime {
namespace {

// In samples, at any rate. The right side's lines are a little longer, which is all that makes the room wide.
constexpr uint32_t kCombLengths[] = {1116, 1188, 1277, 1356, 1422, 1491, 1557, 1617};
constexpr uint32_t kAllpassLengths[] = {556, 441, 341, 225};
constexpr uint32_t kStereoSpread = 23;

constexpr float kInputGain = 0.015f;
constexpr float kAllpassFeedback = 0.5f;

}  // namespace

float ReverbModel::Line::peek() const {
    return flushDenormal(samples[position]);
}

void ReverbModel::Line::push(float sample) {
    samples[position] = sample;
    if (++position == samples.size()) position = 0;
}

ReverbModel::ReverbModel() {
    for (Side* side : {&m_Left, &m_Right}) {
        const uint32_t extra = side == &m_Right ? kStereoSpread : 0;
        for (size_t i = 0; i < side->combs.size(); ++i) side->combs[i].samples.resize(kCombLengths[i] + extra);
        for (size_t i = 0; i < side->allpasses.size(); ++i)
            side->allpasses[i].samples.resize(kAllpassLengths[i] + extra);
    }
}

float ReverbModel::Side::process(float input, float feedback, float damping) {
    float signal = 0;
    for (Line& comb : combs) {
        const float delayed = comb.peek();
        comb.lowpass = flushDenormal(delayed * (1 - damping) + comb.lowpass * damping);
        comb.push(input + comb.lowpass * feedback);
        signal += delayed;
    }
    for (Line& allpass : allpasses) {
        const float delayed = allpass.peek();
        allpass.push(signal + delayed * kAllpassFeedback);
        signal = delayed - signal;
    }
    return signal;
}

void ReverbModel::process(float* left, float* right, uint32_t frames, int stride, bool isLeftOn, bool isRightOn) {
    const float gain = settings.isFrozen ? 0 : kInputGain;
    const float feedback = settings.isFrozen ? 1 : settings.roomSize;
    const float damping = settings.isFrozen ? 0 : settings.damping;
    const float ownSide = settings.wet * (settings.width / 2 + 0.5f);
    const float otherSide = settings.wet * (1 - settings.width) / 2;

    for (uint32_t frame = 0; frame < frames; ++frame, left += stride, right += stride) {
        const float input = (*left + *right) * gain;
        const float wetLeft = isLeftOn ? m_Left.process(input, feedback, damping) : 0;
        const float wetRight = isRightOn ? m_Right.process(input, feedback, damping) : 0;
        if (isLeftOn) *left = wetLeft * ownSide + wetRight * otherSide + *left * settings.dry;
        if (isRightOn) *right = wetRight * ownSide + wetLeft * otherSide + *right * settings.dry;
    }
}

}  // namespace Chime
