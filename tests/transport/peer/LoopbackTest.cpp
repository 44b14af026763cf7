// Real threads, real sockets and the real clock.

#include <arpa/inet.h>
#include <fcntl.h>
#include <gmock/gmock.h>
#include <linux/if_tun.h>
#include <net/if.h>
#include <sys/ioctl.h>
#include <sys/resource.h>
#include <sys/socket.h>

#include <cstring>
#include <filesystem>
#include <thread>

#include "tests/base/WaitUntil.h"
#include "tests/transport/support/PrivateNetwork.h"
#include "tests/transport/support/TestBytes.h"
#include "transport/NetPeerFactory.h"
#include "transport/PluginInterface2.h"
#include "transport/socket/DatagramBatch.h"

namespace vexil::net {
namespace {

constexpr uint8_t kMessage = ID_FIRST_FREE;

// As long as WaitUntil waits: a starved thread must not pass for a silent system.
constexpr TimeMS kPatience = 60'000;
const ConnectOptions kPatiently{.attemptCount = 120};

// Packets with another id are thrown away on the way, so a test has to await ids in the order in
// which they arrive. Answers null if the id has not come by the time WaitUntil gives up.
PacketPtr Await(NetPeerInterface& peer, uint8_t id) {
    PacketPtr packet;
    const bool hasCome = WaitUntil([&] {
        while ((packet = peer.Receive()) && packet->data[0] != id) continue;
        return packet != nullptr;
    });
    return hasCome ? std::move(packet) : nullptr;
}

PeerPtr StartPeer(uint16_t maximumPeers) {
    PeerPtr peer = NetPeerFactory::CreatePeer();
    peer->SetIncomingConnectionLimit(maximumPeers);
    peer->SetTimeout(kPatience);
    // No port is named, so callers learn the real one from AddressOf. EXPECT and not ASSERT,
    // because ASSERT needs a function that returns void.
    EXPECT_TRUE(peer->Start(maximumPeers, {.host = "127.0.0.1"}));
    return peer;
}

SystemAddress AddressOf(const PeerPtr& peer) {
    return peer->GetSocket()->boundAddress;
}

// Takes the notice of the new connection out of both queues, so that whatever a test awaits next
// on either peer belongs to the time after it.
bool Connect(const PeerPtr& client, const PeerPtr& server) {
    return client->Connect("localhost", AddressOf(server).port, kPatiently) && Await(*client, ID_REQUEST_ACCEPTED) &&
           Await(*server, ID_INCOMING_LINK);
}

// The iterator holds a descriptor of its own while it reads, so a count of /proc/self/fd includes
// one for the counting itself. Compare two counts; a single one says little.
ptrdiff_t CountEntries(const char* folder) {
    return std::distance(std::filesystem::directory_iterator(folder), {});
}

TEST(Loopback, SixtyFourClientsAllGetTheirOwnMessagesBack) {
    constexpr uint8_t kClients = 64, kMessages = 20;
    const PeerPtr server = StartPeer(kClients);
    std::vector<PeerPtr> clients;
    // One after the other: a handshake has ten seconds, however many others a busy machine has in hand.
    for (int i = 0; i < kClients; ++i) ASSERT_TRUE(Connect(clients.emplace_back(StartPeer(1)), server));
    for (uint8_t i = 0; i < kClients; ++i) {
        // All 1280 messages are on their way before the server reads the first. The counters are
        // uint8_t because std::array deduces its element type and wants the same one from every
        // value.
        for (uint8_t n = 0; n < kMessages; ++n) clients[i]->Send(std::array{kMessage, i, n}, {}, AddressOf(server));
    }

    for (int i = 0; i < kClients * kMessages; ++i) {
        const PacketPtr packet = Await(*server, kMessage);
        ASSERT_TRUE(packet);
        server->Send(packet->data.Bits(), {}, packet->guid);
    }
    for (uint8_t i = 0; i < kClients; ++i) {
        for (uint8_t n = 0; n < kMessages; ++n) {
            const PacketPtr packet = Await(*clients[i], kMessage);
            ASSERT_TRUE(packet);
            // The second byte shows that the echo went to the client it came from, the third that
            // none was lost, doubled or out of order.
            ASSERT_THAT(ByteSpan(packet->data), testing::ElementsAre(kMessage, i, n));
        }
    }
}

TEST(Loopback, AServerOnEveryInterfaceAnswersFromTheAddressThatWasAsked) {
    const PeerPtr server = NetPeerFactory::CreatePeer(), client = StartPeer(1);
    // More than the single connection that Start allows below: the limit has to come out as 1, not
    // 5.
    server->SetIncomingConnectionLimit(5);
    server->SetTimeout(kPatience);
    ASSERT_TRUE(server->Start(1));
    EXPECT_EQ(server->GetIncomingConnectionLimit(), 1);
    // To all hosts of a network, which is how a game looks for servers.
    ASSERT_TRUE(client->PingHost("127.255.255.255", AddressOf(server).port, /*onlyIfAccepting=*/true));
    // Has to come before the connection, which takes the server's only place, since the ping asks
    // for servers that still accept.
    EXPECT_TRUE(Await(*client, ID_OFFLINE_PONG));

    ASSERT_TRUE(client->Connect("127.0.1.1", AddressOf(server).port, kPatiently));
    ASSERT_TRUE(Await(*server, ID_INCOMING_LINK));
    // Both in one datagram and in a run of many.
    for (const size_t length : {1, 50'000}) {
        server->Send(Bytes(length, kMessage), {}, AddressOf(client));
        const PacketPtr packet = Await(*client, kMessage);
        ASSERT_TRUE(packet);
        EXPECT_EQ(packet->systemAddress.ToString(false), "127.0.1.1");
    }
}

TEST(Loopback, ABatchArrivesAsTheDatagramsThatWentIntoIt) {
    const NetSocket from(SocketLayer::CreateBoundSocket(0, "127.0.0.1")),
        to(SocketLayer::CreateBoundSocket(0, "127.0.0.1"));
    // The kernel can cut a buffer into datagrams of equal length, of which only the last may be
    // shorter. So 100, 100, 40 may travel together but the 100 after them may not, and 200 and
    // 1464 each need a new run. The 40 of 500 bytes make one long run of 20,000 bytes.
    std::vector<size_t> lengths = {100, 100, 40, 100, 200, 200, 1464, 1464};
    lengths.insert(lengths.end(), 40, 500);

    // Without checksums the system refuses to do the cutting, as some devices do.
    for (const int omitsChecksums : {0, 1}) {
        setsockopt(from.descriptor, SOL_SOCKET, SO_NO_CHECK, &omitsChecksums, sizeof omitsChecksums);
        DatagramBatch batch;
        // Each datagram is filled with its own position, 0 to 47, so that two of the same length
        // cannot change places unnoticed.
        for (size_t i = 0; i < lengths.size(); ++i) batch.Add(from, Bytes(lengths[i], i), to.boundAddress);
        batch.Flush();
        for (size_t i = 0; i < lengths.size(); ++i) {
            ReceivedDatagram datagram;
            // Polls instead of blocking, so that a datagram that got lost fails the test and does
            // not hang it.
            ASSERT_TRUE(WaitUntil([&] { return SocketLayer::RecvFrom(to.descriptor, datagram, /*mayWait=*/false); }));
            ASSERT_EQ(ToBytes(datagram.Bytes()), Bytes(lengths[i], i));
        }
    }
}

TEST(Loopback, TheSearchForTheMTUNoticesANarrowWay) {
    // Answers with a number, so that the assertions can be made outside the private network. 0
    // means that no connection came about.
    const auto findMTU = [] {
        const PeerPtr server = StartPeer(1), client = StartPeer(1);
        client->Connect("127.0.0.1", AddressOf(server).port, {.attemptInterval = 50});
        return Await(*client, ID_REQUEST_ACCEPTED) ? static_cast<int>(client->GetMTU(AddressOf(server)) / 10) : 0;
    };
    const int found = RunInPrivateNetwork(findMTU, 1300);
    if (found < 0) GTEST_SKIP() << "may not make a network of its own";
    // Below the 1300 that the network is given. As both sides are divided by ten, anything from
    // 1200 to 1209 passes.
    EXPECT_EQ(found, 1200 / 10);
}

/// 10.0.0.0/8, on a cable that ends nowhere. Answers its descriptor, which holds it, or -1.
int PlugInLooseCable() {
    const int device = open("/dev/net/tun", O_RDWR);
    const NetSocket socket(SocketLayer::CreateBoundSocket(0));
    ifreq request{.ifr_ifrn = {"cable"}};
    // A TAP device carries Ethernet frames, so the kernel must ask by ARP who has an address
    // before it can send there. Nobody reads this device, so no answer comes.
    request.ifr_flags = IFF_TAP | IFF_NO_PI;
    // If the device could not be opened, its descriptor is -1 and this call fails too, so one
    // check serves for both.
    if (ioctl(device, TUNSETIFF, &request) != 0) return -1;
    const sockaddr_in address{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {inet_addr("10.0.0.1")}};
    // Address and flags share a union in ifreq, so this overwrites the flags, while the name
    // beside them stays valid for all three calls. No netmask is set, as the kernel derives /8
    // from the class of 10.0.0.1.
    std::memcpy(&request.ifr_addr, &address, sizeof address);
    if (ioctl(socket.descriptor, SIOCSIFADDR, &request) != 0) return -1;
    request.ifr_flags = IFF_UP;
    return ioctl(socket.descriptor, SIOCSIFFLAGS, &request) == 0 ? device : -1;
}

TEST(Loopback, ASystemThatVanishesFromTheLocalNetworkHoldsUpNobodyElse) {
    // kNoCable is 0 and a private network that cannot be made gives a negative number, so one
    // comparison at the end covers both reasons to skip.
    enum Result { kNoCable, kHeldUp, kLost, kArrived };
    const int result = RunInPrivateNetwork([] {
        if (PlugInLooseCable() < 0) return kNoCable;
        const NetSocket from(SocketLayer::CreateBoundSocket(0)), to(SocketLayer::CreateBoundSocket(0, "127.0.0.1"));
        // The system looks for each of the missing for three seconds.
        const TimeMS start = GetTimeMS();
        const auto isHeldUp = [start] { return GetTimeMS() - start > 2000; };
        // Datagrams that wait for an ARP answer count against the socket's send buffer, and a full
        // buffer is what makes a blocking send wait. The loop ends early once that has happened,
        // so a failure does not take 1000 waits.
        const auto callMissing = [&](const char* ip) {
            for (int i = 0; i < 1000 && !isHeldUp(); ++i) from.SendTo(Bytes(100), {inet_addr(ip), 1});
        };
        callMissing("10.0.0.2");
        // Goes out through the same socket while it still has datagrams for one missing system on
        // its hands. This is the one that must arrive.
        from.SendTo(Bytes(100), to.boundAddress);
        // When many are missing, some is lost, but still nobody waits.
        for (const char* ip : {"10.0.0.3", "10.0.0.4", "10.0.0.5"}) callMissing(ip);
        if (isHeldUp()) return kHeldUp;
        ReceivedDatagram datagram;
        return SocketLayer::RecvFrom(to.descriptor, datagram, /*mayWait=*/false) ? kArrived : kLost;
    });
    if (result <= kNoCable) GTEST_SKIP() << "may not make a network of its own";
    EXPECT_EQ(result, kArrived);
}

TEST(Loopback, RestartsLeaveNoThreadOrSocketBehind) {
    std::thread([] {}).join();  // A sanitizer starts a thread of its own with the first.
    // Counted before either peer exists, so that everything they open has to be gone again at the
    // end.
    const ptrdiff_t files = CountEntries("/proc/self/fd"), threads = CountEntries("/proc/self/task");
    const PeerPtr server = NetPeerFactory::CreatePeer(), client = NetPeerFactory::CreatePeer();
    server->SetIncomingConnectionLimit(1);
    for (NetPeerInterface* peer : {server.get(), client.get()}) peer->SetTimeout(kPatience);

    for (int round = 0; round < 5; ++round) {
        // No datagram to 127.0.0.1 would wake the second socket's thread.
        ASSERT_TRUE(server->Start(1, std::vector<SocketBinding>{{.host = "127.0.0.1"}, {.host = "127.0.0.2"}}));
        ASSERT_TRUE(client->Start(1, {.host = "127.0.0.1"}));
        // From the second round on, this shows that nothing learned in the connection before has
        // survived the restart.
        EXPECT_FALSE(client->GetExternalAddress().IsAssigned());
        const uint16_t secondPort = server->GetSockets().at(1)->boundAddress.port;
        ASSERT_TRUE(client->Connect("127.0.0.2", secondPort, kPatiently));
        const PacketPtr arrival = Await(*server, ID_INCOMING_LINK);
        ASSERT_TRUE(arrival);
        // The client called the second address, so the packet must name the port of that socket
        // and not of the first.
        EXPECT_EQ(arrival->localPort, secondPort);

        // The client stops first and gets time to say goodbye, because the server can only hear
        // the notice while it is still running.
        client->Stop(kPatience);
        EXPECT_TRUE(Await(*server, ID_DISCONNECT_NOTICE));
        server->Stop();
    }
    // Both peers still exist here, so it is Stop and not the destructor that must have closed
    // everything.
    EXPECT_EQ(CountEntries("/proc/self/fd"), files);
    // A joined thread leaves the kernel's list a moment later.
    EXPECT_TRUE(WaitUntil([threads] { return CountEntries("/proc/self/task") <= threads; }));
}

TEST(Loopback, StartRefusesWhatItCannotDoAndKeepsNoSocket) {
    const PeerPtr holder = StartPeer(1), peer = NetPeerFactory::CreatePeer();
    const SocketBinding free{.host = "127.0.0.1"}, taken{AddressOf(holder).port, "127.0.0.1"};

    EXPECT_FALSE(holder->Start(1, free));
    EXPECT_FALSE(peer->Start(0, free));
    EXPECT_FALSE(peer->Start(1, {.lobbyPort = 1}));
    // The first binding can be had and the second cannot, so the socket already made for the first
    // has to be given up again, as the check for an empty list shows.
    EXPECT_FALSE(peer->Start(1, std::vector{free, taken}));
    // A host name is refused here, although Connect takes one.
    EXPECT_EQ(NetSocket(SocketLayer::CreateBoundSocket(0, "localhost")).descriptor, kNoSocket);
    EXPECT_FALSE(peer->IsRunning());
    EXPECT_THAT(peer->GetSockets(), testing::IsEmpty());
    EXPECT_EQ(peer->Send(BytesOf(kMessage), {}, AddressOf(holder)), 0u);
    EXPECT_FALSE(peer->Connect("127.0.0.1", taken.port));
}

TEST(Loopback, OtherThreadsMaySendAndAskWhileConnectionsComeAndGo) {
    struct Watcher : PluginInterface2 {
        ~Watcher() override { Detach(); }
        // Asks the peer from within a call that the peer itself is making, which must not end in a
        // deadlock. Only acknowledgements from a system with a known MTU count.
        void OnAck(uint32_t, const SystemAddress& address, TimeMS) override { acks += GetPeer()->GetMTU(address) > 0; }
        std::atomic<int> acks = 0;
    } watcher;
    const PeerPtr server = StartPeer(4);
    server->AddPlugin(&watcher);
    std::atomic<int> passes = 0;
    server->SetUpdateCallback([&passes](NetPeerInterface&) { ++passes; });

    // Declared after server, the thread is asked to stop and joined before server is destroyed,
    // even when an assertion leaves the test early.
    std::jthread meddler([&server](std::stop_token stop) {
        for (; !stop.stop_requested(); NetSleep(1)) {
            // Index 0 may be empty at this moment, or its connection may end between two of the
            // calls below, and they have to cope with both.
            const SystemAddress first = server->GetAddressFromIndex(0);
            // These broadcasts are the messages that each client awaits in the loop further down.
            server->Send(BytesOf(kMessage), {SendPriority::Immediate}, UNASSIGNED_SYSTEM_ADDRESS, /*broadcast=*/true);
            server->CallRPC("Nothing", {}, first);
            server->GetStatistics();
            server->GetAveragePing(first);
        }
    });
    for (int round = 0; round < 4; ++round) {
        const PeerPtr client = StartPeer(1);
        ASSERT_TRUE(Connect(client, server));
        EXPECT_TRUE(Await(*client, kMessage));
        client->Stop(kPatience);
        EXPECT_TRUE(Await(*server, ID_DISCONNECT_NOTICE));
    }
    // The callback refers to passes, which is declared after server and therefore destroyed before
    // it, so it has to be removed first.
    server->SetUpdateCallback(nullptr);
    EXPECT_GT(watcher.acks, 0);
    EXPECT_GT(passes, 0);
}

TEST(Loopback, APluginHasItsPeerUntilTheLastCallOfItHasReturned) {
    struct Leaver : PluginInterface2 {
        Leaver(std::atomic<bool>& isInside, std::atomic<bool>& hadPeer) : isInside(isInside), hadPeer(hadPeer) {}
        ~Leaver() override { Detach(); }
        // Sleeps in the middle of the call, so that the destruction below falls into it. The
        // results live outside the plugin because they are read after it is gone.
        void OnDirectSocketReceive(BitSpan, const SystemAddress&) override {
            isInside = true;
            NetSleep(30);
            hadPeer = GetPeer() != nullptr;
        }
        std::atomic<bool>& isInside;
        std::atomic<bool>& hadPeer;
    };
    std::atomic<bool> isInside = false, hadPeer = false;
    const PeerPtr peer = StartPeer(1);
    auto leaver = std::make_unique<Leaver>(isInside, hadPeer);
    peer->AddPlugin(leaver.get());
    // The peer pings itself, which brings a datagram to its socket without a second peer.
    peer->PingHost("127.0.0.1", AddressOf(peer).port, /*onlyIfAccepting=*/false);
    ASSERT_TRUE(WaitUntil([&] { return isInside.load(); }));
    // Detach in the destructor has to wait for the running call. If it did not, GetPeer would
    // answer null after the sleep, or hadPeer would still be false when it is checked.
    leaver = nullptr;
    EXPECT_TRUE(hadPeer);
}

// Waking up is all that an idle peer costs, and unlike processor time it can be counted on a busy machine.
TEST(Loopback, IdlePeersSeldomWakeUpYetStillAnswer) {
    const PeerPtr server = StartPeer(1), client = StartPeer(1);
    ASSERT_TRUE(Connect(client, server));

    const auto countWakeUps = [] {
        rusage usage;
        getrusage(RUSAGE_SELF, &usage);
        // Voluntary context switches of all threads of the process: one each time a thread goes to
        // sleep or waits.
        return usage.ru_nvcsw;
    };
    // Measures stretches of 200 ms until one of them is quiet, so that a single disturbed stretch
    // does not fail the test.
    EXPECT_TRUE(WaitUntil([&] {
        const long before = countWakeUps();
        NetSleep(200);
        return countWakeUps() - before < 15;  // Two peers at a pass every 10 ms would make 40.
    }));
    client->Send(BytesOf(kMessage), {SendPriority::Low}, AddressOf(server));
    EXPECT_TRUE(Await(*server, kMessage));
}

}  // namespace
}  // namespace vexil::net
