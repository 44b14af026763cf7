#pragma once

#include "engine/network/NetworkProtocol.h"
#include "transport/NetPeerFactory.h"
#include "transport/nat/NatTypeDetectionClient.h"

namespace vexil {

enum class ConnectionTesterStatus : int {
    kError = -2,
    kUndetermined = -1,
    kPublicAddressReachable = 2,  ///< The test server has connected to the network manager's port.
    kPublicAddressBlocked = 3,
    kPortRestrictedNat = 5,
    kSymmetricNat = 6,
    kFullConeNat = 7,
    kAddressRestrictedNat = 8,
};

/// Asks a test server how this host looks from outside. It has a peer of its own, which its creator starts and
/// connects to that server.
class ConnectionTester {
public:
    enum class Phase { kFinished = 0, kNatType = 1, kPublicAddress = 2 };

    ConnectionTester(Phase test, const SystemAddress& server);

    net::NetPeerInterface& GetPeer() { return *m_Peer; }

    /// Once a frame. It gives up after ten seconds.
    ConnectionTesterStatus Update();
    /// The test server's connection has reached the network manager.
    void FinishWithConnectBack();

private:
    void HandlePacket(const net::Packet& packet);
    void SendRequest();
    void OnNatType(BitStream& fields);
    /// With a `goodbye`, waits up to that long for the server to hear of it.
    void Finish(ConnectionTesterStatus status, net::TimeMS goodbye = 0);

    ConnectionTesterStatus m_Status = ConnectionTesterStatus::kUndetermined;
    Phase m_Phase;
    net::PeerPtr m_Peer = net::NetPeerFactory::CreatePeer();
    net::NatTypeDetectionClient m_TypeDetector;
    SystemAddress m_ServerAddress;
    int64_t m_StartTime = GetNetworkSeconds();
};

}  // namespace vexil
