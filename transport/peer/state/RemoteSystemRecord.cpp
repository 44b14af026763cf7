#include "transport/peer/state/RemoteSystemRecord.h"

#include "transport/peer/state/PluginList.h"

namespace vexil::net {

RemoteLink::RemoteLink(const RemoteSystemRecord& remote, const PluginList& plugins, MersenneTwister& random)
    : layer(*this, remote.mtu, GetTimeUS()), m_Remote(remote), m_Plugins(plugins), m_Random(random) {}

void RemoteLink::SendDatagram(ByteSpan datagram) {
    m_Remote.socket->SendTo(datagram, m_Remote.address);
}

void RemoteLink::OnPacketError(const char* error, size_t datagramBits) {
    m_Plugins.Notify(&PluginInterface2::OnPacketError, error, datagramBits, m_Remote.address);
}

void RemoteLink::OnInternalPacket(const InternalPacket& packet, uint32_t number, TimeUS now, bool isSend) {
    m_Plugins.Notify(&PluginInterface2::OnInternalPacket, packet, number, m_Remote.address, now / kMicrosecondsPerMS,
                     isSend);
}

void RemoteLink::OnAck(Uint24 messageNumber, TimeUS now) {
    m_Plugins.Notify(&PluginInterface2::OnAck, messageNumber.Value(), m_Remote.address, now / kMicrosecondsPerMS);
}

}  // namespace vexil::net
