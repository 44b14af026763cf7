#pragma once

#include <array>

#include "transport/reliability/Delivery.h"
#include "transport/system/Containers.h"
#include "transport/system/NetTime.h"

namespace vexil::net {

/// The byte counts of a connection. "User" bytes are payloads, "actual" bytes are whole datagrams.
enum Metric : size_t {
    UserBytesPushed = 0,
    UserBytesSent = 1,
    UserBytesResent = 2,
    UserBytesReceivedProcessed = 3,
    UserBytesReceivedIgnored = 4,
    ActualBytesSent = 5,
    ActualBytesReceived = 6,
};

constexpr size_t kMetricCount = 7;

struct ConnectionStatistics {
    /// Adds the counters and totals of another connection.
    ConnectionStatistics& operator+=(const ConnectionStatistics& other);
    /// Works out the two loss figures from the metrics.
    void DerivePacketLoss();

    std::array<uint64_t, kMetricCount> valueOverLastSecond{};
    std::array<uint64_t, kMetricCount> runningTotal{};
    TimeUS connectionStartTime = 0;

    uint64_t congestionLimit = 0;  ///< In bytes a second; 0 during slow start.
    bool isLimitedByCongestionControl = false;
    uint64_t bandwidthLimit = 0;  ///< In bytes a second; 0 for none.
    bool isLimitedByBandwidthLimit = false;

    std::array<uint32_t, kPriorityCount> messagesInSendBuffer{};
    std::array<double, kPriorityCount> bytesInSendBuffer{};
    uint32_t messagesInResendBuffer = 0;
    uint64_t bytesInResendBuffer = 0;
    TimeUS roundTrip = 0;    ///< The shortest of late; 0 before the first.
    TimeUS longestWait = 0;  ///< Since the oldest message was sent that has yet to be acknowledged.

    float packetLossLastSecond = 0;  ///< The share of resends in the payload sent.
    float packetLossTotal = 0;
};

/// A running total, and the part of it that came in the last second.
class MetricTracker {
public:
    void Push(TimeUS now, uint64_t value);
    uint64_t GetLastSecond(TimeUS now);
    uint64_t GetTotal() const { return m_Total; }

private:
    struct Sample {
        TimeUS time;
        uint64_t value;
    };

    void Expire(TimeUS now);

    uint64_t m_Total = 0;
    uint64_t m_LastSecond = 0;
    Deque<Sample> m_Samples;
};

}  // namespace vexil::net
