/*
 * Checks what a plugin hears from its peer, what it may do with packets, and how the two part. A
 * recording plugin turns each call into a line of text, and the tests compare these lines with
 * what the application receives. Time in the test network is moved on by running its clock, so a
 * test first causes something, then runs the clock, then looks. A plugin has to be added before
 * the peer starts if it is to hear of the start.
 */
#include <gmock/gmock.h>

#include "tests/transport/support/RawPeer.h"
#include "transport/PluginInterface2.h"

namespace vexil::net {
namespace {

using testing::ElementsAre;
using testing::IsSupersetOf;

struct Recorder : PluginInterface2 {
    // The number is the raw value of a flag or reason, so "new 1" is an incoming connection and
    // "new 0" an outgoing one.
    void Note(const char* event, int detail) { events.push_back(event + std::to_string(detail)); }

    void OnAttach() override { events.push_back("attach"); }
    void OnDetach() override { events.push_back("detach"); }
    void OnStartup() override { events.push_back("start"); }
    void OnShutdown() override { events.push_back("stop"); }
    void OnNewConnection(const SystemAddress&, const NetGUID&, bool isIncoming) override { Note("new ", isIncoming); }
    void OnClosedConnection(const SystemAddress&, const NetGUID&, ClosedReason why) override {
        Note("closed ", int(why));
    }
    void OnFailedConnectionAttempt(const SystemAddress&, FailedAttemptReason why) override {
        Note("failed ", int(why));
    }
    // The packet comes by reference, so the function of a test can move it out and keep it.
    // Without such a function everything passes, since calling an empty std::function would throw.
    ReceiveResult OnReceive(PacketPtr& packet) override {
        return onReceive ? onReceive(packet) : ReceiveResult::Continue;
    }

    void OnDirectSocketSend(BitSpan data, const SystemAddress&) override {
        traffic.push_back("sent " + std::to_string(data.data[0]));
    }
    void OnDirectSocketReceive(BitSpan data, const SystemAddress&) override {
        traffic.push_back("got " + std::to_string(data.data[0]));
    }
    void OnPacketError(const char* error, size_t, const SystemAddress&) override { traffic.push_back(error); }
    void OnAck(uint32_t number, const SystemAddress&, TimeMS) override {
        traffic.push_back("ack " + std::to_string(number));
    }

