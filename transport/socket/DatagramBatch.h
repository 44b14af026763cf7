#pragma once

#include "transport/socket/NetSocket.h"
#include "transport/wire/BitStream.h"

namespace vexil::net {

/// Gathers datagrams of one length for one address, so that the system takes them in a single call. The parts of a long
/// message and a busy stream of like messages make such runs, and the calls are most of what sending them costs.
class DatagramBatch {
public:
    /// Sends the datagrams gathered before, if this datagram cannot join it. The socket must live until the next Flush.
    void Add(const NetSocket& socket, ByteSpan datagram, const SystemAddress& to);
    void Flush();

private:
    /// Within what the system takes at once, and few enough for the other side to begin while the next are packed.
    static constexpr size_t kMaxDatagrams = 32;

    const NetSocket* m_Socket = nullptr;
    SystemAddress m_To;
    size_t m_DatagramBytes = 0;
    BitStream m_Run;
};

}  // namespace vexil::net
