#pragma once

#include <optional>

#include "transport/system/Containers.h"
#include "transport/system/NetTime.h"
#include "transport/wire/Uint24.h"

namespace vexil::net {

/// Decides how many bytes a connection may send in each update, and numbers its datagrams.
///
/// It begins in slow start, with a window that grows by what has been acknowledged. Once the other side has reported
/// how fast datagrams arrive, a loss or a full window ends that for good, and a send period takes over. The period is
/// reviewed after each block of datagrams: it grows on loss and on a rising round trip, and otherwise shrinks.
class CongestionControl {
public:
    /// The time after which an unacknowledged message is sent again.
    static constexpr TimeUS kRetransmissionTimeout = 1'000'000;
    /// A longer pause between updates earns no more budget than this one.
    static constexpr TimeUS kMaxElapsed = 100'000;

    /// What an ACK says of one datagram.
    struct Ack {
        Uint24 datagramNumber;
        TimeUS roundTrip = 0;
        double arrivalRate = 0;  ///< In bytes per microsecond; 0 for none.
        double acknowledgedBytesTotal = 0;
        bool isContinuousSend = false;
    };

    /// `mtu` is what a datagram may hold, without the IP and UDP headers.
    explicit CongestionControl(size_t mtu, Uint24 firstNumber = 0)
        : m_MTU(mtu), m_NextNumber(firstNumber), m_BlockStart(firstNumber) {}

    size_t GetMTU() const { return m_MTU; }
    bool IsInSlowStart() const { return m_IsInSlowStart; }
    /// In microseconds per byte.
    double GetSendPeriod() const { return m_SendPeriod; }
    uint64_t GetBytesPerSecondLimit() const;
    Uint24 GetNextDatagramSequenceNumber() { return m_NextNumber++; }

    /// The bytes allowed for new messages and for resends. After slow start, each call earns `elapsed` anew: what was
    /// not spent lapses, and what was overspent is owed.
    size_t GetTransmissionBandwidth(TimeUS elapsed, size_t unacknowledgedBytes);
    size_t GetRetransmissionBandwidth(TimeUS elapsed);
    /// How long until new messages are allowed. Nothing when it takes an ACK.
    std::optional<TimeUS> GetTimeUntilBandwidth(size_t unacknowledgedBytes) const;

    void OnSendBytes(size_t bytes);
    void OnAck(const Ack& ack);
    void OnNak() { OnLoss(); }
    void OnResend() { OnLoss(); }

private:
    size_t GetWindowBytes() const { return static_cast<size_t>(m_Window * static_cast<double>(m_MTU)); }
    size_t EarnBudget(TimeUS elapsed);
    void OnLoss();
    void EndSlowStart();
    void UpdateSendPeriodPerBlock(const Ack& ack);
    void BeginBlock();
    void IncreaseSendPeriod();
    void DecreaseSendPeriod();

    const size_t m_MTU;
    Uint24 m_NextNumber;
    bool m_IsInSlowStart = true;
    double m_Window = 2;  ///< In datagrams.
    double m_PeerArrivalRate = 0;
    double m_SendPeriod = 1'000'000.0 / 3600;
    int64_t m_Budget = 0;  ///< In bytes.

    Uint24 m_BlockStart;
    bool m_HadLossInBlock = false;
    Deque<TimeUS> m_RoundTrips;
};

}  // namespace vexil::net
