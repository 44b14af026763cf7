#include <gmock/gmock.h>

#include <numeric>

#include "tests/transport/support/TestNetwork.h"

// How well connections do on links like those that players have.

namespace vexil::net {
namespace {

constexpr size_t kFast = 10'000;  // KB/s

class Link : public testing::Test {
protected:
    /// One that always has long messages to send.
    TestPeer& AddBusyClient() {
        TestPeer& client = network.AddPeer();
        EXPECT_TRUE(network.Connect(client, server));
        arrived[client.Address()] = 0;
        network.clock.AddTask(&client, [&, sent = size_t{0}]() mutable {
            constexpr size_t kMessageBytes = 50'000, kMostWaiting = 3'000'000;
            for (; sent < arrived[client.Address()] + kMostWaiting; sent += kMessageBytes)
                client->Send(Bytes(kMessageBytes, 200), {}, server.Address());
        });
        return client;
    }

    /// What arrives from each client in that time, in KB/s.
    std::vector<double> Measure(const std::vector<TestPeer*>& clients, int seconds) {
        const std::map<SystemAddress, size_t> before = arrived;
        for (int i = 0; i < seconds * 10; ++i, server.received.clear()) network.clock.Run(100);
        std::vector<double> rates;
        for (const TestPeer* client : clients) {
            rates.push_back(static_cast<double>(arrived[client->Address()] - before.at(client->Address())) / 1000 /
                            seconds);
        }
        return rates;
    }

    /// Sends as a game with many moving things does, some 60 KB/s.
    void Talk(TestPeer& client, int seconds) {
        for (int i = 0; i < seconds * 15; ++i, network.clock.Run(66)) {
            for (int message = 0; message < 60; ++message) client->Send(Bytes(50, 200), {}, server.Address());
        }
    }

