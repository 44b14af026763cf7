#pragma once

#include <array>
#include <span>

#include "transport/system/NetTime.h"

namespace vexil::net {

/// The latest round trips to a system, and what they tell of its clock.
class PingHistory {
public:
    static constexpr uint16_t kNoPing = 0xFFFF;

    /// A pong: our time when we sent the ping, their time when they answered, and ours now.
    void Record(TimeMS sent, TimeMS remoteTime, TimeMS now);

    /// -1 before the first pong.
    int GetAverage() const;
    uint16_t GetLast() const { return m_Records[(m_Next + kRecordCount - 1) % kRecordCount].ping; }
    uint16_t GetLowest() const { return m_Lowest; }
    /// Their clock minus ours, modulo 2^64. The quickest round trip leaves the least room for error.
    TimeMS GetLowestPingClockOffset() const;

private:
    static constexpr size_t kRecordCount = 5;

    struct PingRecord {
        uint16_t ping = kNoPing;
        TimeMS clockOffset = 0;
    };

    std::span<const PingRecord> GetFilled() const;

    std::array<PingRecord, kRecordCount> m_Records;
    size_t m_Next = 0;
    uint16_t m_Lowest = kNoPing;
    bool m_WasSpike = false;  ///< The latest pong, which was left out.
};

}  // namespace vexil::net
