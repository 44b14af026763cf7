#include "transport/peer/handshake/UnconnectedFormats.h"

namespace vexil::net {
namespace {

enum Field : uint8_t { kNone, kByte, kTime, kGuid, kMarker };
constexpr size_t kFieldBytes[] = {0, 1, sizeof(TimeMS), sizeof(NetGUID::value), OFFLINE_MESSAGE_MAGIC.size()};

/// What follows the identifier.
struct Layout {
    std::array<Field, 3> fields;
    bool mayBeLonger = true;
};

std::optional<Layout> LayoutOf(uint8_t id) {
    switch (id) {
        case ID_OFFLINE_PING:
        case ID_OFFLINE_PING_IF_OPEN: return Layout{{kTime, kMarker}, /*mayBeLonger=*/false};
        case ID_OFFLINE_PONG: return Layout{{kTime, kGuid, kMarker}};
        case ID_OPEN_REQUEST:
        case ID_OUT_OF_BAND_MESSAGE: return Layout{{kByte, kGuid, kMarker}};
        case ID_PROTOCOL_MISMATCH: return Layout{{kByte, kMarker, kGuid}, /*mayBeLonger=*/false};
        case ID_CONNECTION_REQUEST:
        case ID_OPEN_REPLY:
        case ID_CONNECT_FAILED:
        case ID_ALREADY_LINKED:
        case ID_SERVER_FULL:
        case ID_ADDRESS_BANNED:
        case ID_RECONNECT_TOO_SOON: return Layout{{kMarker, kGuid}};
        default: return std::nullopt;
    }
}

void WriteFields(BitStream& datagram, MessageID id, const NetGUID& guid, uint8_t byte = kProtocolVersion,
                 TimeMS time = 0) {
    const Layout layout = *LayoutOf(id);
    datagram.WriteUInt8(id);
    for (const Field field : layout.fields) {
        if (field == kByte) datagram.WriteUInt8(byte);
        if (field == kTime) datagram.WriteUInt64(time);
        if (field == kGuid) datagram.WriteGUID(guid);
        if (field == kMarker) datagram.WriteBytes(OFFLINE_MESSAGE_MAGIC);
    }
}

BitStream MakeOpenMessage(MessageID id, const NetGUID& guid, const SystemAddress& address, size_t length) {
    BitStream datagram(length);
    WriteFields(datagram, id, guid);
    datagram.WriteSystemAddress(address);
    datagram.PadToByteLength(length);
    return datagram;
}

}  // namespace

bool IsUnconnectedDatagram(ByteSpan datagram) {
    if (datagram.size() <= 2) return true;
    const std::optional<Layout> layout = LayoutOf(datagram[0]);
    if (!layout) return false;

    ByteSpan rest = datagram.subspan(1);
    for (const Field field : layout->fields) {
        if (rest.size() < kFieldBytes[field]) return false;
        if (field == kMarker && !std::ranges::equal(rest.first(kFieldBytes[field]), OFFLINE_MESSAGE_MAGIC))
            return false;
        rest = rest.subspan(kFieldBytes[field]);
    }
    return rest.empty() || layout->mayBeLonger;
}

UnconnectedMessage::UnconnectedMessage(ByteSpan datagram) : id(static_cast<MessageID>(datagram[0])) {
    const Layout layout = *LayoutOf(id);
    BitStream fields(datagram.subspan(1));
    for (const Field field : layout.fields) {
        if (field == kByte) fields.ReadUInt8(versionOrSubId);
        if (field == kTime) fields.ReadUInt64(time);
        if (field == kGuid) fields.ReadGUID(guid);
        if (field == kMarker) fields.IgnoreBytes(kFieldBytes[field]);
    }
    payload = datagram.last(fields.GetUnreadBits() / 8);
}

BitStream MakeOfflinePing(bool onlyIfAccepting, TimeMS now) {
    BitStream datagram;
    WriteFields(datagram, onlyIfAccepting ? ID_OFFLINE_PING_IF_OPEN : ID_OFFLINE_PING, {}, {}, now);
    return datagram;
}

BitStream MakeOfflinePong(TimeMS pingTime, const NetGUID& responder, ByteSpan reply) {
    BitStream datagram;
    WriteFields(datagram, ID_OFFLINE_PONG, responder, {}, pingTime);
    datagram.WriteBytes(reply);
    return datagram;
}

void WriteOutOfBandHeader(BitStream& datagram, uint8_t subId, const NetGUID& sender) {
    WriteFields(datagram, ID_OUT_OF_BAND_MESSAGE, sender, subId);
}

BitStream MakeOpenRequest(const NetGUID& requester, const SystemAddress& target, size_t length) {
    return MakeOpenMessage(ID_OPEN_REQUEST, requester, target, length);
}

BitStream MakeOpenReply(const NetGUID& responder, const SystemAddress& requester, size_t length) {
    return MakeOpenMessage(ID_OPEN_REPLY, responder, requester, length);
}

BitStream MakeRejection(MessageID id, const NetGUID& guid) {
    BitStream datagram;
    WriteFields(datagram, id, guid);
    return datagram;
}

}  // namespace vexil::net