    TestNetwork network{4};
    TestPeer& server = network.AddPeer();
    std::map<SystemAddress, size_t> arrived;
};

TEST_F(Link, IsKeptFullByABusyConnection) {
    struct Case {
        const char* name;
        LinkFaults faults;
        double share;
    };
    const Case cases[] = {
        {"loss", {.loss = 0.01, .delay = 20, .rate = kFast}, 0.85},
        {"jitter", {.delay = 20, .jitter = 10, .keepsOrder = true, .rate = kFast}, 0.9},
        {"jitter that reorders", {.delay = 20, .jitter = 10, .rate = kFast}, 0.9},
        {"groups", {.delay = 20, .grouping = 10, .rate = kFast}, 0.85},
        {"more jitter than delay", {.delay = 5, .jitter = 50, .rate = 1000}, 0.8},
        {"jitter that keeps the order on a short way",
         {.delay = 1, .jitter = 40, .keepsOrder = true, .rate = kFast / 2},
         0.7},
        {"far away", {.loss = 0.01, .delay = 100, .rate = 2000}, 0.65},
        {"a bad radio", {.loss = 0.2, .delay = 20, .rate = 1000}, 0.6},
        {"a worse one", {.loss = 0.25, .delay = 100, .rate = 1000}, 0.35},
        {"a bad one with jitter", {.loss = 0.2, .delay = 30, .jitter = 40, .rate = 1000}, 0.55},
        {"a worse one with jitter", {.loss = 0.25, .delay = 50, .jitter = 60, .rate = 2000}, 0.45},
        {"loss and jitter", {.loss = 0.05, .delay = 30, .jitter = 30, .rate = 1000}, 0.7},
        {"loss and jitter that keeps the order",
         {.loss = 0.03, .delay = 30, .jitter = 30, .keepsOrder = true, .rate = 1000},
         0.4},
    };
    server.onPacket = [this](const Packet& packet) { arrived[packet.systemAddress] += packet.data.size(); };
    for (const Case& c : cases) {
        network.link.faults = c.faults;
        TestPeer& client = AddBusyClient();
        Measure({&client}, 5);
        for (int second = 0; second < 6; second += 2) {
            EXPECT_GT(Measure({&client}, 2)[0], c.share * c.faults.rate) << c.name << " after " << second;
        }
        client->Stop();
        network.clock.Run(15'000);
    }
}

TEST_F(Link, IsStillOfUseWhenAnAnswerTakesSeconds) {
    server.onPacket = [this](const Packet& packet) { arrived[packet.systemAddress] += packet.data.size(); };
    network.link.faults = {.loss = 0.01, .delay = 1100, .rate = 200, .queue = 500};
    TestPeer& client = AddBusyClient();
    Measure({&client}, 20);
    EXPECT_GT(Measure({&client}, 40)[0], 0.25 * 200);
}

TEST_F(Link, ALongMessageIsQuickAlsoAfterMinutesOfSmallTalk) {
    network.link.faults = {.loss = 0.08, .delay = 60, .jitter = 60, .keepsOrder = true, .rate = 2000};
    TestPeer& client = network.AddPeer();
    ASSERT_TRUE(network.Connect(client, server));
    for (int i = 0; i < 2000; ++i, network.clock.Run(60)) client->Send(Bytes(40, 200), {}, server.Address());
    client->Send(Bytes(200'000, 201), {}, server.Address());
    EXPECT_TRUE(network.clock.RunUntil([&] { return server.Find(201); }, 3000));
}

TEST_F(Link, IsNotFloodedWhenItBecomesThinnerThanTheTalk) {
    server.onPacket = [this](const Packet& packet) { arrived[packet.systemAddress] += packet.data.size(); };
    network.link.faults = {.delay = 1, .rate = kFast};
    TestPeer& client = network.AddPeer();
    ASSERT_TRUE(network.Connect(client, server));
    arrived[client.Address()] = 0;
    Talk(client, 5);
    network.link.faults.rate = 30;
    network.link.faults.queue = 300;
    Talk(client, 20);
    network.link.overflows = 0;
    const size_t before = arrived[client.Address()];
    Talk(client, 10);
    EXPECT_LT(network.link.overflows, 20u);
    EXPECT_GT(arrived[client.Address()] - before, 200'000u);
    network.link.faults.rate = kFast;
    network.clock.Run(5000);
    EXPECT_EQ(arrived[client.Address()], 35u * 15 * 60 * 50);
}

TEST_F(Link, IsNotFloodedForLongWhenItWasTooThinFromTheStart) {
    network.link.faults = {.delay = 5, .rate = 15, .queue = 300};
    TestPeer& client = network.AddPeer();
    ASSERT_TRUE(network.Connect(client, server));
    Talk(client, 1);
    network.link.overflows = 0;
    Talk(client, 3);
    EXPECT_LT(network.link.overflows, 5u);
}

TEST_F(Link, IsSharedByTwoBusyConnectionsAlsoWhenOneCameLater) {
    server.onPacket = [this](const Packet& packet) { arrived[packet.systemAddress] += packet.data.size(); };
    network.link.faults = {.delay = 20, .rate = 2000};
    TestPeer& first = AddBusyClient();
    Measure({&first}, 10);
    TestPeer& second = AddBusyClient();
    Measure({&second}, 10);
    const std::vector<double> rates = Measure({&first, &second}, 20);
    EXPECT_GT(rates[0] + rates[1], 0.9 * 2000);
    EXPECT_GT(std::ranges::min(rates), 0.4 * 2000);
}

TEST_F(Link, AWayThatGrowsLongerIsKeptFull) {
    server.onPacket = [this](const Packet& packet) { arrived[packet.systemAddress] += packet.data.size(); };
    network.link.faults = {.delay = 1, .rate = kFast};
    TestPeer& client = AddBusyClient();
    Measure({&client}, 3);
    for (const TimeMS delay : {30, 60}) {
        network.link.faults.delay = delay;
        Measure({&client}, 1);
        EXPECT_GT(Measure({&client}, 3)[0], 0.75 * kFast) << delay;
    }
}

TEST_F(Link, AWayThatGrowsALittleLongerIsNotTakenForAQueue) {
    server.onPacket = [this](const Packet& packet) { arrived[packet.systemAddress] += packet.data.size(); };
    network.link.faults = {.loss = 0.05, .delay = 20, .rate = 1000};
    TestPeer& client = AddBusyClient();
    Measure({&client}, 2);
    network.link.faults.delay = 35;
    Measure({&client}, 15);
    EXPECT_GT(Measure({&client}, 5)[0], 0.7 * 1000);
}

TEST_F(Link, IsTriedEverLessOftenWhileItIsSilentAndThenKeptFullAgain) {
    server.onPacket = [this](const Packet& packet) { arrived[packet.systemAddress] += packet.data.size(); };
    network.link.faults = {.delay = 20, .rate = 2000};
    TestPeer& client = AddBusyClient();
    Measure({&client}, 3);

    int tries = 0;
    network.link.tap = [&](const Datagram&) { return ++tries == 0; };
    network.clock.Run(500);
    tries = 0;
    network.clock.Run(4500);
    EXPECT_LT(tries, 60);
    network.link.tap = nullptr;
    Measure({&client}, 2);
    EXPECT_GT(Measure({&client}, 2)[0], 0.85 * 2000);
}

TEST_F(Link, IsSoonKeptFullAgainAfterAMomentOfSilence) {
    server.onPacket = [this](const Packet& packet) { arrived[packet.systemAddress] += packet.data.size(); };
    network.link.faults = {.delay = 80, .rate = kFast};
    TestPeer& client = AddBusyClient();
    Measure({&client}, 8);
    network.link.faults.loss = 1;
    network.clock.Run(200);
    network.link.faults.loss = 0;
    Measure({&client}, 1);
    EXPECT_GT(Measure({&client}, 3)[0], 0.7 * kFast);
}

TEST_F(Link, SmallTalkIsSoonInTimeAgainAfterSecondsOfSilence) {
    for (const TimeMS delay : {20, 40, 60}) {
        network.link.faults = {.delay = delay, .jitter = delay / 4, .keepsOrder = true};
        TestPeer& client = network.AddPeer();
        ASSERT_TRUE(network.Connect(client, server));
        const auto talk = [&](int times) {
            for (int i = 0; i < times; ++i, network.clock.Run(66)) {
                client->Send(Bytes(200, 200), {}, server.Address());
                server->Send(Bytes(200, 200), {}, client.Address());
            }
        };
        talk(100);
        network.link.faults.loss = 1;
        talk(45);
        network.link.faults.loss = 0;
        talk(15);
        EXPECT_GT(server.received.size(), 155u) << delay;
        EXPECT_GT(client.received.size(), 155u) << delay;
        client->Stop();
        server.received.clear();
    }
}

TEST_F(Link, IsSoonKeptFullAgainOnceTheReceiverHasLoaded) {
    for (const LinkFaults& faults :
         {LinkFaults{.delay = 89, .rate = 2300}, {.loss = 0.1, .delay = 100, .rate = 3000}}) {
        network.link.faults = faults;
        TestPeer& client = network.AddPeer();
        client.onPacket = [&](const Packet& packet) { arrived[client.Address()] += packet.data.size(); };
        ASSERT_TRUE(network.Connect(client, server));
        for (int i = 0; i < 600; ++i) server->Send(Bytes(100'000, 200), {}, client.Address());

        client.isReceiving = false;
        network.clock.Run(50'000);
        client.isReceiving = true;
        network.clock.Run(3000);
        EXPECT_GT(Measure({&client}, 4)[0], 0.4 * faults.rate) << faults.loss;
        client->Stop();
    }
}

TEST_F(Link, SeveralUploadsOverAShortQueueLoseLittleAndGetTheirShares) {
    server.onPacket = [this](const Packet& packet) { arrived[packet.systemAddress] += packet.data.size(); };
    network.link.faults = {.delay = 20, .rate = 2000, .queue = 10};
    std::vector<TestPeer*> clients;
    for (int i = 0; i < 4; ++i) clients.push_back(&AddBusyClient());
    Measure(clients, 15);

    size_t sent = 0;
    network.link.tap = [&](const Datagram& datagram) {
        sent += datagram.to == server.Address();
        return true;
    };
    const size_t overflows = network.link.overflows;
    const std::vector<double> rates = Measure(clients, 20);
    EXPECT_LT(network.link.overflows - overflows, 0.07 * sent);
    EXPECT_GT(std::accumulate(rates.begin(), rates.end(), 0.0), 0.85 * 2000);
    EXPECT_GT(std::ranges::min(rates), 0.4 * 2000 / 4);
}

TEST_F(Link, LossesAreRepairedInAboutARoundTrip) {
    network.link.faults = {.loss = 0.05, .delay = 20};
    TestPeer& client = network.AddPeer();
    ASSERT_TRUE(network.Connect(client, server));
    std::vector<TimeMS> delays;
    server.onPacket = [&](const Packet& packet) {
        TimeMS sent;
        if (BitStream(ByteSpan(packet.data).subspan(1)).ReadUInt64(sent)) delays.push_back(GetTimeMS() - sent);
    };
    // Small ordered messages, 60 a second.
    for (int i = 0; i < 18'000; ++i, network.clock.Run(i % 3 ? 17 : 16)) {
        client->Send(Bytes{200} + BigEndian(GetTimeMS(), 8), {}, server.Address());
    }
    network.clock.Run(1000);
    ASSERT_EQ(delays.size(), 18'000u);
    std::ranges::sort(delays);
    EXPECT_LT(delays[delays.size() / 2], 30u);
    EXPECT_LT(delays[delays.size() * 99 / 100], 150u);
}

}  // namespace
}  // namespace vexil::net
