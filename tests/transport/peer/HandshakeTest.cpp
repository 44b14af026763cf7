/*
 * Checks how a connection comes about: the bytes exchanged, who is let in or refused, and what
 * each application hears. An open request gets a reply, a connection request inside the new link
 * gets an acceptance, and a confirmation ends the exchange. The server's application hears of the
 * newcomer only at that last step. Some tests speak for one side with a RawPeer, which can send
 * bytes in a wrong order or stop halfway; others let two full peers meet while a tap drops, keeps
 * or replays datagrams.
 */
#include <gmock/gmock.h>

#include "tests/transport/support/RawPeer.h"

namespace vexil::net {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The server has two places and, unlike in the tests of standing connections, nobody is connected
// at the start. `raw` is built from the two members before it, so it must come after them.
class Handshake : public testing::Test {
protected:
    Bytes ServerGuid() const { return BigEndian(server.Guid().value, 8); }

    /// What a client's application hears of its attempt in the first 100 ms.
    std::vector<int> Attempt(TestPeer& client, const ConnectOptions& options = {}) {
        // True means only that the attempt has begun. Its outcome arrives later as a message,
        // which is what Attempt returns.
        EXPECT_TRUE(client->Connect("127.0.0.1", server.Address().port, options));
        network.clock.Run(100);
        return client.TakeIds();
    }

