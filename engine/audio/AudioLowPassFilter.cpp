/*
 * Hands cutoff and resonance to the low-pass effect, and can derive the cutoff from a distance by
 * way of a curve.
 */
#include "engine/audio/AudioLowPassFilter.h"

#include <algorithm>

#include "audio/effects/LowpassDSP.h"
#include "base/math/Scalar.h"
#include "engine/object/DefineTransfer.h"

namespace vexil {
namespace {

constexpr float kMinCutoff = 10;
constexpr float kMaxCutoff = 22000;
constexpr float kMinResonance = 1;
constexpr float kMaxResonance = 10;

}  // namespace

template <class TransferFunction>
void AudioLowPassFilter::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_CutoffFrequency, "m_CutoffFrequency");
    transfer.Transfer(m_LowpassResonanceQ, "m_LowpassResonanceQ");
    transfer.Transfer(m_LowpassLevelCurve, "lowpassLevelCustomCurve");
}
VEXIL_DEFINE_TRANSFER(AudioLowPassFilter)

void AudioLowPassFilter::CheckConsistency() {
    m_CutoffFrequency = std::clamp(m_CutoffFrequency, kMinCutoff, kMaxCutoff);
    m_LowpassResonanceQ = std::clamp(m_LowpassResonanceQ, kMinResonance, kMaxResonance);
}

void AudioLowPassFilter::Update() {
    // Nothing is lost without the effect: `GetDSP` calls this again as soon as it has made one.
    if (!m_DSP) return;
    m_DSP->setParameter(Chime::LowpassDSP::kCutoff, m_CutoffFrequency);
    m_DSP->setParameter(Chime::LowpassDSP::kResonance, m_LowpassResonanceQ);
}

void AudioLowPassFilter::SetCutoffFrequency(float frequency) {
    m_CutoffFrequency = frequency;
    Update();
}

void AudioLowPassFilter::FollowDistance(float distance) {
    if (m_LowpassLevelCurve.GetKeyCount() < 2) return;
    // The bounds are reversed because a higher curve value means a duller sound: 0 gives 22,000
    // Hz, 0.5 gives 11,005 Hz and 1 gives 10 Hz.
    SetCutoffFrequency(Lerp(kMaxCutoff, kMinCutoff, m_LowpassLevelCurve.EvaluateClamp(distance)));
}

}  // namespace vexil
