/*
 * Writes a message's header and payload into a datagram and reads them back in the same order.
 * Which optional fields follow is decided by the kind and the split flag in the first byte, so
 * both functions must test the same conditions in the same sequence.
 */
#include "transport/reliability/InternalPacket.h"

namespace vexil::net {
namespace {

constexpr int kKindShift = 5;
constexpr uint8_t kSplitFlag = 0x10;

}  // namespace

void WriteInternalPacket(BitStream& datagram, const InternalPacket& packet) {
    const auto kind = static_cast<uint8_t>(WithoutReceipt(packet.reliability));
    datagram.AlignWrite();
    // The kind takes the top three bits and the split flag the one below: a kind of value 3 in a
    // split message gives 3 << 5 | 0x10 = 0x70.
    datagram.WriteAlignedUInt8(kind << kKindShift | (packet.IsSplit() ? kSplitFlag : 0));
    datagram.WriteAlignedUInt16(static_cast<uint16_t>(packet.data.bits));
    if (IsReliable(packet.reliability)) datagram.WriteUInt24(packet.messageNumber);
    if (packet.HasOrdering()) {
        datagram.WriteUInt24(packet.orderingIndex);
        datagram.WriteAlignedUInt8(packet.orderingChannel);
    }
    if (packet.IsSplit()) {
        datagram.WriteAlignedUInt32(packet.splitPacketCount);
        datagram.WriteAlignedUInt16(packet.splitPacketId);
        datagram.WriteAlignedUInt32(packet.splitPacketIndex);
    }
    datagram.WriteBytes(packet.data.Bytes());
}

std::optional<InternalPacket> CreateInternalPacketFromBitStream(BitStream& datagram) {
    uint8_t flags;
    uint16_t bitLength;
    datagram.AlignRead();
    // Running out of bytes here is the normal end of a datagram. A length of 0 is refused too, so
    // a returned packet has a payload.
    if (!datagram.ReadAlignedUInt8(flags) || !datagram.ReadAlignedUInt16(bitLength) || bitLength == 0)
        return std::nullopt;

    // The kinds with a receipt have no form of their own on the wire, so they come with no further fields.
    const auto kind = static_cast<ReliabilityKind>(flags >> kKindShift);
    InternalPacket packet{.reliability = WantsReceipt(kind) ? ReliabilityKind::Unreliable : kind};

    if (IsReliable(packet.reliability) && !datagram.ReadUInt24(packet.messageNumber)) return std::nullopt;
    if (packet.HasOrdering()) {
        const bool isRead =
            datagram.ReadUInt24(packet.orderingIndex) && datagram.ReadAlignedUInt8(packet.orderingChannel);
        // MessageReceiver indexes its channels with this value and does not check it again.
        if (!isRead || packet.orderingChannel >= NUMBER_OF_ORDERED_STREAMS) return std::nullopt;
    }
    if (flags & kSplitFlag) {
        const bool isRead = datagram.ReadAlignedUInt32(packet.splitPacketCount) &&
                            datagram.ReadAlignedUInt16(packet.splitPacketId) &&
                            datagram.ReadAlignedUInt32(packet.splitPacketIndex);
        // A part count of 0 fails here as well, as no index is below it. So IsSplit() holds
        // exactly when the flag was set.
        if (!isRead || packet.splitPacketIndex >= packet.splitPacketCount) return std::nullopt;
    }

    ByteSpan payload;
    if (!datagram.ViewAlignedBytes(BitsToBytes(bitLength), payload)) return std::nullopt;
    packet.data = {payload.data(), bitLength};
    return packet;
}

}  // namespace vexil::net
