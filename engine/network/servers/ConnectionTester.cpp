#include "engine/network/servers/ConnectionTester.h"

#include "engine/network/NetworkLog.h"
#include "engine/network/manager/NetworkManager.h"

namespace vexil {
namespace {

using enum ConnectionTesterStatus;

constexpr int64_t kTimeoutSeconds = 10;
constexpr net::TimeMS kGoodbyeTime = 200;

/// By the test server's number for the type, which starts at 1.
constexpr ConnectionTesterStatus kNatTypes[] = {kFullConeNat, kAddressRestrictedNat, kPortRestrictedNat, kSymmetricNat};

bool IsFacilitator(const SystemAddress& address) {
    return address == GetNetworkManager().ResolveFacilitatorAddress(true);
}

}  // namespace

ConnectionTester::ConnectionTester(Phase test, const SystemAddress& server) : m_Phase(test), m_ServerAddress(server) {
    m_Peer->AddPlugin(&m_TypeDetector);
}

ConnectionTesterStatus ConnectionTester::Update() {
    if (m_Phase != Phase::kFinished && GetNetworkSeconds() - m_StartTime > kTimeoutSeconds) {
        NetLog("Timeout during connection test");
        Finish(kError);
    }
    // Finishing stops the peer, which then has no more packets.
    while (const net::PacketPtr packet = m_Phase != Phase::kFinished ? m_Peer->Receive() : nullptr) {
        HandlePacket(*packet);
    }
    return m_Status;
}

void ConnectionTester::HandlePacket(const net::Packet& packet) {
    const SystemAddress& sender = packet.systemAddress;
    IncomingMessage message(packet.data);
    switch (packet.isUnconnected ? uint8_t{net::ID_OUT_OF_BAND_MESSAGE} : message.id) {
        case net::ID_REQUEST_ACCEPTED:
            if (!IsFacilitator(sender)) SendRequest();
            return;
        case net::ID_CONNECT_FAILED:
            if (IsFacilitator(sender)) {
                NetLogError("ConnectionTester is unable to connect to the facilitator, test finished.");
            } else {
                NetLogInfo("Connection tester failed to connect to %s", sender);
            }
            return Finish(kError);
        case net::ID_SERVER_FULL:
            NetLogError("The facilitator is not accepting new connections, test finished.");
            return Finish(kError);
        case net::ID_LINK_LOST:
            NetLogError("Connection Tester lost connection with facilitator.");
            return Finish(kError);
        case net::ID_DISCONNECT_NOTICE:
        case net::ID_ADDRESS_BANNED: return Finish(kError);
        case net::ID_NAT_TYPE_DETECTION_RESULT: return OnNatType(message.fields);
        case ID_TEST_REPLY: return Finish(kPublicAddressBlocked, kGoodbyeTime);
        default: NetLogInfo("ConnectionTester received invalid message type %d from %s", message.id, sender);
    }
}

void ConnectionTester::SendRequest() {
    if (m_Phase == Phase::kNatType) {
        NetLogInfo("Starting NAT connection test\n");
        return m_TypeDetector.SendNATTypeDetectionRequest(m_ServerAddress);
    }

    const uint16_t port = GetNetworkManager().GetOwnPort();
    BitStream request = BeginMessage(ID_TEST_CONNECT_BACK);
    request.WriteUInt32(port);
    m_Peer->SendStream(request, {net::SendPriority::High, net::ReliabilityKind::Reliable}, m_ServerAddress);
    NetLogInfo("Connection Tester requesting test on external IP and port %d", port);
}

void ConnectionTester::OnNatType(BitStream& fields) {
    uint8_t type = 0;
    if (fields.ReadUInt8(type) && type >= 1 && type <= std::size(kNatTypes)) return Finish(kNatTypes[type - 1]);
    NetLogError("Connection Tester returned invalid NAT type.");
    Finish(kError);
}

void ConnectionTester::FinishWithConnectBack() {
    Finish(kPublicAddressReachable, kGoodbyeTime);
}

void ConnectionTester::Finish(ConnectionTesterStatus status, net::TimeMS goodbye) {
    m_Status = status;
    m_Phase = Phase::kFinished;
    m_Peer->Stop(goodbye);
}

}  // namespace vexil
