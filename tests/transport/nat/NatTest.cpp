/*
 * Runs NAT punchthrough and NAT type detection between peers on a test network with its own clock.
 * The fixture connects an asker and a target to a facilitator, whose double answers their
 * requests. A test chooses which probes get lost, starts an attempt with `Punch` or sends an order
 * by hand, lets the clock run, and then compares the messages and probes. Messages often appear as
 * raw bytes, the first being the message ID.
 */
#include <gmock/gmock.h>

#include <set>

#include "tests/transport/support/FacilitatorDouble.h"
#include "tests/transport/support/RawPeer.h"
#include "transport/nat/NatPunchthroughClient.h"
#include "transport/nat/NatTypeDetectionClient.h"

namespace vexil::net {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

struct Log : NatPunchthroughLogger {
    void WriteLine(const char* text) override { lines.push_back(text); }
    std::vector<std::string> lines;
};

class Nat : public testing::Test {
protected:
    // Only the target is told its facilitator here. The asker names one in `OpenNAT`, so tests
    // that send it orders without that call have to set it themselves.
    void SetUp() override {
        asker->AddPlugin(&askerNat);
        target->AddPlugin(&targetNat);
        askerNat.SetLogger(&log);
        targetNat.SetFacilitator(facilitator.Address());
        ASSERT_TRUE(network.Connect(asker, facilitator) && network.Connect(target, facilitator));
    }

    /// Drops the probes that `isBlocked` picks, and notes the asker's.
    void BlockProbes(std::function<bool(const Datagram&)> isBlocked) {
        network.link.tap = [this, isBlocked](Datagram& datagram) {
            if (datagram.bytes[0] != ID_OUT_OF_BAND_MESSAGE) return true;
            // Noted before the verdict, so `probes` also holds the dropped ones, and `isBlocked`
            // can count the probe it is asked about.
            if (datagram.from == asker.Address()) probes.push_back(datagram);
            return !isBlocked(datagram);
        };
    }

    void Punch() {
        ASSERT_TRUE(askerNat.OpenNAT(target.Guid(), facilitator.Address()));
        network.clock.Run(4000);
    }

    /// Has the facilitator, or someone else, send the asker a message.
    void Order(TestPeer& from, const Bytes& message) {
        from->Send(message, {}, asker.Address());
        network.clock.Run(5);
    }

