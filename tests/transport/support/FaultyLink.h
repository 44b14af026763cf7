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
    TimeMS jitter = 0;        ///< Up to this much more delay, which reorders
    bool keepsOrder = false;  ///< unless this is set.
    TimeMS grouping = 0;      ///< Datagrams arrive together, once in so many milliseconds, as over a radio.
    size_t rate = 0;          ///< What each receiver's line carries, in kilobytes a second; 0 for no limit.
    TimeMS queue = 100;       ///< What waits for the line longer than this is lost.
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
    size_t overflows = 0;  ///< The datagrams that were lost because their line's queue was full.

private:
    /// The way to one address.
    struct Line {
        std::multimap<TimeMS, Datagram> underWay;  ///< By time of arrival.
        TimeUS busyUntil = 0;
        TimeMS lastArrival = 0;
    };

    bool Happens(double chance) { return m_Random() < chance * m_Random.max(); }
    void Carry(Line& line, const Datagram& datagram);

    std::mt19937 m_Random;
    std::map<SystemAddress, Line> m_Lines;
};

}  // namespace vexil::net
