#include "transport/socket/NetSocket.h"

#include <unistd.h>

namespace vexil::net {

NetSocket::NetSocket(int descriptor, size_t userIndex)
    : descriptor(descriptor), userIndex(userIndex), boundAddress(SocketLayer::GetSystemAddress(descriptor)) {}

NetSocket::NetSocket(NetSharedPtr<NetSocket> socket, uint32_t sourceIp)
    : descriptor(socket->descriptor),
      userIndex(socket->userIndex),
      boundAddress(socket->boundAddress),
      sourceIp(sourceIp),
      m_Owner(std::move(socket)) {}

NetSocket::~NetSocket() {
    if (!m_Owner && descriptor != kNoSocket) close(descriptor);
}

}  // namespace vexil::net
