#pragma once

#include "transport/system/NetTime.h"
#include "transport/wire/BitStream.h"

namespace vexil::net {

/// The start of every datagram of a connection:
///
///     data   1 0 0 pair continuous needsRate | source time (8) | datagram number (3) | messages
///     ACK    1 1 hasRate                     | source time (8) | [arrival rate (4)]  | ranges
///     NAK    1 0 1                           | ranges
struct DatagramHeader {
    void Write(BitStream& datagram) const;
    /// False when the datagram ends within the header.
    bool Read(BitStream& datagram);

    bool isValid = true;
    bool isAck = false;
    bool isNak = false;
    bool isPacketPair = false;      ///< The format has the bit, but nobody sends pairs.
    bool isContinuousSend = false;  ///< The sender had more waiting, so the gap to the datagram before tells a rate.
    /// The sender is finding its pace. Some go by the rate in the ACK; this library measures what is acknowledged.
    bool needsArrivalRate = false;
    bool hasArrivalRate = false;
    TimeUS sourceTime = 0;  ///< The sender's clock, which an ACK echoes. Only the low 32 bits are sent.
    Uint24 datagramNumber;
    float arrivalRate = 0;  ///< In bytes per microsecond.
};

}  // namespace vexil::net
