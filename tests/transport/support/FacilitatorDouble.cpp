/*
 * Answers NAT punchthrough requests through the peer's packet handler. A request opens an attempt
 * and sends its id to both sides; each returns the id with its answer, and the second answer sends
 * both the order to begin. Attempts are kept in a list, where the id is the index.
 */
#include "tests/transport/support/FacilitatorDouble.h"

namespace vexil::net {

FacilitatorDouble::FacilitatorDouble(TestPeer& peer) : m_Peer(peer) {
    peer.onPacket = [this](const Packet& packet) {
        BitStream fields(ByteSpan(packet.data).subspan(1));
        NetGUID target;
        uint16_t attemptId;
        // The id is compared before anything is read, so a packet of the other kind still has its
        // fields unread for the next line.
        if (packet.data[0] == ID_NAT_PUNCHTHROUGH_REQUEST && fields.ReadGUID(target)) OnRequest(packet.guid, target);
        if (packet.data[0] == ID_NAT_RECENT_PORT_QUERY && fields.ReadUInt16(attemptId)) OnAnswer(attemptId);
    };
}

BitStream FacilitatorDouble::MakeOrder(TimeMS time, uint16_t attemptId, const SystemAddress& target,
                                       const NetGUID& targetGuid, bool isRequester) {
    BitStream order;
    order.WriteUInt8(ID_TIME_STAMP);
    order.WriteUInt64(time);
    order.WriteUInt8(ID_NAT_BEGIN_AT_TIME);
    order.WriteUInt16(attemptId);
    order.WriteSystemAddress(target);
    // The places for local addresses are filled even though none is known, so that the fields
    // after them stay where the reader expects them.
    for (size_t i = 0; i < kMaxLocalAddresses; ++i) order.WriteSystemAddress(UNASSIGNED_SYSTEM_ADDRESS);
    order.WriteGUID(targetGuid);
    order.WriteBit(isRequester);
    return order;
}

void FacilitatorDouble::OnRequest(const NetGUID& requester, const NetGUID& target) {
    BitStream message;
    if (m_Peer->IsConnected(target)) {
        message.WriteUInt8(ID_NAT_RECENT_PORT_QUERY);
        // Taken before the attempt is added, so the size is the index it will get: 0 for the
        // first, 1 for the second.
        message.WriteUInt16(static_cast<uint16_t>(m_Attempts.size()));
        m_Attempts.push_back({requester, target});
        m_Peer->SendStream(message, {}, target);
    } else {
        message.WriteUInt8(ID_NAT_TARGET_NOT_CONNECTED);
        message.WriteGUID(target);
    }
    m_Peer->SendStream(message, {}, requester);
}

void FacilitatorDouble::OnAnswer(uint16_t attemptId) {
    Attempt& attempt = m_Attempts.at(attemptId);
    // Only the second answer goes on, so a third does not send the orders again. An id that was
    // never given out makes at() throw.
    if (++attempt.answers != 2) return;

    const auto order = [&](const NetGUID& to, const NetGUID& other) {
        const SystemAddress address = m_Peer->GetAddressFromGUID(other);
        m_Peer->SendStream(MakeOrder(GetTimeMS() + 100, attemptId, address, other, to == attempt.requester), {}, to);
    };
    order(attempt.requester, attempt.target);
    order(attempt.target, attempt.requester);
}

}  // namespace vexil::net
