/*
 * Checks the echo request and its timing, the queue that runs pings on threads, and the choice of
 * local addresses. `PingThreadMain` is called directly with a function that opens a socket, so
 * that a scripted one can fail at each step on a driven clock. One test pings for real, inside a
 * private network.
 */
#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <ifaddrs.h>
#include <net/if.h>

#include <future>

#include "engine/network/ping/LocalAddresses.h"
#include "engine/network/ping/Ping.h"
#include "tests/base/WaitUntil.h"
#include "tests/transport/support/DrivenClock.h"
#include "tests/transport/support/PrivateNetwork.h"
#include "tests/transport/support/TestBytes.h"

namespace vexil {
namespace {

enum class Fault { kNone, kOpen, kTimeoutOption, kConnect, kShortSend, kNoAnswer, kEmptyAnswer, kClose };

/// A host that answers after 42 ms, unless something goes wrong.
class ScriptedSocket final : public EchoSocket {
public:
    ScriptedSocket(Fault fault, net::Bytes& sent) : m_Fault(fault), m_Sent(sent) {}

    bool SetReceiveTimeout(int seconds) override { return seconds == 1 && m_Fault != Fault::kTimeoutOption; }
    bool Connect(const std::string& ip) override { return ip == "10.0.0.1" && m_Fault != Fault::kConnect; }
    bool Close() override { return m_Fault != Fault::kClose; }

    // A short send reports one byte fewer than it was given, as the comparison counts as 1.
    ssize_t Send(std::span<const uint8_t> datagram) override {
        m_Sent = net::ToBytes(datagram);
        return std::ssize(datagram) - (m_Fault == Fault::kShortSend);
    }

    ssize_t Receive(std::span<uint8_t> buffer) override {
        // On the driven clock this takes exactly 42 ms, which is the time that the ping must
        // measure.
        net::NetSleep(42);
        return m_Fault == Fault::kNoAnswer ? -1 : m_Fault == Fault::kEmptyAnswer ? 0 : std::ssize(buffer);
    }

private:
    Fault m_Fault;
    net::Bytes& m_Sent;
};

TEST(Ping, IsDoneOnlyIfTheRequestWentOut) {
    using enum Fault;
    const net::DrivenClock clock;
    // Silence after a sent request still counts as done, with no time. An empty answer does not,
    // and a socket that fails to close spoils nothing.
    const std::tuple<Fault, int, bool> cases[] = {
        {kOpen, -1, false},        {kTimeoutOption, -1, false}, {kConnect, -1, false}, {kShortSend, -1, false},
        {kEmptyAnswer, -1, false}, {kNoAnswer, -1, true},       {kClose, 42, true},    {kNone, 42, true},
    };
    net::Bytes sent;
    for (const auto& [fault, time, isDone] : cases) {
        PingTime ping("10.0.0.1");
        PingThreadMain(ping, [&, fault = fault] {
            return fault == kOpen ? nullptr : std::make_unique<ScriptedSocket>(fault, sent);
        });
        EXPECT_EQ(ping.GetTime(), time) << static_cast<int>(fault);
        EXPECT_EQ(ping.IsDone(), isDone) << static_cast<int>(fault);
    }

    // 0x0800 + 27 * 0x5858 + 0x5800 folds to 0xB151.
    using net::operator+;
    // The complement of 0xB151 is 0x4EAE, the checksum in the header. The 55 letters make 27 words
    // and a half, and the zero fills the last one, for 64 bytes in all.
    EXPECT_EQ(sent, net::Hex("08 00 4E AE 00 00 00 00") + net::Bytes(55, 'X') + net::Hex("00"));
}

TEST(Ping, TheQueueRunsOneAtATime) {
    std::promise<void> gate;
    const std::future<void> opened = gate.get_future();
    std::atomic<int> started = 0;
    PingQueue queue;
    for (int i = 0; i < 2; ++i) {
        queue.Add(std::make_shared<PingTime>("10.0.0.1"), [&] {
            // The first ping is held here until the gate opens, so the second `StartNext` finds it
            // still running and must not start another.
            if (++started == 1) opened.wait();
            return nullptr;
        });
    }
    queue.StartNext();
    queue.StartNext();
    EXPECT_TRUE(WaitUntil([&] { return started == 1; }));
    gate.set_value();
    // `StartNext` is called again on each try, because it starts nothing until the first thread is
    // over.
    EXPECT_TRUE(WaitUntil([&] { return queue.StartNext(), started == 2; }));
}

TEST(Ping, AHostAnswers) {
    // The result is a number: negative if the test cannot be made here, 0 for no answer and 1 for
    // an answer.
    const int hasAnswered = net::RunInPrivateNetwork([] {
        if (!OpenIcmpSocket()) return -1;
        PingTime ping("127.0.0.1");
        PingThreadMain(ping, OpenIcmpSocket);
        return ping.IsDone() && ping.GetTime() != PingTime::kNoAnswer ? 1 : 0;
    });
    if (hasAnswered < 0) GTEST_SKIP() << "may not make a network of its own, or not ping in it";
    EXPECT_TRUE(hasAnswered);
}

TEST(LocalAddresses, AreTheFirstTenThatOthersCanReach) {
    // Deques keep their elements in place as they grow, which the pointers in the chain rely on.
    std::deque<sockaddr_in> addresses;
    std::deque<ifaddrs> chain;
    const auto add = [&](const std::string& ip, unsigned flags = IFF_UP, sa_family_t family = AF_INET) {
        addresses.push_back({.sin_family = family, .sin_addr = {inet_addr(ip.c_str())}});
        ifaddrs* last = chain.empty() ? nullptr : &chain.back();
        chain.push_back(
            {.ifa_flags = flags, .ifa_addr = ip.empty() ? nullptr : reinterpret_cast<sockaddr*>(&addresses.back())});
        if (last) last->ifa_next = &chain.back();
    };
    // Four to be left out: loopback, an interface that is down, one of another family, and one
    // without an address. They take up no place in the list, and the stale entry has to go too.
    add("127.0.0.1");
    add("10.1.0.1", 0);
    add("10.2.0.1", IFF_UP, AF_INET6);
    add("");
    LocalAddressList list = {AddressText{"stale"}};
    EXPECT_EQ(ListIPv4Addresses(&chain[0], list), 0);
    EXPECT_EQ(list, LocalAddressList{});

    // Twelve hosts, 100 to 111, of which the ten places hold 100 to 109.
    for (int host = 100; host < 112; ++host) add("192.168.100." + std::to_string(host));
    EXPECT_EQ(ListIPv4Addresses(&chain[0], list), 10);
    EXPECT_STREQ(list[0].data(), "192.168.100.100");
    EXPECT_STREQ(list[9].data(), "192.168.100.109");
}

}  // namespace
}  // namespace vexil
