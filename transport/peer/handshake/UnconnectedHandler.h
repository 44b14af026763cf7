#pragma once

#include "transport/peer/handshake/ConnectedHandshake.h"
#include "transport/peer/handshake/ConnectionAttempts.h"
#include "transport/peer/handshake/UnconnectedFormats.h"

namespace vexil::net {

/// Deals with one datagram from outside the connections: bans, pings, out-of-band messages, and the handshake's first
/// stage, which gives both sides a record and an MTU. It needs the peer's lock.
class UnconnectedHandler {
public:
    UnconnectedHandler(PeerState& state, ConnectionAttempts& attempts, ConnectedHandshake& handshake,
                       const SocketPtr& socket, ByteSpan datagram, const SystemAddress& sender)
        : m_State(state),
          m_Attempts(attempts),
          m_Handshake(handshake),
          m_Socket(socket),
          m_Datagram(datagram),
          m_Sender(sender) {}

    /// False when the datagram is for a connection.
    bool HandleUnconnectedDatagram();

private:
    void HandlePing(const UnconnectedMessage& ping);
    void HandleOpenRequest(const UnconnectedMessage& request);
    void HandleOpenReply(const UnconnectedMessage& reply);
    /// Whether a connection that is in the requester's way has ended, or has yet to show that it has not.
    static bool MayBeOver(RemoteSystemRecord& former);
    /// Why the requester cannot have a record, or nothing once it has one.
    std::optional<MessageID> Admit(const NetGUID& requester);

    /// Ends a request that has had no answer yet, if that is what the rejection is for.
    bool EndRequest(MessageID rejection);

    void TellPlugins() const;
    void Answer(const BitStream& datagram) const { m_State.SendDirect(*m_Socket, datagram, m_Sender); }
    /// Queues `head` and the message's payload for the application, marked as unconnected.
    void Deliver(ByteSpan head, const UnconnectedMessage& message) const;
    /// Tells the application how its attempt ended.
    void Report(MessageID id, const NetGUID& guid) const;
    size_t GetMTU() const { return m_Datagram.size() + kUdpHeaderBytes; }

    PeerState& m_State;
    ConnectionAttempts& m_Attempts;
    ConnectedHandshake& m_Handshake;
    const SocketPtr& m_Socket;
    const ByteSpan m_Datagram;
    const SystemAddress m_Sender;
};

}  // namespace vexil::net
