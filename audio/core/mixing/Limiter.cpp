#include "audio/core/mixing/Limiter.h"

#include <algorithm>
#include <cmath>

#include "audio/core/sounds/SampleFormat.h"

namespace Chime {

namespace {

/// For the gain to rise by a factor of e. Long beside one cycle of a low note, which would otherwise be bent.
constexpr float kReleaseSeconds = 0.15f;

}  // namespace

Limiter::Limiter(int rate) : m_Release(std::exp(-1 / (kReleaseSeconds * static_cast<float>(rate)))) {}

void Limiter::process(std::span<float> samples) {
    for (size_t i = 0; i < samples.size(); i += kMixChannels) {
        float& left = samples[i];
        float& right = samples[i + 1];
        m_Peak = std::max({1.0f, m_Peak * m_Release, std::abs(left), std::abs(right)});
        left /= m_Peak;
        right /= m_Peak;
    }
}

}  // namespace Chime
