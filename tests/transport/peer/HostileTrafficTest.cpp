#include <gmock/gmock.h>

#include "tests/transport/support/MemoryMeter.h"
#include "tests/transport/support/RawPeer.h"

namespace vexil::net {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class HostileTraffic : public testing::Test {
protected:
    /// What a client sends in a session with a bit of everything.
    std::vector<Bytes> RecordSession() {
        std::vector<Bytes> recorded;
        TestPeer& client = network.AddPeer();
        network.link.tap = [&](Datagram& datagram) {
            if (datagram.from == client.Address()) recorded.push_back(datagram.bytes);
            return true;
        };
        client->PingHost("127.0.0.1", server.Address().port, true);
        client->AnnounceTo("127.0.0.1", server.Address().port, Bytes(20));
        EXPECT_TRUE(network.Connect(client, server));
        for (uint8_t kind = 0; kind < 8; ++kind, network.clock.Run(2)) {
            client->Send(Bytes(kind % 3 ? 9 : 1500, 200), {.reliability = ReliabilityKind{kind}, .channel = kind},
                         server.Address());
            client->CallRPC("Call", BytesOf(kind), server.Address(), {.timeStamp = kind});
        }
        client->Stop(100);
        network.link.tap = nullptr;
        server.received.clear();
        return recorded;
    }

    Bytes Mutate(Bytes bytes) {
        if (random() % 4 == 0) bytes.resize(1 + random() % (bytes.size() + 8));
        // The fields are at the front.
        for (int changes = random() % 4; changes > 0; --changes) {
            const uint8_t values[] = {0, 0xFF, uint8_t(random() % 34), uint8_t(random())};
            bytes[random() % std::min<size_t>(bytes.size(), 48)] = values[random() % 4];
        }
        if (random() % 16 == 0) std::ranges::generate(bytes, [this] { return uint8_t(random()); });
        return bytes;
    }

    void Bombard(const SystemAddress& from, const std::vector<Bytes>& session) {
        for (int i = 0; i < 300; ++i) {
            network.link.Send({from, server.Address(), Mutate(session[random() % session.size()])});
            if (i % 10 == 0) network.clock.Run(1);
        }
        network.clock.Run(2);
    }

