#pragma once

#include "transport/system/NetTime.h"
#include "transport/wire/BitStream.h"
#include "transport/wire/MessageIdentifiers.h"

// The datagrams that travel outside connections. MessageID lists their fields.

namespace vexil::net {

/// The most that a pong or an out-of-band message may carry.
constexpr size_t kMaxUnconnectedPayloadBytes = 399;

/// Whether a datagram has the marker where its identifier puts it, and a length to match. One of a byte or two counts
/// as unconnected too, since no connection could have sent it.
bool IsUnconnectedDatagram(ByteSpan datagram);

BitStream MakeOfflinePing(bool onlyIfAccepting, TimeMS now);
BitStream MakeOfflinePong(TimeMS pingTime, const NetGUID& responder, ByteSpan reply);
void WriteOutOfBandHeader(BitStream& datagram, uint8_t subId, const NetGUID& sender);
/// Both are filled up to `length`, so that they get through only where that MTU does.
BitStream MakeOpenRequest(const NetGUID& requester, const SystemAddress& target, size_t length);
BitStream MakeOpenReply(const NetGUID& responder, const SystemAddress& requester, size_t length);
BitStream MakeRejection(MessageID id, const NetGUID& guid);

/// The fields of an unconnected datagram of three bytes or more. Those that its kind lacks stay as they are here.
struct UnconnectedMessage {
    explicit UnconnectedMessage(ByteSpan datagram);

    MessageID id;
    uint8_t versionOrSubId = 0;
    TimeMS time = 0;
    NetGUID guid;
    ByteSpan payload;  ///< All that follows the fields.
};

}  // namespace vexil::net
