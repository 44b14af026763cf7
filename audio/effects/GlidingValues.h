#pragma once

#include <array>

#include "audio/core/mixing/Fade.h"

namespace Chime {

/// The parameters of an effect, which move evenly to new values, frame by frame.
template <int kCount>
class GlidingValues {
public:
    /// In the present frame.
    float operator[](int index) const { return m_Values[index]; }
    const std::array<float, kCount>& getAll() const { return m_Values; }
    float getTarget(int index) const { return m_Targets[index]; }

    void set(int index, float value) {
        if (m_Targets[index] == value) return;
        m_Targets[index] = value;
        m_FramesLeft = kFadeFrames;
    }
    /// Ends the way. Settings that cannot glide are settled one by one.
    void settle() {
        m_Values = m_Targets;
        m_FramesLeft = 0;
    }
    void settle(int index) { m_Values[index] = m_Targets[index]; }

    /// One frame's way. False if it was at its end already.
    bool advance() {
        if (m_FramesLeft == 0) return false;
        for (int i = 0; i < kCount; ++i) m_Values[i] += (m_Targets[i] - m_Values[i]) / m_FramesLeft;
        if (--m_FramesLeft == 0) m_Values = m_Targets;
        return true;
    }

private:
    std::array<float, kCount> m_Values{};
    std::array<float, kCount> m_Targets{};
    uint32_t m_FramesLeft = 0;
};

}  // namespace Chime