    Log log;
    std::vector<Datagram> probes;
    TestNetwork network;
    // The peers are references into `network`, and `service` is built on the facilitator, so the
    // members must keep this order.
    TestPeer& facilitator = network.AddPeer();
    TestPeer& asker = network.AddPeer();
    TestPeer& target = network.AddPeer();
    FacilitatorDouble service{facilitator};
    NatPunchthroughClient askerNat, targetNat;
};

TEST_F(Nat, TwoPeersBehindRoutersFindEachOtherAndConnect) {
    // A router lets in only what answers something that went out.
    std::set<std::pair<SystemAddress, SystemAddress>> opened;
    // Each probe first opens the way for answers, then passes only if the other side has already
    // sent one in the opposite direction. The very first probe is therefore lost, but it lets the
    // other peer's probe in.
    BlockProbes([&opened](const Datagram& probe) {
        opened.insert({probe.from, probe.to});
        return !opened.contains({probe.to, probe.from});
    });
    Punch();

    const Packet* success = asker.Find(ID_NAT_PUNCHTHROUGH_SUCCESS);
    ASSERT_TRUE(success);
    EXPECT_EQ(success->systemAddress, target.Address());
    EXPECT_EQ(success->guid, target.Guid());
    // 74 reports success, and the byte after it is 1 for the peer that asked and 0 for the other.
    EXPECT_THAT(asker.TakeMessages(), ElementsAre(Bytes{74, 1}));
    EXPECT_THAT(target.TakeMessages(), ElementsAre(Bytes{74, 0}));
    EXPECT_EQ(probes.back().bytes, Hex("0D 0D") + BigEndian(asker.Guid().value, 8) + kMarker + Hex("01 0000") +
                                       BigEndian(target.Address().port, 2));
    EXPECT_THAT(facilitator.TakeMessages(),
                testing::IsSupersetOf({Bytes{65} + BigEndian(target.Guid().value, 8),
                                       Hex("43 0000") + BigEndian(asker.Address().port, 2), Bytes{68}}));

    ASSERT_TRUE(network.Connect(asker, target));
    // Refused because the two are connected by now; the next call is refused because no
    // facilitator is connected at that address.
    EXPECT_FALSE(askerNat.OpenNAT(target.Guid(), facilitator.Address()));
    EXPECT_FALSE(askerNat.OpenNAT({5}, {10, 1}));
}

TEST_F(Nat, BlockedProbesGoToThePortAndTheNextAndThenItFails) {
    BlockProbes([](const Datagram&) { return true; });
    Punch();
    std::vector<int> offsets;
    for (const Datagram& probe : probes) offsets.push_back(probe.to.port - target.Address().port);
    // Eight probes go to the target's port and eight to the one after it, 16 in all, before the
    // attempt fails.
    EXPECT_THAT(offsets, ElementsAre(0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1, 1, 1));
    EXPECT_THAT(asker.TakeMessages(), ElementsAre(Bytes{73, 1}));
    EXPECT_THAT(target.TakeMessages(), ElementsAre(Bytes{73, 0}));
}

TEST_F(Nat, InternalAddressesAreProbedFirstAndOnSchedule) {
    BlockProbes([](const Datagram&) { return true; });
    askerNat.SetFacilitator(facilitator.Address());
    const TimeMS start = GetTimeMS() + 100;
    Bytes order = ToBytes(FacilitatorDouble::MakeOrder(start, 7, {10, 65535}, {5}, true).Bytes());
    // Puts two internal addresses into the finished order, with ports 1 and 2 to tell their probes
    // apart.
    std::ranges::copy(AddressBytes({11, 1}) + AddressBytes({12, 2}), order.begin() + 18);
    Order(facilitator, order);

    ASSERT_TRUE(network.clock.RunUntil([&] { return !asker.received.empty(); }));
    // The last part is two rounds of eight probes, 50 ms apart with 100 ms after each, and 100 ms
    // more at the end; altogether 1165 ms after the start time. The second round takes its time
    // although no port follows 65535, so only eight probes to that port are seen.
    EXPECT_NEAR(GetTimeMS() - start, 9 * 15 + 30 + 2 * (7 * 50 + 100) + 100, 3);
    std::vector<int> ports;
    for (const Datagram& probe : probes) ports.push_back(probe.to.port);
    EXPECT_THAT(ports, ElementsAre(1, 1, 2, 2, 65535, 65535, 65535, 65535, 65535, 65535, 65535, 65535));
}

TEST_F(Nat, APathThatWorksOnlyOneWayIsAFailure) {
    // Only the asker's probes are lost. It hears the target but is never heard, which must not
    // count as success.
    BlockProbes([this](const Datagram& probe) { return probe.from == asker.Address(); });
    Punch();
    EXPECT_THAT(asker.TakeIds(), ElementsAre(ID_NAT_PUNCHTHROUGH_FAILURE));
    EXPECT_THAT(log.lines, Contains("Likely unidirectional punchthrough failure to guid " + target.Guid().ToString() +
                                    ", system address " + target.Address().ToString() + "."));
}

TEST_F(Nat, WithRetriesOnlyTheSecondFailureIsReported) {
    // Both sides have to retry, or the second attempt would lack a partner.
    askerNat.GetSettings().retryOnFailure = targetNat.GetSettings().retryOnFailure = true;
    for (const auto& [blockedProbes, outcome, line] :
         {std::tuple{32u, 73, "Failed punchthrough twice."}, {16u, 74, "2nd attempt."}}) {
        probes.clear();
        // One attempt makes 16 probes of the asker. A limit of 32 thus blocks both attempts, while
        // 16 blocks the first and lets the 17th probe through, so the second succeeds. This count
        // is why `probes` is cleared before each case.
        BlockProbes([this, limit = blockedProbes](const Datagram&) { return probes.size() <= limit; });
        Punch();
        EXPECT_THAT(asker.TakeIds(), ElementsAre(outcome));
        EXPECT_THAT(log.lines.back(), testing::HasSubstr(line));
    }
}

TEST_F(Nat, TheFacilitatorsRefusalEndsTheAttemptAndReachesTheApplication) {
    ASSERT_TRUE(askerNat.OpenNAT({5}, facilitator.Address()));
    network.clock.Run(10);
    EXPECT_THAT(asker.TakeIds(), ElementsAre(ID_NAT_TARGET_NOT_CONNECTED));

    BlockProbes([](const Datagram&) { return true; });
    // The order starts attempt 7. A refusal of attempt 7 ends it, so only the refusal (70)
    // arrives. A refusal of attempt 8 is passed on too, but attempt 7 goes on and later fails with
    // 73.
    for (const auto& [attemptId, outcome] : {std::pair{7, std::vector{70}}, {8, std::vector{70, 73}}}) {
        Order(facilitator, ToBytes(FacilitatorDouble::MakeOrder(GetTimeMS(), 7, {10, 1}, {5}, true).Bytes()));
        Order(facilitator, Bytes{70} + BigEndian(5, 8) + BigEndian(attemptId, 2));
        network.clock.Run(2000);
        EXPECT_EQ(asker.TakeIds(), outcome);
    }
}

TEST_F(Nat, OrdersOfOtherSystemsAndCutOrdersAndProbesAreIgnored) {
    // Makes the target a connected system, so its orders are turned down for not coming from the
    // facilitator rather than for coming from a stranger.
    ASSERT_TRUE(network.Connect(target, asker));
    askerNat.SetFacilitator(facilitator.Address());
    BlockProbes([](const Datagram&) { return false; });
    const Bytes begin = ToBytes(FacilitatorDouble::MakeOrder(GetTimeMS(), 7, {10, 1}, {5}, true).Bytes());
    for (const Bytes& order :
         {begin, Hex("43 0001"), Bytes{69} + Bytes(8), Bytes{71} + Bytes(10), Bytes{72} + Bytes(8)}) {
        Order(target, order);
        // The right sender this time, but each order lacks its last byte.
        Order(facilitator, Bytes(order.begin(), order.end() - 1));
    }
    network.clock.Run(2000);
    EXPECT_THAT(probes, IsEmpty());
    EXPECT_THAT(asker.received, IsEmpty());
    EXPECT_THAT(target.received, IsEmpty());

    // The start lies 1000 ms ahead, so the asker already expects GUID 5 and attempt 7 while the
    // probes below arrive.
    Order(facilitator, ToBytes(FacilitatorDouble::MakeOrder(GetTimeMS() + 1000, 7, {10, 1}, {5}, true).Bytes()));
    RawPeer prober(network, asker);
    const auto probe = [&](uint64_t guid, const char* payload) {
        prober.SendDatagram(Hex("0D 0D") + BigEndian(guid, 8) + kMarker + Hex(payload));
    };
    // The first five payloads are too short, and the last is complete but does not begin with 01.
    // After them comes a proper payload from the wrong GUID, 6.
    for (const char* payload : {"", "01", "01 00", "01 0007", "01 0007 00", "02 0007 0000"}) probe(5, payload);
    probe(6, "01 0007 0000");
    EXPECT_THAT(asker.received, IsEmpty());
    probe(5, "01 0007 0000");
    EXPECT_THAT(asker.TakeIds(), ElementsAre(ID_NAT_PUNCHTHROUGH_SUCCESS));
}

TEST_F(Nat, TypeDetectionAsksOnceAtATimeAndKeepsItsSecondSocket) {
    NatTypeDetectionClient detector;
    asker->AddPlugin(&detector);
    // The second call must send nothing, as the first still waits for its result. Only after the
    // result below does another request go out, which makes two in all.
    for (int i = 0; i < 2; ++i) detector.SendNATTypeDetectionRequest(facilitator.Address());
    Order(facilitator, {ID_NAT_TYPE_DETECTION_RESULT, 2});
    EXPECT_THAT(asker.TakeIds(), ElementsAre(ID_NAT_TYPE_DETECTION_RESULT));
    detector.SendNATTypeDetectionRequest(facilitator.Address());
    network.clock.Run(5);

    ASSERT_EQ(facilitator.received.size(), 2u);
    const std::string request = ToText(facilitator.received[0]->data.Bits());
    EXPECT_EQ(ToText(facilitator.received[1]->data.Bits()), request);
    // A request is 25 bits: nine at the front and then the 16 of a port, read below as a binary
    // number. Both requests are equal, so the port of the second socket has not changed.
    ASSERT_THAT(request, testing::AllOf(StartsWith("011010111"), testing::SizeIs(25)));
    const int port = std::stoi(request.substr(9), nullptr, 2);
    EXPECT_NE(port, asker.Address().port);
    // The port is still taken, so the socket stays open after a result.
    EXPECT_TRUE(SocketLayer::IsPortInUse(port, "127.0.0.1"));
}

TEST_F(Nat, TypeDetectionMayAskElsewhereOnceItsServerHasGone) {
    NatTypeDetectionClient detector;
    asker->AddPlugin(&detector);
    ASSERT_TRUE(network.Connect(asker, target));
    detector.SendNATTypeDetectionRequest(target.Address());
    // The target never answers. Losing its connection has to end the waiting request, or the one
    // to the facilitator would be held back.
    target->CloseConnection(asker.Address(), true);
    network.clock.Run(500);
    detector.SendNATTypeDetectionRequest(facilitator.Address());
    network.clock.Run(5);
    EXPECT_TRUE(facilitator.Find(ID_NAT_TYPE_DETECTION_REQUEST));
}

}  // namespace
}  // namespace vexil::net
