/*
 * Checks remote procedure calls between two connected peers: their bits on the wire, how the
 * receiver finds and runs the function, and how a blocking call gets its reply or gives up. The
 * offered procedures note each call in a shared list and send the arguments back twice, so a test
 * can look at the caller's side and the callee's. Where a test turns isReceiving off, it takes
 * packets from that peer itself and decides when calls run. The last test covers the table of
 * names and indices alone.
 */
#include <gmock/gmock.h>

#include "tests/transport/support/RawPeer.h"
#include "transport/rpc/NetworkIDDirectory.h"
#include "transport/rpc/RpcHeader.h"

namespace vexil::net {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// One character for each bit, so that an expected message can be put together from whole bytes and
// single bits.
std::string Bits(const Bytes& bytes) {
    return ToText(BitSpan(bytes));
}

class RemoteCall : public testing::Test {
protected:
    // "Other" comes first so that "e" gets index 1 on the server. With index 0, a mistaken default
    // could pass for the right one.
    void SetUp() override {
        ASSERT_TRUE(network.Connect(client, server));
        Offer(server, "Other");
        Offer(server, "e");
    }

    /// A procedure that notes its name and argument bits, and replies with its arguments twice.
    void Offer(TestPeer& peer, std::string_view name) {
        peer->RegisterRPC(name, [this](const RpcCallContext& call) {
            calls.push_back(std::string(call.functionName) + " " + ToText(call.arguments));
            for (int i = 0; i < 2; ++i) call.reply.WriteBits(call.arguments);
        });
    }