    void ExpectAnHonestClientIsServed() {
        network.clock.Run(20'000);
        EXPECT_EQ(server->CountConnections(), 0);
        TestPeer& client = network.AddPeer();
        ASSERT_TRUE(network.Connect(client, server, {.password = server->GetConnectionPassword()}));
        client->Send(Bytes{200}, {}, server.Address());
        network.clock.Run(5);
        EXPECT_THAT(server.TakeIds(), ElementsAre(200));
    }

    MemoryMeter memory;
    std::mt19937 random{1};
    TestNetwork network;
    TestPeer& server = network.AddPeer(64);
};

TEST_F(HostileTraffic, MutatedDatagramsOfStrangersNeverReachTheApplicationAsConnected) {
    const std::vector<Bytes> session = RecordSession();
    server->SetConnectionPassword("sesame");
    server->RegisterRPC("Call", [](const RpcCallContext&) { FAIL(); });
    server.onPacket = [](const Packet& packet) {
        // The one thing that is said of a refused system is that it has gone.
        EXPECT_TRUE(packet.isUnconnected || ToBytes(packet.data) == Bytes{ID_DISCONNECT_NOTICE}) << int{packet.data[0]};
    };
    for (uint8_t host = 1; host <= 60; ++host) {
        RawPeer stranger(network, server, host);
        if (host % 3 > 0) stranger.Open();
        if (host % 3 > 1) stranger.Send(stranger.MakeRequest("guess"));
        Bombard(stranger.address, session);
    }
    network.clock.Run(11'000);
    server.onPacket = nullptr;
    EXPECT_LT(memory.peak, 16 << 20);
    ExpectAnHonestClientIsServed();
}

TEST_F(HostileTraffic, MutatedDatagramsOfConnectedSystemsDoNoHarm) {
    const std::vector<Bytes> session = RecordSession();
    int calls = 0;
    server->RegisterRPC("Call", [&calls](const RpcCallContext&) { ++calls; });
    server->SetSplitProgressInterval(1);
    for (uint8_t host = 1; host <= 60; ++host) {
        RawPeer attacker(network, server, host);
        attacker.Connect();
        for (int i = 0; i < 34; ++i)
            attacker.Send(Mutate(Bytes(std::array{1, 9, 17, 85, 89}[random() % 5], i == 19 ? 200 : i)));
        Bombard(attacker.address, session);
    }
    EXPECT_GT(calls, 0);
    EXPECT_LT(memory.peak, 64 << 20);
    ExpectAnHonestClientIsServed();
}

TEST_F(HostileTraffic, LocalNoticesCannotBeForged) {
    RawPeer forger(network, server);
    forger.Connect();
    for (const uint8_t id : {15, 16, 18, 20, 21, 22, 23, 24, 25, 26, 33, 73, 74, 120, 8, 200}) {
        forger.Send({id, 0, 0, 0, 0});
        if (id != 8) forger.Send(Hex("1B") + Bytes(8) + Bytes{id});
    }
    for (const uint8_t id : {14, 17, 19}) forger.Send(Hex("1B") + Bytes(8) + Bytes{id} + Bytes(68));
    forger.Send(forger.MakeConfirmation());
    EXPECT_THAT(server.TakeIds(), ElementsAre(200, ID_TIME_STAMP));
}

TEST_F(HostileTraffic, AServerThatHasAcceptedUsCannotRejectTheAttemptAfterwards) {
    TestPeer& client = network.AddPeer();
    ASSERT_TRUE(network.Connect(client, server));
    for (const uint8_t id : {18, 23, 200}) server->Send(Bytes(9, id), {}, client.Address());
    network.clock.Run(5);
    EXPECT_THAT(client.TakeIds(), ElementsAre(200));
}

TEST_F(HostileTraffic, ASystemCannotStayByIgnoringTheNoticeThatItIsClosed) {
    RawPeer squatter(network, server);
    squatter.Connect();
    server->SetTimeout(1000);
    server->CloseConnection(squatter.address, /*sendNotice=*/true);
    for (int i = 0; i < 11; ++i, network.clock.Run(100)) squatter.Send({ID_LINK_PROBE});
    EXPECT_THAT(server.TakeIds(), ElementsAre(ID_DISCONNECT_NOTICE));
    EXPECT_EQ(server->CountConnections(), 0);
}

TEST_F(HostileTraffic, ClaimingThatWeLiveAtAnotherClientsAddressDivertsNothing) {
    TestPeer& victim = network.AddPeer();
    ASSERT_TRUE(network.Connect(victim, server));
    RawPeer liar(network, server);
    liar.Open();
    liar.Send(liar.MakeRequest());
    liar.Send(liar.MakeConfirmation(victim.Address()));

    server->Send(Bytes{200}, {}, victim.Address());
    network.clock.Run(5);
    EXPECT_THAT(victim.TakeIds(), ElementsAre(200));
}

TEST_F(HostileTraffic, HandshakesThatAreNeverFinishedKeepNobodyOut) {
    network.link.faults.delay = 50;
    // From one address they may come as fast as they like.
    for (const auto& [addresses, interval] : {std::pair{250, 12}, {1, 1}}) {
        uint16_t count = 0;
        network.clock.AddTask(&count, [&] {
            if (GetTimeMS() % interval != 0) return;
            const RawPeer stranger(network, server, 1 + count % addresses, 1000 + count);
            network.link.Send({stranger.address, server.Address(), stranger.MakeOpenRequest(40)});
            ++count;
        });
        network.clock.Run(2000);
        for (int i = 0; i < 30; ++i) {
            TestPeer& client = network.AddPeer();
            // The server itself may be the one to call.
            EXPECT_TRUE(i % 2 ? network.Connect(client, server) : network.Connect(server, client)) << addresses << i;
        }
        network.clock.RemoveTask(&count);
    }
    EXPECT_THAT(server.received, IsEmpty());
}

TEST_F(HostileTraffic, AForgerWhoUsesAPlayersNameOrAddressFirstDoesNotKeepHimOut) {
    TestPeer& player = network.AddPeer();
    const Bytes guid = BigEndian(player.Guid().value, 8);
    const RawPeer stranger(network, server);
    const Bytes request = stranger.MakeOpenRequest();
    const Bytes namesake = ToBytes(ByteSpan(request).first(2)) + guid + ToBytes(ByteSpan(request).subspan(10));
    network.link.Send({stranger.address, server.Address(), namesake});
    network.link.Send({player.Address(), server.Address(), request});
    network.clock.Run(5);
    EXPECT_TRUE(network.Connect(player, server));
    EXPECT_EQ(server->CountConnections(), 1);
}

TEST_F(HostileTraffic, AStrangerBehindTheSameAddressDisconnectsNobody) {
    RawPeer player(network, server), stranger(network, server, 1, 1001);
    player.Connect();
    stranger.Open();
    stranger.Send({200});
    player.Send({201});
    EXPECT_THAT(server.TakeIds(), ElementsAre(201));
}

TEST_F(HostileTraffic, ASystemThatAcknowledgesNothingIsDropped) {
    RawPeer hoarder(network, server);
    hoarder.Connect();
    for (int i = 0; i < 1100; ++i, network.clock.Run(10)) {
        server->Send(Bytes(3000, 200), {}, hoarder.address);
        hoarder.Send({ID_LINK_PROBE});
    }
    EXPECT_THAT(server.TakeIds(), ElementsAre(ID_LINK_LOST));
    EXPECT_LT(memory.peak, 8 << 20);
}

TEST_F(HostileTraffic, FloodsThatNobodyReadsAreBounded) {
    RawPeer flooder(network, server);
    flooder.Connect();
    network.link.tap = [&](Datagram& datagram) { return datagram.from == flooder.address; };
    server.isReceiving = false;

    // Each repeated request asks for a reliable answer, which is never acknowledged.
    Bytes requests;
    for (int i = 0; i < 300; ++i) requests = requests + Hex("00 0008 04");
    for (int i = 0; i < 100; ++i) {
        flooder.SendFramed(requests);
        for (int n = 0; n < 200; ++n)
            network.link.Send({flooder.address, server.Address(), Hex("01") + Bytes(8) + kMarker});
    }
    network.clock.Run(1);
    EXPECT_LT(server->GetStatistics()->messagesInSendBuffer[0], 10'000u);
    EXPECT_LT(server->CountWaitingPackets(), 17'000u);
}

TEST_F(HostileTraffic, ASystemThatTalksWithoutFinishingItsHandshakeIsDropped) {
    RawPeer talker(network, server);
    talker.Open();
    talker.Send(talker.MakeRequest());
    Bytes chatter;
    for (int i = 0; i < 300; ++i) chatter = chatter + Hex("00 0008 C8");
    for (int i = 0; i < 200; ++i) talker.SendFramed(chatter);
    EXPECT_EQ(server->CountConnections(), 0);
    EXPECT_THAT(server.received, IsEmpty());
}

TEST_F(HostileTraffic, ASystemThatMakesTheServerKeepMostIsDroppedAndEverybodyElsePlaysOn) {
    constexpr ptrdiff_t kLimit = 4 << 20;
    server->SetMemoryLimit(kLimit);
    TestPeer& player = network.AddPeer();
    ASSERT_TRUE(network.Connect(player, server));

    struct Case {
        const char* name;
        std::function<Bytes(uint32_t)> make;
        bool isTaken;
    };
    const Case cases[] = {
        {"the first never comes",
         [](uint32_t i) { return Hex("60 0008") + LittleEndian(i + 9, 3) + LittleEndian(i + 9, 3) + Hex("00 C8"); },
         true},
        {"the rest never comes",
         [](uint32_t i) { return Hex("10 0008 FFFFFFFF") + BigEndian(i, 2) + Hex("00000000 C8"); }, true},
        {"the answers are not acknowledged", [](uint32_t) { return Hex("00 0008 CA"); }, true},
        {"the application takes nothing", [](uint32_t) { return Hex("00 0008 C8"); }, false}};
    server.onPacket = [&](const Packet& packet) {
        if (packet.data[0] == 0xCA) server->Send(Bytes{200}, {}, packet.systemAddress);
    };
    uint16_t port = 1000;
    for (const Case& c : cases) {
        std::vector<RawPeer> flooders;
        for (int i = 0; i < 8; ++i) flooders.emplace_back(network, server, 1, ++port).Connect();
        const ptrdiff_t before = memory.peak = memory.bytes;
        server.isReceiving = c.isTaken;
        for (uint32_t i = 0; i < 100; ++i) {
            Bytes messages;
            for (uint32_t n = 0; n < 100; ++n) messages = messages + c.make(100 * i + n);
            for (RawPeer& flooder : flooders) flooder.SendFramed(messages);
            server.received.clear();
        }
        EXPECT_GT(memory.peak - before, kLimit / 2) << c.name;
        EXPECT_LT(memory.peak - before, kLimit * 3 / 2) << c.name;

        server.isReceiving = true;
        for (const RawPeer& flooder : flooders) server->CloseConnection(flooder.address, /*sendNotice=*/false);
        player->Send(Bytes{201}, {}, server.Address());
        network.clock.Run(10);
        EXPECT_TRUE(server.Find(201)) << c.name;
        server.received.clear();
    }
}

TEST_F(HostileTraffic, ASystemThatLeavesAndComesBackCannotPileMessagesUp) {
    constexpr ptrdiff_t kLimit = 4 << 20;
    server->SetMemoryLimit(kLimit);
    TestPeer& player = network.AddPeer();
    ASSERT_TRUE(network.Connect(player, server));
    server.isReceiving = false;
    memory.peak = memory.bytes;
    const ptrdiff_t before = memory.bytes;
    Bytes messages;
    for (int i = 0; i < 300; ++i) messages = messages + Hex("00 0008 C8");
    for (uint16_t port = 1000; port < 1020; ++port) {
        RawPeer flooder(network, server, 1, port);
        flooder.Connect();
        for (int i = 0; i < 40; ++i) flooder.SendFramed(messages);
        flooder.Send({ID_DISCONNECT_NOTICE});
    }
    EXPECT_LT(memory.peak - before, kLimit * 3 / 2);
    server.isReceiving = true;
    player->Send(Bytes{201}, {}, server.Address());
    network.clock.Run(10);
    EXPECT_TRUE(server.Find(201));
}

/// A busy server, which sends a level to whoever joins, must be no weapon against the one whose address somebody
/// forges.
TEST_F(HostileTraffic, ARequestInAnothersNameBringsHimLittle) {
    const auto request = [&](RawPeer& forger) {
        forger.SendDatagram(forger.MakeOpenRequest(26));
        forger.Send(forger.MakeRequest());
    };
    const auto join = [&](RawPeer& forger) {
        request(forger);
        forger.Send(Hex("11 F5FFFFFE 03E8 00"));
    };
    // A forger that is connected itself knows our clock.
    const auto acknowledge = [&](RawPeer& forger) {
        const Bytes now = Bytes(4) + BigEndian(GetTimeUS(), 4), all = Hex("0001 00 000000 FFFFFF");
        forger.SendDatagram(Hex("C0") + now + all);
    };
    const auto complain = [&](RawPeer& forger) { forger.SendDatagram(Hex("A0 0001 00 000000 FFFFFF")); };
    const auto talk = [&](RawPeer& forger) { forger.Send({200}); };
    const auto ping = [](RawPeer& forger) { forger.SendDatagram(Hex("01") + Bytes(8) + kMarker); };
    const auto pingForMore = [&](RawPeer& forger) {
        server->SetUnconnectedPingReply(Bytes(1400));
        ping(forger);
    };
    const auto nothing = [](RawPeer&) {};
    using Act = std::function<void(RawPeer&)>;

    server.onPacket = [&](const Packet& packet) {
        if (packet.data[0] == ID_INCOMING_LINK) server->Send(Bytes(1 << 20, 200), {}, packet.systemAddress);
    };
    server->SetUnconnectedPingReply(Bytes(399));
    network.clock.AddTask(&server, [&] {
        if (GetTimeMS() % 50 == 0) server->Send(Bytes(1000, 201), {}, UNASSIGNED_SYSTEM_ADDRESS, /*broadcast=*/true);
    });
    uint8_t host = 0;
    for (const auto& [name, begin, goOn] : {std::tuple<const char*, Act, Act>{"ping", ping, ping},
                                            {"ping for more", pingForMore, nothing},
                                            {"request", request, nothing},
                                            {"join", join, nothing},
                                            {"acknowledge", join, acknowledge},
                                            {"complain", join, complain},
                                            {"talk", join, talk}}) {
        RawPeer forger(network, server, ++host);
        size_t spent = 0, brought = 0;
        network.link.tap = [&](const Datagram& datagram) {
            if (datagram.from == forger.address) spent += datagram.bytes.size();
            if (datagram.to == forger.address) brought += datagram.bytes.size();
            return true;
        };
        begin(forger);
        for (int i = 0; i < 240; ++i, network.clock.Run(47)) goOn(forger);
        EXPECT_LE(brought, 20 * spent) << name;
    }
    network.clock.RemoveTask(&server);
}

}  // namespace
}  // namespace vexil::net
