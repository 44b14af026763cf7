/*
 * Plays the engine against the servers that stand around a game: a proxy that relays, a
 * facilitator that introduces two peers for NAT punching, and a connection tester. Each of these
 * is a `Remote` whose address goes into the manager's settings; a double answers for it, or the
 * test sends raw messages in its name. `Run` passes time in frames, while `network.clock.Run`
 * passes it without one, so that packets pile up for the next frame. Results are read from the
 * scripts' journal, from the messages that a remote has got and from the engine's log.
 */
#include "tests/engine/network/session/NetworkFixture.h"
#include "tests/engine/network/support/ServerDoubles.h"
#include "tests/transport/support/FacilitatorDouble.h"

namespace vexil {
namespace {

using ID = NetworkViewID;
using enum ConnectionTesterStatus;

class Proxy : public NetworkFixture {
protected:
    // The settings alone connect nothing. A server gets its connection to the proxy in
    // `HostBehindProxy`, a client gets it through `ConnectToServer`.
    Proxy() {
        proxy.peer.onPacket = std::bind_front(&ProxyDouble::OnPacket, &relay);
        manager.GetSettings().proxyEnabled = true;
        manager.GetSettings().proxy.address = proxy.address;
    }

    // The proxy's `partner` is set as well, so that a test can send frames to the engine in the
    // proxy's name, past the double.
    void HostBehindProxy() {
        proxy.partner = address = StartServer();
        ConnectTo(manager.GetPeer(), proxy.address);
        Run();
    }

    // The request to join names the server's address, since the proxy has to know whom it is for.
    // It goes to the proxy itself, so `isBehindProxy` is set only after it; from then on what the
    // client sends asks to be forwarded. The first of the two zero bits says that no password
    // follows.
    Remote& AddRelayedClient() {
        Remote& client = AddStranger(proxy.address);
        client.Send(Fields().Byte(132).Int(1).Address(address).Bits("00").Int(1));
        client.isBehindProxy = true;
        Run();
        return client;
    }

