#pragma once

#include <optional>

#include "transport/reliability/Delivery.h"
#include "transport/system/NetTime.h"
#include "transport/wire/BitStream.h"
#include "transport/wire/MessageIdentifiers.h"

// What the engine's peers say to each other and to the outside servers. Fields follow each other bit by bit, and
// numbers have 32 bits unless it says otherwise.

namespace vexil {

using net::BitStream;
using net::SystemAddress;

enum EngineMessageID : uint8_t {
    ID_VIEW_DELTA = 127,       ///< Time-stamped: view ID, packed state.
    ID_VIEW_FULL_STATE = 128,  ///< The same, packed against an empty base.
    ID_JOIN_ACCEPT = 129,      ///< Version, the server's player ID, the client's, batch size, count, batch indices.
    ID_PURGE_RPCS = 130,       ///< Player ID, view ID, group mask.
    ID_JOIN_REQUEST = 131,     ///< Version.

    ID_JOIN_VIA_PROXY = 132,       ///< Version, the server's address, a bit and the password, the NAT bit, version.
    ID_FORWARD_TO_SERVER = 133,    ///< Client to proxy: a whole message.
    ID_RELAY_TO_PLAYER = 134,      ///< Server to proxy: the player's address, a whole message.
    ID_RELAYED_FROM_PLAYER = 135,  ///< Proxy to server: the same.
    ID_PROXY_REGISTER = 136,       ///< Version. The answer adds a 16-bit relay port, which is 0 if there is none.

    ID_HOST_ROW_ID = 200,      ///< The row that the master server has given to a host.
    ID_LOCATION_CHANGE = 201,  ///< The new addresses of the master server and of the facilitator.
    ID_SERVER_NOTICE = 202,    ///< Length, text.

    ID_TEST_CONNECT_BACK = 253,  ///< The port that the test server is to connect to.
    ID_TEST_REPLY = 254,         ///< It could not.
};

constexpr uint32_t kEngineProtocolVersion = 1;

// The engine's own remote procedures.
constexpr const char* kInstantiateRPC = "__RPCNetworkInstantiate";
constexpr const char* kDestroyRPC = "__RPCNetworkDestroy";
constexpr const char* kRequestViewIDBatchRPC = "__RPCRequestViewIDBatch";
constexpr const char* kReceiveViewIDBatchRPC = "__RPCReceiveViewIDBatch";

/// Nearly everything travels this way, on one channel, so that an object's state cannot overtake its creation.
constexpr net::Delivery kInOrder{net::SendPriority::High, net::ReliabilityKind::ReliableOrdered, 0};

constexpr int kServerPlayerID = 0;
constexpr int kNoPlayer = -1;

constexpr uint32_t kAllGroups = ~0u;

/// A mask has 32 groups; all others are never enabled.
constexpr bool HasGroup(uint32_t mask, int group) {
    return group >= 0 && group < 32 && (mask >> group & 1) != 0;
}

/// Whether the transport says with this notice that an attempt to connect has ended without a connection.
constexpr bool IsFailedAttempt(uint8_t id) {
    return id == net::ID_CONNECT_FAILED || id == net::ID_ALREADY_LINKED || id == net::ID_SERVER_FULL ||
           (id >= net::ID_KEY_MISMATCH && id <= net::ID_RECONNECT_TOO_SOON);
}

inline bool ReadInt(BitStream& stream, int& value) {
    uint32_t bits;
    if (!stream.ReadUInt32(bits)) return false;
    value = static_cast<int>(bits);
    return true;
}

/// The start of a message to be sent.
inline BitStream BeginMessage(uint8_t id) {
    BitStream message;
    message.WriteUInt8(id);
    return message;
}

/// A received message, read as far as its identifier. It refers to the bytes, of which there must be at least one.
struct IncomingMessage {
    explicit IncomingMessage(net::ByteSpan bytes) : bytes(bytes), id(net::GetMessageID(bytes)), fields(bytes) {
        fields.IgnoreBytes(1);
        if (bytes[0] != net::ID_TIME_STAMP || bytes.size() <= net::kTimeStampBytes) return;
        fields.ReadUInt64(timeStamp.emplace());
        fields.IgnoreBytes(1);
    }

    net::ByteSpan bytes;
    uint8_t id;  ///< ID_TIME_STAMP if nothing follows the stamp.
    std::optional<net::TimeMS> timeStamp;
    BitStream fields;
};

/// How long a frame may take packets in. A peer that sends too fast to follow must not hold it up for ever.
class ReceiveTime {
public:
    bool IsLeft() const { return !net::HasElapsed(100, m_Start, net::GetTimeMS()); }

private:
    net::TimeMS m_Start = net::GetTimeMS();
};

/// The clock of this layer's time-outs, which count whole seconds.
inline int64_t GetNetworkSeconds() {
    return static_cast<int64_t>(net::GetTimeMS() / 1000);
}

}  // namespace vexil
