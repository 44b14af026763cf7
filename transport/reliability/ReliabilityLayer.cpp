/*
 * Queues messages, cuts long ones into parts and packs them into numbered datagrams. Send() only
 * fills the queue; Update() drives what goes out: acknowledgements first, then resends, then new
 * messages. A reliable message moves from the queue to m_Unacknowledged when it is first placed,
 * and the loss of its datagram marks it there for another trip. Every datagram is built in the one
 * m_Datagram, which Transmit() sends and empties, so each must be finished before the next is
 * begun.
 */
#include "transport/reliability/ReliabilityLayer.h"

#include "transport/socket/SocketLayer.h"

// The layer's state and its sending side. ReliabilityLayerReceive.cpp has the rest.

namespace vexil::net {
namespace {

/// The room that messages must leave in a datagram, for its header and for the cipher.
constexpr size_t kDatagramHeaderAllowance = 17;
constexpr size_t kCipherAllowance = 15;
/// Much longer than the pause between two updates.
constexpr TimeUS kStandstill = 2'000'000;
/// The bytes that congestion control charges for a datagram, beyond its messages.
constexpr size_t kDatagramOverhead = kDatagramHeaderAllowance + kUdpHeaderBytes;

// Values out of range are replaced, not refused. The channel must be in range before Send() uses
// it as an index.
Delivery Sanitized(Delivery delivery) {
    if (delivery.reliability > ReliabilityKind::ReliableOrderedWithReceipt) {
        delivery.reliability = ReliabilityKind::Reliable;
    }
    if (delivery.priority > SendPriority::Low) delivery.priority = SendPriority::High;
    if (delivery.channel >= NUMBER_OF_ORDERED_STREAMS) delivery.channel = 0;
    return delivery;
}

/// One lost part would lose the whole message.
ReliabilityKind MadeReliable(ReliabilityKind kind) {
    using enum ReliabilityKind;
    // Ordering and receipts are preserved, so an index that Send() has already drawn from the
    // sequenced counter stays valid.
    switch (kind) {
        case Unreliable: return Reliable;
        case UnreliableSequenced: return ReliableSequenced;
        case UnreliableWithReceipt: return ReliableWithReceipt;
        default: return kind;
    }
}

}  // namespace

// m_Congestion is given the round trips of m_History, so m_History must stay declared before it.
ReliabilityLayer::ReliabilityLayer(ReliabilityHost& host, size_t mtu, TimeUS now, uint32_t clockOffset,
                                   Uint24 firstNumber)
    : m_Host(host),
      m_LastUpdate(now),
      m_LastArrival(now / kMicrosecondsPerMS),
      m_ClockOffset(clockOffset),
      m_Unacknowledged(firstNumber),
      m_History(firstNumber),
      m_Congestion(mtu - kUdpHeaderBytes, m_History.GetRoundTrips()),
      m_Datagram(kMaximumMTU),
      m_Arrivals(firstNumber),
      m_Receiver(firstNumber),
      m_Statistics{.connectionStartTime = now} {
    // The first index of every channel must equal the one that the receiver at the other end
    // starts from.
    m_WriteIndices.fill({firstNumber, firstNumber});
}

void ReliabilityLayer::SetEncryptionKey(const std::optional<ConnectionKey>& key) {
    if (key) {
        m_Cipher.SetKey(*key);
    } else {
        m_Cipher.ClearKey();
    }
}

size_t ReliabilityLayer::GetMaxDatagramPayloadBytes() const {
    // If GetMTU() is 1464, this gives 1464 - 17 = 1447 bytes, or 1432 with a key. It shrinks as
    // soon as a key is set, while parts already in the queue keep their size.
    return m_Congestion.GetMTU() - kDatagramHeaderAllowance - (IsEncrypting() ? kCipherAllowance : 0);
}

std::optional<TimeUS> ReliabilityLayer::GetTimeUntilSend() {
    // The flag dates from the last check in SendMessages().
    if (m_Statistics.isLimitedByBandwidthLimit || !HasSomethingToSend()) return std::nullopt;
    return m_Congestion.GetTimeUntilBudget();
}

size_t ReliabilityLayer::GetOutgoingBytes() const {
    return m_SendQueue.GetHeldBytes() + m_Unacknowledged.GetHeldBytes() + m_AckedPartBytes;
}

ConnectionStatistics ReliabilityLayer::GetStatistics(TimeUS now) {
    ConnectionStatistics statistics = m_Statistics;
    for (size_t metric = 0; metric < kMetricCount; ++metric) {
        statistics.valueOverLastSecond[metric] = m_Metrics[metric].GetLastSecond(now);
        statistics.runningTotal[metric] = m_Metrics[metric].GetTotal();
    }
    m_SendQueue.Report(statistics);
    m_Unacknowledged.Report(statistics);
    statistics.roundTrip = m_Congestion.GetRoundTrip();
    // The oldest unacknowledged message takes precedence over the queue. Its creation time is that
    // of Send(), so the wait includes its time in the queue.
    if (!m_Unacknowledged.IsEmpty()) {
        statistics.longestWait = now - m_Unacknowledged.Oldest().creationTime;
    } else if (!m_SendQueue.IsEmpty()) {
        statistics.longestWait = now - m_SendQueue.Top().creationTime;
    }
    statistics.DerivePacketLoss();
    return statistics;
}

bool ReliabilityLayer::Send(Payload data, Delivery delivery, TimeUS now, uint32_t sendReceipt) {
    if (data.empty()) return false;
    delivery = Sanitized(delivery);
    m_Metrics[UserBytesPushed].Push(now, data.size());

    auto message = std::make_unique<OutgoingMessage>();
    // The view is taken before the payload is moved, and relies on the move leaving the bytes
    // where they are.
    message->data = data.Bits();
    message->ownData = std::move(data);
    message->reliability = delivery.reliability;
    message->priority = delivery.priority;
    message->sendReceipt = sendReceipt;
    message->creationTime = now;
    if (message->HasOrdering()) {
        WriteIndices& indices = m_WriteIndices[delivery.channel];
        message->orderingChannel = delivery.channel;
        // Indices are given out here, so messages of a channel are ordered by the calls to Send(),
        // whatever their priority. Ordered and sequenced messages count separately, as they do in
        // the receiver.
        message->orderingIndex = IsOrdered(delivery.reliability) ? indices.ordered++ : indices.sequenced++;
    }

    // Room is left for the longest header, so that a part with all optional fields still fits.
    const size_t partBytes = GetMaxDatagramPayloadBytes() - InternalPacket::kMaxHeaderBytes;
    if (message->GetPayloadBytes() > partBytes) {
        SplitMessage(*message, partBytes);
    } else {
        m_SendQueue.Push(std::move(message));
    }
    return true;
}

void ReliabilityLayer::SplitMessage(OutgoingMessage& message, size_t partBytes) {
    message.reliability = MadeReliable(message.reliability);
    message.splitPacketId = m_NextSplitId++;
    // Rounds up: 3000 bytes in parts of 1427 give 2999 / 1427 + 1 = 3 parts, at offsets 0, 1427
    // and 2854, the last with 146 bytes.
    message.splitPacketCount = static_cast<uint32_t>((message.GetPayloadBytes() - 1) / partBytes + 1);
    // The parts share ownership of the payload and only point into it, so it lives until the last
    // of them is gone.
    const auto whole = MakeShared<OutgoingMessage::Whole>(std::move(message.ownData), message.splitPacketCount);

    for (uint32_t index = 0; index < message.splitPacketCount; ++index) {
        auto part = std::make_unique<OutgoingMessage>();
        // Copies the packet fields alone, among them the ordering index that all parts share. The
        // fields of OutgoingMessage are set one by one below.
        static_cast<InternalPacket&>(*part) = message;
        const size_t offset = index * partBytes;
        part->splitPacketIndex = index;
        part->data = {whole->data.data() + offset, std::min(partBytes * 8, message.data.bits - offset * 8)};
        part->whole = whole;
        part->priority = message.priority;
        part->sendReceipt = message.sendReceipt;
        part->creationTime = message.creationTime;
        m_SendQueue.Push(std::move(part));
    }
}

void ReliabilityLayer::Update(TimeUS now, uint32_t bitsPerSecondLimit) {
    // The time is stored even if the clock went back, so the next update measures from the new
    // value.
    const TimeUS before = std::exchange(m_LastUpdate, now);
    if (now <= before) return;
    const TimeUS elapsed = now - before;
    // Nothing could arrive while this process stood still, in a debugger for one.
    if (elapsed > kStandstill) m_LastArrival = m_LastProgress = now / kMicrosecondsPerMS;

    CullUnreliable(now, elapsed);
    // Once set, this stays set. A connection with nothing to be acknowledged does not time out
    // here, however long the silence.
    m_IsDead |= IsAwaitingAck() && IsTimedOut(now / kMicrosecondsPerMS);
    if (m_IsDead) return;
    if (!IsAwaitingAck()) m_LastProgress = now / kMicrosecondsPerMS;

    SendAcks(now);
    // One datagram at most per update; ranges that do not fit stay in m_Naks for the next.
    if (!m_Naks.IsEmpty()) SendRanges({.isNak = true}, m_Naks, now);

    // The first datagram of this update tells whether the last one left data behind; Place() sets
    // the flag for those after it.
    m_IsContinuousSend = m_HadDataLeft;
    m_Statistics.congestionLimit = m_Congestion.GetBytesPerSecondLimit();
    // Comes before sending, so that what is found lost now can go out in this same update.
    GiveLostDatagramsUp(now);
    SendMessages(now, bitsPerSecondLimit);
    m_HadDataLeft = !m_SendQueue.IsEmpty();
}

void ReliabilityLayer::CullUnreliable(TimeUS now, TimeUS elapsed) {
    if (m_UnreliableTimeout == 0) return;
    if (m_TimeToNextCull > elapsed) {
        m_TimeToNextCull -= elapsed;
    } else {
        m_SendQueue.CullUnreliable(now, m_UnreliableTimeout);
        // With a time-out of 1 s the queue is searched about every 0.5 s, so a message may wait
        // roughly half as long again before it is dropped.
        m_TimeToNextCull = m_UnreliableTimeout / 2;
    }
}

void ReliabilityLayer::SendAcks(TimeUS now) {
    // Without new numbers nothing is sent, and the repeat of the former ones waits too.
    if (!AreAcksWaiting()) return;
    // Each number goes out twice. Else every lost ACK would look like lost datagrams, and have them sent again.
    const DS_RangeList former = std::exchange(m_FormerAcks, m_Acks);
    if (IsRepeatSafe()) {
        // m_FormerAcks was copied before this merge and holds new numbers only, so none is
        // repeated a second time. Ranges include both ends: 10 to 12 is a count of 3.
        for (const auto [first, last] : former.GetRanges()) m_Acks.Insert(first, last - first + 1);
    }
    // Each pass removes what it wrote, and that is what ends the loop.
    while (AreAcksWaiting()) {
        const double rate = m_RemoteWantsArrivalRate ? m_Arrivals.GetArrivalRate() : 0;
        const DatagramHeader header{.isAck = true,
                                    .hasArrivalRate = rate != 0,
                                    .sourceTime = m_RemoteSourceTime,
                                    .arrivalRate = static_cast<float>(rate)};
        SendRanges(header, m_Acks, now);
    }
}

// Some senders find a message by its number modulo 512. To them, a late repeat acknowledges the message that has taken
// the place of the old one, and if that is lost, it stays so. Such a sender repeats nothing itself. With the first
// numbers there is no danger.
bool ReliabilityLayer::IsRepeatSafe() const {
    constexpr uint32_t kFirstNumbers = 64;
    // A sender that repeats shows more numbers than datagrams acknowledged: with 800 datagrams,
    // over 900 numbers are needed.
    return m_Receiver.GetFirstMissing().Value() < kFirstNumbers || m_NumbersInAcks > m_DatagramsAcked * 9 / 8;
}

void ReliabilityLayer::SendRanges(const DatagramHeader& header, DS_RangeList& ranges, TimeUS now) {
    header.Write(m_Datagram);
    ranges.Serialize(m_Datagram, GetMaxDatagramPayloadBytes() * 8, /*removeWritten=*/true);
    Transmit(now);
}

bool ReliabilityLayer::IsOverBandwidthLimit(TimeUS now, uint32_t bitsPerSecondLimit) {
    const uint64_t limit = m_Statistics.bandwidthLimit = BitsToBytes(bitsPerSecondLimit);
    // The bytes of acknowledgements count here too, though they are sent without asking. As the
    // total must exceed the limit, the last datagram may go past it.
    return m_Statistics.isLimitedByBandwidthLimit = limit != 0 && m_Metrics[ActualBytesSent].GetLastSecond(now) > limit;
}

void ReliabilityLayer::GiveLostDatagramsUp(TimeUS now) {
    const bool isSilent = m_History.FindLost(now, [this](const DatagramHistory::Datagram& datagram) {
        m_Congestion.OnLoss(datagram.departure);
        // Only reliable messages are listed in a datagram, so unreliable ones in it are not sent
        // again.
        for (const Uint24 number : datagram.messageNumbers) m_Unacknowledged.MarkLost(number);
    });
    if (isSilent) m_Congestion.OnSilence();
}

bool ReliabilityLayer::HasSomethingToSend() {
    const bool mayStartNew = !m_SendQueue.IsEmpty() && m_Unacknowledged.HasRoom();
    // While the echo is awaited, a datagram may go out only when no other is under way.
    const size_t mostUnderWay = m_IsEchoAwaited ? 1 : DatagramHistory::kCapacity;
    return m_History.CountUnderWay() < mostUnderWay && (mayStartNew || m_Unacknowledged.GetLost());
}

// A datagram that is begun within the budget is filled, so the budget is usually overdrawn a little.
void ReliabilityLayer::SendMessages(TimeUS now, uint32_t bitsPerSecondLimit) {
    const size_t budget = m_Congestion.EarnBudget(now);
    size_t spent = 0;
    // With a budget of 3000 and datagrams of 1400, the third still starts at 2800 and brings the
    // total to 4200. HasSomethingToSend() also guarantees that FillDatagram() places at least one
    // message, without which CloseDatagram() would have no valid m_Placed.
    while (!IsOverBandwidthLimit(now, bitsPerSecondLimit) && spent < budget && HasSomethingToSend()) {
        FillDatagram(now);
        spent += CloseDatagram(now);
    }
    m_Statistics.isLimitedByCongestionControl = spent >= budget && HasSomethingToSend();
    if (spent < budget) m_Congestion.OnIdle();
}

void ReliabilityLayer::FillDatagram(TimeUS now) {
    for (OutgoingMessage* lost; (lost = m_Unacknowledged.GetLost()); m_Unacknowledged.MarkResent()) {
        // New messages do not slip in ahead of a lost one that does not fit. It stays marked and
        // leads the next datagram.
        if (!FitsDatagram(*lost)) return;
        Place(*lost, UserBytesResent, now);
    }
    while (!m_SendQueue.IsEmpty() && m_Unacknowledged.HasRoom() && FitsDatagram(m_SendQueue.Top())) {
        OutgoingMessagePtr message = m_SendQueue.Pop();
        // A reliable message passes to m_Unacknowledged before it is written. An unreliable one is
        // freed at the end of this pass, which is possible because Place() copies its bytes into
        // the datagram at once.
        Place(IsReliable(message->reliability) ? m_Unacknowledged.Add(std::move(message)) : *message, UserBytesSent,
              now);
    }
}

// A message that was cut to size before the key was set may be a little too long, but it must not block the queue.
bool ReliabilityLayer::FitsDatagram(const OutgoingMessage& message) const {
    if (m_PlacedBytes == 0) return true;
    return !m_IsEchoAwaited && m_PlacedBytes + message.GetWireBytes() <= GetMaxDatagramPayloadBytes();
}

void ReliabilityLayer::Place(OutgoingMessage& message, Metric metric, TimeUS now) {
    // The first message opens the datagram: its header is written, and it is entered in the
    // history under the number just read. m_Placed then points to that entry until the datagram is
    // closed.
    if (m_PlacedBytes == 0) {
        const DatagramHeader header{.isContinuousSend = std::exchange(m_IsContinuousSend, true),
                                    .needsArrivalRate = m_Congestion.IsStarting(),
                                    .sourceTime = GetClock() + m_ClockOffset,
                                    .datagramNumber = m_History.GetNextNumber()};
        header.Write(m_Datagram);
        m_Placed = &m_History.Add(now);
    }

    WriteInternalPacket(m_Datagram, message);
    m_PlacedBytes += message.GetWireBytes();
    if (IsReliable(message.reliability)) m_Placed->messageNumbers.push_back(message.messageNumber);
    m_Metrics[metric].Push(now, message.GetPayloadBytes());
    m_Host.OnInternalPacket(message, message.messageNumber.Value(), now, /*isSend=*/true);
}

size_t ReliabilityLayer::CloseDatagram(TimeUS now) {
    // Resetting the count makes the next Place() open a new datagram. The charge is the messages
    // plus a fixed overhead, not the enciphered size.
    const size_t bytes = std::exchange(m_PlacedBytes, 0) + kDatagramOverhead;
    // The departure is kept for GiveLostDatagramsUp(), which hands it back to congestion control
    // if the datagram is lost.
    m_Placed->departure = m_Congestion.OnSend(bytes, now);
    Transmit(now);
    return bytes;
}

void ReliabilityLayer::Transmit(TimeUS now) {
    ByteSpan datagram = m_Datagram.Bytes();
    if (IsEncrypting()) {
        m_Cipher.Encrypt(datagram, m_Enciphered, m_Host.GetRandom());
        datagram = m_Enciphered;
    }
    m_Metrics[ActualBytesSent].Push(now, datagram.size());
    m_Host.SendDatagram(datagram);
    // Must follow the sending, since without a key the span points straight into this buffer.
    m_Datagram.Reset();
}

}  // namespace vexil::net
