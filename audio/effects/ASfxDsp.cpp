/*
 * Turns the mean of the masked channels into reverberation and adds it in place. The setters write
 * only the wanted delays; Process takes these and the coefficients over once a block through
 * FollowSettings, then calls Step for each frame. Step reads the delayed signals through Tap
 * before it pushes anything into the same memories, so the shortest delay is one frame. The
 * constructor sizes the memories by calling the setters with their greatest values.
 */
#include "audio/effects/ASfxDsp.h"

#include <bit>
#include <cmath>
#include <numeric>
#include <utility>

#include "base/math/Scalar.h"

namespace Chime {
namespace {

// Times are in seconds. Lengths that grow by an odd factor keep the echoes from falling on one another.
constexpr float kMaxLineBase = 0.061f;
constexpr float kLineGrowth = 1.32f;
constexpr float kAllPassBase = 0.0015f;
constexpr float kAllPassGrowth = 1.47f;
constexpr float kMaxLateStart = 0.4f;
constexpr float kLateTapBase = 0.0187f;
constexpr float kLateTapGrowth = 1.29f;
constexpr ASfxDsp::PerLine<float> kEarlyTaps = {0, 0.0013f, 0.0043f, 0.0071f, 0.0109f, 0.0137f, 0.0179f, 0.0223f};

/// The all-passes' feedback at full diffusion.
constexpr float kAllPassFeedback = 0.5f;

float getLateTap(int line) {
    return line == 0 ? 0 : kLateTapBase * std::pow(kLateTapGrowth, line - 1.0f);
}

/// The signs with which a channel hears the lines: the rows of a Hadamard matrix, so that no two channels correlate.
float getOutputSign(int channel, int line) {
    // Row 0, whose signs are all plus, is passed over. Channel 0 takes row 1, + - + - + - + -, and
    // channel 1 takes row 2, + + - - + + - -.
    const unsigned row = 1 + channel % (ASfxDsp::kLineCount - 1);
    return std::popcount(row & line) % 2 ? -1.0f : 1.0f;
}

}  // namespace

ASfxDsp::ASfxDsp(float rate) : m_Rate(rate) {
    SetReflectionsDelay(0);
    SetLateDelays(kMaxLateStart);
    SetLineLengths(kMaxLineBase);
    // The early taps read this memory too. They reach back 0.3223 s at most, well within the 0.486
    // s of the last late tap.
    m_Input.allocate(m_WantedDelays.late.back() + 1);
    for (int i = 0; i < kLineCount; ++i) {
        m_Lines[i].memory.allocate(m_WantedDelays.length[i] + 1);
        m_Lines[i].allPassMemory.allocate(m_WantedDelays.allPass[i]);
    }
}

// Rounds down, but never to 0. At 48000 Hz, 0.0013 s becomes 62 frames.
uint32_t ASfxDsp::ToFrames(float seconds) const {
    return std::max(static_cast<uint32_t>(seconds * m_Rate), 1u);
}

void ASfxDsp::SetReflectionsDelay(float delay) {
    for (int i = 0; i < kLineCount; ++i) m_WantedDelays.early[i] = ToFrames(delay + kEarlyTaps[i]);
}

void ASfxDsp::SetLateDelays(float start) {
    for (int i = 0; i < kLineCount; ++i) m_WantedDelays.late[i] = ToFrames(start + getLateTap(i));
}

void ASfxDsp::SetLineLengths(float base) {
    for (int i = 0; i < kLineCount; ++i) {
        m_WantedDelays.length[i] = ToFrames(base * std::pow(kLineGrowth, static_cast<float>(i)));
        m_WantedDelays.allPass[i] = ToFrames(kAllPassBase * std::pow(kAllPassGrowth, static_cast<float>(i)));
    }
}

float ASfxDsp::GetLineLength(int line) const {
    return static_cast<float>(m_WantedDelays.length[line] + m_WantedDelays.allPass[line]) / m_Rate;
}

void ASfxDsp::FollowSettings() {
    // The cast works only while Coefficients holds nothing but floats, as its size gives the
    // number of gliding values.
    const auto wanted = std::bit_cast<std::array<float, kCoefficientCount>>(coefficients);
    for (int i = 0; i < kCoefficientCount; ++i) m_GlidingCoefficients.set(i, wanted[i]);

    // A fade runs to its end before the next begins.
    if (!m_DelayFade.isMoving() && m_WantedDelays != m_Delays) {
        // Delays wanted during a fade stay in m_WantedDelays and are compared again at a later
        // block. Only two sets can sound at once, so a restart in mid-fade would make the old one
        // jump.
        m_OldDelays = std::exchange(m_Delays, m_WantedDelays);
        m_DelayFade = GainRamp(0);
        m_DelayFade.moveTo(1);
    }
    // Comes last, since it settles on the targets set above and cancels a fade that may just have
    // begun. The first block always passes here.
    if (!std::exchange(m_MayJump, false)) return;
    m_GlidingCoefficients.settle();
    m_Present = coefficients;
    m_Delays = m_WantedDelays;
    m_DelayFade = GainRamp(1);
}

void ASfxDsp::Clear() {
    Settle();
    m_Lowpassed = 0;
    m_ShelfHistory = {};
    m_Input.clear();
    for (Line& line : m_Lines) {
        line.memory.clear();
        line.allPassMemory.clear();
        line.damped = 0;
    }
}

size_t ASfxDsp::GetMemoryUsed() const {
    size_t bytes = m_Input.getMemoryUsed();
    for (const Line& line : m_Lines) bytes += line.memory.getMemoryUsed() + line.allPassMemory.getMemoryUsed();
    return bytes;
}

float ASfxDsp::FilterInput(float input) {
    m_Lowpassed += m_Present.roomHF * (input - m_Lowpassed);

    const std::array<float, 5>& shelf = m_Present.lowShelf;
    // A biquad with two values of history. The output's weights are added, so they carry the
    // opposite sign to the usual denominator coefficients.
    const float output = shelf[0] * m_Lowpassed + m_ShelfHistory[0];
    m_ShelfHistory = {shelf[1] * m_Lowpassed + shelf[3] * output + m_ShelfHistory[1],
                      shelf[2] * m_Lowpassed + shelf[4] * output};
    return output;
}

// Blends two fixed taps rather than sliding one, which would bend the pitch while the delay
// changes.
float ASfxDsp::Tap(const DelayLine& line, PerLine<uint32_t> Delays::* delay, int index) const {
    const float signal = line.tap((m_Delays.*delay)[index]);
    if (!m_DelayFade.isMoving()) return signal;
    return vexil::Lerp(line.tap((m_OldDelays.*delay)[index]), signal, m_DelayFade.get());
}

ASfxDsp::PerLine<float> ASfxDsp::Step(float input) {
    if (m_GlidingCoefficients.advance()) m_Present = std::bit_cast<Coefficients>(m_GlidingCoefficients.getAll());
    m_DelayFade.next();
    const float allPassFeedback = kAllPassFeedback * m_Present.diffusion;
    PerLine<float> signals;
    for (int i = 0; i < kLineCount; ++i) {
        Line& line = m_Lines[i];
        line.damped += m_Present.damping[i] * (Tap(line.memory, &Delays::length, i) - line.damped);
        const float delayed = Tap(line.allPassMemory, &Delays::allPass, i);
        // Together with the output below this forms an all-pass: what is fed back into its memory
        // with a plus is fed forward with a minus, by the same factor. Unequal factors would
        // colour the tail and upset its decay.
        const float inner =
            line.damped * m_Present.passGains[i] + Tap(m_Input, &Delays::late, i) + allPassFeedback * delayed;
        line.allPassMemory.push(inner);
        signals[i] = delayed - allPassFeedback * inner;
    }

    PerLine<float> outputs;
    for (int i = 0; i < kLineCount; ++i) {
        outputs[i] = signals[i] * m_Present.reverbGain + Tap(m_Input, &Delays::early, i) * m_Present.reflectionsGain;
    }

    // Strides 1, 2 and 4 pair each line with three others, so every line reaches all eight. Each
    // stage lengthens the signal by 1 / cos θ. At a diffusion of 1 that is 1.414 a stage and 2.83
    // in all, which an allPassGain of 0.354 undoes; at 0 the lines stay apart.
    for (int stride = 1; stride < kLineCount; stride *= 2) {
        for (int i = 0; i < kLineCount; ++i) {
            if (i & stride) continue;
            const float first = signals[i];
            signals[i] += m_Present.diffusion * signals[i + stride];
            signals[i + stride] -= m_Present.diffusion * first;
        }
    }
    for (int i = 0; i < kLineCount; ++i) m_Lines[i].memory.push(signals[i] * m_Present.allPassGain);
    m_Input.push(FilterInput(input));
    return outputs;
}

// `channels` may be at most kMaxEffectChannels. Channels outside the mask are neither heard nor
// changed.
void ASfxDsp::Process(float* samples, uint32_t frames, int channels, ChannelMask mask) {
    FollowSettings();
    std::array<PerLine<float>, kMaxEffectChannels> signs;
    for (int channel = 0; channel < channels; ++channel) {
        for (int line = 0; line < kLineCount; ++line) signs[channel][line] = getOutputSign(channel, line);
    }

    const float inputGain = 1.0f / std::popcount(mask);
    for (float* frame = samples; frame != samples + frames * channels; frame += channels) {
        float input = m_DenormalGuard.next();
        // The whole frame is summed before any of it is overwritten, since input and output share
        // the samples.
        for (int channel = 0; channel < channels; ++channel) {
            if (mask >> channel & 1) input += frame[channel] * inputGain;
        }
        const PerLine<float> outputs = Step(input);
        for (int channel = 0; channel < channels; ++channel) {
            if (!(mask >> channel & 1)) continue;
            frame[channel] = std::inner_product(outputs.begin(), outputs.end(), signs[channel].begin(),
                                                frame[channel] * m_Present.dryGain);
        }
    }
}

}  // namespace Chime
