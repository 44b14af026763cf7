#include "engine/network/ping/Ping.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdio>
#include <numeric>

#include "base/Log.h"
#include "transport/system/NetTime.h"

namespace vexil {
namespace {

constexpr size_t kEchoBytes = 64;
constexpr size_t kHeaderBytes = 8;  // Type, code, checksum, identifier, sequence number.
constexpr uint8_t kEchoRequestType = 8;
constexpr int kEchoTimeoutSeconds = 1;

using Echo = std::array<uint8_t, kEchoBytes>;
using EchoWords = std::array<uint16_t, kEchoBytes / 2>;

/// The inverse of the one's-complement sum, which comes out right in either byte order.
uint16_t InternetChecksum(const EchoWords& words) {
    uint32_t sum = std::accumulate(words.begin(), words.end(), 0u);
    sum = (sum & 0xFFFF) + (sum >> 16);
    sum += sum >> 16;
    return static_cast<uint16_t>(~sum);
}

Echo MakeEchoRequest() {
    Echo request{kEchoRequestType};
    std::fill(request.begin() + kHeaderBytes, request.end() - 1, 'X');
    auto words = std::bit_cast<EchoWords>(request);
    words[1] = InternetChecksum(words);
    return std::bit_cast<Echo>(words);
}

}  // namespace

void PingThreadMain(PingTime& ping, const EchoSocketOpener& openSocket) {
    ping.SetTime(PingTime::kNoAnswer);
    ping.SetDone(false);
    if (ping.GetIP().empty()) return LogError("No IP present in PingTime structure.");

    const std::unique_ptr<EchoSocket> socket = openSocket();
    if (!socket) return std::perror("Ping: Error creating socket");
    if (!socket->SetReceiveTimeout(kEchoTimeoutSeconds)) return std::perror("Ping: Error setting socket options");
    if (!socket->Connect(ping.GetIP())) return std::perror("Ping: Error during connect");

    Echo echo = MakeEchoRequest();
    const net::TimeMS start = net::GetTimeMS();
    if (socket->Send(echo) != std::ssize(echo)) return std::perror("Ping: Error sending ICMP packet");

    const ssize_t received = socket->Receive(echo);
    if (received == 0) return PrintConsole("Ping: Nothing to receive\n");
    if (received < 0) std::perror("Ping: Error receiving ICMP packet response. Possibly a timeout.");
    const int time = received > 0 ? static_cast<int>(net::GetTimeMS() - start) : PingTime::kNoAnswer;

    if (!socket->Close()) std::perror("Ping: Error closing socket");
    ping.SetTime(time);
    ping.SetDone(true);
}

void PingQueue::Add(std::shared_ptr<PingTime> ping, EchoSocketOpener openSocket) {
    m_Waiting.push_back(
        [ping = std::move(ping), openSocket = std::move(openSocket)] { PingThreadMain(*ping, openSocket); });
}

void PingQueue::StartNext() {
    if (m_Waiting.empty() || m_Thread.IsRunning()) return;
    WaitForRunningPing();
    m_Thread.Run(std::move(m_Waiting.front()));
    m_Waiting.pop_front();
}

}  // namespace vexil
