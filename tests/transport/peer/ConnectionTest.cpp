/*
 * Drives peers over a simulated network and checks what their applications get once a connection
 * stands: messages, receipts, notices, pings, statistics and compression. The fixture joins one
 * client to one server. A test then sets the link's faults, calls the peers through `->`, lets the
 * network clock run and compares what has gathered in `received`. TakeIds and TakeMessages empty
 * that list, so a check sees only what came since the one before. Link faults and taps stay in
 * force until a test changes them, which matters wherever it connects another peer.
 */
#include <gmock/gmock.h>

#include "tests/base/CapturedLog.h"
#include "tests/transport/support/MemoryMeter.h"
#include "tests/transport/support/RawPeer.h"

namespace vexil::net {
namespace {

using enum ReliabilityKind;
using testing::ElementsAre;
using testing::IsEmpty;

// The message with which a sender's own application learns that its message arrived: the id, then
// the number that Send returned. Receipt(1) is the id followed by 1, 0, 0, 0.
Bytes Receipt(uint32_t number) {
    return Bytes{ID_SEND_RECEIPT} + LittleEndian(number, 4);
}

// `network` has to stay the first member, because members are initialised in their order of
// declaration and both references come out of it. Tests keep such references while they add more
// peers, so AddPeer must not move those it has made.
class Connection : public testing::Test {
protected:
    // A failed ASSERT here keeps the test body from running. Connect has to leave no connection
    // notices in `received`, since many tests compare the whole list right afterwards.
    void SetUp() override { ASSERT_TRUE(network.Connect(client, server)); }

