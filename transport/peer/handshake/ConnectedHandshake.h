#pragma once

#include "transport/peer/SendPath.h"

namespace vexil::net {

/// The handshake's second stage, inside the new connection:
///
///     requester                         responder
///     ID_CONNECTION_REQUEST      ->     checks the password
///                                <-     ID_SECURE_CHALLENGE, if security is on
///     ID_SECURE_ANSWER           ->
///                                <-     ID_REQUEST_ACCEPTED
///     ID_INCOMING_LINK           ->     enciphered from here on, if there is a key
///
/// Each handler takes a message of its identifier, checks its length and the record's state, and needs the peer's lock.
class ConnectedHandshake {
public:
    ConnectedHandshake(PeerState& state, SendPath& sender) : m_State(state), m_Sender(sender) {}

    void RequestConnection(RemoteSystemRecord& remote, const ConnectOptions& options);

    void HandleConnectionRequest(RemoteSystemRecord& remote, ByteSpan request);
    void AnswerSecureChallenge(RemoteSystemRecord& remote, ByteSpan challenge);
    void HandleSecureAnswer(RemoteSystemRecord& remote, ByteSpan answer);
    void HandleRequestAccepted(RemoteSystemRecord& remote, Payload acceptance);
    void HandleIncomingLink(RemoteSystemRecord& remote, Payload confirmation);
    void HandleWrongPassword(RemoteSystemRecord& remote, Payload refusal);

    /// Whether a datagram with messages is still from a former connection between the same two addresses. Its messages
    /// would be taken for those of this one, which have the same numbers.
    bool IsStraggler(RemoteSystemRecord& remote, ByteSpan datagram);
    /// Tells a requester whose record has since gone to others that there is no more room.
    void RefuseLatecomer(const NetSocket& socket, ByteSpan datagram, const SystemAddress& sender) const;
    /// Admits the requester, and switches our encryption on, if this is the first datagram under the agreed key.
    static void TryAgreedKey(RemoteSystemRecord& remote, ByteSpan datagram);

private:
    bool BeginsConnection(BitStream& messages, ConnectMode mode);
    void CheckPassword(RemoteSystemRecord& remote, ByteSpan request);
    void SendSecuredConnectionResponse(RemoteSystemRecord& remote);
    void AcceptConnection(RemoteSystemRecord& remote, const std::optional<ConnectionKey>& key);
    void SendConnectionAccepted(RemoteSystemRecord& remote);
    /// The identifier, how we see the other side, its place in our table if we accept it, and our own addresses.
    BitStream MakeAddressExchange(MessageID id, const RemoteSystemRecord& remote) const;
    /// Takes in the other side's addresses, and hands the application the message and those that overtook it.
    void BecomeConnected(RemoteSystemRecord& remote, Payload addressExchange, ConnectMode mode);
    void Trace(const char* step, uint16_t ownPort, uint16_t otherPort, const RemoteSystemRecord& remote) const;

    PeerState& m_State;
    SendPath& m_Sender;
};

}  // namespace vexil::net
