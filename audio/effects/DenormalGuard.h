#pragma once

#include <cmath>
#include <limits>

namespace Chime {

/// For what a line feeds back into itself, so that a tail ends in true silence.
inline float flushDenormal(float sample) {
    return std::abs(sample) < std::numeric_limits<float>::min() ? 0 : sample;
}

/// An inaudible offset for a filter's input. Without it a fading signal sinks into denormal numbers, which are slow.
class DenormalGuard {
public:
    /// Once for each frame. The sign alternates, so that the offsets add up to nothing.
    float next() { return m_Offset = -m_Offset; }

private:
    float m_Offset = -1e-20f;
};

}  // namespace Chime