    // `relay` is built from `proxy`, so `proxy` has to be declared first.
    Remote& proxy = AddRemote("127.0.0.5");
    ProxyDouble relay{*proxy.operator->()};
};

TEST_F(Proxy, AServerPlaysWithRelayedAndDirectClientsAlike) {
    HostBehindProxy();
    // A server with a relay port reports -2 to its scripts, one whose proxy gives it port 0
    // reports -1, as the next test shows.
    EXPECT_EQ(manager.GetRelayPort(), 4000);
    EXPECT_EQ(TakeJournal(), Lines{"OnServerInitialized -2"});

    Remote& direct = AddClient();
    // Said before the relayed client joins. Mode 6 keeps the call for latecomers, so it is the
    // first "Say" in that client's list below.
    direct.CallRPC("Say", CallTo(kBoard, 6).Text("early"));
    Remote& relayed = AddRelayedClient();
    // Player 2 gets two batches of 50. The direct client took batches 1 and 2, so these are 3 and
    // 4, which hold the IDs 150 to 249. That is why view 150 below is the relayed client's.
    EXPECT_EQ(relayed.TakeMessages(),
              Lines{Fields().Byte(129).Int(1).Int(0).Int(2).Int(50).Int(2).Int(3).Int(4).ToText()});

    const NetworkView& directs = AddView(ID::Allocated(50));
    const NetworkView& relayeds = AddView(ID::Allocated(150));
    SetX(directs, 1);
    relayed.Send(Fields().Stamp().Append(FullState(ID::Allocated(150), 2)));
    relayed.CallRPC("Say", CallTo(kBoard, 2).Text("to all"), 1);
    relayed.CallRPC(kRequestViewIDBatchRPC, {});
    Run();
    // Mode 3 with a set bit and a 2 is meant for player 2 alone. The server has to pass it on
    // through the proxy.
    direct.CallRPC("Say", CallTo(kBoard, 3).Bits("1").Int(2).Text("to you"));
    Run();
    EXPECT_EQ(GetX(relayeds), 2);
    // One message only: the state of the direct client's view. The state that the relayed client
    // sent for its own view 150 does not come back to it.
    EXPECT_THAT(relayed.TakeMessages(),
                testing::ElementsAre(testing::StartsWith(FullState(ID::Allocated(50), 1).ToText())));
    // These are "early", the batch that it requested, and "to you". Its own "to all" is not
    // echoed, and is the one call that the direct client gets.
    EXPECT_EQ(relayed.TakeCallNames(), (Lines{"Say", kReceiveViewIDBatchRPC, "Say"}));
    EXPECT_EQ(direct.TakeCallNames(), Lines{"Say"});

    relayed->Stop(100);
    AddRelayedClient();
    // When the proxy goes, player 3 goes with it, because he was reached through it. The direct
    // client has a connection of his own and stays, which leaves a count of 1.
    proxy->Stop(100);
    Run();
    EXPECT_EQ(TakeJournal(), (Lines{"1 says early", "OnPlayerConnected 2", "2 says to all", "OnPlayerDisconnected 2",
                                    "OnPlayerConnected 3", "OnPlayerDisconnected 3"}));
    EXPECT_EQ(manager.GetPlayerCount(), 1);
}

TEST_F(Proxy, OnlyTheProxySpeaksAndOnlyForItsOwnClients) {
    relay.relayPort = 0;
    HostBehindProxy();
    EXPECT_EQ(TakeJournal(), Lines{"OnServerInitialized -1"});
    Remote& direct = AddClient();
    const SystemAddress relayed = AddRelayedClient().address;
    // The frame in which a proxy hands over a client's packet: 135, the client's address, then the
    // packet. Here that is a bare 19, which ends the client's connection.
    const auto leave = [](const SystemAddress& client) { return Fields().Byte(135).Address(client).Byte(19); };
    TakeJournal();

    // One is a player and one has not joined, but both are on another host than the proxy. Neither
    // may end a player's session or announce a relay port.
    for (Remote* forger : {&direct, &AddStranger(address)}) {
        forger->Send(leave(relayed));
        forger->Send(Fields().Byte(136).Int(1).Short(9));
    }
    // These come from the proxy itself, yet must do nothing: a farewell for a client that is not
    // behind it, one for an unknown address, a frame without a packet, a time stamp that is cut
    // off, and a request to join from an empty address.
    for (const Fields& frame :
         {leave(direct.address), leave({1, 1}), Fields().Byte(135).Address(relayed),
          Fields().Byte(135).Address(relayed).Byte(27), Fields().Byte(135).Address({}).Byte(131)}) {
        proxy.Send(frame);
    }
    Run();
    EXPECT_EQ(TakeJournal(), Lines{});
    EXPECT_EQ(manager.GetSettings().proxy.address, proxy.address);

    // Nor does a player on the proxy's own host speak for it.
    Remote& neighbour = AddStranger(address, "127.0.0.5");
    // By joining, it becomes player 3. A player's frames are not taken for the proxy's, even from
    // the proxy's host, so player 2 is still there afterwards.
    neighbour.Send(Fields().Byte(131).Int(1));
    neighbour.Send(leave(relayed));
    Run();
    EXPECT_EQ(TakeJournal(), Lines{"OnPlayerConnected 3"});

    // Its relay port is another than the one that it was reached at.
    Remote& relayPort = AddStranger(address, "127.0.0.5");
    // This one has not asked to join, and it comes from the proxy's host. Its frame counts, and
    // its address replaces the proxy's in the settings.
    relayPort.Send(leave(relayed));
    Run();
    EXPECT_EQ(TakeJournal(), Lines{"OnPlayerDisconnected 2"});
    EXPECT_EQ(manager.GetSettings().proxy.address, relayPort.address);
}

TEST_F(Proxy, AClientJoinsAndPlaysThroughIt) {
    Remote& server = AddRemote();
    server.partner = proxy.address;
    server->Connect("127.0.0.5", proxy.address.port);
    Run();
    // With 136 a server asks the proxy to relay for it. It has to be connected first, hence the
    // `Run` before.
    server.Send(Fields().Byte(136).Int(1));
    address = StartPeer();
    // Set only now, when the server is already connected, so that the engine alone has to know it.
    proxy->SetConnectionPassword("gate");
    manager.GetSettings().proxyPassword = "gate";
    EXPECT_EQ(manager.ConnectToServer("127.0.0.1", server.address.port, "pw"), 0);
    Run();
    // A set bit, the length 2 and "pw" carry the server's password. The proxy's own password
    // "gate" serves for the connection to the proxy and is not in the request.
    const Fields request =
        Fields().Byte(132).Int(1).Address(server.address).Bits("1").Int(2).Raw(net::BytesOf("pw")).Bits("0").Int(1);
    EXPECT_EQ(proxy.TakeMessages().back(), request.ToText());

    // Towards a client, the frame is 134 and the client's address, followed by the packet that the
    // client is to see.
    const auto toClient = [&] { return Fields().Byte(134).Address(address); };
    // Player 3 gets batch 2 of size 50, that is the IDs 100 to 149. View 100 is therefore the
    // engine's to send, while scene view 2 takes its state from the server.
    server.Send(toClient().Byte(129).Int(1).Int(0).Int(3).Int(50).Int(1).Int(2));
    Run();
    server.TakeMessages();
    const NetworkView& servers = AddView(ID::Scene(2));
    AddView(ID::Allocated(100));
    server.Send(toClient().Stamp().Append(FullState(ID::Scene(2), 5)));
    server->CallRPCStreamEx("Say", &CallTo(kBoard, 1).Text("hello").stream, proxy.address, {}, {134, address});
    Run();
    EXPECT_EQ(GetX(servers), 5);
    // What the engine sends arrives wrapped in 135 and the engine's address, with the 27 of a time
    // stamp first and the state of its view 100 further on.
    EXPECT_THAT(server.TakeMessages(), testing::ElementsAre(testing::AllOf(
                                           testing::StartsWith(Fields().Byte(135).Address(address).Byte(27).ToText()),
                                           testing::HasSubstr(FullState(ID::Allocated(100), 0).ToText()))));

    // To a client behind a proxy, the end of the proxy's connection is the end of the server's.
    proxy->CloseConnection(address, true);
    Run();
    EXPECT_EQ(TakeJournal(), (Lines{"OnConnectedToServer", "0 says hello", "OnDisconnectedFromServer 19"}));
    EXPECT_FALSE(manager.IsClient());

    // The next server is not told the password of this one.
    proxy.TakeMessages();
    manager.ConnectToServer("127.0.0.1", server.address.port);
    Run(2000);
    EXPECT_EQ(proxy.TakeMessages(),
              Lines{Fields().Byte(132).Int(1).Address(server.address).Bits("00").Int(1).ToText()});
}

using DefaultHosts = NetworkFixture;

TEST_F(DefaultHosts, LeadNowhere) {
    StartPeer();
    network.clock.Run(10);
    // Any datagram at all is a failure. The tap also returns false, which drops it.
    network.link.tap = [](net::Datagram& datagram) { return ADD_FAILURE() << datagram.to.ToString(), false; };
    manager.GetSettings().proxyEnabled = true;
    EXPECT_EQ(manager.ConnectToServer("127.0.0.1", 1), -2);
    // Without a host, the address stays 0 and only the port is filled in. Once a host is set, the
    // same port goes with it.
    EXPECT_EQ(manager.ResolveFacilitatorAddress(true), (SystemAddress{0, 50005}));
    Run();
    EXPECT_TRUE(engine.log.Contains("Failed to connect to proxy server at 0.0.0.0:10746"));
    EXPECT_TRUE(engine.log.Contains("Cannot resolve facilitator address"));

    manager.GetSettings().facilitator.host = "127.0.0.9";
    EXPECT_EQ(manager.ResolveFacilitatorAddress(true).ToString(), "127.0.0.9:50005");
}

class Nat : public NetworkFixture {
protected:
    Nat() {
        manager.GetSettings().facilitator.address = facilitator.address;
        manager.SetNatEnabled(true);
        other->AddPlugin(&othersClient);
        othersClient.SetFacilitator(facilitator.address);
    }

