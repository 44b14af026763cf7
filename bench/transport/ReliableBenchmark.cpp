/*
 * Times reliable, ordered delivery of 1,000 messages of 200 bytes between two peers in one
 * process. Stream::Open has to connect the peers before Stream::Carry can send and receive. The
 * content of a message follows from its number, so one comparison on arrival checks loss, order
 * and data together.
 */
#include <benchmark/benchmark.h>

#include <thread>

#include "transport/NetPeerFactory.h"

namespace vexil::net {
namespace {

constexpr size_t kMessageBytes = 200;
constexpr uint32_t kMaxUnderWay = 1000;
constexpr uint32_t kMessagesPerIteration = 1000;
constexpr uint32_t kIterations = 100;
constexpr TimeMS kPatience = 60'000;

/// Two connected peers, and numbered messages from the one to the other.
class Stream {
public:
    bool Open() {
        m_Receiver->SetIncomingConnectionLimit(1);
        if (!m_Sender->Start(1, {.host = "127.0.0.1"}) || !m_Receiver->Start(1, {.host = "127.0.0.1"})) return false;
        // The receiver was started without naming a port, so the sender takes the one its socket
        // was bound to.
        m_Target = m_Receiver->GetSocket()->boundAddress;
        m_Sender->Connect("127.0.0.1", m_Target.port);
        while (!IsOverdue()) {
            // The first packet decides: anything but an incoming link counts as a failure.
            if (const PacketPtr packet = m_Receiver->Receive()) return packet->data[0] == ID_INCOMING_LINK;
            NetSleep(1);
        }
        return false;
    }

    /// False when one comes out of turn, or not at all.
    bool Carry(uint32_t count) {
        // Sending runs ahead of `goal`, with up to 1,000 messages under way, so the connection
        // stays busy from one iteration to the next. The total is capped at 100,000, just what the
        // fixed number of iterations collects.
        for (const uint32_t goal = m_Received + count; m_Received < goal;) {
            while (m_Sent - m_Received < kMaxUnderWay && m_Sent < kIterations * kMessagesPerIteration) SendNext();
            if (m_Receiver->CountWaitingPackets() == 0) {
                if (IsOverdue()) return false;
                std::this_thread::yield();
            }
            // Checks the goal before receiving, so that no packet is taken out that belongs to the
            // next call.
            while (const PacketPtr packet = m_Received < goal ? m_Receiver->Receive() : nullptr) {
                if (!std::ranges::equal(packet->data, Numbered(m_Received++))) return false;
            }
        }
        return true;
    }

private:
    static std::array<uint8_t, kMessageBytes> Numbered(uint32_t number) {
        // The first byte is the message type, the next four are the number, and the rest stay
        // zero.
        std::array<uint8_t, kMessageBytes> message{ID_FIRST_FREE};
        std::ranges::copy(BytesOf(number), &message[1]);
        return message;
    }

    void SendNext() {
        m_Sender->Send(Numbered(m_Sent++), {SendPriority::Immediate, ReliabilityKind::ReliableOrdered}, m_Target);
    }
    // Counts from construction, so connecting and all iterations share the 60 s.
    bool IsOverdue() const { return GetTimeMS() - m_Start > kPatience; }

    const PeerPtr m_Sender = NetPeerFactory::CreatePeer();
    const PeerPtr m_Receiver = NetPeerFactory::CreatePeer();
    const TimeMS m_Start = GetTimeMS();
    SystemAddress m_Target;
    uint32_t m_Sent = 0;
    uint32_t m_Received = 0;
};

/// Reliable ordered messages over loopback sockets, from slow start on.
void reliable(benchmark::State& state) {
    Stream stream;
    // After an error the loop below does not run, so there is no need to return.
    if (!stream.Open()) state.SkipWithError("the peers did not connect");
    for (auto _ : state) {
        if (!stream.Carry(kMessagesPerIteration)) {
            state.SkipWithError("a message was lost or out of order");
            break;
        }
    }
}
BENCHMARK(reliable)->Iterations(kIterations)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vexil::net
