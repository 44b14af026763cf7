#pragma once

#include <deque>

#include "tests/transport/support/DrivenClock.h"
#include "tests/transport/support/FaultyLink.h"
#include "transport/NetPeerFactory.h"

namespace vexil::net {

/// A peer with an application that takes its packets every millisecond.
class TestPeer {
public:
    explicit TestPeer(DrivenClock& clock);
    ~TestPeer() { m_Clock.RemoveTask(this); }

    NetPeerInterface* operator->() const { return m_Peer.get(); }

    /// Starts it on a port of the system's choice, accepting as many connections as it has room for.
    TestPeer& Start(uint16_t maximumPeers = 8);
    SystemAddress Address() const { return m_Address; }
    NetGUID Guid() const { return m_Peer->GetGUIDFromAddress(); }

    /// The first bytes of `received`, which is emptied.
    std::vector<int> TakeIds();
    /// The same with the whole messages.
    std::vector<Bytes> TakeMessages();
    /// The first of `received` that begins with `id`, or null.
    const Packet* Find(uint8_t id) const;

    std::vector<PacketPtr> received;
    std::function<void(const Packet&)> onPacket;  ///< Told of each packet as it is taken.
    bool isReceiving = true;                      ///< False leaves the packets with the peer.

private:
    DrivenClock& m_Clock;
    PeerPtr m_Peer = NetPeerFactory::CreatePeer();
    SystemAddress m_Address;
};

/// Peers on a DrivenClock and a FaultyLink. Peers made elsewhere join in, if they start and stop while this lives.
class TestNetwork {
public:
    explicit TestNetwork(uint32_t seed = 1) : link(seed) {}

    /// One that has yet to be started.
    TestPeer& MakePeer() { return m_Peers.emplace_back(clock); }
    TestPeer& AddPeer(uint16_t maximumPeers = 8) { return MakePeer().Start(maximumPeers); }

    /// Runs the handshake and the first pings, and forgets the packets that both got. False if it fails.
    bool Connect(TestPeer& client, TestPeer& server, const ConnectOptions& options = {});

    DrivenClock clock;
    FaultyLink link;

private:
    std::deque<TestPeer> m_Peers;
};

}  // namespace vexil::net