    void ConnectToFacilitator() {
        ConnectTo(manager.GetPeer(), facilitator.address);
        Run(2000);
    }

    // The order of these members matters: the double and the other peer are both built from
    // `facilitator`.
    Remote& facilitator = AddRemote();
    net::FacilitatorDouble introducer{facilitator.peer};
    Remote& other = AddStranger(facilitator.address);
    net::NatPunchthroughClient othersClient;
};

TEST_F(Nat, AClientPunchesThroughAndAsksToJoin) {
    StartPeer();
    other->SetConnectionPassword("pw");
    // The target is set before the facilitator is connected, since that connection is what sets
    // the introduction going. The other peer demands "pw", so a request to join proves that the
    // password was handed on.
    manager.SetNatTarget(other.peer.Guid(), "pw");
    ConnectToFacilitator();
    EXPECT_EQ(other.TakeMessages(), Lines{Fields().Byte(131).Int(1).ToText()});
}

TEST_F(Nat, AClientHearsWhyItCouldNot) {
    address = StartPeer();
    manager.SetNatTarget({12345}, "");
    ConnectToFacilitator();
    EXPECT_TRUE(engine.log.Contains("NAT target 12345 not connected"));
    facilitator.partner = address;
    // The target's GUID 12345 goes as two words, 0 and 12345. The 69 in the journal came from the
    // double itself, which does not know this target.
    for (const int refusal : {70, 71, 72}) facilitator.Send(Fields().Byte(refusal).Int(0).Int(12345).Short(0));
    Run();

    // News of a host that the player has turned away from is no failure.
    manager.SetNatTarget(other.peer.Guid(), "");
    facilitator.Send(Fields().Byte(70).Int(0).Int(12345).Short(0));
    Run();

    manager.GetPeer().CloseConnection(facilitator.address, true);
    Run();
    // Only traffic with the facilitator gets through. The introduction still works, but the two
    // peers cannot reach each other, which gives the 73.
    network.link.tap = [&](net::Datagram& datagram) {
        return datagram.to == facilitator.address || datagram.from == facilitator.address;
    };
    ConnectToFacilitator();
    Run(3000);
    EXPECT_EQ(TakeJournal(), (Lines{"OnFailedToConnect 69", "OnFailedToConnect 70", "OnFailedToConnect 71",
                                    "OnFailedToConnect 72", "OnFailedToConnect 73"}));
}

TEST_F(Nat, APlayerHearsNothingOfAHostThatHeGaveUp) {
    // Two hopes are given up by joining a server: the pong, and later the target that the
    // facilitator does not find. Seven seconds outlast the wait for the pong, and scripts hear of
    // neither.
    manager.AwaitNatPong({other.address});
    JoinServer();
    manager.SetNatTarget({12345}, "");
    ConnectToFacilitator();
    facilitator.partner = address;
    facilitator.Send(Fields().Byte(70).Int(0).Int(12345).Short(0));
    Run(7000);
    EXPECT_TRUE(engine.log.Contains("NAT target 12345 does not respond"));
    EXPECT_EQ(TakeJournal(), Lines{});
}

TEST_F(Nat, APlayerWhoIsLetInElsewhereBeforeTheWayIsOpenStaysThere) {
    Remote& server = AddRemote();
    server.partner = StartPeer();
    manager.ConnectToServer("127.0.0.1", server.address.port);
    Run();
    manager.SetNatEnabled(true);
    manager.SetNatTarget(other.peer.Guid(), "");
    ConnectTo(manager.GetPeer(), facilitator.address);
    // No frame runs here, so the facilitator's acceptance and the server's answer wait for the
    // same one. Being let in has to win over the punching, which would otherwise lead to `other`.
    network.clock.Run(20);
    server.Send(Fields().Byte(129).Int(1).Int(0).Int(3).Int(50).Int(1).Int(2));
    Run(2000);
    EXPECT_TRUE(manager.IsClient());
    EXPECT_TRUE(server->IsConnected(server.partner));
}

TEST_F(Nat, APlayerWhoTurnsToAServerThatAnswersAtOnceDoesNotAskTheFacilitatorToJoin) {
    Remote& server = AddRemote();
    StartPeer();
    ConnectTo(manager.GetPeer(), facilitator.address);
    // NAT is enabled and a connection to the facilitator is new as well. The request to join must
    // go to the address given here, not to whichever connection comes up.
    manager.ConnectToServer("127.0.0.1", server.address.port);
    Run();
    EXPECT_EQ(facilitator.TakeMessages(), Lines{});
    EXPECT_EQ(server.TakeMessages(), Lines{Fields().Byte(131).Int(1).ToText()});
}

TEST_F(Nat, AServerCanBePunchedToAndKeepsItsFacilitator) {
    Host();
    ConnectToFacilitator();
    othersClient.OpenNAT(manager.GetPeer().GetGUIDFromAddress(), facilitator.address);
    Run(2000);
    EXPECT_TRUE(other.peer.Find(net::ID_NAT_PUNCHTHROUGH_SUCCESS));

    // A server that loses its facilitator connects to it again by itself, within the two seconds
    // given here.
    facilitator->CloseConnection(address, true);
    Run(2000);
    EXPECT_TRUE(facilitator->IsConnected(address));

    Remote& next = AddRemote();
    manager.ChangeFacilitator(next.address);
    Run();
    EXPECT_TRUE(next->IsConnected(address));
    EXPECT_FALSE(facilitator->IsConnected(address));
    EXPECT_FALSE(engine.log.Contains("not in the connected player list"));

    // Without a connection, there is none to take along.
    manager.GetPeer().Stop();
    StartPeer();
    Remote& last = AddRemote();
    manager.ChangeFacilitator(last.address);
    Run();
    EXPECT_EQ(last->CountConnections(), 0);
    EXPECT_EQ(manager.ResolveFacilitatorAddress(false), last.address);
}

TEST_F(Nat, OnlyAPongThatWasAskedForIsFollowedAndOnlyForFiveSeconds) {
    StartPeer();
    // Goes on to a whole second: at 12,340 ms it runs 660 ms, to 13,000. The limits of 5990 and
    // 6010 ms below depend on such a start.
    network.clock.Run(1000 - net::GetTimeMS() % 1000);
    Remote& server = AddRemote();
    manager.AwaitNatPong({server.address});
    // A pong from a host that nobody waits for is logged, but does not end the wait for `server`
    // and is not followed by a request to join.
    manager.GetPeer().PingHost("127.0.0.1", other.address.port, false);
    Run(5990);
    EXPECT_TRUE(engine.log.Contains("Received pong from"));
    EXPECT_EQ(other.TakeMessages(), Lines{});
    EXPECT_EQ(TakeJournal(), Lines{});
    Run(20);
    EXPECT_EQ(TakeJournal(), Lines{"OnFailedToConnect -5"});

    manager.AwaitNatPong({server.address});
    manager.GetPeer().PingHost("127.0.0.1", server.address.port, false);
    Run(7000);
    EXPECT_EQ(server.TakeMessages(), Lines{Fields().Byte(131).Int(1).ToText()});
    EXPECT_EQ(TakeJournal(), Lines{});
    EXPECT_FALSE(manager.GetNatEnabled()) << "it was reached without";
}

class Tester : public NetworkFixture {
protected:
    using Phase = ConnectionTester::Phase;

