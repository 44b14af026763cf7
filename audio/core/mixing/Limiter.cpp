#include "audio/core/mixing/Limiter.h"

#include <algorithm>
#include <cmath>

namespace Chime {

namespace {

/// For the gain to rise by a factor of e. Long beside one cycle of a low note, which would otherwise be bent.
constexpr float kReleaseSeconds = 0.15f;

}  // namespace

Limiter::Limiter(int rate) : m_Release(std::exp(-1 / (kReleaseSeconds * static_cast<float>(rate)))) {}

void Limiter::process(std::span<float> samples, int speakers) {
    float peak = m_Peak;
    for (size_t i = 0; i < samples.size(); i += speakers) {
        const std::span frame = samples.subspan(i, speakers);
        float loudest = 1;
        for (const float sample : frame) loudest = std::max(loudest, std::abs(sample));
        peak = std::max(loudest, peak * m_Release);
        for (float& sample : frame) sample /= peak;
    }
    m_Peak = peak;
}

}  // namespace Chime
