/*
 * Writes and reads the header that opens each datagram. The leading bits choose one of three
 * layouts, and both directions must branch on them in the same order. A NAK ends right after its
 * bits, unaligned, and the range list that follows aligns itself.
 */
#include "transport/reliability/DatagramHeader.h"

namespace vexil::net {

void DatagramHeader::Write(BitStream& datagram) const {
    datagram.WriteOneBit();
    datagram.WriteBit(isAck);
    // The third bit has two meanings, so a reader must know whether this is an ACK before it can
    // interpret it.
    datagram.WriteBit(isAck ? hasArrivalRate : isNak);
    if (isNak) return;

    if (!isAck) {
        for (const bool flag : {isPacketPair, isContinuousSend, needsArrivalRate}) datagram.WriteBit(flag);
    }
    datagram.AlignWrite();
    datagram.WriteUInt64(static_cast<uint32_t>(sourceTime));
    if (!isAck) {
        datagram.WriteUInt24(datagramNumber);
    } else if (hasArrivalRate) {
        datagram.WriteFloatBigEndian(arrivalRate);
    }
}

bool DatagramHeader::Read(BitStream& datagram) {
    *this = {.isValid = datagram.ReadBit(), .isAck = datagram.ReadBit()};
    if (isAck) {
        hasArrivalRate = datagram.ReadBit();
        datagram.AlignRead();
        return datagram.ReadUInt64(sourceTime) && (!hasArrivalRate || datagram.ReadFloatBigEndian(arrivalRate));
    }

    isNak = datagram.ReadBit();
    if (isNak) return true;

    for (bool* flag : {&isPacketPair, &isContinuousSend, &needsArrivalRate}) *flag = datagram.ReadBit();
    datagram.AlignRead();
    return datagram.ReadUInt64(sourceTime) && datagram.ReadUInt24(datagramNumber);
}

}  // namespace vexil::net
