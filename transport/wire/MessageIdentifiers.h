#pragma once

#include <array>

#include "transport/wire/Bytes.h"

namespace vexil::net {

/// The first byte of every message. Applications take theirs from ID_FIRST_FREE up.
///
/// A *connected* message travels inside a connection, an *unconnected* one is a bare datagram with the marker in it,
/// and a *local* one is made by the peer for its own application. Times are 64-bit milliseconds.
enum MessageID : uint8_t {
    ID_LINK_PING = 0,             ///< Connected: time.
    ID_OFFLINE_PING = 1,          ///< Unconnected: time, marker. The application gets the identifier alone.
    ID_OFFLINE_PING_IF_OPEN = 2,  ///< The same, answered only by a peer that has room for a connection.
    ID_LINK_PONG = 3,             ///< Connected: the ping's time, the responder's time.
    ID_CONNECTION_REQUEST = 4,    ///< Connected: marker, GUID, password.
    ID_SECURE_CHALLENGE = 5,      ///< Connected: cookie, public exponent, modulus.
    ID_SECURE_ANSWER = 6,         ///< Connected: cookie, encrypted random block.
    ID_RPC_INDEX_MAPPING = 7,     ///< Connected: a procedure's name and its index at the sender.
    ID_LINK_PROBE = 8,            ///< Connected, and discarded on arrival.
    ID_OPEN_REQUEST = 9,          ///< Unconnected: version, GUID, marker, the target's address, zeros up to the MTU.
    ID_OPEN_REPLY = 10,           ///< Unconnected: marker, GUID, the requester's address, zeros up to the MTU.
    ID_RPC_CALL = 11,             ///< Connected: see RpcHeader.
    ID_RPC_ANSWER = 12,           ///< Connected: the reply to a blocking call.
    ID_OUT_OF_BAND_MESSAGE = 13,  ///< Unconnected: sub-identifier, GUID, marker, payload.
    ID_REQUEST_ACCEPTED = 14,     ///< Connected, and tells the requester's application that its connection stands.
    ID_CONNECT_FAILED = 15,       ///< Local: an attempt gave up.
    ID_ALREADY_LINKED = 16,       ///< A rejection: there is a connection with this address or GUID.
    ID_INCOMING_LINK = 17,        ///< Connected, and tells the responder's application of a new connection.
    ID_SERVER_FULL = 18,          ///< A rejection.
    ID_DISCONNECT_NOTICE = 19,    ///< Connected. The application gets it when a closing connection has ended.
    ID_LINK_LOST = 20,            ///< Local: the other side fell silent, or this side closed without notice.
    ID_KEY_MISMATCH = 21,         ///< Local: the responder's public key is not the expected one.
    ID_ADDRESS_BANNED = 22,       ///< A rejection.
    ID_WRONG_PASSWORD = 23,       ///< Connected: the responder's GUID.
    ID_PROTOCOL_MISMATCH = 24,    ///< A rejection.
    ID_RECONNECT_TOO_SOON = 25,   ///< A rejection.
    ID_TAMPERED_MESSAGE = 26,     ///< Local: a connection's datagram failed its integrity check.
    ID_TIME_STAMP = 27,           ///< A prefix: a time, which arrives in the receiver's clock, then the real message.
    ID_OFFLINE_PONG = 28,         ///< Unconnected. The application gets the ping's time and the reply data.
    ID_ANNOUNCEMENT = 29,         ///< The sub-identifier of AnnounceTo.
    ID_SPLIT_PROGRESS = 33,       ///< Local: parts so far, parts in all, first part's length (host words), that part.

    ID_NAT_PUNCHTHROUGH_REQUEST = 65,       ///< To the facilitator: target GUID.
    ID_NAT_BEGIN_AT_TIME = 66,              ///< Time-stamped: attempt id, address, 10 addresses, GUID, requester bit.
    ID_NAT_RECENT_PORT_QUERY = 67,          ///< Query id; the answer adds the most recent external port.
    ID_NAT_READY_FOR_NEXT = 68,             ///< To the facilitator.
    ID_NAT_TARGET_NOT_CONNECTED = 69,       ///< Target GUID.
    ID_NAT_TARGET_UNRESPONSIVE = 70,        ///< Target GUID, attempt id.
    ID_NAT_CONNECTION_TO_TARGET_LOST = 71,  ///< Target GUID, attempt id.
    ID_NAT_ALREADY_IN_PROGRESS = 72,        ///< Target GUID.
    ID_NAT_PUNCHTHROUGH_FAILURE = 73,       ///< Local: one byte, 1 on the side that asked.
    ID_NAT_PUNCHTHROUGH_SUCCESS = 74,       ///< Local: the same.

    ID_ROW_TABLE_QUERY = 75,
    ID_ROW_TABLE_UPDATE = 76,
    ID_ROW_TABLE_REMOVE = 77,
    ID_ROW_TABLE_REPLY = 78,  ///< A serialised table.
    ID_ROW_TABLE_NO_SUCH_TABLE = 79,
    ID_ROW_TABLE_BAD_PASSWORD = 80,

    ID_NAT_TYPE_DETECTION_REQUEST = 107,  ///< A 1 bit, then the port that the server is to probe.
    ID_NAT_TYPE_DETECTION_RESULT = 108,   ///< One byte: the type.

    ID_SEND_RECEIPT = 120,  ///< Local: the receipt number of an acknowledged message, as a host word.
    ID_FIRST_FREE = 127,
};

constexpr uint8_t kProtocolVersion = 11;

/// The marker by which an unconnected datagram is told from a connection's.
constexpr std::array<uint8_t, 16> OFFLINE_MESSAGE_MAGIC = {0x00, 0xFF, 0xFF, 0x00, 0xFE, 0xFE, 0xFE, 0xFE,
                                                           0xFD, 0xFD, 0xFD, 0xFD, 0x12, 0x34, 0x56, 0x78};

/// ID_TIME_STAMP and its time.
constexpr size_t kTimeStampBytes = 9;

inline ByteSpan BytesOf(const MessageID& id) {
    return {reinterpret_cast<const uint8_t*>(&id), 1};
}

/// The identifier of a message that is not empty, looking behind a time stamp.
inline uint8_t GetMessageID(ByteSpan message) {
    return message[0] == ID_TIME_STAMP && message.size() > kTimeStampBytes ? message[kTimeStampBytes] : message[0];
}

}  // namespace vexil::net