    TestNetwork network{2};
    TestPeer& server = network.AddPeer();
    TestPeer& client = network.AddPeer();
};

// The third peer connects after the faults are set, so its handshake crosses the bad link too.
// Default options must deliver each message once and in order.
TEST_F(Connection, PeersConnectAndTalkThroughABadLink) {
    network.link.faults = {.loss = 0.2, .repetition = 0.1, .delay = 10, .jitter = 30};
    TestPeer& far = network.AddPeer();
    ASSERT_TRUE(network.Connect(far, server));

    std::vector<Bytes> sent;
    for (uint32_t i = 0; i < 2000; ++i) {
        // The number makes each message unlike the others, so a lost, doubled or swapped one
        // breaks the comparison. Messages 0, 500, 1000 and 1500 carry 9000 more bytes and have to
        // be split to fit into datagrams.
        far->Send(sent.emplace_back(Bytes{200} + LittleEndian(i, 4) + Bytes(i % 500 ? 20 : 9000)), {}, server.Guid());
    }
    ASSERT_TRUE(network.clock.RunUntil([&] { return server.received.size() >= sent.size(); }, 120'000));
    EXPECT_TRUE(server.TakeMessages() == sent);
}

TEST_F(Connection, AMessageKeepsItsLengthInBitsAndNamesItsSender) {
    BitStream message;
    message.WriteUInt8(200);
    message.WriteOneBit();
    client->SendStream(message, {}, server.Address());
    network.clock.Run(5);

    ASSERT_EQ(server.received.size(), 1u);
    const Packet& packet = *server.received[0];
    // 200 is 11001000 in binary and the single bit follows it. Nine bits arrive, not sixteen, so
    // the length is not rounded up to whole bytes.
    EXPECT_EQ(ToText(packet.data.Bits()), "110010001");
    EXPECT_EQ(packet.systemAddress, client.Address());
    EXPECT_EQ(packet.guid, client.Guid());
    EXPECT_EQ(packet.localPort, server.Address().port);
    EXPECT_FALSE(packet.isUnconnected);
}

// The timeout is ten seconds from the last sign of life. A long quiet spell must not set it off,
// and total loss must do so once.
TEST_F(Connection, AQuietOneLivesOnAndASilentOneIsLostOnceAfterTheTimeout) {
    network.clock.Run(30'000);
    EXPECT_THAT(server.received, IsEmpty());

    // The message gives the server a fresh sign of life at a known moment. Without it the last one
    // could be seconds old, and the bounds below would not hold.
    client->Send(Bytes{200}, {}, server.Address());
    network.clock.Run(3);
    network.link.faults.loss = 1;
    server.received.clear();
    // With the 3 ms above this makes 9993 ms, just short of ten seconds. The 20 ms that follow
    // bring it to 10,013.
    network.clock.Run(9990);
    EXPECT_THAT(server.received, IsEmpty());
    network.clock.Run(20);
    EXPECT_THAT(server.TakeIds(), ElementsAre(ID_LINK_LOST));
    EXPECT_EQ(server->CountConnections(), 0);

    network.link.faults.loss = 0;
    EXPECT_TRUE(network.Connect(client, server));
}

TEST_F(Connection, AQuietOneSurvivesSixSecondsWithoutALink) {
    // Twenty rounds, with pauses from 3000 to 7750 ms, let the outage begin at different points
    // between two signs of life. With six of the ten seconds gone, the gaps before and after the
    // outage may add up to less than four.
    for (TimeMS pause = 3000; pause < 8000; pause += 250) {
        network.clock.Run(pause);
        network.link.faults.loss = 1;
        network.clock.Run(6000);
        network.link.faults.loss = 0;
    }
    // Ten more seconds bring out a timeout that was still running when the last outage ended.
    network.clock.Run(10'000);
    EXPECT_TRUE(client->IsConnected(server.Address()) && server->IsConnected(client.Address()));
}

TEST_F(Connection, AQuietOneLivesOnOverASlowLinkThatLosesMuch) {
    // If three in ten datagrams are lost each way, a question and its answer both get through
    // about half the time (0.7 * 0.7 = 0.49). One try per timeout would soon fail within 400
    // seconds.
    network.link.faults = {.loss = 0.3, .delay = 500, .jitter = 100};
    network.clock.Run(400'000);
    EXPECT_TRUE(client->IsConnected(server.Address()) && server->IsConnected(client.Address()));
}

TEST_F(Connection, AQuietOneLivesOnUnderAShortTimeoutOfItsOwn) {
    network.link.faults.delay = 20;
    // Only the client's patience is shortened, so the client itself has to provoke an answer at
    // least every 500 ms. The 6000 ms below are twelve such timeouts.
    client->SetTimeout(500, server.Address());
    // A timeout for an address that the client has no connection with must leave the one to the
    // server alone.
    client->SetTimeout(1, network.AddPeer().Address());
    network.clock.Run(6000);
    EXPECT_THAT(client.received, IsEmpty());
}

TEST_F(Connection, ClosingWithNoticeDeliversWhatWasSentBeforeAndNothingAfter) {
    const uint32_t receipt = client->Send(Bytes{200}, {.reliability = ReliableOrderedWithReceipt}, server.Address());
    client->CloseConnection(server.Guid(), /*sendNotice=*/true);
    // Closing takes effect for the caller at once: this message is dropped, although the
    // connection is still finishing its work.
    client->Send(Bytes{201}, {}, server.Address());
    network.clock.Run(10);
    EXPECT_THAT(server.TakeIds(), ElementsAre(200, ID_DISCONNECT_NOTICE));
    // The side that closes gets a notice as well, and it comes last: the receipt must not be lost
    // to the closing.
    EXPECT_THAT(client.TakeMessages(), ElementsAre(Receipt(receipt), Bytes{ID_DISCONNECT_NOTICE}));
    EXPECT_EQ(client->CountConnections() + server->CountConnections(), 0);
}

TEST_F(Connection, ANoticeWaitsForAllThatIsQueued) {
    network.link.faults = {.delay = 20, .rate = 1000};
    TestPeer& leaver = network.AddPeer();
    ASSERT_TRUE(network.Connect(leaver, server));
    // A Reliable message belongs to no ordered sequence, so ordering alone would let the notice
    // overtake it. The notice has to wait for both kinds.
    for (const ReliabilityKind kind : {Reliable, ReliableOrdered})
        leaver->Send(Bytes(100'000, 200), {.reliability = kind, .channel = 5}, server.Address());
    leaver->CloseConnection(server.Address(), /*sendNotice=*/true);
    network.clock.Run(2000);
    EXPECT_THAT(server.TakeIds(), ElementsAre(200, 200, ID_DISCONNECT_NOTICE));
}

TEST_F(Connection, AMessageAfterItsEndIsNotAcknowledged) {
    // The short run sends the message off before the caller takes its next step.
    const auto sendMarked = [&] {
        client->Send(Bytes(9, 200), {.reliability = ReliableWithReceipt}, server.Address());
        network.clock.Run(2);
    };
    // The message is held up for longer than the server waits for it, and the notice is not.
    const TimeMS start = GetTimeMS();
    // A tap returns whether the datagram may pass. The message is nine bytes of 200, so a datagram
    // with at least nine such bytes is dropped during the first five seconds, while the notice
    // gets by.
    network.link.tap = [start](const Datagram& datagram) {
        return GetTimeMS() > start + 5000 || std::ranges::count(datagram.bytes, 200) < 9;
    };
    sendMarked();
    client->CloseConnection(server.Address(), /*sendNotice=*/true);
    network.clock.Run(15'000);
    EXPECT_THAT(server.TakeIds(), ElementsAre(ID_DISCONNECT_NOTICE));
    // A receipt missing here is the point: the client resends after five seconds, but the server
    // has ended the connection and must not confirm what its application never got.
    EXPECT_THAT(client.TakeIds(), ElementsAre(ID_DISCONNECT_NOTICE));

    // Nor is it when the system had left before, came back, and was dropped without a word.
    ASSERT_TRUE(network.Connect(client, server));
    client->CloseConnection(server.Address(), /*sendNotice=*/true);
    network.clock.Run(100);
    ASSERT_TRUE(network.Connect(client, server));
    // The client hears nothing of this and goes on sending. The tap is still set, but more than
    // five seconds have passed since `start`, so it lets everything through.
    server->CloseConnection(client.Address(), /*sendNotice=*/false);
    network.clock.Run(20);
    sendMarked();
    network.clock.Run(15'000);
    EXPECT_THAT(client.TakeIds(), ElementsAre(ID_LINK_LOST));
}

TEST_F(Connection, LeavingIsQuickAndLosesNothingOnALossyLink) {
    network.link.faults = {.loss = 0.1, .delay = 20};
    for (int i = 0; i < 100; ++i) {
        TestPeer& leaver = network.AddPeer();
        ASSERT_TRUE(network.Connect(leaver, server));
        // Each message has its own channel, so none waits for another, yet the notice must come
        // after all four.
        for (uint8_t channel = 0; channel < 4; ++channel)
            leaver->Send(Bytes{200}, {.channel = channel}, server.Address());
        leaver->CloseConnection(server.Address(), /*sendNotice=*/true);
        EXPECT_TRUE(network.clock.RunUntil([&] { return leaver.Find(ID_DISCONNECT_NOTICE); }, 2000)) << i;
        // No time passes between the leaver's own notice and this check, so the server must have
        // everything by the moment the leaver is told that it is done.
        EXPECT_THAT(server.TakeIds(), ElementsAre(200, 200, 200, 200, ID_DISCONNECT_NOTICE)) << i;
        leaver->Stop();
    }
}

TEST_F(Connection, ClosingMayOutlastTheTimeoutWhileMessagesStillGetThrough) {
    network.link.faults = {.delay = 50, .rate = 200};
    // The client waits just 300 ms for a sign of life, but the transfer takes over 600. Progress
    // has to keep the closing connection alive.
    client->SetTimeout(300);
    client->Send(Bytes(200'000, 200), {}, server.Address());
    client->CloseConnection(server.Address(), /*sendNotice=*/true);
    network.clock.Run(600);
    // After twice the timeout there is neither a loss nor the final notice, so the transfer is
    // still going on.
    EXPECT_THAT(client.received, IsEmpty());
    ASSERT_TRUE(network.clock.RunUntil([&] { return !client.received.empty(); }));
    EXPECT_THAT(server.TakeIds(), ElementsAre(200, ID_DISCONNECT_NOTICE));
}

TEST_F(Connection, ClosingWithoutNoticeSendsNothing) {
    int datagrams = 0;
    // The comparison is true for each datagram, so the tap counts and lets everything pass.
    network.link.tap = [&datagrams](Datagram&) { return ++datagrams > 0; };
    client->CloseConnection(server.Address(), /*sendNotice=*/false);
    network.clock.Run(100);
    // A close without notice is reported to the closer as a lost link, where one with notice gives
    // ID_DISCONNECT_NOTICE.
    EXPECT_THAT(client.TakeIds(), ElementsAre(ID_LINK_LOST));
    EXPECT_EQ(datagrams, 0);
}

TEST_F(Connection, ASystemThatIsClosedTwiceIsReportedGoneOnce) {
    // The pairs say whether the first and the second close send a notice. With everything lost, a
    // notice is never confirmed, so the second call always meets a connection that has not ended
    // in good order.
    for (const auto& [first, second] : {std::pair{false, false}, {true, false}, {false, true}}) {
        TestPeer& other = network.AddPeer();
        ASSERT_TRUE(network.Connect(other, server));
        network.link.faults.loss = 1;
        server->CloseConnection(other.Address(), first);
        // After a first close with notice, time passes so that the second call interrupts a
        // farewell under way. Otherwise the two calls follow each other with no time between.
        if (first) network.clock.Run(50);
        server->CloseConnection(other.Address(), second);
        network.clock.Run(50);
        EXPECT_THAT(server.TakeIds(), ElementsAre(ID_LINK_LOST));
        network.link.faults.loss = 0;
    }
}

TEST_F(Connection, StopWaitsForItsNoticeNoLongerThanItIsTold) {
    // On a good link Stop returns as soon as the notice is confirmed, within 30 ms. When all is
    // lost it uses up its 500 ms and then gives up.
    for (const auto& [loss, least, most] : {std::tuple{0.0, 1u, 30u}, {1.0, 500u, 520u}}) {
        TestPeer& leaver = network.AddPeer();
        ASSERT_TRUE(network.Connect(leaver, server));
        network.link.faults.loss = loss;
        const TimeMS start = GetTimeMS();
        leaver->Stop(500);
        EXPECT_THAT(GetTimeMS() - start, testing::AllOf(testing::Ge(least), testing::Le(most)));
        // Connect has emptied the server's list at the start of the round, or the first round's
        // notice would be found in the second.
        EXPECT_EQ(server.Find(ID_DISCONNECT_NOTICE) != nullptr, loss == 0);
        EXPECT_EQ(leaver->GetMaximumPeers(), 0);
    }
}

TEST_F(Connection, ABroadcastReachesAllButItsTarget) {
    TestPeer& second = network.AddPeer();
    ASSERT_TRUE(network.Connect(second, server));
    // In a broadcast the target is the one left out, so the client does not get this message.
    server->Send(Bytes{200}, {}, client.Guid(), /*broadcast=*/true);
    const Bytes head{201}, tail{1, 2};
    // An empty target leaves nobody out. The three pieces arrive as one message, 201, 1, 2, and
    // the empty piece adds nothing.
    server->SendGather(std::array<ByteSpan, 3>{head, {}, tail}, {}, {}, /*broadcast=*/true);
    network.clock.Run(5);
    EXPECT_THAT(client.TakeMessages(), ElementsAre(head + tail));
    EXPECT_THAT(second.TakeMessages(), ElementsAre(Bytes{200}, head + tail));
}

TEST_F(Connection, APeerMaySendToItselfAndToStrangersThroughARouter) {
    struct : Router {
        void Send(BitSpan message, Delivery, const SystemAddress&) override {
            carried.push_back(ToBytes(message.Bytes()));
        }
        std::vector<Bytes> carried;
    } router;
    client->SetRouter(&router);
    EXPECT_EQ(client->Send(Bytes{200}, {.reliability = ReliableWithReceipt}, client.Address()), 1u);
    // A number given by the caller is returned as it is and uses up none of the peer's own: the
    // sends around it get 1 and 2.
    EXPECT_EQ(client->Send(Bytes{201}, {}, client.Guid(), false, /*receipt=*/77), 77u);
    // Nobody is connected at this address, so the message goes to the router. The one for the
    // connected server does not, and the last one, sent after the router is gone, reaches no one.
    EXPECT_EQ(client->Send(Bytes{202}, {}, SystemAddress{10, 1}), 2u);
    client->Send(Bytes{203}, {}, server.Address());
    client->RemoveRouter(&router);
    client->Send(Bytes{204}, {}, SystemAddress{10, 1});
    network.clock.Run(5);
    EXPECT_THAT(client.TakeMessages(), ElementsAre(Bytes{200}, Receipt(1), Bytes{201}));
    EXPECT_THAT(router.carried, ElementsAre(Bytes{202}));
    EXPECT_THAT(server.TakeIds(), ElementsAre(203));
}

TEST_F(Connection, AReceiptNumberCanBeTakenBeforeItsMessageIsSent) {
    const uint32_t reserved = client->TakeSendReceipt();
    // Peeking takes nothing. Sending with the reserved number takes nothing either, so the second
    // Send still returns the number seen here.
    const uint32_t next = client->PeekSendReceipt();
    EXPECT_NE(next, reserved);
    client->Send(Bytes{200}, {.reliability = ReliableWithReceipt}, server.Address(), false, reserved);
    EXPECT_EQ(client->Send(Bytes{201}, {}, server.Address()), next);
    network.clock.Run(5);
    EXPECT_THAT(client.TakeMessages(), ElementsAre(Receipt(reserved)));
}

TEST_F(Connection, MessagesThatWaitForTheApplicationStayInOrderOfArrival) {
    TestPeer& other = network.AddPeer();
    ASSERT_TRUE(network.Connect(other, server));
    server.isReceiving = false;
    std::vector<Bytes> sent;
    // The 5 ms between messages make the order of arrival the order of sending, even across two
    // senders. One message in five comes from the other peer, 240 of the 1200.
    for (uint32_t i = 0; i < 1200; ++i, network.clock.Run(5)) {
        sent.push_back(Bytes{200} + LittleEndian(i, 4));
        (i % 5 == 0 ? other : client)->Send(sent.back(), {}, server.Address());
    }
    server.isReceiving = true;
    // One millisecond is enough to hand over the whole backlog, in an order that holds across
    // connections.
    network.clock.Run(1);
    EXPECT_EQ(server.TakeMessages(), sent);
}

TEST_F(Connection, MoreThanTheApplicationTakesStaysWithTheSender) {
    constexpr size_t kMegabyte = 1 << 20, kCount = 100;
    const CapturedLog log;
    server.isReceiving = false;
    // The fill value runs from 150 to 249, which fits into a byte and tells the messages apart.
    for (uint8_t i = 0; i < kCount; ++i) client->Send(Bytes(kMegabyte, 150 + i), {}, server.Address());
    network.clock.Run(30'000);  // It loads a level, say.
    // Of the 100 messages fewer than 50 wait at the server. The rest stay with the sender, which
    // bounds the memory a slow application can cost the receiver.
    EXPECT_THAT(server->CountWaitingPackets(), testing::AllOf(testing::Gt(20u), testing::Lt(50u)));

    // The connection outlasts an application that is slow for longer than the time-out.
    for (size_t i = 0; i < kCount; ++i, network.clock.Run(400)) {
        const PacketPtr packet = server->Receive();
        ASSERT_TRUE(packet);
        EXPECT_EQ(packet->data[0], 150 + i);
    }
    // The warning is logged once, not for each message that had to wait.
    EXPECT_EQ(log.Count("sends more than this application takes"), 1);

    // One that hangs is given up.
    for (size_t i = 0; i < kCount / 2; ++i) client->Send(Bytes(kMegabyte, 150), {}, server.Address());
    network.clock.Run(50'000);
    EXPECT_THAT(client.TakeIds(), IsEmpty());
    network.clock.Run(25'000);
    EXPECT_THAT(client.TakeIds(), ElementsAre(ID_LINK_LOST));
}

TEST_F(Connection, ABandwidthLimitHoldsMessagesBackUntilItIsLifted) {
    client->SetPerConnectionBandwidthLimit(80'000);
    for (int i = 0; i < 200; ++i) client->Send(Bytes(500, 200), {}, server.Address());
    network.clock.Run(3000);
    // As bits per second the limit gives 10,000 bytes a second, about 60 messages of 500 bytes in
    // 3 seconds. Taken as bytes, it would let all 200 through by then.
    EXPECT_THAT(server.received.size(), testing::AllOf(testing::Gt(30u), testing::Lt(120u)));
    client->SetPerConnectionBandwidthLimit(0);
    network.clock.Run(500);
    EXPECT_EQ(server.received.size(), 200u);
}

TEST_F(Connection, UnreliableMessagesThatWaitedTooLongAreNeverSent) {
    client->SetPerConnectionBandwidthLimit(80'000);
    client->SetUnreliableTimeout(100);
    for (int i = 0; i < 200; ++i)
        client->Send(Bytes(500, 200), {.reliability = ReliabilityKind::Unreliable}, server.Address());
    // Default options are reliable, so this message outlives the 100 ms limit although it is
    // queued behind the others.
    client->Send(Bytes{201}, {}, server.Address());
    network.clock.Run(1000);
    // Lifting the limit would release all that still waits. Few messages arrive, because the
    // unreliable ones have expired by now and are discarded.
    client->SetPerConnectionBandwidthLimit(0);
    network.clock.Run(1000);
    EXPECT_LT(server.received.size(), 60u);
    EXPECT_TRUE(server.Find(201));
}

TEST_F(Connection, ABanOrADemandForSecrecyCanBeTakenBack) {
    // MakePeer leaves the starting to the test, so secrecy and bans are set and taken back before
    // Start.
    TestPeer& strict = network.MakePeer();
    strict->AddSecureExemption("10.*");
    EXPECT_TRUE(strict->IsSecureExempt("10.0.0.1") && !strict->IsSecureExempt("127.0.0.1"));
    ASSERT_TRUE(strict->EnableSecureConnections());
    strict->DisableSecureConnections();
    strict->BanAddress("127.*");
    strict->UnbanAddress("127.*");
    ASSERT_TRUE(network.Connect(client, strict.Start()));

    std::string wire;
    // The tap copies all that crosses the link and then passes it on, as the comma expression
    // yields true. Finding the text in the copy shows that it was not encrypted.
    network.link.tap = [&](Datagram& datagram) {
        return wire.append(datagram.bytes.begin(), datagram.bytes.end()), true;
    };
    client->Send(BytesOf("plain"), {}, strict.Address());
    network.clock.Run(5);
    network.link.tap = nullptr;
    EXPECT_THAT(wire, testing::HasSubstr("plain"));
}

TEST_F(Connection, ASystemThatIsThrownOutAndBannedIsGoneAtOnceAndForGood) {
    server->CloseConnection(client.Address(), /*sendNotice=*/true);
    // The ban follows the close with no time between, and the notice must still reach the client
    // and be confirmed.
    server->BanAddress("127.*");
    network.clock.Run(100);
    for (TestPeer* peer : {&server, &client}) EXPECT_THAT(peer->TakeIds(), ElementsAre(ID_DISCONNECT_NOTICE));

    server->SetUnconnectedPingReply(BytesOf("my game"));
    // Both the ban and the ping reply outlive a stop and a new start.
    server->Stop();
    ASSERT_TRUE(client->Connect("127.0.0.1", server.Start().Address().port));
    network.clock.Run(100);
    EXPECT_THAT(client.TakeIds(), ElementsAre(ID_ADDRESS_BANNED));
    EXPECT_THAT(server->GetUnconnectedPingReply(), testing::SizeIs(7));
}

TEST_F(Connection, AMessageThatCannotBeSentIsRefused) {
    // 0 is no valid receipt number: it tells the caller that nothing was queued.
    EXPECT_EQ(client->Send(Bytes{}, {}, server.Address()), 0u);
    EXPECT_EQ(client->Send(Bytes{200}, {}, PeerTarget()), 0u);

    MemoryMeter memory;
    // Larger allocations now fail. Send must report that as 0 and CreatePeer as a null pointer,
    // with one failed allocation each.
    memory.largestAllowed = 1000;
    EXPECT_EQ(client->Send(Bytes(1001, 200), {}, server.Address()), 0u);
    EXPECT_FALSE(NetPeerFactory::CreatePeer());
    EXPECT_EQ(memory.failures, 2);
}

TEST_F(Connection, TimeStampsArriveInTheReceiversClockByTheQuickestPing) {
    RawPeer raw(network, server);
    raw.Connect();
    // -1 means that no ping has been measured yet.
    EXPECT_EQ(server->GetAveragePing(raw.address), -1);
    raw.Send(Hex("1B") + BigEndian(1'000'123, 8) + Bytes{200});
    // With no pong received, the sender's clock is unknown, so the stamp is replaced by a moment
    // of the server's own clock. raw.Send returns after delivery, which is why no Run is needed.
    EXPECT_THAT(server.TakeMessages(), ElementsAre(Hex("1B") + BigEndian(GetTimeMS() - 2, 8) + Bytes{200}));
    // A message to itself is stamped by the same clock and must keep its time.
    server->SendToSelf(Hex("1B") + BigEndian(123, 8) + Bytes{200});
    network.clock.Run(1);
    EXPECT_THAT(server.TakeMessages(), ElementsAre(Hex("1B") + BigEndian(123, 8) + Bytes{200}));

    // Its clock is a million ahead; the slow pongs also lie about that.
    for (const auto& [ping, ahead] : {std::pair{100, 5}, {52, 1'000'000}, {1300, 7}, {82, 9}}) {
        const TimeMS arrival = GetTimeMS() + 1, sent = arrival - ping;
        // The pong returns the time of the ping and adds the sender's clock, here the midpoint
        // between sending and arrival plus `ahead`. Only the pong of 52 ms, the quickest, carries
        // the true million.
        raw.Send(Hex("03") + BigEndian(sent, 8) + BigEndian(sent / 2 + arrival / 2 + ahead, 8));
        network.clock.Run(1000);
    }
    // The average is (100 + 52 + 82) / 3 = 78, so the pong of 1300 ms does not count.
    EXPECT_EQ(server->GetAveragePing(raw.address), 78);
    EXPECT_EQ(server->GetLastPing(raw.address), 82);
    EXPECT_EQ(server->GetLowestPing(raw.address), 52);

    raw.Send(Hex("1B") + BigEndian(1'000'123, 8) + Bytes{200});
    ASSERT_EQ(server.received.size(), 1u);
    // The stamp is already converted, 1,000,123 - 1,000,000 = 123. Put back in the queue and
    // received again, it must not be converted a second time.
    server->RequeuePacket(std::move(std::exchange(server.received, {})[0]), /*atHead=*/true);
    network.clock.Run(1);
    EXPECT_THAT(server.TakeMessages(), ElementsAre(Hex("1B") + BigEndian(123, 8) + Bytes{200}));

    // Its clock is still known when it has left.
    server.isReceiving = false;
    raw.Send(Hex("1B") + BigEndian(1'000'123, 8) + Bytes{200});
    server->CloseConnection(raw.address, /*sendNotice=*/false);
    network.clock.Run(1);
    server.isReceiving = true;
    network.clock.Run(1);
    EXPECT_THAT(server.TakeMessages(), ElementsAre(Hex("1B") + BigEndian(123, 8) + Bytes{200}, Bytes{ID_LINK_LOST}));
}

TEST_F(Connection, APingIsAnsweredWithTheTimeOfBoth) {
    RawPeer raw(network, server);
    raw.Connect();
    raw.Send(Hex("00 0102030405060708"));
    EXPECT_THAT(raw.TakeMessages(), ElementsAre(Hex("03 0102030405060708") + BigEndian(GetTimeMS() - 2, 8)));
}

TEST_F(Connection, PingsFollowTheLinkWhenAskedForOrPeriodic) {
    // Sets the one-way delay, lets time pass and returns the latest ping, which is about twice the
    // delay if a new one was measured.
    const auto measure = [&](TimeMS delay, TimeMS duration) {
        network.link.faults.delay = delay;
        network.clock.Run(duration);
        return client->GetLastPing(server.Guid());
    };
    client->PingConnected(server.Address(), /*immediately=*/true);
    EXPECT_NEAR(measure(20, 100), 40, 3);
    client->PingConnected(server.Address());
    EXPECT_NEAR(measure(40, 100), 80, 3);
    // A long timeout spares the connection its frequent signs of life. The next value stays at 80
    // although the delay is now 60, which shows that no ping was sent in six seconds.
    client->SetTimeout(60'000);
    EXPECT_NEAR(measure(60, 6000), 80, 3);
    client->SetPeriodicPing(true);
    EXPECT_NEAR(measure(60, 200), 120, 3);
    // One pong may have been held up on the way, but not two.
    EXPECT_NEAR(measure(200, 5500), 120, 3);
    EXPECT_NEAR(measure(200, 5500), 400, 3);
    // The fixture connected before any delay was set, and that quick ping remains the lowest.
    EXPECT_LT(client->GetLowestPing(server.Guid()), 40);

    network.link.faults.delay = 700;
    TestPeer& far = network.AddPeer();
    ASSERT_TRUE(network.Connect(far, server));
    network.clock.Run(1500);
    EXPECT_NEAR(far->GetLastPing(server.Guid()), 1400, 3);
}

TEST_F(Connection, APingThatWasLostAtTheStartIsSoonRepeated) {
    network.link.faults.delay = 20;
    TestPeer& late = network.AddPeer();
    ASSERT_TRUE(late->Connect("127.0.0.1", server.Address().port));
    // Stops at the very moment of connecting, while the first pings are still under way, so that
    // the 50 ms of total loss can swallow them.
    ASSERT_TRUE(network.clock.RunUntil([&] { return late->IsConnected(server.Address()); }));
    network.link.faults.loss = 1;
    network.clock.Run(50);
    network.link.faults.loss = 0;
    network.clock.Run(1200);
    EXPECT_NEAR(late->GetLastPing(server.Address()), 40, 3);
    EXPECT_NEAR(server->GetLastPing(late.Address()), 40, 3);
}

TEST_F(Connection, TheTableAnswersByAddressGuidAndIndex) {
    TestPeer& second = network.AddPeer();
    ASSERT_TRUE(network.Connect(second, server));
    std::array<SystemAddress, 1> room;
    // The return value counts all connections, even when the room holds fewer: two are reported
    // and one is written.
    EXPECT_EQ(server->GetConnectedAddresses(room), 2u);
    EXPECT_EQ(room[0], client.Address());
    std::vector<SystemAddress> addresses;
    std::vector<NetGUID> guids;
    server->GetConnectedLists(addresses, guids);
    EXPECT_THAT(addresses, ElementsAre(client.Address(), second.Address()));
    EXPECT_THAT(guids, ElementsAre(client.Guid(), second.Guid()));
    EXPECT_EQ(server->GetIndexFromAddress(second.Address()), 1);
    EXPECT_EQ(server->GetGUIDFromIndex(1), second.Guid());
    EXPECT_EQ(server->GetAddressFromGUID(second.Guid()), second.Address());
    EXPECT_EQ(server->GetSocket(second.Address()), server->GetSocket());
    EXPECT_TRUE(server->IsConnected(server.Address()) && server->IsConnected(server.Guid()));
    EXPECT_FALSE(server->GetAddressFromIndex(2).IsAssigned() || server->GetGUIDFromIndex(99).IsAssigned());
    EXPECT_TRUE(server->IsLocalAddressText(server->GetLocalAddressText(server->CountLocalAddresses() - 1)));

    const auto pushed = [](const std::optional<ConnectionStatistics>& s) {
        return s.value().runningTotal[UserBytesPushed];
    };
    const uint64_t first = pushed(server->GetStatistics(client.Address()));
    // The acceptance in the handshake alone is 69 bytes long, so the server must have pushed more
    // than that.
    EXPECT_GT(first, 69u);
    EXPECT_EQ(pushed(server->GetStatistics()), first + pushed(server->GetStatisticsByIndex(1)));
    EXPECT_FALSE(server->GetStatistics({10, 1}));

    // A place that falls free is given out again, and its former owner forgotten.
    server->CloseConnection(client.Address(), /*sendNotice=*/false);
    network.clock.Run(1);
    // The figures of a closed connection can still be read until its place is given to another.
    EXPECT_EQ(pushed(server->GetStatistics(client.Address())), first);
    EXPECT_FALSE(server->GetAddressFromIndex(0).IsAssigned());
    RawPeer raw(network, server);
    raw.Connect();
    EXPECT_EQ(server->GetIndexFromAddress(raw.address), 0);
    EXPECT_EQ(server->GetIndexFromAddress(client.Address()), -1);
}

TEST_F(Connection, ItCanBeMovedToANewAddressThatNoOtherHas) {
    TestPeer& other = network.AddPeer();
    ASSERT_TRUE(network.Connect(other, server));
    // The address belongs to a connected peer, so the move is refused and the address keeps its
    // owner.
    server->ReassignAddress(client.Guid(), other.Address());
    network.clock.Run(2);
    EXPECT_EQ(server->GetGUIDFromAddress(other.Address()), other.Guid());

    RawPeer moved(network, server);
    server->ReassignAddress(client.Guid(), moved.address);
    // The guid stays the same while the address changes, so the message follows the connection to
    // its new place.
    server->Send(Bytes{200}, {}, client.Guid());
    network.clock.Run(2);
    EXPECT_THAT(moved.TakeMessages(), ElementsAre(Bytes{200}));
    EXPECT_FALSE(server->IsConnected(client.Address()));
}

TEST_F(Connection, CompressionFromCountedBytesShrinksMessagesAndLosesNone) {
    const Bytes text = Bytes{200} + Bytes(3000, 'e');
    client->SetFrequencyTableTracking(true);
    client->Send(text, {}, server.Address());
    // While the peer runs, there is neither a table to read nor a layer to create. After Stop both
    // calls work.
    EXPECT_FALSE(client->GetOutgoingFrequencyTable());
    EXPECT_FALSE(client->CreateCompressionLayer({}, true));
    client->Stop(100);
    server->Stop();
    const FrequencyTable counted = client->GetOutgoingFrequencyTable().value();
    EXPECT_EQ(counted['e'], 3000u);

    // What one side compresses the other must expand with the same counts, so the client's output
    // layer and the server's input layer share one table.
    ASSERT_TRUE(client->CreateCompressionLayer(counted, /*isInputLayer=*/false));
    ASSERT_TRUE(server->CreateCompressionLayer(counted, /*isInputLayer=*/true));
    ASSERT_TRUE(network.Connect(client.Start(), server.Start()));
    client->SetSplitProgressInterval(1);

    // Some of these begin, once compressed, with the byte of a local notice.
    std::vector<Bytes> sent = {text};
    for (int id = 121; id < 256; ++id) sent.push_back(Bytes(3, id));
    for (const Bytes& message : sent) client->Send(message, {}, server.Address());
    // This id belongs to a local notice, and the server must not pass it on when it comes from
    // outside. The comparison with `sent` would show it.
    client->Send(Bytes{ID_CONNECT_FAILED}, {}, server.Address());
    server->Send(Bytes(2000, 200), {}, client.Address());
    network.clock.Run(50);
    EXPECT_EQ(server.TakeMessages(), sent);
    // 2000 bytes take two datagrams. With an interval of 1 the first part gives one progress
    // notice and the second completes the message.
    EXPECT_THAT(client.TakeIds(), ElementsAre(ID_SPLIT_PROGRESS, 200));
    EXPECT_LT(client->GetCompressionRatio(), 0.4f);
    // A ratio below 0.4 on the way out matches one above 1 / 0.4 = 2.5 on the way in.
    EXPECT_GT(server->GetDecompressionRatio(), 2.5f);

    EXPECT_FALSE(client->DeleteCompressionLayer(/*isInputLayer=*/false));
    client->Stop();
    ASSERT_TRUE(client->DeleteCompressionLayer(/*isInputLayer=*/false));
    // The new peer has no layer, so this works only if the client has really gone back to plain
    // messages.
    EXPECT_TRUE(network.Connect(client.Start(), network.AddPeer()));
}

}  // namespace
}  // namespace vexil::net