    // The engine hosts, because the test for a public address is made from its own host.
    Tester() {
        server.peer.onPacket = std::bind_front(&TesterDouble::OnPacket, &judge);
        manager.GetSettings().connectionTester.address = server.address;
        Host();
    }

    ConnectionTesterStatus Test(Phase phase, int milliseconds = 1000) {
        auto tester = std::make_unique<ConnectionTester>(phase, server.address);
        // The system may give it the port of a former one, which the server still knows: so each has its own host. Only
        // a public address must be the game's.
        const int host = phase == Phase::kNatType ? ++testCount + 1 : 1;
        tester->GetPeer().Start(2, {.host = Format("127.0.0.%d", host)});
        ConnectTo(tester->GetPeer(), server.address);
        manager.SetConnectionTester(std::move(tester));
        EXPECT_EQ(manager.GetConnectionTesterStatus(), kUndetermined);
        Run(milliseconds);
        return manager.GetConnectionTesterStatus();
    }

    int testCount = 0;
    Remote& server = AddRemote();
    TesterDouble judge{*server.operator->()};
};

TEST_F(Tester, GivesAStatusForEachAnswer) {
    // Pairs of the type that the server answers with and the status that follows. Types 0 and 5
    // are outside 1 to 4, give the error -2, and account for the two log entries.
    for (const auto& [type, status] : {std::pair{1, 7}, {2, 8}, {3, 5}, {4, 6}, {0, -2}, {5, -2}}) {
        judge.natType = static_cast<uint8_t>(type);
        EXPECT_EQ(static_cast<int>(Test(Phase::kNatType)), status) << type;
    }
    EXPECT_EQ(engine.log.Count("returned invalid NAT type"), 2);

    EXPECT_EQ(static_cast<int>(Test(Phase::kPublicAddress)), 2);
    judge.connectsBack = false;
    EXPECT_EQ(static_cast<int>(Test(Phase::kPublicAddress)), 3);

    server->SetIncomingConnectionLimit(0);
    EXPECT_EQ(Test(Phase::kNatType), kError);
    server->Stop(100);
    // The server is gone, so the attempts to connect first have to run out. That takes longer than
    // the usual second.
    EXPECT_EQ(Test(Phase::kNatType, 8000), kError);
    EXPECT_FALSE(engine.log.Contains("not in the connected player list"));
}

TEST_F(Tester, TimesOutForGoodAfterTenSeconds) {
    // The server accepts the connection but never answers, so nothing but the time limit can end
    // the test.
    server.peer.onPacket = nullptr;
    network.clock.Run(1000 - net::GetTimeMS() % 1000);
    // Started on a whole second, the test is still open after 10,990 ms and has failed 200 ms
    // later. It is logged once, though frames go on after it.
    EXPECT_EQ(Test(Phase::kNatType, 10'990), kUndetermined);
    Run();
    EXPECT_EQ(manager.GetConnectionTesterStatus(), kError);
    EXPECT_EQ(engine.log.Count("Timeout during connection test"), 1);
}

}  // namespace
}  // namespace vexil
