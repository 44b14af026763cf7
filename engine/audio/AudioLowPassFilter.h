#pragma once

#include "engine/animation/curves/AnimationCurve.h"
#include "engine/audio/AudioFilter.h"

namespace vexil {

/// Cuts the high frequencies of the source or listener beside it.
class AudioLowPassFilter final : public AudioFilter {
    VEXIL_CLASS(AudioLowPassFilter, AudioFilter)
    VEXIL_DECLARE_TRANSFER()

public:
    AudioLowPassFilter() : AudioFilter(CHIME_DSP_TYPE::kLowpass) {}

    void CheckConsistency() override;
    void Update() override;

    /// In hertz.
    float GetCutoffFrequency() const { return m_CutoffFrequency; }
    void SetCutoffFrequency(float frequency);

    /// How dull a source sounds at each distance from the listener: 0 lets everything through, 1 next to nothing.
    /// With fewer than two keys the cutoff stays as it is set.
    AnimationCurve& GetLowpassLevelCurve() { return m_LowpassLevelCurve; }
    void FollowDistance(float distance);

private:
    AnimationCurve m_LowpassLevelCurve;
    float m_CutoffFrequency = 5000;
    float m_LowpassResonanceQ = 1;
};

}  // namespace vexil
