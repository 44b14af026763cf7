#pragma once

#include "audio/core/mixing/DSP.h"
#include "audio/core/mixing/Fade.h"

namespace Chime {

/// The effects that a signal passes, one after another. Where one has left or forgotten its signal in the middle of a
/// sound, the step that this makes is spread over the frames of a fade.
class EffectChain {
public:
    /// Takes an effect from wherever it is, and puts it last. It forgets what it heard there.
    void add(DSP& effect);
    /// Drops the effects, and forgets the signal.
    void clear();

    bool isEmpty() const { return m_Effects.empty(); }
    /// Whether there is anything to do but remember.
    bool isActive() const { return !m_Effects.empty() || m_EffectCount != 0 || !m_Step.isOver(); }
    /// Works in place on interleaved frames. Each block follows the one before, unless the signal was cut.
    void process(float* samples, uint32_t frames, int channels, bool isCut = false);

    /// The last frame from `process`. A caller that left out blocks sets here what was heard instead.
    const SpeakerFrame& getLastFrame() const { return m_LastFrame; }
    void setLastFrame(const SpeakerFrame& frame) {
        m_LastFrame = frame;
        m_HadInput = frame != SpeakerFrame{};
    }

private:
    vexil::List<DSP> m_Effects;
    int m_EffectCount = 0;    ///< As far as is known: an effect leaves without a word.
    bool m_HadInput = false;  ///< In the last frame.
    SpeakerFrame m_LastFrame{};
    FadeOut m_Step;
};

}  // namespace Chime
