/*
 * Adds a stereo tail to a pair of channels, one frame at a time. Both channels are summed to one
 * input, which each side that is on sends through its combs and then its allpasses, and the two
 * tails are blended by width. The lines hold all the state between frames.
 */
#include "audio/effects/ReverbModel.h"

#include <algorithm>
#include <utility>

#include "audio/effects/DenormalGuard.h"
#include "base/math/Scalar.h"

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

// Overwrites the slot that `peek` reads, so each frame must read a line before pushing to it.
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

void ReverbModel::clear(bool left, bool right) {
    // The position may stay as it is, since all slots are alike once zeroed.
    const auto clearLine = [](Line& line) {
        std::ranges::fill(line.samples, 0.0f);
        line.lowpass = 0;
    };
    for (const auto& [side, isMeant] : {std::pair{&m_Left, left}, {&m_Right, right}}) {
        if (!isMeant) continue;
        std::ranges::for_each(side->combs, clearLine);
        std::ranges::for_each(side->allpasses, clearLine);
    }
}

float ReverbModel::Side::process(float input, float feedback, float damping) {
    float signal = 0;
    for (Line& comb : combs) {
        const float delayed = comb.peek();
        // This lowpass sits inside the loop, so each round dulls the tail further. At a damping of
        // 0 it passes `delayed` unchanged.
        comb.lowpass = flushDenormal(delayed * (1 - damping) + comb.lowpass * damping);
        comb.push(input + comb.lowpass * feedback);
        signal += delayed;
    }
    for (Line& allpass : allpasses) {
        const float delayed = allpass.peek();
        allpass.push(signal + delayed * kAllpassFeedback);
        // A lone 1 leaves as -1 at once, then as 1, 0.5, 0.25 and so on, one line's length apart.
        signal = delayed - signal;
    }
    return signal;
}

void ReverbModel::process(float& left, float& right, const Settings& settings, bool isLeftOn, bool isRightOn) {
    const float input = (left + right) * kInputGain * (1 - settings.freeze);
    const float feedback = vexil::Lerp(settings.roomSize, 1, settings.freeze);
    const float damping = settings.damping * (1 - settings.freeze);
    // The two shares add up to `wet`: at a width of 0.5 they are three quarters and one quarter of
    // it, at 0 a half each.
    const float ownSide = settings.wet * (settings.width / 2 + 0.5f);
    const float otherSide = settings.wet * (1 - settings.width) / 2;

    // The lines of a side that is off stand still and keep their content.
    const float wetLeft = isLeftOn ? m_Left.process(input, feedback, damping) : 0;
    const float wetRight = isRightOn ? m_Right.process(input, feedback, damping) : 0;
    if (isLeftOn) left = wetLeft * ownSide + wetRight * otherSide + left * settings.dry;
    if (isRightOn) right = wetRight * ownSide + wetLeft * otherSide + right * settings.dry;
}

}  // namespace Chime
