#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Chime {

/// A two-pole filter with a lowpass and a highpass output, as the bilinear transform gives them. What it remembers
/// holds for any cutoff, so that may move from frame to frame.
class StateVariableFilter {
public:
    struct Tuning {
        Tuning() = default;
        /// `cutoff` is a part of the sample rate, below a half.
        Tuning(double cutoff, double damping)
            : g(std::tan(std::numbers::pi * cutoff)), feedback(g + damping), gain(1 / (1 + g * feedback)) {}

        double g = 0;
        double feedback = 0;
        double gain = 1;
    };

    struct Outputs {
        double low, high;
    };

    /// The damping is the inverse of the resonance.
    Outputs process(double input, const Tuning& tuning) {
        const double high = (input - m_Low - tuning.feedback * m_Band) * tuning.gain;
        const double band = m_Band + tuning.g * high;
        const double low = m_Low + tuning.g * band;
        m_Band = band + tuning.g * high;
        m_Low = low + tuning.g * band;
        return {low, high};
    }

private:
    double m_Band = 0;
    double m_Low = 0;
};

}  // namespace Chime
