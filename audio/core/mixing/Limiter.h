#pragma once

#include <span>

namespace Chime {

/// Keeps the mix within full scale by turning it down, where cutting off its peaks would distort it. A mix that
/// stays within full scale passes untouched.
class Limiter {
public:
    /// `rate` is in hertz.
    explicit Limiter(int rate);

    /// Works in place on interleaved frames. All speakers get the same gain, so that nothing moves.
    void process(std::span<float> samples, int speakers);

private:
    float m_Release;   ///< What one frame leaves of `m_Peak`.
    float m_Peak = 1;  ///< What the mix is divided by: its recent peak, but at least 1.
};

}  // namespace Chime