    // Events are compared in full and in order. Traffic is only searched for certain lines, as its
    // amount and order depend on timing.
    std::vector<std::string> events, traffic;
    std::function<ReceiveResult(PacketPtr&)> onReceive;
};

class Plugin : public testing::Test {
protected:
    TestNetwork network;
    TestPeer& peer = network.MakePeer();
    // Declared after network, so it is destroyed first, in some tests while still attached to a
    // living peer.
    Recorder first;
};

TEST_F(Plugin, HearsOfThePeersLifeAndItsConnections) {
    // Added twice here and removed twice at the end, yet "attach" and "detach" may each appear
    // only once.
    for (int i = 0; i < 2; ++i) peer->AddPlugin(&first);
    peer.Start();
    TestPeer& other = network.AddPeer();
    ASSERT_TRUE(network.Connect(peer, other));
    peer->CloseConnection(other.Address(), /*sendNotice=*/true);
    // With no places left, the other peer turns the next attempt away, which gives "failed 2".
    other->SetIncomingConnectionLimit(0);
    network.clock.Run(10);
    peer->Connect("127.0.0.1", other.Address().port);

    RawPeer raw(network, peer);
    raw.Connect();
    raw.SendDatagram(Hex("00 00 00"));
    // Just over ten seconds in which the raw peer sends nothing more, so that its connection is
    // given up before the peer stops.
    network.clock.Run(10'010);
    peer->Stop();
    for (int i = 0; i < 2; ++i) peer->RemovePlugin(&first);

    EXPECT_THAT(first.events, ElementsAre("attach", "start", "new 0", "closed 0", "closed 1", "failed 2", "new 1",
                                          "closed 2", "stop", "detach"));
    EXPECT_THAT(first.traffic,
                IsSupersetOf({"sent 9", "got 10", "ack 0", "got 18", "got 9", "sent 10", "dhf.isValid==false"}));
    // Once removed, the plugin has no peer to send through, and sending must answer 0.
    EXPECT_EQ(first.SendUnified(BitStream(BytesOf("x")), {}, other.Address()), 0u);
}

TEST_F(Plugin, MayConsumeOrKeepAPacketOrDestroyAnotherPlugin) {
    auto second = std::make_unique<Recorder>();
    PacketPtr kept;
    std::vector<int> seenBySecond;
    // This plugin is added first and so decides before the second sees anything: 200 and 201 go no
    // further, 202 passes, and 203 destroys the second while the peer is still handing the packet
    // round. The application gets 202 and 203, the second plugin only 202.
    first.onReceive = [&](PacketPtr& packet) {
        if (packet->data[0] == 200) return ReceiveResult::Consumed;
        if (packet->data[0] == 201) return kept = std::move(packet), ReceiveResult::Kept;
        if (packet->data[0] == 203) second = nullptr;
        return ReceiveResult::Continue;
    };
    second->onReceive = [&](PacketPtr& packet) {
        return seenBySecond.push_back(packet->data[0]), ReceiveResult::Continue;
    };
    peer.Start()->AddPlugin(&first);
    peer->AddPlugin(second.get());

    for (const uint8_t id : {200, 201, 202, 203}) peer->SendToSelf(BytesOf(id));
    network.clock.Run(1);
    EXPECT_THAT(peer.TakeIds(), ElementsAre(202, 203));
    EXPECT_THAT(seenBySecond, ElementsAre(202));

    // Only the first of the two bytes is set, and the second is expected to arrive as 0.
    PacketPtr made = peer->CreatePacket(2);
    made->data[0] = 204;
    first.onReceive = nullptr;
    peer->RequeuePacket(std::move(made), /*atHead=*/false);
    // Put back last but at the head, so 201 comes out before 204.
    peer->RequeuePacket(std::move(kept), /*atHead=*/true);
    network.clock.Run(1);
    EXPECT_THAT(peer.TakeMessages(), ElementsAre(Bytes{201}, Bytes{204, 0}));
}

TEST_F(Plugin, OutlivesItsPeer) {
    // The peer is a temporary and is gone at the end of this statement, so the plugin must not be
    // left with a pointer to it.
    NetPeerFactory::CreatePeer()->AddPlugin(&first);
    EXPECT_EQ(first.GetPeer(), nullptr);
}

TEST_F(Plugin, NoOutOfBandMessagePassesForAnythingElse) {
    peer.Start()->AddPlugin(&first);
    peer->RegisterRPC("e", [](const RpcCallContext&) { FAIL(); });
    RawPeer stranger(network, peer);

    std::vector<Bytes> sent;
    const Bytes callOfIndexZero = Hex("41 E0 F0");
    for (const uint8_t id : {ID_RPC_CALL, ID_RPC_ANSWER, ID_REQUEST_ACCEPTED, ID_LINK_LOST, ID_SERVER_FULL}) {
        // The sender has no connection, yet uses ids that mean something between connected
        // systems. They must reach the application as plain messages marked as unconnected,
        // without running "e" or telling the plugin of a connection.
        stranger.SendDatagram(Bytes{13, id} + stranger.guid + kMarker + callOfIndexZero);
        sent.push_back(Bytes{id} + callOfIndexZero);
    }
    // Each would be content with an empty list; the comparison after it shows that all five
    // messages came.
    EXPECT_THAT(peer.received, testing::Each(testing::Pointee(testing::Field(&Packet::isUnconnected, true))));
    EXPECT_EQ(peer.TakeMessages(), sent);
    EXPECT_THAT(first.events, ElementsAre("attach"));
}

}  // namespace
}  // namespace vexil::net
