#pragma once

#include "transport/PluginInterface2.h"
#include "transport/socket/NetSocket.h"

namespace vexil::net {

/// Asks a server to probe this host's NAT from outside, at a second socket beside the peer's first. The answer,
/// ID_NAT_TYPE_DETECTION_RESULT, is the application's to read.
class NatTypeDetectionClient : public PluginInterface2 {
public:
    ~NatTypeDetectionClient() override { Detach(); }

    bool IsInProgress() const { return m_Server.IsAssigned(); }
    /// Does nothing while a request is in progress, or without a running peer.
    void SendNATTypeDetectionRequest(const SystemAddress& server);

    // The request is over when its server answers or goes.
    ReceiveResult OnReceive(PacketPtr& packet) override;
    void OnClosedConnection(const SystemAddress& address, const NetGUID&, ClosedReason) override;
    void OnShutdown() override { m_Server = UNASSIGNED_SYSTEM_ADDRESS; }

private:
    std::optional<NetSocket> m_Socket;
    SystemAddress m_Server;
};

}  // namespace vexil::net
