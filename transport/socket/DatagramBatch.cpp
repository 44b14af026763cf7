#include "transport/socket/DatagramBatch.h"

namespace vexil::net {

void DatagramBatch::Add(const NetSocket& socket, ByteSpan datagram, const SystemAddress& to) {
    if (&socket != m_Socket || to != m_To || datagram.size() > m_DatagramBytes) Flush();
    if (m_Run.Bytes().empty()) {
        m_Socket = &socket;
        m_To = to;
        m_DatagramBytes = datagram.size();
    }
    m_Run.WriteBytes(datagram);

    // A shorter datagram may end a run, but nothing can follow it.
    if (datagram.size() < m_DatagramBytes || m_Run.Bytes().size() == kMaxDatagrams * m_DatagramBytes) Flush();
}

void DatagramBatch::Flush() {
    if (m_Run.Bytes().empty()) return;
    SocketLayer::SendRunTo(m_Socket->descriptor, m_Run.Bytes(), m_DatagramBytes, m_To, m_Socket->sourceIp);
    m_Run.Reset();
}

}  // namespace vexil::net
