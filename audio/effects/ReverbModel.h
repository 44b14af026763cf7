#pragma once

#include <array>
#include <cstdint>

#include "audio/core/MemoryPool.h"

namespace Chime {

/// A reverberator of Schroeder's kind: on each side, eight damped comb filters side by side and then four allpass
/// filters in a row.
class ReverbModel {
public:
    struct Settings {
        float roomSize = 0.84f;  ///< The feedback of the combs.
        float damping = 0.2f;
        float wet = 1;
        float dry = 0;
        float width = 1;   ///< At 0 both sides hear the same.
        float freeze = 0;  ///< At 1 it takes no input and loses nothing.
    };

    ReverbModel();
    void clear(bool left, bool right);

    /// Works in place on one frame. A side that is off is only listened to.
    void process(float& left, float& right, const Settings& settings, bool isLeftOn, bool isRightOn);

private:
    struct Line {
        /// Answers what was put in a line's length ago.
        float peek() const;
        void push(float sample);

        PoolVector<float> samples;
        uint32_t position = 0;
        float lowpass = 0;  ///< Of a comb.
    };

    struct Side {
        float process(float input, float feedback, float damping);

        std::array<Line, 8> combs;
        std::array<Line, 4> allpasses;
    };

    Side m_Left;
    Side m_Right;
};

}  // namespace Chime
