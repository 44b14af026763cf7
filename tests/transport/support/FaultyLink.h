#pragma once

#include <functional>
#include <map>
#include <random>

#include "tests/transport/support/TestBytes.h"
#include "transport/socket/SocketLayer.h"

namespace vexil::net {

struct Datagram {
    SystemAddress from;
    SystemAddress to;
    Bytes bytes;
};

struct LinkFaults {
    double loss = 0;        ///< The chance that a datagram vanishes.
    double repetition = 0;  ///< The chance that it arrives twice.
    TimeMS delay = 0;
    TimeMS jitter = 0;  ///< Up to this much more delay, which reorders.
};

/// Carries all datagrams while it lives, in memory and with seeded faults; nothing reaches a real network. A socket on
/// every interface is at 127.0.0.1. For use with a DrivenClock: it takes no lock.
class FaultyLink final : public SocketOverride {
public:
    explicit FaultyLink(uint32_t seed = 1) : m_Random(seed) { SocketLayer::SetOverride(this); }
    ~FaultyLink() { SocketLayer::SetOverride(nullptr); }
    FaultyLink(const FaultyLink&) = delete;
    FaultyLink& operator=(const FaultyLink&) = delete;

    /// Sends as if from any address, through the tap and the faults.
    void Send(Datagram datagram);
    /// The next datagram that has arrived at an address, for a test that plays a system itself.
    std::optional<Datagram> Take(const SystemAddress& address);

    bool SendTo(int descriptor, ByteSpan datagram, const SystemAddress& to) override;
    bool RecvFrom(int descriptor, ReceivedDatagram& datagram) override;

    LinkFaults faults;
    /// Sees every datagram before the faults do. It may change it, and drops it by answering false.
    std::function<bool(Datagram&)> tap;

private:
    bool Happens(double chance) { return m_Random() < chance * m_Random.max(); }

    std::mt19937 m_Random;
    std::map<SystemAddress, std::multimap<TimeMS, Datagram>> m_UnderWay;  ///< By destination and time of arrival.
};

}  // namespace vexil::net
