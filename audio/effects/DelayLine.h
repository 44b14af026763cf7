#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "audio/core/MemoryPool.h"

namespace Chime {

/// Remembers the latest samples of one signal.
class DelayLine {
public:
    /// Makes room for delays of up to `maxDelay` samples, and clears the line.
    void allocate(uint32_t maxDelay) { m_Samples.assign(std::bit_ceil(maxDelay), 0); }
    void clear() { std::ranges::fill(m_Samples, 0.0f); }
    size_t getMemoryUsed() const { return m_Samples.size() * sizeof(float); }

    void push(float sample) { m_Samples[m_Next++ & (m_Samples.size() - 1)] = sample; }
    /// A delay of 1 gives the sample pushed last.
    float tap(uint32_t delay) const { return m_Samples[(m_Next - delay) & (m_Samples.size() - 1)]; }

private:
    PoolVector<float> m_Samples;
    uint32_t m_Next = 0;
};

}  // namespace Chime
