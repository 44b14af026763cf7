#pragma once

#include <algorithm>

#include "transport/system/NetTime.h"

namespace vexil::net {

/// How long an acknowledgement may take before its datagram counts as lost, by the usual round trip and its spread.
class RoundTripTimer {
public:
    static constexpr TimeUS kInitialTimeout = 1'000'000;

    void Record(TimeUS roundTrip) {
        const TimeUS deviation = roundTrip > m_Smoothed ? roundTrip - m_Smoothed : m_Smoothed - roundTrip;
        const bool isFirst = m_Smoothed == 0;
        m_Shortest = isFirst ? roundTrip : std::min(roundTrip, m_Shortest + (m_Smoothed - m_Shortest) / kMemory);
        m_Spread = isFirst ? roundTrip / 2 : (7 * m_Spread + deviation) / 8;
        m_Smoothed = isFirst ? std::max<TimeUS>(roundTrip, 1) : (7 * m_Smoothed + roundTrip) / 8;
        m_Doublings = 0;
    }
    /// A link that has gone silent is tried ever less often, down to once a second.
    void OnTimeout() { ++m_Doublings; }

    TimeUS GetSmoothed() const { return m_Smoothed; }
    TimeUS GetSpread() const { return m_Spread; }
    TimeUS GetTimeout() const {
        if (m_Smoothed == 0) return kInitialTimeout;
        const TimeUS timeout = m_Smoothed + 4 * m_Spread + kAckDelay;
        const TimeUS prolonged = std::min(timeout << std::min(m_Doublings, 8), kInitialTimeout);
        return std::min(std::max(timeout, prolonged), 2 * m_Shortest + kLongestHold);
    }

private:
    /// A link that held everything up for a while, as in a tunnel, must not be left alone for as long afterwards.
    static constexpr TimeUS kLongestHold = 2'000'000;
    static constexpr TimeUS kMemory = 256;

    /// The other side may be between two passes.
    static constexpr TimeUS kAckDelay = 20'000;

    TimeUS m_Smoothed = 0;
    TimeUS m_Spread = 0;
    TimeUS m_Shortest = 0;  ///< Never above the usual one, which it follows slowly.
    int m_Doublings = 0;
};

}  // namespace vexil::net
