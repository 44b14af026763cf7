#pragma once

#include "transport/NetPeerInterface.h"
#include "transport/peer/state/PeerState.h"

namespace vexil::net {

/// An attempt to connect that has had no answer yet.
struct PendingConnection {
    SystemAddress target;
    SocketPtr socket;
    ConnectOptions options;
    uint64_t requestsMade = 0;
    TimeMS nextRequestTime = 0;
};

/// The requester's side of the handshake's first stage: open requests of ever smaller size, until one is answered.
/// Everything here needs the peer's lock.
class ConnectionAttempts {
public:
    explicit ConnectionAttempts(PeerState& state) : m_State(state) {}

    /// False when there is already an attempt or a connection for that address.
    bool QueueConnectionRequest(const SystemAddress& target, SocketPtr socket, const ConnectOptions& options);
    bool IsEmpty() const { return m_Pending.empty(); }
    bool Contains(const SystemAddress& target) const;
    /// Ends the attempt for that address, if there is one.
    std::optional<PendingConnection> Take(const SystemAddress& target);
    /// Goes on with an attempt that was taken.
    void Resume(const PendingConnection& attempt) { m_Pending.emplace(attempt.target, attempt); }
    void ClearConnectionRequests() { m_Pending.clear(); }

    /// Sends the requests that are due, and reports the attempts that have run out of them.
    void Update(TimeMS now);

private:
    void SendOpenRequest(PendingConnection& attempt, TimeMS now);

    PeerState& m_State;
    Map<SystemAddress, PendingConnection> m_Pending;
};

}  // namespace vexil::net
