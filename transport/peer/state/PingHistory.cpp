#include "transport/peer/state/PingHistory.h"

#include <algorithm>
#include <utility>

namespace vexil::net {
namespace {

// A round trip this long, or this many times the one that it would replace, was held up on the way.
constexpr TimeMS kSpike = 1200;
constexpr TimeMS kSpikeFactor = 3;

}  // namespace

void PingHistory::Record(TimeMS sent, TimeMS remoteTime, TimeMS now) {
    const TimeMS ping = now > sent ? now - sent : 0;
    PingRecord& record = m_Records[m_Next];
    const bool isComparable = m_Lowest != kNoPing && record.ping != 0;
    const bool isSpike = isComparable && (ping >= kSpike || ping >= kSpikeFactor * record.ping);
    // Two in a row are the link's new ways.
    if (!std::exchange(m_WasSpike, isSpike) && isSpike) return;

    record = {static_cast<uint16_t>(std::min<TimeMS>(ping, kNoPing - 1)), remoteTime - sent / 2 - now / 2};
    m_Lowest = std::min(m_Lowest, record.ping);
    m_Next = (m_Next + 1) % kRecordCount;
}

std::span<const PingHistory::PingRecord> PingHistory::GetFilled() const {
    return {m_Records.begin(), std::ranges::find(m_Records, kNoPing, &PingRecord::ping)};
}

int PingHistory::GetAverage() const {
    const std::span filled = GetFilled();
    int sum = 0;
    for (const PingRecord& record : filled) sum += record.ping;
    return filled.empty() ? -1 : sum / static_cast<int>(filled.size());
}

TimeMS PingHistory::GetLowestPingClockOffset() const {
    const std::span filled = GetFilled();
    return filled.empty() ? 0 : std::ranges::min(filled, {}, &PingRecord::ping).clockOffset;
}

}  // namespace vexil::net
