#pragma once

#include "transport/peer/handshake/ConnectedHandshake.h"
#include "transport/peer/handshake/ConnectionAttempts.h"
#include "transport/peer/handshake/Farewells.h"
#include "transport/socket/DatagramReceiver.h"

namespace vexil::net {

/// The work of the update thread.
class UpdateCycle {
public:
    /// The longest time between two passes, unless the peer has long had nothing to do.
    static constexpr TimeUS kInterval = 10'000;

    UpdateCycle(PeerState& state, DatagramReceiver& datagrams, SendPath& sender, ConnectionAttempts& attempts)
        : m_State(state), m_Datagrams(datagrams), m_Sender(sender), m_Attempts(attempts), m_Handshake(state, sender) {}

    /// One pass, under the peer's lock. Answers how long the next may wait if nothing wakes it; 0 only after a pass
    /// that did no more than take a datagram from a socket override.
    TimeUS RunUpdateCycle();

private:
    bool IsAnythingUnderWay() const;
    TimeUS ChoosePause() const;
    bool TakeDatagramFromOverride();
    void HandleDatagram(ReceivedDatagram& datagram);

    void UpdateConnection(RemoteSystemRecord& remote, TimeUS now);
    void KeepAlive(RemoteSystemRecord& remote, TimeMS now);
    void PingIfDue(RemoteSystemRecord& remote, TimeMS now);
    void HoldExcessBack(RemoteSystemRecord& remote);
    void EndConnection(RemoteSystemRecord& remote);
    bool IsMemoryShort() const { return m_HeldBytes > m_State.settings.memoryLimit / 2; }
    void BoundMemory();

    void HandleMessage(RemoteSystemRecord& remote, Payload message);
    void HandlePing(RemoteSystemRecord& remote, ByteSpan ping);
    void Deliver(RemoteSystemRecord& remote, Payload message);

    PeerState& m_State;
    DatagramReceiver& m_Datagrams;
    SendPath& m_Sender;
    ConnectionAttempts& m_Attempts;
    ConnectedHandshake m_Handshake;
    Farewells m_Farewells;
    TimeUS m_LastWork = 0;
    size_t m_HeldBytes = 0;  ///< For all systems, as of the latest pass.
    std::optional<TimeMS> m_LastDropReport;
};

}  // namespace vexil::net
