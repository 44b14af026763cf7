#include "transport/PluginInterface2.h"

#include "transport/NetPeerInterface.h"

namespace vexil::net {

uint32_t PluginInterface2::SendUnified(const BitStream& message, Delivery delivery, const PeerTarget& target,
                                       bool broadcast) {
    return m_Peer ? m_Peer->SendStream(message, delivery, target, broadcast) : 0;
}

void PluginInterface2::Detach() {
    if (m_Peer) m_Peer->RemovePlugin(this);
}

}  // namespace vexil::net
