#include "transport/socket/NetSocket.h"

#include <unistd.h>

namespace vexil::net {

NetSocket::NetSocket(int descriptor, size_t userIndex)
    : descriptor(descriptor), userIndex(userIndex), boundAddress(SocketLayer::GetSystemAddress(descriptor)) {}

NetSocket::~NetSocket() {
    if (descriptor != kNoSocket) close(descriptor);
}

}  // namespace vexil::net