    std::vector<std::string> calls;
    TestNetwork network;
    TestPeer& server = network.AddPeer();
    TestPeer& client = network.AddPeer();
    const Bytes argument{0xA0};
};

TEST_F(RemoteCall, TheFirstCarriesTheNameAndLaterOnesTheIndex) {
    server.isReceiving = false;
    // The first call carries the name. By the second the client knows the index, and the 0001 at
    // the end of the shorter form is index 1.
    const std::string name = "0" + Bits(BigEndian(8, 4)) + "00001010", threeBits = "0" + Bits(BigEndian(3, 4));
    for (const std::string& procedure : {"1" + name, std::string("0") + "10001"}) {
        // The first three bits of 0xA0 are 101, which is how the message must end and what the
        // function must see.
        EXPECT_TRUE(client->CallRPC("e", {argument.data(), 3}, server.Address()));
        network.clock.Run(5);
        // Takes the call without running it, so that its bits can be compared before
        // HandleRPCMessage runs it.
        const PacketPtr call = server->ReceiveWithoutRPC();
        ASSERT_TRUE(call);
        EXPECT_EQ(ToText(call->data.Bits()), Bits({11}) + procedure + "0" + threeBits + "0" + "101");
        EXPECT_EQ(server->HandleRPCMessage(call->data, call->systemAddress), nullptr);
        // Gives the server's index time to reach the client, which the next round relies on.
        network.clock.Run(5);
        EXPECT_EQ(server->GetRPCName(call->data.Bits()), "e");
        EXPECT_EQ(client->GetRPCName(call->data.Bits(), server.Address()), "e");
    }
    EXPECT_THAT(calls, ElementsAre("e 101", "e 101"));
    EXPECT_EQ(client->GetRPCName(BitSpan(Hex("0B 44"))), "[UNKNOWN]");
}

TEST_F(RemoteCall, ARelayedOneHasItsPrefixAndAnEmptyOneAZero) {
    client->CallRPCStreamEx("", nullptr, server.Guid(), {.timeStamp = 5}, {134, {0x0100000A, 1000}});
    network.clock.Run(5);
    ASSERT_EQ(server.received.size(), 1u);
    const std::string zero = "11110000";
    // 134 is 86 in hexadecimal. The address lies in memory as 0A 00 00 01 and is sent with every
    // bit inverted, as F5 FF FF FE, and 03E8 is port 1000. The time, 5, follows in eight bytes.
    EXPECT_EQ(ToText(server.received[0]->data.Bits()),
              Bits(Hex("86 F5FFFFFE03E8 1B 0000000000000005 0B")) + "1" + zero + "0" + zero + "0" + zero);
}

TEST_F(RemoteCall, TheFunctionLearnsWhoCalledAndWhenAndMayUnregisterItself) {
    // The function removes itself and then goes on using what it captured, so the peer must keep
    // it alive until it returns. A string of 100 characters lives on the heap, where a sanitizer
    // notices a use after destruction; substr(99) leaves its last x.
    server->RegisterRPC("Once", [&, kept = std::string(100, 'x')](const RpcCallContext& call) {
        call.peer.UnregisterRPC("Once");
        calls.push_back(kept.substr(99) + std::string(call.functionName));
        EXPECT_EQ(call.caller, client.Address());
        EXPECT_NEAR(call.timeStamp, 500, 2);
        EXPECT_EQ(call.arguments.data, nullptr);
    });
    // Both calls are under way before the first runs. The second finds nothing registered and must
    // not turn up as a packet for the application either.
    for (int i = 0; i < 2; ++i) client->CallRPC("Once", {}, server.Address(), {.timeStamp = 500});
    network.clock.Run(5);
    EXPECT_THAT(calls, ElementsAre("xOnce"));
    EXPECT_THAT(server.received, IsEmpty());
}

TEST_F(RemoteCall, OnesThatComeFasterThanTheyRunDoNotKeepTheApplication) {
    int count = 0;
    server.isReceiving = false;
    server->RegisterRPC("Work", [&](const RpcCallContext&) {
        // Each call orders the next before it ends, so there is always another one waiting when
        // Receive looks. Had it no limit, it would return only after 1000.
        if (++count < 1000) client->CallRPC("Work", {}, server.Address());
        network.clock.Run(5);
    });
    client->CallRPC("Work", {}, server.Address());
    network.clock.Run(5);
    EXPECT_EQ(server->Receive(), nullptr);
    // At 5 ms a call, 11 to 49 calls mean that Receive returned after 55 to 245 ms.
    EXPECT_THAT(count, testing::AllOf(testing::Gt(10), testing::Lt(50)));
}

TEST_F(RemoteCall, OnesThatComeFasterThanTheyRunKeepNobodyElseWaitingAndEndWithTheirCaller) {
    server.isReceiving = false;
    uint32_t called = 0, ran = 0;
    server->RegisterRPC("Work", [&](const RpcCallContext& call) {
        // The caller numbers its calls, so this notices any that is lost, doubled or out of order.
        EXPECT_EQ(ToBytes(call.arguments.Bytes()), ToBytes(BytesOf(ran)));
        ++ran;
        network.clock.Run(1);
    });
    // Answers how long it took until the id was heard, or at least 6000 if it never was. The inner
    // loop empties the queue even after a hit, which is why it uses |= to remember it.
    const auto hear = [&](uint8_t id) {
        const TimeMS start = GetTimeMS();
        for (bool isHeard = false; !isHeard && !HasElapsed(6000, start, GetTimeMS()); network.clock.Run(5)) {
            while (const PacketPtr packet = server->Receive()) isHeard |= packet->data[0] == id;
        }
        return GetTimeMS() - start;
    };
    for (const auto& [sendNotice, notice] : {std::pair{true, ID_DISCONNECT_NOTICE}, {false, ID_LINK_LOST}}) {
        TestPeer& flooder = network.AddPeer();
        ASSERT_TRUE(network.Connect(flooder, server));
        // Both start again at 0 for each flooder, since the function compares the numbers it gets
        // with its own count.
        called = ran = 0;
        network.clock.AddTask(&flooder, [&] {
            for (int i = 0; i < 3; ++i, ++called) flooder->CallRPC("Work", BytesOf(called), server.Address());
        });
        // Nobody has sent 200 yet, so this just lets the calls pile up for six seconds. The same
        // message from the client must then get past them within one.
        EXPECT_GE(hear(200), 6000);
        client->Send(Bytes{200}, {}, server.Address());
        EXPECT_LT(hear(200), 1000);
        server->CloseConnection(flooder.Address(), sendNotice);
        EXPECT_LT(hear(notice), 1000);
        // Calls of the closed connection that have not run yet are dropped, not worked off.
        EXPECT_EQ(server->CountWaitingPackets(), 0u);
        network.clock.RemoveTask(&flooder);
    }
}

TEST_F(RemoteCall, ABroadcastGivesEachSystemOneCallInItsOwnTerms) {
    TestPeer& second = network.AddPeer();
    ASSERT_TRUE(network.Connect(client, second));
    // Here "e" has index 0, on the server index 1. The second broadcast can use indices, so each
    // system must get its own.
    Offer(second, "e");
    for (const uint8_t byte : {1, 2}) {
        EXPECT_TRUE(client->CallRPC("e", BytesOf(byte), {}, {.broadcast = true}));
        network.clock.Run(5);
    }
    EXPECT_THAT(calls, ElementsAre("e 00000001", "e 00000001", "e 00000010", "e 00000010"));

    // In a broadcast the address names the one to leave out. The client is the only system the
    // server knows, so nobody is left to call.
    EXPECT_FALSE(server->CallRPC("e", {}, client.Address(), {.broadcast = true}));
    EXPECT_FALSE(client->CallRPC("e", {}, SystemAddress{10, 1}));
    EXPECT_FALSE(client->CallRPC(std::string(257, 'e'), {}, server.Address()));
}

TEST_F(RemoteCall, AMemberCallRunsOnTheObjectOrItsParent) {
    struct Thing : NetworkIDObject {
        // The peer asks this to find the object that a call really runs on.
        NetworkIDObject* GetParent() override { return parent; }
        Thing* parent = nullptr;
        int hits = 0;
    } whole, piece;
    piece.parent = &whole;
    NetworkIDDirectory directory;
    server->SetNetworkIDDirectory(&directory);
    // All three share the local number 1 and differ only in the owner. The third is never added,
    // so its call must hit nothing.
    const NetworkID byGuid{directory.GetOwnerGuid(), {}, 1}, byAddress{{}, server.Address(), 1}, unknown{{5}, {}, 1};
    ASSERT_TRUE(directory.Add(byGuid, whole) && directory.Add(byAddress, piece));
    server->RegisterMemberRPC(
        "Hit", [](NetworkIDObject& object, const RpcCallContext&) { ++static_cast<Thing&>(object).hits; });

    for (const NetworkID& id : {byGuid, byAddress, unknown})
        client->CallRPC("Hit", {}, server.Address(), {.networkID = id});
    network.clock.Run(5);
    // One hit came directly, the other was meant for piece and went to its parent.
    EXPECT_EQ(whole.hits, 2);
    EXPECT_EQ(piece.hits, 0);
}

TEST_F(RemoteCall, AFaultyOneRunsNothingAndSaysWhy) {
    server->RegisterMemberRPC("Hit", [](NetworkIDObject&, const RpcCallContext&) { FAIL(); });
    const NetworkID id{{5}, {1, 2}, 1};
    // Each header is wrong in one way only, so that the error can be matched to its cause. The
    // last promises more argument bits than the message holds.
    const std::pair<RpcHeader, const char*> cases[] = {{{.name = "Nobody"}, "function not registered"},
                                                       {{.index = 9}, "Unable to retreive RPC node"},
                                                       {{.name = "Hit"}, "without network ID"},
                                                       {{.name = "e", .networkID = id}, "Network ID used for static"},
                                                       {{.name = "e", .argumentBits = UINT32_MAX}, "Not enough data"}};
    for (const auto& [header, error] : cases) {
        BitStream message;
        header.Write(message);
        EXPECT_THAT(server->HandleRPCMessage(message.Bytes(), client.Address()), HasSubstr(error));
    }

    BitStream whole;
    RpcHeader{.timeStamp = 1, .name = "Hit", .networkID = id}.Write(whole);
    for (size_t length = 0; length < whole.Bytes().size(); ++length) {
        // Every shorter version of a valid message, from 0 bytes up. Each is copied into a buffer
        // of its own, so that reading past the cut cannot quietly find the rest of the whole one.
        const Bytes cut = ToBytes(whole.Bytes().first(length));
        EXPECT_THAT(server->HandleRPCMessage(cut, client.Address()), HasSubstr("Internal RPC error.")) << length;
    }
    EXPECT_THAT(calls, IsEmpty());
}

TEST_F(RemoteCall, ABlockingOneGetsItsOwnReplyAndLeavesOtherPacketsInOrder) {
    RawPeer bystander(network, client);
    bystander.Connect();
    client.isReceiving = false;
    // An answer from a system that was not asked, which the blocking call must not take for its
    // own.
    bystander.Send({ID_RPC_ANSWER, 0x66});
    network.link.faults.delay = 60;
    // Still on their way when the call begins, so they arrive while it waits and have to be set
    // aside in order.
    for (const uint8_t id : {200, 201, 202}) server->Send(Bytes{id}, {}, client.Address());

    BitStream reply;
    EXPECT_TRUE(client->CallRPC("e", BitSpan(argument), server.Address(), {.reply = &reply}));
    EXPECT_EQ(ToBytes(reply.Bytes()), argument + argument);
    EXPECT_EQ(client->CountWaitingPackets(), 3u);
    client.isReceiving = true;
    network.clock.Run(1);
    EXPECT_THAT(client.TakeIds(), ElementsAre(200, 201, 202));

    // One that the other side cannot run ends too, long before its patience does.
    reply.Reset();
    const TimeMS start = GetTimeMS();
    server->UnregisterRPC("e");
    const Delivery patient{.reliability = ReliabilityKind::UnreliableSequenced};
    for (const char* name : {"e", "Nobody"}) {
        EXPECT_TRUE(client->CallRPC(name, {}, server.Address(), {.delivery = patient, .reply = &reply}));
    }
    EXPECT_EQ(reply.GetWriteOffset(), 0u);
    // With 60 ms each way, two round trips take about 240 ms. The server therefore has to answer
    // even a call that it cannot run.
    EXPECT_LT(GetTimeMS() - start, 400u);
}

TEST_F(RemoteCall, ABlockingBroadcastGetsTheReplyOfWhoeverCanRunIt) {
    TestPeer& second = network.AddPeer();
    ASSERT_TRUE(network.Connect(client, second));
    Offer(second, "Second");
    // "Other" exists only on the server, "Second" only on the second peer and "Nobody" on neither.
    // A refusal from one must not end the wait for the other, and refusals from both leave the
    // reply empty.
    for (const auto& [name, expected] :
         {std::pair{"Other", argument + argument}, {"Second", argument + argument}, {"Nobody", Bytes()}}) {
        BitStream reply;
        EXPECT_TRUE(client->CallRPC(name, BitSpan(argument), {}, {.broadcast = true, .reply = &reply}));
        EXPECT_EQ(ToBytes(reply.Bytes()), expected) << name;
    }

    // One that is stuck holds up nobody for long once another has answered, and one that leaves not at all.
    BitStream reply;
    // The second peer no longer handles calls, so it neither replies nor refuses.
    second.isReceiving = false;
    const TimeMS start = GetTimeMS();
    EXPECT_TRUE(client->CallRPC("Nobody", {}, {}, {.broadcast = true, .reply = &reply}));
    EXPECT_NEAR(GetTimeMS() - start, 1500, 100);
    second->Stop(0);
    EXPECT_TRUE(client->CallRPC("Nobody", {}, {}, {.broadcast = true, .reply = &reply}));
}

TEST_F(RemoteCall, ABlockingOneGivesUpAfterThreePingsIfUnreliableAndOtherwiseWithTheConnection) {
    network.link.faults.delay = 50;
    TestPeer& far = network.AddPeer();
    ASSERT_TRUE(network.Connect(far, server));
    // Only after the connection stands, as nothing gets through from here on.
    network.link.faults.loss = 1;

    BitStream reply;
    // The unreliable call must come first, as the connection does not survive the reliable one. A
    // ping takes 100 ms, so three make about 300. The silence lasts ten seconds in all, of which
    // the first call has used 320 ms, leaving 9680 for the second.
    for (const auto& [kind, result, waited] :
         {std::tuple{ReliabilityKind::Unreliable, true, 320}, {ReliabilityKind::Reliable, false, 9680}}) {
        const TimeMS start = GetTimeMS();
        EXPECT_EQ(far->CallRPC("e", {}, server.Address(), {.delivery = {.reliability = kind}, .reply = &reply}),
                  result);
        EXPECT_NEAR(GetTimeMS() - start, waited, waited / 10);
    }
    EXPECT_EQ(reply.GetWriteOffset(), 0u);
}

TEST(RPCMap, IndicesStayPutAndFreeOnesAreReused) {
    RPCMap map;
    for (const char* name : {"A", "B", "C"}) map.Register({name});
    EXPECT_FALSE(map.Register({"A"}));
    map.Remove("B");
    map.Register({"D"});
    // A, B and C had 0, 1 and 2. Removing B leaves C where it is, D fills the gap at 1, and 255
    // means that a name is not there.
    EXPECT_THAT((std::array{map.IndexOfName("B"), map.IndexOfName("C"), map.IndexOfName("D")}), ElementsAre(255, 2, 1));

    // The other side's index wins: C moves from 2 to 0, pushes out A and leaves its old place
    // empty.
    map.RecordRemoteIndex("C", 0);
    EXPECT_THAT((std::array{map.IndexOfName("A"), map.IndexOfName("C")}), ElementsAre(255, 0));
    EXPECT_FALSE(map.EntryAt(2));

    // C and D are left, so counting starts at 2. Names differ by their length, and the table is
    // full at 255 entries, 0 to 254, since 255 is kept for "not found".
    int registered = 2;
    while (registered < 300 && map.Register({String(registered, 'x')})) ++registered;
    EXPECT_EQ(registered, 255);
}

}  // namespace
}  // namespace vexil::net
