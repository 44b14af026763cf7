/*
 * Carries a connection from its request to the connected state, with remote.mode deciding which
 * messages count at any moment. On the responding side, CheckPassword leads to AcceptConnection
 * either directly or by way of a challenge and its answer. An agreed key first rests in remote.key
 * and reaches Layer() later, so the acceptance itself still travels in the clear. Both sides end
 * in BecomeConnected, which queues the news for the application. IsStraggler, TryAgreedKey and
 * RefuseLatecomer work on whole datagrams instead of single messages.
 */
#include "transport/peer/handshake/ConnectedHandshake.h"

#include "base/Log.h"
#include "transport/peer/handshake/UnconnectedFormats.h"

namespace vexil::net {
namespace {

/// The identifier, the marker and the GUID.
constexpr size_t kPasswordOffset = 25;
constexpr size_t kMinAcceptanceBytes = 10;
constexpr size_t kMinConfirmationBytes = 8;

// Counted from the record's connectionTime; after that IsStraggler no longer holds any datagram
// back.
constexpr TimeMS kStragglerLifetime = 10'000;

// Between these two ports the connection request is traced on the console.
constexpr uint16_t kTracedRequesterPort = 60000;
constexpr uint16_t kTracedResponderPort = 60001;

}  // namespace

void ConnectedHandshake::RequestConnection(RemoteSystemRecord& remote, const ConnectOptions& options) {
    if (remote.WasConnected()) return;
    // Set even when no request is sent below, because the crossed-challenge test, the capacity
    // check and HandleWrongPassword all read it.
    remote.weInitiated = true;
    // The other side's own attempt may have got further than ours, and will do for both.
    if (remote.mode != ConnectMode::Unverified) return;

    remote.mode = ConnectMode::Requesting;
    // A timeout of 0 leaves the layer's present setting as it is.
    if (options.timeout != 0) remote.Layer().SetTimeoutTime(options.timeout);

    // The field order must match kPasswordOffset. The password comes last and without a length, so
    // the end of the message is the end of the password.
    BitStream request;
    request.WriteUInt8(ID_CONNECTION_REQUEST);
    request.WriteBytes(OFFLINE_MESSAGE_MAGIC);
    request.WriteGUID(m_State.identity.GetGUID());
    request.WriteBytes(BytesOf(options.password));
    Trace("Sending", kTracedRequesterPort, kTracedResponderPort, remote);
    m_Sender.SendImmediate(remote, request, Urgent(ReliabilityKind::Reliable));
}

void ConnectedHandshake::HandleConnectionRequest(RemoteSystemRecord& remote, ByteSpan request) {
    Trace("Got", kTracedResponderPort, kTracedRequesterPort, remote);
    if (remote.IsClosing()) return;
    // Requesting belongs here too, because the other side may ask while our own request is still
    // under way.
    if (remote.mode == ConnectMode::Unverified || remote.mode == ConnectMode::Requesting) {
        CheckPassword(remote, request);
    } else if (remote.mode >= ConnectMode::AwaitingEncryptedTraffic && !remote.Layer().IsOutgoingDataWaiting()) {
        // While the last answer is on its way, another would only multiply the datagrams to a forged sender.
        SendConnectionAccepted(remote);
    }
}

void ConnectedHandshake::CheckPassword(RemoteSystemRecord& remote, ByteSpan request) {
    const ByteSpan password = BytesOf(m_State.settings.incomingPassword);
    // The whole rest of the message must equal the password. With a password of 3 bytes only a
    // request of 28 bytes can pass, and with none set only one of exactly 25.
    if (request.size() < kPasswordOffset || !std::ranges::equal(request.subspan(kPasswordOffset), password)) {
        BitStream refusal;
        refusal.WriteUInt8(ID_WRONG_PASSWORD);
        refusal.WriteGUID(m_State.identity.GetGUID());
        m_Sender.SendImmediate(remote, refusal, Urgent(ReliabilityKind::Reliable));
        // The record stays until the refusal has gone out; closing it at once could lose the
        // message.
        remote.closing = Closing::WhenSent;
        return;
    }

    if (m_State.keyExchange.IsEnabled() && !m_State.keyExchange.IsExempt(remote.address.ToString(false))) {
        SendSecuredConnectionResponse(remote);
    } else {
        AcceptConnection(remote, std::nullopt);
    }
}

void ConnectedHandshake::SendSecuredConnectionResponse(RemoteSystemRecord& remote) {
    BitStream challenge;
    // HandleSecureAnswer needs this cookie to read the answer, so it is kept with the record until
    // then.
    remote.cookie = m_State.keyExchange.WriteChallenge(remote.address, challenge);
    remote.mode = ConnectMode::AwaitingAnswer;
    remote.earlyMessages.clear();
    m_Sender.SendImmediate(remote, challenge, Urgent(ReliabilityKind::Reliable));
}

void ConnectedHandshake::AnswerSecureChallenge(RemoteSystemRecord& remote, ByteSpan challenge) {
    // When both sides connect at once, we may have accepted or challenged them as well. Of two challenges, one counts.
    const bool isCrossed =
        remote.weInitiated &&
        (remote.mode == ConnectMode::Admitted ||
         (remote.mode == ConnectMode::AwaitingAnswer && m_State.identity.GetGUID().value < remote.guid.value));
    // The link may repeat a challenge. A second answer would leave the two sides with different keys.
    const bool isExpected = (remote.mode == ConnectMode::Requesting || isCrossed) && !remote.IsClosing();
    // If GUIDs 5 and 9 challenge each other, side 5 answers and side 9 ignores the challenge it
    // got, which leaves one exchange and one key.
    if (challenge.size() != KeyExchange::kChallengeBytes || !isExpected) return;

    BitStream answer;
    // The key is only stored here. The answer must go out unenciphered, since the other side
    // cannot work out the key before reading it; HandleRequestAccepted switches encryption on.
    remote.key = m_State.keyExchange.AnswerChallenge(challenge, answer);
    remote.earlyMessages.clear();
    if (remote.key) {
        remote.mode = ConnectMode::AnsweringChallenge;
        m_Sender.SendImmediate(remote, answer, Urgent(ReliabilityKind::Reliable));
    } else {
        m_State.incoming.push_back(remote.MakeNotice(ID_KEY_MISMATCH));
        remote.closing = Closing::WhenSent;
    }
}

void ConnectedHandshake::HandleSecureAnswer(RemoteSystemRecord& remote, ByteSpan answer) {
    const bool isExpected = remote.mode == ConnectMode::AwaitingAnswer && !remote.IsClosing();
    if (answer.size() != KeyExchange::kAnswerBytes || !isExpected) return;
    // An answer that yields no key changes nothing, and the record goes on waiting in the same
    // mode.
    if (const std::optional<ConnectionKey> key = m_State.keyExchange.ReadAnswer(remote.cookie, answer)) {
        AcceptConnection(remote, key);
    }
}

// A connection begins with the first datagram that has a message of the handshake, and earlier ones are stragglers. A
// datagram that is refused here is not acknowledged, and so comes again if it matters.
bool ConnectedHandshake::IsStraggler(RemoteSystemRecord& remote, ByteSpan datagram) {
    // Under encryption the key already tells the connections apart, so the source times are needed
    // only before that.
    if (remote.Layer().IsEncrypting() || HasElapsed(kStragglerLifetime, remote.connectionTime, GetTimeMS()))
        return false;
    BitStream body(datagram);
    DatagramHeader header;
    if (!header.Read(body) || !header.isValid || header.isAck || header.isNak) return false;

    const auto sourceTime = static_cast<uint32_t>(header.sourceTime);
    // Until a first time is set, only a datagram with a handshake message passes. Its time then
    // becomes the mark for later ones, which are no longer searched for such a message.
    if (!remote.firstSourceTime && !BeginsConnection(body, remote.mode)) return true;
    const uint32_t first = remote.firstSourceTime.value_or(sourceTime);
    remote.firstSourceTime = first;
    // The signed difference survives a wrap of the 32-bit clock. With a first time of 1000, 990
    // gives -10 and is a straggler; with 0xFFFFFFF0, a time of 0x10 gives +32 and is not.
    return static_cast<int32_t>(sourceTime - first) < 0;
}

bool ConnectedHandshake::BeginsConnection(BitStream& messages, ConnectMode mode) {
    constexpr uint8_t kIds[] = {ID_CONNECTION_REQUEST, ID_SECURE_CHALLENGE, ID_REQUEST_ACCEPTED, ID_INCOMING_LINK,
                                ID_WRONG_PASSWORD};
    while (const std::optional<InternalPacket> packet = CreateInternalPacketFromBitStream(messages)) {
        const Payload message = m_State.inputLayer.Decode(Payload(packet->data));
        // An empty message has no identifier, and message[0] below would read past its end.
        if (message.empty()) continue;
        // An unverified system can only begin with its request.
        const bool isExpected = mode == ConnectMode::Unverified ? message[0] == ID_CONNECTION_REQUEST
                                                                : std::ranges::find(kIds, message[0]) != std::end(kIds);
        if (isExpected) return true;
    }
    return false;
}

void ConnectedHandshake::RefuseLatecomer(const NetSocket& socket, ByteSpan datagram,
                                         const SystemAddress& sender) const {
    BitStream body(datagram);
    DatagramHeader header;
    // While there is room nothing is sent. Acknowledgements are passed over as well, since they
    // carry no request.
    if (m_State.HasIncomingCapacity() || !header.Read(body) || !header.isValid || header.isAck || header.isNak) return;

    while (const std::optional<InternalPacket> packet = CreateInternalPacketFromBitStream(body)) {
        const Payload message = m_State.inputLayer.Decode(Payload(packet->data));
        if (message.size() < kPasswordOffset || message[0] != ID_CONNECTION_REQUEST) continue;
        NetGUID requester;
        // The GUID ends where the password begins, so its own size is taken off the offset to find
        // its start.
        BitStream(ByteSpan(message).subspan(kPasswordOffset - sizeof requester.value)).ReadGUID(requester);
        m_State.SendDirect(socket, MakeRejection(ID_SERVER_FULL, requester), sender);
        return;
    }
}

void ConnectedHandshake::TryAgreedKey(RemoteSystemRecord& remote, ByteSpan datagram) {
    if (remote.mode != ConnectMode::AwaitingEncryptedTraffic) return;

    // The trial uses a separate cipher and a copy, so a datagram that fails to decrypt leaves both
    // the layer and the caller's bytes untouched. The key is present because AcceptConnection sets
    // this mode only together with one.
    DatagramCipher cipher;
    cipher.SetKey(*remote.key);
    Vector<uint8_t> copy(datagram.begin(), datagram.end());
    if (!cipher.Decrypt(copy)) return;
    remote.Layer().SetEncryptionKey(remote.key);
    remote.mode = ConnectMode::Admitted;
}

void ConnectedHandshake::AcceptConnection(RemoteSystemRecord& remote, const std::optional<ConnectionKey>& key) {
    // Others may have taken the last place since the reply to the open request.
    if (!remote.weInitiated && !m_State.HasIncomingCapacity()) {
        // Sent outside the connection, because the record is closed straight afterwards and would
        // not resend it.
        m_State.SendDirect(*remote.socket, MakeRejection(ID_SERVER_FULL, remote.guid), remote.address);
        return remote.BeginClosing(Closing::Refused);
    }
    // The layer has no key yet, so the requester can read this before it has switched encryption
    // on. With a key, the mode then waits for proof that the requester has it too.
    SendConnectionAccepted(remote);
    remote.key = key;
    remote.mode = key ? ConnectMode::AwaitingEncryptedTraffic : ConnectMode::Admitted;
}

void ConnectedHandshake::SendConnectionAccepted(RemoteSystemRecord& remote) {
    m_Sender.Reply(remote, MakeAddressExchange(ID_REQUEST_ACCEPTED, remote), Urgent(ReliabilityKind::ReliableOrdered));
}

void ConnectedHandshake::HandleRequestAccepted(RemoteSystemRecord& remote, Payload acceptance) {
    // When both sides connect at once, each has answered the other's request by now.
    const bool isCrossed = remote.mode == ConnectMode::Admitted;
    const bool isExpected = remote.mode == ConnectMode::Requesting || remote.mode == ConnectMode::AnsweringChallenge ||
                            isCrossed || (remote.WasConnected() && m_State.settings.allowAddressChange);
    if (acceptance.size() < kMinAcceptanceBytes || !isExpected || remote.IsClosing()) return;

    // Must come before the reply below, so that ID_INCOMING_LINK is already enciphered and lets
    // the responder's TryAgreedKey succeed. Without an agreed key this passes an empty optional.
    remote.Layer().SetEncryptionKey(remote.key);
    // The maximum keeps a repeated acceptance from moving a confirmed connection back to
    // Connected; it relies on the order of the modes.
    BecomeConnected(remote, std::move(acceptance), std::max(remote.mode, ConnectMode::Connected));
    m_Sender.Reply(remote, MakeAddressExchange(ID_INCOMING_LINK, remote), Urgent(ReliabilityKind::ReliableOrdered));
    if (!isCrossed) m_Sender.SendInternalPing(remote, ReliabilityKind::Unreliable);
}

void ConnectedHandshake::HandleIncomingLink(RemoteSystemRecord& remote, Payload confirmation) {
    if (confirmation.size() < kMinConfirmationBytes) return;
    if (remote.mode == ConnectMode::Connected) {
        // Both sides connected at once, and its acceptance came first.
        remote.mode = ConnectMode::ConnectedAndConfirmed;
        m_State.incoming.push_back(remote.WrapPacket(std::move(confirmation)));
    } else if (!remote.IsClosing() &&
               (remote.mode == ConnectMode::Admitted || remote.mode == ConnectMode::Requesting)) {
        // AwaitingEncryptedTraffic is not accepted above: a confirmation counts only once
        // TryAgreedKey has moved the record to Admitted. A repeat in ConnectedAndConfirmed is
        // ignored.
        BecomeConnected(remote, std::move(confirmation), ConnectMode::ConnectedAndConfirmed);
        m_Sender.SendInternalPing(remote, ReliabilityKind::Unreliable);
    }
}

void ConnectedHandshake::HandleWrongPassword(RemoteSystemRecord& remote, Payload refusal) {
    // Only an attempt of ours that is still open can be refused, so a late or unasked refusal
    // cannot end an established connection.
    if (!remote.weInitiated || remote.WasConnected() || remote.IsClosing()) return;
    m_State.incoming.push_back(remote.WrapPacket(std::move(refusal)));
    remote.BeginClosing(Closing::Refused);
}

BitStream ConnectedHandshake::MakeAddressExchange(MessageID id, const RemoteSystemRecord& remote) const {
    BitStream message;
    message.WriteUInt8(id);
    message.WriteSystemAddress(remote.address);
    // Only the acceptance has this field, and BecomeConnected must skip it there, or the addresses
    // after it would be read two bytes off.
    if (id == ID_REQUEST_ACCEPTED) message.WriteUInt16(remote.address.systemIndex);
    for (const SystemAddress& address : m_State.identity.GetLocalAddresses()) message.WriteSystemAddress(address);
    return message;
}

void ConnectedHandshake::BecomeConnected(RemoteSystemRecord& remote, Payload addressExchange, ConnectMode mode) {
    // Skips the identifier. The callers' length checks guarantee that there is at least that byte.
    BitStream fields(ByteSpan(addressExchange).subspan(1));
    fields.ReadSystemAddress(remote.myExternalAddress);
    if (addressExchange[0] == ID_REQUEST_ACCEPTED) fields.IgnoreBytes(sizeof(SystemIndex));
    for (SystemAddress& address : remote.internalAddresses) fields.ReadSystemAddress(address);
    m_State.identity.SetExternalAddress(remote.myExternalAddress);

    remote.mode = mode;
    m_State.remoteSystems.ReleaseNamesakes(remote);

    // Queued ahead of the early messages, so the application learns of the connection before it
    // gets data from it.
    m_State.incoming.push_back(remote.WrapPacket(std::move(addressExchange)));
    remote.earlyBytes = 0;
    for (Payload& message : std::exchange(remote.earlyMessages, {})) {
        m_State.incoming.push_back(remote.WrapPacket(std::move(message)));
    }
}

void ConnectedHandshake::Trace(const char* step, uint16_t ownPort, uint16_t otherPort,
                               const RemoteSystemRecord& remote) const {
    // The ports are swapped between the two callers, since each side names its own port first.
    if (remote.address.port == otherPort && m_State.identity.FirstLocalAddress().port == ownPort) {
        PrintConsole("%s ID_CONNECTION_REQUEST\n", step);
    }
}

}  // namespace vexil::net
