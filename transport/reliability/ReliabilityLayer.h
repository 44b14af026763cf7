#pragma once

#include "transport/reliability/ArrivalMonitor.h"
#include "transport/reliability/DatagramHeader.h"
#include "transport/reliability/DatagramHistory.h"
#include "transport/reliability/MessageReceiver.h"
#include "transport/reliability/ResendBuffer.h"
#include "transport/reliability/SendQueue.h"
#include "transport/security/DatagramCipher.h"

namespace vexil::net {

/// What a ReliabilityLayer needs of the connection that owns it.
class ReliabilityHost {
public:
    virtual void SendDatagram(ByteSpan datagram) = 0;
    /// For the cipher's fill bytes.
    virtual MersenneTwister& GetRandom() = 0;

    virtual void OnPacketError(const char* error, size_t datagramBits) = 0;
    virtual void OnInternalPacket(const InternalPacket& packet, uint32_t number, TimeUS now, bool isSend) = 0;
    virtual void OnAck(Uint24 messageNumber, TimeUS now) = 0;

protected:
    ~ReliabilityHost() = default;
};

/// One end of one connection: turns messages into datagrams and back, and makes good what the link loses, repeats and
/// reorders. It knows no socket and takes no lock.
///
/// Datagrams are numbered and acknowledged; messages are what is resent. A reliable message goes out again, in a new
/// datagram, when its old one is lost.
class ReliabilityLayer : public HookAllocated {
public:
    enum class Intake {
        All,
        SignsOfLife,  ///< A datagram a second, or the other side would think us gone.
        Nothing,
    };

    static constexpr TimeMS kDefaultTimeout = 10'000;

    /// The other side sees our clock with an offset. Both ends count everything from `firstNumber`, which is 0 in the
    /// protocol.
    ReliabilityLayer(ReliabilityHost& host, size_t mtu, TimeUS now, uint32_t clockOffset = 0, Uint24 firstNumber = 0);
    ReliabilityLayer(const ReliabilityLayer&) = delete;
    ReliabilityLayer& operator=(const ReliabilityLayer&) = delete;

    /// The connection is dead when nothing has arrived for this long while an acknowledgement was due.
    void SetTimeoutTime(TimeMS timeout) { m_Timeout = timeout; }
    TimeMS GetTimeoutTime() const { return m_Timeout; }
    /// Unreliable messages that have waited about this long are not sent at all; 0 keeps them.
    void SetUnreliableTimeout(TimeMS timeout) { m_UnreliableTimeout = timeout * kMicrosecondsPerMS; }
    void SetSplitMessageProgressInterval(uint32_t parts) { m_Receiver.SetSplitMessageProgressInterval(parts); }
    /// Messages that are not taken in stay with the other side, as if the link had lost them.
    void SetIntake(Intake intake) { m_Intake = intake; }
    /// For a connection that may have been asked for under a forged address. Only the system at that address sees our
    /// clock. Until it echoes that, it is sent one message at a time.
    void AwaitEcho() { m_IsEchoAwaited = true; }
    void SetEncryptionKey(const std::optional<ConnectionKey>& key);
    bool IsEncrypting() const { return m_Cipher.IsKeySet(); }

    /// Queues a message, in reliable parts if it does not fit a datagram. False for an empty one.
    bool Send(Payload data, Delivery delivery, TimeUS now, uint32_t sendReceipt = 0);
    /// The next message of the lowest priority will go out after all that is queued now.
    void LetQueueGoFirst() { m_SendQueue.LetAllGoFirst(); }
    /// Sends acknowledgements, resends and new messages, as far as the limits allow. A limit of 0 is none.
    void Update(TimeUS now, uint32_t bitsPerSecondLimit = 0);
    /// False when the datagram looks tampered with. It is deciphered in place.
    bool ProcessIncomingDatagram(std::span<uint8_t> datagram, TimeUS now);
    std::optional<IncomingMessage> PopIncomingMessage() { return m_Receiver.Pop(); }

