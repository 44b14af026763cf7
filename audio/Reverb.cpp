#include "audio/Reverb.h"

#include <cmath>

#include "audio/effects/SFXReverbDSP.h"

namespace Chime {
namespace {

using enum SFXReverbDSP::Parameter;
using Parameters = std::array<float, kParameterCount>;

constexpr float kSilence = -10000;  // In millibels.

Parameters toParameters(const CHIME_REVERB_PROPERTIES& properties) {
    Parameters parameters;
    parameters[kDryLevel] = kSilence;
    parameters[kRoom] = static_cast<float>(properties.room);
    parameters[kRoomHF] = static_cast<float>(properties.roomHF);
    parameters[kRoomRolloff] = properties.roomRolloffFactor;
    parameters[kDecayTime] = properties.decayTime;
    parameters[kDecayHFRatio] = properties.decayHFRatio;
    parameters[kReflections] = static_cast<float>(properties.reflections);
    parameters[kReflectionsDelay] = properties.reflectionsDelay;
    parameters[kReverb] = static_cast<float>(properties.reverb);
    parameters[kReverbDelay] = properties.reverbDelay;
    parameters[kDiffusion] = properties.diffusion;
    parameters[kDensity] = properties.density;
    parameters[kHFReference] = properties.hfReference;
    parameters[kRoomLF] = static_cast<float>(properties.roomLF);
    parameters[kLFReference] = properties.lfReference;
    return parameters;
}

}  // namespace

void Reverb::set3DAttributes(const CHIME_VECTOR& position, float minDistance, float maxDistance) {
    m_Position = position;
    m_MinDistance = minDistance;
    m_MaxDistance = maxDistance;
}

float Reverb::getWeight(const CHIME_VECTOR& listener) const {
    if (!m_IsActive) return 0;
    const float distance = Magnitude(listener - m_Position);
    if (distance <= m_MinDistance) return 1;
    return distance < m_MaxDistance ? (m_MaxDistance - distance) / (m_MaxDistance - m_MinDistance) : 0;
}

bool blendReverbs(const vexil::List<Reverb>& reverbs, const CHIME_VECTOR& listener, DSP& effect) {
    Parameters blend{};
    float totalWeight = 0;
    for (const Reverb& reverb : reverbs) {
        const float weight = reverb.getWeight(listener);
        const Parameters parameters = toParameters(reverb.getProperties());
        for (int i = 0; i < kParameterCount; ++i) blend[i] += weight * parameters[i];
        totalWeight += weight;
    }
    if (!(totalWeight > 0)) return false;

    for (float& value : blend) value /= totalWeight;
    blend[kRoom] += 2000 * std::log10(std::min(totalWeight, 1.0f));
    for (int i = 0; i < kParameterCount; ++i) effect.setParameter(i, blend[i]);
    return true;
}

}  // namespace Chime
