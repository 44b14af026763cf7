/*
 * Joins a connection's reliability layer to its peer: datagrams go into the peer's shared batch,
 * random numbers come from its generator, and events reach the plug-ins with the system's address.
 * The link refers to its record and peer, so neither may move or go before it.
 */
#include "transport/peer/state/RemoteSystemRecord.h"

#include "transport/peer/state/PeerState.h"

namespace vexil::net {

// `layer` is declared before `m_Remote` and `m_Peer`, so its constructor must not call back into
// this host. The record needs its address and mtu by now.
RemoteLink::RemoteLink(const RemoteSystemRecord& remote, PeerState& peer)
    : layer(*this, remote.mtu, GetTimeUS(), peer.GetClockOffset(remote.address)), m_Remote(remote), m_Peer(peer) {}

void RemoteLink::SendDatagram(ByteSpan datagram) {
    m_Peer.outgoing.Add(*m_Remote.socket, datagram, m_Remote.address);
}

MersenneTwister& RemoteLink::GetRandom() {
    return m_Peer.cipherRandom;
}

void RemoteLink::OnPacketError(const char* error, size_t datagramBits) {
    m_Peer.plugins.Notify(&PluginInterface2::OnPacketError, error, datagramBits, m_Remote.address);
}

void RemoteLink::OnInternalPacket(const InternalPacket& packet, uint32_t number, TimeUS now, bool isSend) {
    m_Peer.plugins.Notify(&PluginInterface2::OnInternalPacket, packet, number, m_Remote.address,
                          now / kMicrosecondsPerMS, isSend);
}

void RemoteLink::OnAck(Uint24 messageNumber, TimeUS now) {
    m_Peer.plugins.Notify(&PluginInterface2::OnAck, messageNumber.Value(), m_Remote.address, now / kMicrosecondsPerMS);
}

}  // namespace vexil::net
