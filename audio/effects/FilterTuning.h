#pragma once

#include <algorithm>

namespace Chime {

/// The settings of a resonant filter. They glide to new values frame by frame, so that a change never clicks.
struct FilterTuning {
    bool operator==(const FilterTuning&) const = default;

    /// One frame's way.
    void glideTowards(const FilterTuning& target) {
        const float step = cutoff / 100 + 10;
        cutoff = std::clamp(target.cutoff, cutoff - step, cutoff + step);
        resonance = std::clamp(target.resonance, resonance - kResonanceStep, resonance + kResonanceStep);
    }

    /// Slow beside the ringing of a resonant filter.
    static constexpr float kResonanceStep = 0.05f;

    float cutoff = 0;  ///< In hertz.
    float resonance = 1;
};

}  // namespace Chime
