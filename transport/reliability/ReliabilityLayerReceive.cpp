/*
 * Takes a datagram through decryption and its header to one of three ends: acknowledgements, gap
 * reports or data. Acknowledged datagram numbers lead through m_History to message numbers, and
 * those to the messages waiting in m_Unacknowledged. For data, the datagram's number goes into
 * m_Acks and the gap before it into m_Naks, and then its messages go one by one to m_Receiver.
 */
#include "transport/reliability/ReliabilityLayer.h"
#include "transport/wire/MessageIdentifiers.h"

namespace vexil::net {
namespace {

constexpr size_t kMinDatagramBytes = 3;
/// Further gaps go unreported; the sender's own timer covers them.
constexpr size_t kMaxNakRanges = 4096;
/// Much shorter than any time-out.
constexpr TimeUS kSignOfLifeInterval = 1'000'000;

}  // namespace

// False means that decryption failed or that an acknowledgement or gap list could not be read.
// Short datagrams, invalid headers and cut data are reported too, but answer true.
bool ReliabilityLayer::ProcessIncomingDatagram(std::span<uint8_t> datagram, TimeUS now) {
    m_Metrics[ActualBytesReceived].Push(now, datagram.size());
    m_IncomingBits = datagram.size() * 8;
    if (datagram.size() < kMinDatagramBytes) {
        ReportError("length <= 2 || buffer == 0");
        return true;
    }
    if (m_IsDead) return true;
    m_LastArrival = now / kMicrosecondsPerMS;

    // Without encryption the datagram passes through as it came, so an empty `plain` means a
    // failed decryption.
    const std::optional<ByteSpan> plain = IsEncrypting() ? m_Cipher.Decrypt(datagram) : datagram;
    if (!plain) {
        ReportError("Decryption failed");
        return false;
    }

    BitStream body(*plain);
    DatagramHeader header;
    const bool isWhole = header.Read(body);
    if (!header.isValid) {
        ReportError("dhf.isValid==false");
        return true;
    }

    if (header.isAck || header.isNak) {
        const bool isRead = isWhole && (header.isAck ? ProcessAck(header, body, now) : ProcessNak(body, now));
        if (!isRead) {
            ReportError(header.isAck ? "incomingAcks.Deserialize failed" : "incomingNAKs.Deserialize failed");
            return false;
        }
        ++m_DatagramsProcessed;
    } else if (isWhole && !IsTakingMessages(now)) {
        // The datagram comes again, since it is not acknowledged.
    } else if (isWhole) {
        ProcessData(header, body, now);
    } else {
        ReportError("CreateInternalPacketFromBitStream failed");
    }
    return true;
}

bool ReliabilityLayer::IsTakingMessages(TimeUS now) const {
    // ProcessData moves m_LastTaken with each datagram it accepts. After one at 5,000,000 us,
    // another at 5,400,000 is passed over and one at 6,100,000 gets in.
    if (m_Intake == Intake::SignsOfLife) return HasElapsed(kSignOfLifeInterval, m_LastTaken, now);
    return m_Intake == Intake::All;
}

// Any other acknowledgement is of a former connection between the same addresses, or invented.
bool ReliabilityLayer::IsEcho(TimeUS sourceTime) const {
    const TimeUS clock = GetClock();
    // The age is cut to 32 bits, so a source time just ahead of the clock turns into a huge age
    // and fails. With offset 0, a start at 1,000,000 and the clock at 5,000,000, a source time of
    // 4,900,000 has the age 100,000, within the limit of 4,000,000.
    return static_cast<uint32_t>(clock + m_ClockOffset - sourceTime) <= clock - m_Statistics.connectionStartTime;
}

bool ReliabilityLayer::ProcessAck(const DatagramHeader& header, BitStream& body, TimeUS now) {
    if (!m_IncomingRanges.Deserialize(body)) return false;
    // The list itself was readable, so it is passed over without an error.
    if (!IsEcho(header.sourceTime)) return true;
    m_IsEchoAwaited = false;
    for (const DS_RangeList::Range range : m_IncomingRanges.GetRanges()) {
        m_NumbersInAcks += range.maxIndex - range.minIndex + 1;
        m_History.Acknowledge(range, now, [&](const auto& datagram) { AcknowledgeDatagram(datagram, now); });
    }
    return true;
}

void ReliabilityLayer::AcknowledgeDatagram(const DatagramHistory::Datagram& datagram, TimeUS now) {
    ++m_DatagramsAcked;
    m_Congestion.OnAck(datagram.departure, datagram.fate == DatagramHistory::Fate::Lost, now);
    for (const Uint24 number : datagram.messageNumbers) AcknowledgeMessageNumber(number, now);
}

void ReliabilityLayer::AcknowledgeMessageNumber(Uint24 number, TimeUS now) {
    const OutgoingMessagePtr message = m_Unacknowledged.Remove(number);
    // A message that was sent twice can be acknowledged through both datagrams. The second time it
    // is gone, and must not count again.
    if (!message) return;

    m_Host.OnAck(number, now);
    m_LastProgress = now / kMicrosecondsPerMS;
    const bool isComplete = message->AcknowledgePart();
    // Holds the acknowledged bytes of split messages that are still incomplete. Parts of 1000,
    // 1000 and 500 bytes raise it to 2500, and the last of them then takes the whole 2500 off.
    if (message->whole) m_AckedPartBytes += message->GetPayloadBytes();
    if (message->whole && isComplete) m_AckedPartBytes -= message->whole->data.size();
    if (isComplete && WantsReceipt(message->reliability)) {
        m_Receiver.PostLocal(Payload::Join({BytesOf(ID_SEND_RECEIPT), BytesOf(message->sendReceipt)}));
    }
}

bool ReliabilityLayer::ProcessNak(BitStream& body, TimeUS now) {
    if (!m_IncomingRanges.Deserialize(body)) return false;
    for (const DS_RangeList::Range range : m_IncomingRanges.GetRanges()) m_History.ReportMissing(range, now);
    return true;
}

void ReliabilityLayer::ProcessData(const DatagramHeader& header, BitStream& body, TimeUS now) {
    const std::optional<uint32_t> skipped =
        m_Arrivals.OnGotPacket(header.datagramNumber, header.isContinuousSend, now, body.Bytes().size());
    if (!skipped) return ReportError("congestionManager.OnGotPacket failed");

    // The run starts at the first number skipped: datagram 12 with 3 skipped enters 9, 10 and 11.
    if (m_Naks.GetRanges().size() < kMaxNakRanges) m_Naks.Insert(header.datagramNumber.Value() - *skipped, *skipped);
    // Noted before the messages are read, since ProcessMessage may send the acknowledgements while
    // this datagram is still being worked through.
    m_Acks.Insert(header.datagramNumber);
    // A system that goes on talking may have answered, and the answer was lost. So it gets the message again.
    if (m_IsEchoAwaited) m_History.ReportMissing({0, Uint24::kMax}, now);
    m_LastTaken = now;
    m_RemoteWantsArrivalRate = header.needsArrivalRate;
    m_RemoteSourceTime = header.sourceTime;

    // The first message is read apart from the loop because a datagram without one is an error,
    // while a failed read after it just ends the datagram.
    std::optional<InternalPacket> packet = CreateInternalPacketFromBitStream(body);
    if (!packet) return ReportError("CreateInternalPacketFromBitStream failed");
    for (; packet; packet = CreateInternalPacketFromBitStream(body)) ProcessMessage(*packet, now);
    // Raised after the loop, so m_Host sees the same count for all messages of one datagram.
    ++m_DatagramsProcessed;
}

void ReliabilityLayer::ProcessMessage(const InternalPacket& packet, TimeUS now) {
    m_Host.OnInternalPacket(packet, m_DatagramsProcessed, now, /*isSend=*/false);

    const MessageReceiver::Outcome outcome = m_Receiver.Accept(packet);
    if (outcome.isTooFarAhead) ReportError("holeCount > 1000000");
    if (outcome.ignoredBytes != 0) m_Metrics[UserBytesReceivedIgnored].Push(now, outcome.ignoredBytes);
    if (outcome.processedBytes == 0) return;

    m_Metrics[UserBytesReceivedProcessed].Push(now, outcome.processedBytes);
    // To handle a long message may take a while, so its sender hears first that it has come.
    if (packet.IsSplit()) SendAcks(now);
}

}  // namespace vexil::net
