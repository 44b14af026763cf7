#include "transport/nat/NatTypeDetectionClient.h"

#include "base/Log.h"
#include "transport/NetPeerInterface.h"

namespace vexil::net {

void NatTypeDetectionClient::SendNATTypeDetectionRequest(const SystemAddress& server) {
    const SocketPtr first = GetPeer() ? GetPeer()->GetSocket() : nullptr;
    if (IsInProgress() || !first) return;

    if (!m_Socket || m_Socket->descriptor == kNoSocket) {
        const std::string host = first->boundAddress.ToString(false);
        PrintConsole("Binding to local socket %s\n", host.c_str());
        m_Socket.emplace(SocketLayer::CreateNonblockingBoundSocket(host));
    }
    m_Server = server;

    const uint16_t localPort = SocketLayer::GetLocalPort(m_Socket->descriptor);
    BitStream request;
    request.WriteUInt8(ID_NAT_TYPE_DETECTION_REQUEST);
    request.WriteOneBit();
    request.WriteUInt16(localPort);
    PrintConsole("Sending NAT type detection request, local port %d\n", localPort);
    SendUnified(request, {SendPriority::Medium, ReliabilityKind::Reliable}, server);
}

ReceiveResult NatTypeDetectionClient::OnReceive(PacketPtr& packet) {
    const bool isAnswer = !packet->isUnconnected && packet->data[0] == ID_NAT_TYPE_DETECTION_RESULT;
    if (isAnswer && packet->systemAddress == m_Server) m_Server = UNASSIGNED_SYSTEM_ADDRESS;
    return ReceiveResult::Continue;
}

void NatTypeDetectionClient::OnClosedConnection(const SystemAddress& address, const NetGUID&, ClosedReason) {
    if (address == m_Server) m_Server = UNASSIGNED_SYSTEM_ADDRESS;
}

}  // namespace vexil::net
