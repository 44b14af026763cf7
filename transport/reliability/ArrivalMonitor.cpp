/*
 * Counts the numbers skipped between datagrams and keeps the peak rate of continuous sending. The
 * number is judged first, so one too far ahead changes neither the expected number nor the rate.
 */
#include "transport/reliability/ArrivalMonitor.h"

#include <algorithm>

namespace vexil::net {
namespace {

constexpr uint32_t kMaxReportedGap = 1000;
constexpr uint32_t kMaxBelievableGap = 50'000;
/// Datagrams may arrive in groups, so a rate shows only over many of them.
constexpr TimeUS kSpan = 5'000;

}  // namespace

std::optional<uint32_t> ArrivalMonitor::OnGotPacket(Uint24 number, bool isContinuousSend, TimeUS now, size_t bytes) {
    uint32_t skipped = 0;
    // If 10 is expected and 13 comes, 3 are missing and 14 is next. A late 11 then reports 0 and
    // moves nothing back.
    if (number == m_Expected || number.IsNewerThan(m_Expected)) {
        skipped = number.StepsFrom(m_Expected);
        if (skipped > kMaxBelievableGap) return std::nullopt;
        m_Expected = number + 1;
    }
    MeasureRate(isContinuousSend, now, bytes);
    return std::min(skipped, kMaxReportedGap);
}

void ArrivalMonitor::MeasureRate(bool isContinuousSend, TimeUS now, size_t bytes) {
    if (isContinuousSend) m_SpanBytes += bytes;
    const TimeUS elapsed = now - std::min(m_SpanStart, now);
    // A datagram that is not part of continuous sending starts the span afresh, so idle time never
    // lowers a measurement.
    if (isContinuousSend && elapsed < kSpan) return;

    if (isContinuousSend) m_Rate = std::max(m_Rate, static_cast<double>(m_SpanBytes) / static_cast<double>(elapsed));
    m_SpanStart = now;
    m_SpanBytes = 0;
}

}  // namespace vexil::net
