#pragma once

#include "transport/socket/SocketLayer.h"

namespace vexil::net {

/// Where a peer is to open a socket.
struct SocketBinding {
    uint16_t port = 0;       ///< 0 lets the system choose.
    std::string host;        ///< A dotted quad; empty for every interface.
    uint16_t lobbyPort = 0;  ///< Lobby sockets do not exist on this platform: anything but 0 is refused.
};

/// An open socket, which closes with this record. Connections share it.
class NetSocket {
public:
    /// Takes over `descriptor`, which may be kNoSocket.
    explicit NetSocket(int descriptor, size_t userIndex = 0);
    /// The same socket for datagrams that leave from one of this host's addresses.
    NetSocket(NetSharedPtr<NetSocket> socket, uint32_t sourceIp);
    ~NetSocket();
    NetSocket(const NetSocket&) = delete;
    NetSocket& operator=(const NetSocket&) = delete;

    bool SendTo(ByteSpan datagram, const SystemAddress& to) const {
        return SocketLayer::SendTo(descriptor, datagram, to, sourceIp);
    }

    const int descriptor;
    const size_t userIndex;  ///< The place of its binding in the call that started the peer.
    const SystemAddress boundAddress;
    const uint32_t sourceIp = 0;  ///< 0 leaves it to the system.

private:
    const NetSharedPtr<NetSocket> m_Owner;  ///< Of the descriptor, unless that is this one.
};

using SocketPtr = NetSharedPtr<NetSocket>;

}  // namespace vexil::net
