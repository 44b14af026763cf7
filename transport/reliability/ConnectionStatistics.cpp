/*
 * Sums the statistics of several connections into one record, and counts bytes over a sliding
 * second. A tracker keeps one sample for each distinct time next to a running sum, so a reading
 * only has to take off what has aged out since. The loss figures are derived from the byte counts
 * and never added up themselves.
 */
#include "transport/reliability/ConnectionStatistics.h"

namespace vexil::net {
namespace {

constexpr TimeUS kWindow = 1'000'000;

float ShareOfResends(const std::array<uint64_t, kMetricCount>& bytes) {
    const uint64_t all = bytes[UserBytesResent] + bytes[UserBytesSent];
    return all == 0 ? 0 : static_cast<float>(static_cast<double>(bytes[UserBytesResent]) / static_cast<double>(all));
}

template <class Array>
void AddEach(Array& sums, const Array& values) {
    for (size_t i = 0; i < sums.size(); ++i) sums[i] += values[i];
}

}  // namespace

ConnectionStatistics& ConnectionStatistics::operator+=(const ConnectionStatistics& other) {
    AddEach(valueOverLastSecond, other.valueOverLastSecond);
    AddEach(runningTotal, other.runningTotal);
    AddEach(messagesInSendBuffer, other.messagesInSendBuffer);
    AddEach(bytesInSendBuffer, other.bytesInSendBuffer);
    messagesInResendBuffer += other.messagesInResendBuffer;
    bytesInResendBuffer += other.bytesInResendBuffer;
    roundTrip = std::max(roundTrip, other.roundTrip);
    longestWait = std::max(longestWait, other.longestWait);
    // Shares can't be added or averaged. With 10 of 100 bytes resent here and 0 of 300 there, the
    // sums give 10 / 400, or 2.5 %, where a mean would say 5 %.
    DerivePacketLoss();
    return *this;
}

void ConnectionStatistics::DerivePacketLoss() {
    packetLossLastSecond = ShareOfResends(valueOverLastSecond);
    packetLossTotal = ShareOfResends(runningTotal);
}

void MetricTracker::Push(TimeUS now, uint64_t value) {
    // All messages of one update or one datagram share a time, and so a sample.
    if (m_Samples.empty() || m_Samples.back().time != now) {
        Expire(now);
        m_Samples.push_back({now, 0});
    }
    m_Samples.back().value += value;
    m_LastSecond += value;
    m_Total += value;
}

uint64_t MetricTracker::GetLastSecond(TimeUS now) {
    Expire(now);
    return m_LastSecond;
}

void MetricTracker::Expire(TimeUS now) {
    while (!m_Samples.empty() && HasElapsed(kWindow, m_Samples.front().time, now)) {
        // The sum always equals the values still queued, so this subtraction can't run below zero.
        m_LastSecond -= m_Samples.front().value;
        m_Samples.pop_front();
    }
}

}  // namespace vexil::net
