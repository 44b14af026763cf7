/*
 * Drives each peer from a task on the shared clock, which moves its packets into `received`, so a
 * test sees them only after it has let the clock run. Start has to come before Address, and
 * Connect needs both peers started.
 */
#include "tests/transport/support/TestNetwork.h"

#include <stdexcept>

namespace vexil::net {

TestPeer::TestPeer(DrivenClock& clock) : m_Clock(clock) {
    clock.AddTask(this, [this] {
        // `isReceiving` is read before each packet, so `onPacket` can clear it and leave the rest
        // with the peer. The packet that it was just told of is still kept.
        while (PacketPtr packet = isReceiving ? m_Peer->Receive() : nullptr) {
            if (onPacket) onPacket(*packet);
            received.push_back(std::move(packet));
        }
    });
}

TestPeer& TestPeer::Start(uint16_t maximumPeers) {
    m_Peer->SetIncomingConnectionLimit(maximumPeers);
    if (!m_Peer->Start(maximumPeers, {.host = "127.0.0.1"})) throw std::runtime_error("The peer did not start.");
    // The system picks the port, so it is known only once the socket is bound.
    m_Address = m_Peer->GetSocket()->boundAddress;
    return *this;
}

std::vector<int> TestPeer::TakeIds() {
    std::vector<int> ids;
    for (const Bytes& message : TakeMessages()) ids.push_back(message[0]);
    return ids;
}

std::vector<Bytes> TestPeer::TakeMessages() {
    std::vector<Bytes> messages;
    for (const PacketPtr& packet : std::exchange(received, {}))
        messages.emplace_back(packet->data.begin(), packet->data.end());
    return messages;
}

const Packet* TestPeer::Find(uint8_t id) const {
    const auto found = std::ranges::find(received, id, [](const PacketPtr& packet) { return packet->data[0]; });
    return found != received.end() ? found->get() : nullptr;
}

bool TestNetwork::Connect(TestPeer& client, TestPeer& server, const ConnectOptions& options) {
    if (!client->Connect("127.0.0.1", server.Address().port, options)) return false;
    const bool isConnected =
        clock.RunUntil([&] { return client->IsConnected(server.Address()) && server->IsConnected(client.Address()); });
    if (!isConnected) return false;

    // With a delay of 50 and a jitter of 20 this runs for 10 + 2 * 70 = 150, a round trip and a
    // little over, so that late packets of the handshake come before the lists are cleared and not
    // after.
    clock.Run(10 + 2 * (link.faults.delay + link.faults.jitter));
    client.received.clear();
    server.received.clear();
    return true;
}

}  // namespace vexil::net
