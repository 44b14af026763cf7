/*
 * Parameters from 0 to 1 are scaled to the ranges of a reverb model, which does the actual
 * processing. They glide, so read() advances them and builds fresh settings for each frame. Only
 * the first two channels are handed to the model, along with whether each is in the mask.
 */
#include "audio/effects/ReverbDSP.h"

#include <utility>

namespace Chime {
namespace {

constexpr ParameterDescription kReverbParameters[] = {
    {"Roomsize", "", 0, 1, 0.5f, "Roomsize.  0.0 to 1.0.  Default = 0.5"},
    {"Damp", "", 0, 1, 0.5f, "Damp.  0.0 to 1.0.  Default = 0.5"},
    {"Wet", "", 0, 1, 0.33f, "Wet mix.  0.0 to 1.0.  Default = 0.33"},
    {"Dry", "", 0, 1, 0.66f, "Dry mix.  0.0 to 1.0.  Default = 0.66"},
    {"Width", "", 0, 1, 1, "Width.  0.0 to 1.0.  Default = 1.0"},
    {"Mode", "", 0, 1, 0, "Mode.  0, 1.  Default = 0"},
};

}  // namespace

CHIME_DSP_PLUGIN_DESC ReverbDSP::getDescription() {
    return {.name = "Chime Reverb",
            .type = CHIME_DSP_TYPE::kReverb,
            .parameters = kReverbParameters,
            .create = create<ReverbDSP>};
}

void ReverbDSP::setParameter(int index, float value) {
    // The mode is snapped to 0 or 1 here, so that the target is one of the two and
    // getParameterText() can test it against 0.
    m_Values.set(index, index == kMode ? value >= 0.5f : value);
}

ReverbModel::Settings ReverbDSP::getSettings() const {
    // The defaults give a room size of 0.7 + 0.5 * 0.28 = 0.84, damping 0.2, wet 0.99 and dry
    // 1.32. The room size stays within 0.7 to 0.98.
    return {
        .roomSize = 0.7f + m_Values[kRoomSize] * 0.28f,
        .damping = m_Values[kDamp] * 0.4f,
        .wet = m_Values[kWet] * 3,
        .dry = m_Values[kDry] * 2,
        .width = m_Values[kWidth],
        .freeze = m_Values[kMode],
    };
}

std::string ReverbDSP::getParameterText(int index) const {
    if (index == kMode) return m_Values.getTarget(kMode) != 0 ? "FREEZE" : "NORMAL";
    return Effect::getParameterText(index);
}

void ReverbDSP::read(float* samples, uint32_t frames, int channels, ChannelMask mask) {
    // A single channel goes into both sides of the room, and hears the left.
    const bool isStereo = channels > 1;
    // A side that comes back must not hear what it left there long ago.
    const ChannelMask joining = mask & ~std::exchange(m_LastMask, mask);
    if (joining != 0) m_Model.clear(hasChannel(joining, 0), hasChannel(joining, 1));
    for (; frames > 0; --frames, samples += channels) {
        m_Values.advance();
        // isStereo serves as an index: 0 for a single channel, which avoids reading past its
        // frame, and 1 otherwise.
        m_Model.process(samples[0], samples[isStereo], getSettings(), hasChannel(mask, 0),
                        isStereo && hasChannel(mask, 1));
    }
}

}  // namespace Chime