    TestNetwork network;
    TestPeer& server = network.AddPeer(2);
    RawPeer raw{network, server};
};

TEST_F(Handshake, ARequesterWrittenFromTheByteLayoutsConnects) {
    server->SetConnectionPassword("sesame");
    // The last six bytes are the requester's address as the server sees it: each byte of the IP
    // inverted, so that 10 becomes F5 and 1 becomes FE, then port 1000 as 03E8.
    Bytes reply = Hex("0A") + kMarker + ServerGuid() + Hex("F5FFFFFE 03E8");
    // The reply is padded to the size of the request, so a reply that arrives proves that this
    // size passes in both directions.
    reply.resize(1200);
    raw.SendDatagram(raw.MakeOpenRequest(1200));
    // A requester whose reply was lost asks again, and must get the same answer instead of a
    // refusal.
    raw.SendDatagram(raw.MakeOpenRequest(1200));
    EXPECT_THAT(raw.TakeDatagrams(), ElementsAre(reply, reply));
    // The MTU counts the 20 bytes of the IP header and the 8 of UDP: 1200 + 28.
    EXPECT_EQ(server->GetMTU(raw.address), 1228u);

    raw.Send(raw.MakeRequest("sesame"));
    Bytes acceptance = Hex("0E F5FFFFFE 03E8 0000");
    for (size_t i = 0; i < 10; ++i) acceptance = acceptance + AddressBytes(server->GetInternalAddress({}, i));
    // One byte of id, six of address, two more and ten addresses of six bytes make 69.
    ASSERT_EQ(acceptance.size(), 69u);
    EXPECT_THAT(raw.TakeMessages(), ElementsAre(acceptance));
    // After the acceptance the connection is still pending. The application hears of it when the
    // confirmation comes.
    EXPECT_TRUE(server->IsConnectionPending(raw.address));

    // The confirmation tells the server under which address it was reached, and the server takes
    // this as its external address. The lowest byte comes first, so 0x04030201 reads 1.2.3.4.
    raw.Send(raw.MakeConfirmation({0x04030201, 5}));
    ASSERT_EQ(server.received.size(), 1u);
    EXPECT_EQ(server.received[0]->systemAddress, raw.address);
    EXPECT_EQ(BigEndian(server.received[0]->guid.value, 8), raw.guid);
    EXPECT_THAT(server.TakeIds(), ElementsAre(ID_INCOMING_LINK));
    EXPECT_EQ(server->GetExternalAddress(raw.address).ToString(), "1.2.3.4:5");
    EXPECT_EQ(server->GetExternalAddress().ToString(), "1.2.3.4:5");
    EXPECT_EQ(server->GetInternalAddress(raw.address, 0), raw.address);
}

TEST_F(Handshake, AResponderWrittenFromTheByteLayoutsIsConnectedTo) {
    // The fixture's server plays the requester here, so ServerGuid() is the guid of the connecting
    // side.
    TestPeer& client = server;
    client->Connect("10.0.0.1", 1000, {.password = "pw", .timeout = 777});
    network.clock.Run(2);
    Bytes request = Hex("09 0B") + ServerGuid() + kMarker + AddressBytes(raw.address);
    request.resize(1464);
    EXPECT_THAT(raw.TakeDatagrams(), ElementsAre(request));

    // Id, marker, guid and address take 1 + 16 + 8 + 6 = 31 bytes, and the padding fills the reply
    // up to the 1464 of the request.
    raw.SendDatagram(Hex("0A") + kMarker + raw.guid + AddressBytes(client.Address()) + Bytes(1464 - 31));
    EXPECT_THAT(raw.TakeMessages(), ElementsAre(Hex("04") + kMarker + ServerGuid() + Hex("70 77")));

    // 1 + 6 + 62 makes the same 69 bytes as the acceptance that a server sends.
    raw.Send(Hex("0E") + AddressBytes(client.Address()) + Bytes(62));
    const std::vector<Bytes> confirmation = raw.TakeMessages();
    ASSERT_THAT(confirmation, ElementsAre(testing::SizeIs(67)));
    // Only the id and the address of the other side are compared byte by byte. For the rest the
    // length has to do.
    EXPECT_EQ(ToBytes(ByteSpan(confirmation[0]).first(7)), Hex("11") + AddressBytes(raw.address));
    EXPECT_THAT(client.TakeIds(), ElementsAre(ID_REQUEST_ACCEPTED));
    EXPECT_EQ(client->GetTimeout(raw.address), 777u);
    EXPECT_EQ(client->GetMTU(raw.address), 1492u);
}

TEST_F(Handshake, ASilentTargetGetsEverSmallerRequests) {
    // An attempt count of 12 gives four requests of each size and one more of the smallest, 13 in
    // all. A count of 1 moves to the next size at once and ends after two.
    const std::pair<uint32_t, std::vector<size_t>> cases[] = {
        {12, {1464, 1464, 1464, 1464, 1172, 1172, 1172, 1172, 548, 548, 548, 548, 548}}, {1, {1464, 1172}}};
    for (const auto& [attemptCount, expected] : cases) {
        ASSERT_TRUE(server->Connect("10.0.0.1", 1000, {.attemptCount = attemptCount}));
        // A second attempt at a target that is still being tried is refused.
        EXPECT_FALSE(server->Connect("10.0.0.1", 1000));
        // Requests go out every 500 ms, and the last gets its 500 ms too. With 13 of them, nothing
        // is reported for 6500 ms and the failure comes within the next 100.
        network.clock.Run(expected.size() * 500);
        EXPECT_THAT(server.received, IsEmpty());
        network.clock.Run(100);
        EXPECT_THAT(server.TakeIds(), ElementsAre(ID_CONNECT_FAILED));

        std::vector<size_t> sizes;
        for (const Bytes& request : raw.TakeDatagrams()) sizes.push_back(request.size());
        EXPECT_EQ(sizes, expected);
    }

    server->Connect("10.0.0.1", 1000);
    // Cancelled before the clock has run, the attempt sends not a single datagram.
    server->CancelConnectionAttempt(raw.address);
    network.clock.Run(10);
    EXPECT_THAT(raw.TakeDatagrams(), IsEmpty());
}

TEST_F(Handshake, TheMTUIsTheLargestThatGetsThroughBothWays) {
    // First only the server's datagrams are held to 1300 bytes, then those of both sides. In the
    // first case the large request arrives but its equally large reply does not, so the server
    // must also settle for less than it received.
    for (const TestPeer* narrowSide : {&server, static_cast<TestPeer*>(nullptr)}) {
        TestPeer& client = network.AddPeer();
        network.link.tap = [&](Datagram& datagram) {
            const bool isNarrow = !narrowSide || datagram.from == narrowSide->Address();
            return !isNarrow || datagram.bytes.size() <= 1300;
        };
        ASSERT_TRUE(network.Connect(client, server));
        // 1464 bytes do not pass and the next size does: 1172 + 28 = 1200.
        EXPECT_EQ(client->GetMTU(server.Address()), 1200u);
        EXPECT_EQ(server->GetMTU(client.Address()), 1200u);
    }
}

TEST_F(Handshake, EachRejectionHasItsBytes) {
    // The 10 stands where other requests carry 0B, and the answer names the 0B that the server
    // expects. No place is taken.
    raw.SendDatagram(raw.MakeOpenRequest(548, 10));
    EXPECT_THAT(raw.TakeDatagrams(), ElementsAre(Hex("18 0B") + kMarker + ServerGuid()));
    EXPECT_EQ(server->CountConnections(), 0);

    // These refusals return the requester's guid, while the other two answers checked here carry
    // the server's.
    const auto expectAnswer = [](RawPeer requester, MessageID id) {
        requester.SendDatagram(requester.MakeOpenRequest());
        EXPECT_THAT(requester.TakeDatagrams(), ElementsAre(Bytes{id} + kMarker + requester.guid));
    };
    server->SetConnectionRateLimit(true);
    raw.Connect();
    // Another port on the same host counts as the same requester for the rate limit. After 100 ms
    // that host may connect again.
    expectAnswer({network, server, 1, 1001}, ID_RECONNECT_TOO_SOON);

    network.clock.Run(100);
    RawPeer(network, server, 1, 1002).Connect();
    // The two connections above fill both places. This request comes from another host, so the
    // rate limit does not answer first.
    expectAnswer({network, server, 3}, ID_SERVER_FULL);

    server->BanAddress("10.0.*");
    raw.Send({200});
    // This is itself a notice of a ban. One answer comes back for the two datagrams; if such
    // notices were answered in turn, two peers that ban each other would never stop.
    raw.SendDatagram(Hex("16") + kMarker + raw.guid);
    EXPECT_THAT(raw.TakeDatagrams(), ElementsAre(Hex("16") + kMarker + ServerGuid()));
    EXPECT_THAT(server.received, IsEmpty());
}

TEST_F(Handshake, TheRequestersApplicationLearnsWhyItWasRefused) {
    server->SetConnectionPassword("sesame");
    TestPeer& client = network.AddPeer();
    // The right password with one character added must fail, so comparing just its length or less
    // is not enough.
    EXPECT_THAT(Attempt(client, {.password = "sesame!"}), ElementsAre(ID_WRONG_PASSWORD));
    // An unfinished handshake ends after ten seconds. Once refused, the attempt must not be
    // reported a second time as failed.
    network.clock.Run(11'000);
    EXPECT_THAT(client.received, IsEmpty());
    server->BanAddress("127.*", 1000);
    EXPECT_THAT(Attempt(client), ElementsAre(ID_ADDRESS_BANNED));
    // The ban lasted 1000 ms and has run out. The next refusal has another reason, which shows it.
    network.clock.Run(1000);
    server->SetIncomingConnectionLimit(0);
    EXPECT_THAT(Attempt(client), ElementsAre(ID_SERVER_FULL));
    server->SetIncomingConnectionLimit(1);
    EXPECT_THAT(Attempt(client, {.password = "guess"}), ElementsAre(ID_WRONG_PASSWORD));
    // The wrong guess just before did not use up the single place that the limit allows.
    EXPECT_THAT(Attempt(client, {.password = "sesame"}), ElementsAre(ID_REQUEST_ACCEPTED));
    // This peer gives no password, yet hears that the server is full: the limit is checked before
    // the password.
    EXPECT_THAT(Attempt(network.AddPeer()), ElementsAre(ID_SERVER_FULL));
}

TEST_F(Handshake, AnotherPasswordMayBeTriedAtOnce) {
    network.link.faults = {.delay = 30, .jitter = 30};
    server->SetConnectionPassword("sesame");
    for (int i = 0; i < 20; ++i) {
        TestPeer& client = network.AddPeer();
        client.onPacket = [&](const Packet& packet) {
            // The new attempt starts from within the handling of the refusal, when the remains of
            // the old one may still be on the way. The jitter lets them arrive in changing order.
            if (packet.data[0] == ID_WRONG_PASSWORD)
                client->Connect("127.0.0.1", server.Address().port, {.password = "sesame"});
        };
        client->Connect("127.0.0.1", server.Address().port);
        EXPECT_TRUE(network.clock.RunUntil([&] { return client->IsConnected(server.Address()); }, 2000)) << i;
        // The server has two places for twenty clients in turn, so each has to leave properly
        // before the next comes.
        client->Stop(1000);
    }
}

TEST_F(Handshake, HoweverManyAskAtOnceTheLimitHoldsAndWhoeverIsAcceptedStaysIn) {
    network.link.faults.delay = 50;
    // With 16 places the limit of 4 decides, with 4 places both do. An interval of 0 puts all ten
    // requests on the way before the first can be answered.
    for (const auto& [room, interval] : {std::pair{16, 0}, {16, 50}, {4, 0}, {4, 50}}) {
        TestPeer& host = network.AddPeer(room);
        host->SetIncomingConnectionLimit(4);
        std::vector<TestPeer*> clients;
        for (int i = 0; i < 10; ++i, network.clock.Run(interval)) {
            clients.push_back(&network.AddPeer());
            (*clients.back())->Connect("127.0.0.1", host.Address().port);
        }
        network.clock.Run(2000);

        // Clients are grouped by all that they heard, so one that was accepted and then thrown out
        // would form a group of its own. The map is sorted, so the expected pairs follow the order
        // of the ids.
        std::map<std::vector<int>, int> outcomes;
        for (TestPeer* client : clients) ++outcomes[client->TakeIds()];
        EXPECT_THAT(outcomes, ElementsAre(std::pair(std::vector<int>{ID_REQUEST_ACCEPTED}, 4),
                                          std::pair(std::vector<int>{ID_SERVER_FULL}, 6)));
        EXPECT_EQ(host.TakeIds(), std::vector<int>(4, ID_INCOMING_LINK));
    }
}

TEST_F(Handshake, APlayerWhoLeftWithoutAWordIsLetInAgainWhileALivingOneKeepsHisPlace) {
    TestPeer& player = network.AddPeer();
    ASSERT_TRUE(network.Connect(player, server));
    // The same address with another name, and the same name at another address.
    const Bytes request = raw.MakeOpenRequest();
    // The guid fills the eight bytes after the first two. Replacing them gives a request in the
    // player's name that comes from raw's address.
    const Bytes namesake = ToBytes(ByteSpan(request).first(2)) + BigEndian(player.Guid().value, 8) +
                           ToBytes(ByteSpan(request).subspan(10));
    for (const auto& [from, forged] : {std::pair{player.Address(), request}, {raw.address, namesake}}) {
        // Forty requests over 20 seconds go straight into the link, for each of the two cases. The
        // player is quiet but alive, and must neither lose his place nor cause a notice.
        for (int i = 0; i < 40; ++i, network.clock.Run(500)) network.link.Send({from, server.Address(), forged});
    }
    EXPECT_EQ(raw.TakeDatagrams().back(), Hex("10") + kMarker + BigEndian(player.Guid().value, 8));
    EXPECT_THAT(server.received, IsEmpty());

    const auto expectToBeLetIn = [&](NetPeerInterface& newcomer) {
        ASSERT_TRUE(newcomer.Connect("127.0.0.1", server.Address().port));
        // This is less than the timeout of ten seconds, so the server has to find out earlier that
        // the old connection is dead, and report its loss before the new arrival.
        network.clock.Run(4500);
        EXPECT_TRUE(newcomer.IsConnected(server.Address()));
        EXPECT_THAT(server.TakeIds(), ElementsAre(ID_LINK_LOST, ID_INCOMING_LINK));
    };
    network.clock.Run(5000);
    // The server is not told and still holds the connection when the same player knocks again.
    player->CloseConnection(server.Address(), /*sendNotice=*/false);
    network.clock.Run(100);
    expectToBeLetIn(*player.operator->());

    // His program may also have crashed, and been started again.
    player->Stop();
    const PeerPtr restarted = NetPeerFactory::CreatePeer();
    // The same port makes the new program appear at the address of the connection that the server
    // still holds.
    ASSERT_TRUE(restarted->Start(1, {.port = player.Address().port, .host = "127.0.0.1"}));
    expectToBeLetIn(*restarted);
}

TEST_F(Handshake, ASystemThatLeavesInTheMiddleMayBeginAnew) {
    // If he has not left, a late copy of his first request changes nothing.
    for (const bool hasLeft : {false, true}) {
        // Each round has its own requester, as the first one stays connected and keeps a place.
        RawPeer requester(network, server, hasLeft ? 2 : 1);
        requester.Open();
        requester.Send(requester.MakeRequest());
        // After three seconds of silence the server takes a new open request as a fresh start.
        if (hasLeft) network.clock.Run(3000);
        requester.TakeMessages();
        requester.SendDatagram(requester.MakeOpenRequest());
        // `hasLeft` serves as a number here: no reply for the late copy, one for the new
        // beginning.
        EXPECT_THAT(requester.TakeDatagrams(), testing::SizeIs(hasLeft)) << "a reply";
        if (hasLeft) requester.Send(requester.MakeRequest());
        // Without a new request, the confirmation completes the first handshake, which the late
        // copy must have left intact.
        requester.Send(requester.MakeConfirmation());
        EXPECT_THAT(server.TakeIds(), ElementsAre(ID_INCOMING_LINK));
    }
}

TEST_F(Handshake, APlaceThatIsBeingLeftIsGivenToWhoeverIsNext) {
    network.link.faults.delay = 50;
    // With a single place, the next connection can begin only if the one being closed gives way.
    TestPeer& player = network.AddPeer(1);
    TestPeer& other = network.AddPeer(1);
    const auto expectToJoin = [&](TestPeer& client, TestPeer& host, TimeMS patience) {
        // Connect must agree at once, even though the farewell to the last partner still waits for
        // its confirmation.
        ASSERT_TRUE(client->Connect("127.0.0.1", host.Address().port));
        network.clock.Run(patience);
        EXPECT_TRUE(client->IsConnected(host.Address()));
    };
    // The player leaves one game for another.
    ASSERT_TRUE(network.Connect(player, server));
    player->CloseConnection(server.Address(), /*sendNotice=*/true);
    expectToJoin(player, other, 1500);
    // The host throws him out, and takes the next.
    other->CloseConnection(player.Address(), /*sendNotice=*/true);
    expectToJoin(network.AddPeer(), other, 1500);
    // He gives up a host who no longer answers.
    ASSERT_TRUE(network.Connect(player, server));
    server->Stop();
    player->CloseConnection(server.Address(), /*sendNotice=*/true);
    // The stopped host never confirms the notice, so the place has to come free without it. 5000
    // ms allow for that and are still less than the timeout.
    expectToJoin(player, network.AddPeer(), 5000);
}

TEST_F(Handshake, AnUnfinishedOneEndsAfterTenSecondsAndOnlyTheRequesterHearsOfIt) {
    TestPeer& client = network.AddPeer();
    // Open requests and replies begin with a byte below 0x80 and pass. The datagrams of the link
    // itself begin above it and are lost, so both sides reserve a place but the connection request
    // never arrives.
    network.link.tap = [](Datagram& datagram) { return datagram.bytes[0] < 0x80; };
    Attempt(client);
    // With the 100 ms of Attempt this makes 9900 ms, when the attempt still goes on. At 10,100 it
    // has ended.
    network.clock.Run(9800);
    EXPECT_TRUE(client->IsConnected(server.Address(), /*includeInProgress=*/true));
    network.clock.Run(200);
    EXPECT_THAT(client.TakeIds(), ElementsAre(ID_CONNECT_FAILED));
    EXPECT_THAT(server.received, IsEmpty());
    EXPECT_EQ(server->CountConnections(), 0);
}

TEST_F(Handshake, TwoPeersMayConnectToEachOtherAtOnce) {
    TestPeer& other = network.AddPeer();
    // With 5 ms each way, 0 and 3 ms come before the first request arrives, 8 ms after it has
    // arrived, and 14 ms after the reply can be back.
    for (const TimeMS headStart : {0, 3, 8, 14}) {
        network.link.faults.delay = 5;
        ASSERT_TRUE(server->Connect("127.0.0.1", other.Address().port));
        network.clock.Run(headStart);
        // The result is left open, because the first attempt may have come so far that a second is
        // not needed. What counts is that both are connected in the end.
        other->Connect("127.0.0.1", server.Address().port);
        network.clock.Run(200);
        EXPECT_TRUE(server->IsConnected(other.Address()) && other->IsConnected(server.Address())) << headStart;
        EXPECT_FALSE(server->Connect("127.0.0.1", other.Address().port));
        server->CloseConnection(other.Address(), /*sendNotice=*/true);
        network.clock.Run(200);
    }
}

TEST_F(Handshake, AWrongPasswordOpensNoDoorAndHoldsNoPlace) {
    server->SetConnectionPassword("sesame");
    server->AllowResponseAddressChange(true);
    raw.Open();
    // This goes to all who are connected. raw has only opened the link and must not get it, which
    // the last check of the test would show.
    server->Send(Bytes{200}, {}, UNASSIGNED_SYSTEM_ADDRESS, /*broadcast=*/true);
    raw.Send(raw.MakeRequest("guess"));
    // None of these may have an effect after the wrong password, not even a request with the right
    // one.
    for (const Bytes& message : {Bytes{200}, raw.MakeConfirmation(), Hex("0E") + Bytes(68), Hex("06") + Bytes(84),
                                 Hex("17") + raw.guid, raw.MakeRequest("sesame")}) {
        raw.Send(message);
    }
    EXPECT_THAT(server.received, IsEmpty());
    EXPECT_FALSE(server->IsConnected(raw.address));

    // It never acknowledges the refusal, yet never falls silent.
    for (int second = 0; second < 11; ++second) {
        // Eleven seconds are more than the ten that a handshake may take. Talking all the time
        // must not prolong it.
        network.clock.Run(1000);
        raw.Send({8});
    }
    EXPECT_EQ(server->CountConnections(), 0);
    EXPECT_THAT(raw.TakeMessages(), testing::AllOf(testing::Not(IsEmpty()), testing::Each(Hex("17") + ServerGuid())));
}

TEST_F(Handshake, MessagesThatOvertakeItWaitForIt) {
    raw.Open();
    for (const Bytes& message :
         {raw.MakeConfirmation(), Bytes{ID_DISCONNECT_NOTICE}, raw.MakeRequest(), Bytes{201}, Bytes{202}}) {
        raw.Send(message);
    }
    EXPECT_THAT(server.received, IsEmpty());
    raw.Send(raw.MakeConfirmation());
    EXPECT_THAT(server.TakeIds(), ElementsAre(ID_INCOMING_LINK, 201, 202));
}

TEST_F(Handshake, ADatagramOfTheLastConnectionIsNotTakenForOneOfTheNext) {
    TestPeer& client = network.AddPeer();
    ASSERT_TRUE(network.Connect(client, server));
    std::vector<Datagram> underWay;
    // Stores every datagram and lets none through, so the old connection's messages can be
    // replayed later.
    network.link.tap = [&](const Datagram& datagram) { return underWay.push_back(datagram), false; };
    const auto talk = [&](uint8_t id) {
        for (int i = 0; i < 20; ++i, network.clock.Run(1)) {
            client->Send(Bytes{id}, {}, server.Address());
            server->Send(Bytes{id}, {}, client.Address());
        }
    };
    talk(200);
    client->CloseConnection(server.Address(), /*sendNotice=*/false);
    server->CloseConnection(client.Address(), /*sendNotice=*/false);
    // The tap is still in place, so what the closing connections send ends up in the store too.
    network.clock.Run(5);
    network.link.tap = nullptr;

    ASSERT_TRUE(client->Connect("127.0.0.1", server.Address().port));
    const auto isOpen = [](TestPeer& peer) { return [&peer] { return peer->CountConnections() == 1; }; };
    const auto isConnected = [&] { return server->IsConnected(client.Address()); };
    // The old datagrams are replayed as soon as the server has a connection, then when the client
    // has one, and then when the server counts it as connected. Both addresses are the same as
    // before, so these tell nothing.
    for (const std::function<bool()>& stage : {std::function(isOpen(server)), {isOpen(client)}, {isConnected}}) {
        ASSERT_TRUE(network.clock.RunUntil(stage));
        for (const Datagram& datagram : underWay) network.link.Send(datagram);
    }
    talk(201);
    network.clock.Run(5);
    for (TestPeer* peer : {&client, &server}) {
        const std::vector<int> ids = peer->TakeIds();
        EXPECT_EQ(std::ranges::count(ids, 200), 0);
        // All twenty must arrive. An old datagram taken for a new one could also make a later
        // message look like a repetition and be dropped.
        EXPECT_EQ(std::ranges::count(ids, 201), 20);
    }
}

TEST_F(Handshake, AnAcknowledgementFromTheLastConnectionIsNotTakenForOneOfTheNext) {
    TestPeer& client = network.AddPeer();
    std::vector<Datagram> acks;
    network.link.tap = [&](const Datagram& datagram) {
        // An acknowledgement has both top bits of its first byte set. Those sent to the client are
        // kept and still pass.
        if ((datagram.bytes[0] & 0xC0) == 0xC0 && datagram.to == client.Address()) acks.push_back(datagram);
        return true;
    };
    ASSERT_TRUE(network.Connect(client, server));
    client->CloseConnection(server.Address(), /*sendNotice=*/true);
    network.clock.Run(100);

    // The request is lost, and the server's last words arrive in place of its answer.
    bool isLost = false;
    network.link.tap = [&](const Datagram& datagram) {
        // Drops the first datagram with data from the client, as std::exchange returns false once
        // and true from then on. Everything else passes.
        return datagram.from != client.Address() || (datagram.bytes[0] & 0xE0) != 0x80 || std::exchange(isLost, true);
    };
    ASSERT_TRUE(client->Connect("127.0.0.1", server.Address().port));
    ASSERT_TRUE(network.clock.RunUntil([&] { return isLost; }));
    for (const Datagram& ack : acks) network.link.Send(ack);
    // If the client took the old acknowledgements for its request, it would not send it again and
    // would never be connected.
    EXPECT_TRUE(network.clock.RunUntil([&] { return client->IsConnected(server.Address()); }, 3000));
}

TEST_F(Handshake, PingsAreAnsweredWithoutAConnection) {
    server->SetUnconnectedPingReply(BytesOf("hi"));
    EXPECT_THAT(server->GetUnconnectedPingReply(), ElementsAre('h', 'i'));
    const Bytes time = Hex("0102030405060708");
    raw.SendDatagram(Hex("02") + time + kMarker);
    // With no connections allowed, a ping of 02 gets no answer while one of 01 still does. The
    // ping with an extra byte at its end is dropped.
    server->SetIncomingConnectionLimit(0);
    raw.SendDatagram(Hex("02") + time + kMarker);
    raw.SendDatagram(Hex("01") + time + kMarker + Bytes(1));
    raw.SendDatagram(Hex("01") + time + kMarker);
    const Bytes pong = Hex("1C") + time + ServerGuid() + kMarker + Hex("6869");
    EXPECT_THAT(raw.TakeDatagrams(), ElementsAre(pong, pong));
    // The application hears of each ping that was answered, but gets just its id.
    EXPECT_THAT(server.TakeMessages(), ElementsAre(Bytes{2}, Bytes{1}));

    TestPeer& asker = network.AddPeer();
    const TimeMS asked = GetTimeMS();
    EXPECT_TRUE(asker->PingHost("127.0.0.1", server.Address().port, false));
    EXPECT_FALSE(asker->PingHost("127.0.0.1", server.Address().port, false, /*socketIndex=*/1));
    network.clock.Run(5);
    ASSERT_TRUE(asker.Find(ID_OFFLINE_PONG));
    EXPECT_EQ(asker.Find(ID_OFFLINE_PONG)->guid, server.Guid());
    // Guid and marker have been taken out of the pong. The application finds the time at which it
    // asked and the reply text, and the guid in the packet.
    EXPECT_THAT(asker.TakeMessages(), ElementsAre(Hex("1C") + BigEndian(asked, 8) + Hex("6869")));
}

TEST_F(Handshake, OutOfBandMessagesCarryUpTo399Bytes) {
    EXPECT_TRUE(server->AnnounceTo("10.0.0.1", 1000, Bytes(399)));
    // One byte over the limit is refused on sending, so only the first message reaches the wire.
    EXPECT_FALSE(server->AnnounceTo("10.0.0.1", 1000, Bytes(400)));
    server->SendWithTTL("10.0.0.1", 1000, 2);
    EXPECT_THAT(raw.TakeDatagrams(), ElementsAre(Hex("0D 1D") + ServerGuid() + kMarker + Bytes(399), Hex("00 01")));

    // The limit holds on receiving as well: 400 bytes are dropped, while a message without content
    // arrives as its id alone.
    for (const size_t length : {399, 400, 0}) raw.SendDatagram(Hex("0D 1D") + raw.guid + kMarker + Bytes(length));
    EXPECT_THAT(server.TakeMessages(), ElementsAre(Hex("1D") + Bytes(399), Hex("1D")));
}

}  // namespace
}  // namespace vexil::net