    bool IsDeadConnection() const { return m_IsDead; }
    bool IsTimedOut(TimeMS now) const { return HasElapsed(m_Timeout, m_LastArrival, now); }
    /// An acknowledgement has been due for the whole time-out, whatever else has arrived.
    bool IsStalled(TimeMS now) const { return IsAwaitingAck() && HasElapsed(m_Timeout, m_LastProgress, now); }
    /// When a message was last acknowledged, or none had to be.
    TimeMS GetLastProgress() const { return m_LastProgress; }
    void GiveUp() { m_IsDead = true; }
    bool IsOutgoingDataWaiting() const { return !m_SendQueue.IsEmpty() || IsAwaitingAck(); }
    bool IsAwaitingAck() const { return !m_Unacknowledged.IsEmpty(); }
    bool AreAcksWaiting() const { return !m_Acks.IsEmpty(); }
    /// A later message than one that is still to come has arrived.
    bool IsMissingMessages() const { return m_Receiver.IsMissingMessages(); }
    /// All reliable messages before this one have arrived.
    Uint24 GetFirstMissingMessage() const { return m_Receiver.GetFirstMissing(); }
    /// The memory that the other side makes us keep.
    size_t GetHeldBytes() const { return m_Receiver.GetHeldBytes(); }
    /// The memory that our messages take up until they are acknowledged.
    size_t GetOutgoingBytes() const;
    size_t CountQueued(SendPriority priority) const { return m_SendQueue.Count(priority); }
    /// How long until an update could send a queued message. Nothing when none waits, or when time alone will not help.
    std::optional<TimeUS> GetTimeUntilSend();
    size_t GetMaxDatagramPayloadBytes() const;
    ConnectionStatistics GetStatistics(TimeUS now);

private:
    struct WriteIndices {
        Uint24 ordered;
        Uint24 sequenced;
    };

    /// The clock that datagrams are stamped with, without the offset. It stands still until there is an echo.
    TimeUS GetClock() const { return m_IsEchoAwaited ? m_Statistics.connectionStartTime : GetTimeUS(); }

    // Sending.
    void SplitMessage(OutgoingMessage& message, size_t partBytes);
    void CullUnreliable(TimeUS now, TimeUS elapsed);
    void SendAcks(TimeUS now);
    bool IsRepeatSafe() const;
    void SendRanges(const DatagramHeader& header, DS_RangeList& ranges, TimeUS now);
    bool IsOverBandwidthLimit(TimeUS now, uint32_t bitsPerSecondLimit);
    void GiveLostDatagramsUp(TimeUS now);
    bool HasSomethingToSend();
    void SendMessages(TimeUS now, uint32_t bitsPerSecondLimit);
    void FillDatagram(TimeUS now);
    bool FitsDatagram(const OutgoingMessage& message) const;
    void Place(OutgoingMessage& message, Metric metric, TimeUS now);
    size_t CloseDatagram(TimeUS now);
    void Transmit(TimeUS now);

    // Receiving.
    bool IsTakingMessages(TimeUS now) const;
    bool IsEcho(TimeUS sourceTime) const;
    bool ProcessAck(const DatagramHeader& header, BitStream& body, TimeUS now);
    bool ProcessNak(BitStream& body, TimeUS now);
    void ProcessData(const DatagramHeader& header, BitStream& body, TimeUS now);
    void ProcessMessage(const InternalPacket& packet, TimeUS now);
    void AcknowledgeDatagram(const DatagramHistory::Datagram& datagram, TimeUS now);
    void AcknowledgeMessageNumber(Uint24 number, TimeUS now);
    void ReportError(const char* error) { m_Host.OnPacketError(error, m_IncomingBits); }

    ReliabilityHost& m_Host;
    TimeMS m_Timeout = kDefaultTimeout;
    TimeUS m_UnreliableTimeout = 0;
    Intake m_Intake = Intake::All;
    TimeUS m_LastTaken = 0;  ///< When a datagram with messages was last accepted.
    bool m_IsDead = false;
    TimeUS m_LastUpdate;
    TimeMS m_LastArrival;
    TimeMS m_LastProgress = 0;
    TimeUS m_TimeToNextCull = 0;
    DatagramCipher m_Cipher;
    const uint32_t m_ClockOffset;
    bool m_IsEchoAwaited = false;

    std::array<WriteIndices, NUMBER_OF_ORDERED_STREAMS> m_WriteIndices;
    uint16_t m_NextSplitId = 0;
    SendQueue m_SendQueue;
    ResendBuffer m_Unacknowledged;
    size_t m_AckedPartBytes = 0;  ///< Of messages that are kept whole for the sake of their other parts.
    DatagramHistory m_History;
    CongestionControl m_Congestion;
    bool m_HadDataLeft = false;  ///< The last update left messages in the queue.

    // The datagram being filled.
    BitStream m_Datagram;
    Vector<uint8_t> m_Enciphered;
    DatagramHistory::Datagram* m_Placed = nullptr;
    size_t m_PlacedBytes = 0;
    bool m_IsContinuousSend = false;

    ArrivalMonitor m_Arrivals;
    MessageReceiver m_Receiver;
    DS_RangeList m_Acks, m_FormerAcks, m_Naks, m_IncomingRanges;
    uint64_t m_NumbersInAcks = 0;   ///< That the other side sent, with repeats,
    uint64_t m_DatagramsAcked = 0;  ///< and without.
    TimeUS m_RemoteSourceTime = 0;
    bool m_RemoteWantsArrivalRate = false;
    size_t m_IncomingBits = 0;  ///< Of the datagram being processed.
    uint32_t m_DatagramsProcessed = 0;

    std::array<MetricTracker, kMetricCount> m_Metrics;
    ConnectionStatistics m_Statistics;
};

}  // namespace vexil::net
