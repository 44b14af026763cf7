#include "transport/peer/UpdateCycle.h"

#include "base/Log.h"
#include "base/text/Strings.h"
#include "transport/peer/handshake/UnconnectedHandler.h"
#include "transport/rpc/RpcHeader.h"

namespace vexil::net {
namespace {

// Waking up is all that an idle peer spends, so after a quiet spell it wakes only to keep its connections alive.
constexpr TimeUS kQuietBeforeDoze = 100'000;
constexpr TimeUS kDozeInterval = 100'000;

constexpr TimeMS kHandshakeTimeout = 10'000;
/// The most that a system can make us keep before it is connected: more than a full window of datagrams.
constexpr size_t kMaxHeldBytesInHandshake = 4 << 20;
/// A system that has left may still be resending the last messages that were lost.
constexpr TimeMS kMaxWaitForLastMessages = 3000;
/// An application that takes nothing for longer hangs, and others must not keep everything for it.
constexpr TimeMS kLongestLoad = 60'000;
/// How much may wait of one system's messages, beside its share of the line.
constexpr size_t kMaxExcess = 32 << 20;
/// A system that floods a server may be dropped, and come back, many times a second.
constexpr TimeMS kDropReportInterval = 60'000;
constexpr TimeMS kPingInterval = 5000;
/// Until the first pong, the time stamps of the other side cannot be told from nonsense.
constexpr TimeMS kFirstPingInterval = 500;
constexpr size_t kPingBytes = 9;
constexpr size_t kPongBytes = 17;

bool IsOneOf(uint8_t id, std::initializer_list<MessageID> ids) {
    return std::ranges::find(ids, id) != ids.end();
}

/// The application trusts these to come from its own peer. A true rejection comes before there is a connection.
bool IsLocalNotice(uint8_t id) {
    return IsOneOf(id, {ID_CONNECT_FAILED, ID_ALREADY_LINKED, ID_SERVER_FULL, ID_LINK_LOST, ID_KEY_MISMATCH,
                        ID_ADDRESS_BANNED, ID_PROTOCOL_MISMATCH, ID_RECONNECT_TOO_SOON, ID_TAMPERED_MESSAGE,
                        ID_SPLIT_PROGRESS, ID_NAT_PUNCHTHROUGH_FAILURE, ID_NAT_PUNCHTHROUGH_SUCCESS, ID_SEND_RECEIPT});
}

/// The rest is the application's.
bool IsForPeer(uint8_t id) {
    return id < ID_RPC_CALL ||
           IsOneOf(id, {ID_REQUEST_ACCEPTED, ID_INCOMING_LINK, ID_DISCONNECT_NOTICE, ID_WRONG_PASSWORD});
}

/// Behind a time stamp these would change nothing here, yet the application would believe them.
bool IsStampedChangeOfState(ByteSpan message) {
    return message[0] == ID_TIME_STAMP && IsOneOf(GetMessageID(message), {ID_REQUEST_ACCEPTED, ID_INCOMING_LINK,
                                                                          ID_DISCONNECT_NOTICE, ID_WRONG_PASSWORD});
}

/// A damaged straggler of the handshake's first stage is no sign of tampering.
bool MayBeStraggler(uint8_t firstByte) {
    return IsOneOf(firstByte, {ID_OPEN_REQUEST, ID_OPEN_REPLY, ID_CONNECT_FAILED, ID_ADDRESS_BANNED,
                               ID_PROTOCOL_MISMATCH, ID_RECONNECT_TOO_SOON});
}

bool HasEnded(const RemoteSystemRecord& remote, TimeMS now) {
    const ReliabilityLayer& layer = remote.Layer();
    // A system that keeps talking but acknowledges nothing would have us keep all that it is sent.
    if (layer.IsDeadConnection() || layer.IsStalled(now)) return true;
    if (!remote.WasConnected() && (HasElapsed(kHandshakeTimeout, remote.connectionTime, now) ||
                                   remote.earlyBytes + layer.GetHeldBytes() > kMaxHeldBytesInHandshake)) {
        return true;
    }
    if (remote.closing >= Closing::WhenAcked) {
        const bool isComplete = !layer.AreAcksWaiting() && !layer.IsMissingMessages();
        return isComplete || HasElapsed(kMaxWaitForLastMessages, remote.closingTime, now);
    }
    return remote.closing == Closing::WhenSent && !layer.IsOutgoingDataWaiting();
}

void HandlePong(RemoteSystemRecord& remote, ByteSpan pong) {
    BitStream times(pong.subspan(1));
    TimeMS sent, remoteTime;
    if (pong.size() == kPongBytes && times.ReadUInt64(sent) && times.ReadUInt64(remoteTime)) {
        remote.pings.Record(sent, remoteTime, GetTimeMS());
    }
}

}  // namespace

TimeUS UpdateCycle::RunUpdateCycle() {
    if (TakeDatagramFromOverride()) return 0;

    // Set before the commands are taken, so that a command that comes just too late for this pass ends the doze.
    m_State.isDozing = HasElapsed(kQuietBeforeDoze, m_LastWork, GetTimeUS());
    const bool hadDatagrams = m_Datagrams.Drain([this](ReceivedDatagram& datagram) { HandleDatagram(datagram); });
    const bool hadCommands = m_Sender.RunCommands();

    const TimeUS now = GetTimeUS();
    m_Attempts.Update(now / kMicrosecondsPerMS);
    for (RemoteSystemRecord& remote : m_State.remoteSystems) {
        if (remote.IsActive()) UpdateConnection(remote, now);
    }
    BoundMemory();

    if (hadDatagrams || hadCommands || IsAnythingUnderWay()) {
        m_LastWork = now;
        m_State.isDozing = false;
    }
    return ChoosePause();
}

bool UpdateCycle::IsAnythingUnderWay() const {
    const auto isBusy = [](const RemoteSystemRecord& remote) {
        return remote.IsActive() && (!remote.IsConnected() || remote.Layer().IsOutgoingDataWaiting());
    };
    // An override's datagrams wake nobody.
    return !m_Attempts.IsEmpty() || SocketLayer::GetOverride() || std::ranges::any_of(m_State.remoteSystems, isBusy);
}

// Budget that is not spent lapses, so messages that wait only for budget must not wait a whole interval.
TimeUS UpdateCycle::ChoosePause() const {
    TimeUS pause = m_State.isDozing ? kDozeInterval : kInterval;
    for (const RemoteSystemRecord& remote : m_State.remoteSystems) {
        if (remote.IsActive()) pause = std::min(pause, remote.Layer().GetTimeUntilSend().value_or(pause));
    }
    return std::max<TimeUS>(pause, 1);
}

bool UpdateCycle::TakeDatagramFromOverride() {
    SocketOverride* carrier = SocketLayer::GetOverride();
    if (!carrier) return false;

    for (const SocketPtr& socket : m_State.sockets) {
        ReceivedDatagram datagram{.receiveTime = GetTimeUS(), .descriptor = socket->descriptor};
        if (!carrier->RecvFrom(socket->descriptor, datagram)) continue;
        if (datagram.length > 0) HandleDatagram(datagram);
        return true;
    }
    return false;
}

void UpdateCycle::HandleDatagram(ReceivedDatagram& datagram) {
    const std::span<uint8_t> bytes = datagram.Bytes();
    const SocketPtr socket = m_State.FindSocket(datagram.descriptor, datagram.localIp);
    if (!socket) return;
    if (UnconnectedHandler(m_State, m_Attempts, m_Handshake, socket, bytes, datagram.sender)
            .HandleUnconnectedDatagram()) {
        return;
    }

    RemoteSystemRecord* remote = m_State.remoteSystems.FindRemoteByAddress(datagram.sender);
    if (!remote) {
        m_Handshake.RefuseLatecomer(*socket, bytes, datagram.sender);
        return m_Farewells.Answer(m_State, *socket, bytes, datagram.sender);
    }
    ConnectedHandshake::TryAgreedKey(*remote, bytes);
    if (m_Handshake.IsStraggler(*remote, bytes)) return;

    // A system that the application has never heard of cannot have its connection tampered with. And unencrypted
    // messages of the handshake may come after the key.
    const bool isKeyNew = remote->key && !HasElapsed(kHandshakeTimeout, remote->connectionTime, GetTimeMS());
    const bool isWorthReporting =
        !MayBeStraggler(bytes[0]) && !isKeyNew && (remote->WasConnected() || remote->weInitiated);
    if (!remote->Layer().ProcessIncomingDatagram(bytes, datagram.receiveTime) && isWorthReporting) {
        m_State.receiveQueue.PushUnlessFlooded(remote->MakeNotice(ID_TAMPERED_MESSAGE));
    }
    m_State.outgoing.Flush();
}

void UpdateCycle::UpdateConnection(RemoteSystemRecord& remote, TimeUS now) {
    const TimeMS nowMS = now / kMicrosecondsPerMS;
    KeepAlive(remote, nowMS);
    remote.Layer().Update(now, m_State.settings.bandwidthLimit);
    m_State.outgoing.Flush();
    PingIfDue(remote, nowMS);

    // The messages come before the end, so that a connection's last ones and their receipts are not lost with it.
    while (std::optional<IncomingMessage> message = remote.Layer().PopIncomingMessage()) {
        if (message->isLocal) {
            Deliver(remote, std::move(message->data));
        } else {
            HandleMessage(remote, m_State.inputLayer.Decode(std::move(message->data)));
        }
    }
    m_State.receiveQueue.PushAll(m_State.incoming);
    m_State.incoming.clear();
    HoldExcessBack(remote);
    if (HasEnded(remote, nowMS)) EndConnection(remote);
}

void UpdateCycle::HoldExcessBack(RemoteSystemRecord& remote) {
    using enum ReliabilityLayer::Intake;
    const PacketQueue::Waiting waiting = m_State.receiveQueue.GetWaiting(remote.address);
    remote.heldBytes = remote.CountHeldBytes() + waiting.bytesInLine + waiting.excessBytes;
    // The excess may fill the room that is left. So quick senders share that room, and stay within the limit together.
    const size_t room = m_State.settings.memoryLimit - std::min(m_State.settings.memoryLimit, m_HeldBytes);
    const bool isTooMuch = waiting.excessBytes > std::min(room, kMaxExcess);
    const bool isLoading = m_State.receiveQueue.GetPause() < kLongestLoad;
    remote.Layer().SetIntake(!isTooMuch ? All : isLoading ? SignsOfLife : Nothing);
    if (waiting.excessBytes <= kMaxExcess || std::exchange(remote.isKnownForExcess, true)) return;
    LogWarning(remote.address.ToString(true) +
               " sends more than this application takes. What exceeds 32 MB now waits with the sender.");
}

void UpdateCycle::BoundMemory() {
    while (true) {
        m_HeldBytes = m_State.receiveQueue.GetHeldBytes();
        RemoteSystemRecord* greatest = nullptr;
        for (RemoteSystemRecord& remote : m_State.remoteSystems) {
            if (!remote.IsActive()) continue;
            m_HeldBytes += remote.CountHeldBytes();
            if (!greatest || remote.heldBytes > greatest->heldBytes) greatest = &remote;
        }
        m_State.receiveQueue.SetShort(IsMemoryShort());
        // Some may be packets of systems that have left. A system that keeps to an equal part is not dropped for those.
        const size_t limit = m_State.settings.memoryLimit, equalPart = limit / m_State.remoteSystems.size();
        if (m_HeldBytes <= limit || !greatest || greatest->heldBytes <= equalPart) return;

        const TimeMS now = GetTimeMS();
        if (!m_LastDropReport || HasElapsed(kDropReportInterval, *m_LastDropReport, now)) {
            m_LastDropReport = now;
            LogWarning(Format("Dropped %s, which took up %zu of the %zu KB that this peer keeps for others.",
                              greatest->address.ToString(true).c_str(), greatest->heldBytes >> 10, m_HeldBytes >> 10));
        }
        EndConnection(*greatest);
    }
}

// Only an acknowledgement that fails to come shows that the other side is gone, so there must now and then be one due.
// Until it comes there are further pings, since on a slow link a single one is not resent often enough.
void UpdateCycle::KeepAlive(RemoteSystemRecord& remote, TimeMS now) {
    const TimeMS timeout = std::min(m_State.settings.defaultTimeout, remote.Layer().GetTimeoutTime());
    const bool isQuiet =
        HasElapsed(timeout / 4, remote.lastReliableSend, now) || remote.doubtTime > remote.lastReliableSend;
    if (remote.IsConnected() && isQuiet) m_Sender.SendInternalPing(remote, ReliabilityKind::Reliable);
}

void UpdateCycle::PingIfDue(RemoteSystemRecord& remote, TimeMS now) {
    const bool hasAnswered = remote.pings.GetLowest() != PingHistory::kNoPing;
    const bool isWanted = m_State.settings.periodicPing || !hasAnswered;
    if (!remote.IsConnected() || !isWanted || remote.nextPingTime >= now) return;
    remote.nextPingTime = now + (hasAnswered ? kPingInterval : kFirstPingInterval);
    m_Sender.SendInternalPing(remote, ReliabilityKind::Unreliable);
}

void UpdateCycle::EndConnection(RemoteSystemRecord& remote) {
    // Or a system could leave much behind, and come back to leave more.
    if (IsMemoryShort()) m_State.receiveQueue.DropExcess(remote.address);
    const bool hasFailed = remote.weInitiated && !remote.WasConnected() && remote.closing != Closing::WhenSent;
    if (remote.closing == Closing::Refused) {
        // There is nothing to add.
    } else if (remote.IsConnected()) {
        m_State.receiveQueue.Push(remote.MakeNotice(ID_LINK_LOST));
    } else if (hasFailed) {
        m_State.receiveQueue.Push(remote.MakeNotice(ID_CONNECT_FAILED));
    } else if (remote.closing == Closing::WhenSent && !remote.IsHalfOpen()) {
        m_State.receiveQueue.DropExcess(remote.address);
        m_State.receiveQueue.Push(remote.MakeNotice(ID_DISCONNECT_NOTICE));
    } else if (remote.IsClosing() && !remote.IsHalfOpen()) {
        m_State.receiveQueue.Push(remote.MakeNotice(ID_DISCONNECT_NOTICE));
    } else if (remote.IsClosing()) {
        m_State.receiveQueue.PushUnlessFlooded(remote.MakeNotice(ID_DISCONNECT_NOTICE));
    }
    if (remote.closing >= Closing::WhenAcked && !remote.IsHalfOpen()) m_Farewells.Add(remote);
    m_State.remoteSystems.Release(remote);
}

void UpdateCycle::HandleMessage(RemoteSystemRecord& remote, Payload message) {
    if (message.empty() || IsLocalNotice(GetMessageID(message)) || IsStampedChangeOfState(message)) return;
    // The application's messages may overtake the connection request. Of the peer's own, none can come before it.
    const bool isFirst = message[0] == ID_CONNECTION_REQUEST;
    if (remote.mode == ConnectMode::Unverified && !isFirst && IsForPeer(message[0])) return;

    switch (message[0]) {
        case ID_CONNECTION_REQUEST: return m_Handshake.HandleConnectionRequest(remote, message);
        case ID_SECURE_CHALLENGE: return m_Handshake.AnswerSecureChallenge(remote, message);
        case ID_SECURE_ANSWER: return m_Handshake.HandleSecureAnswer(remote, message);
        case ID_REQUEST_ACCEPTED: return m_Handshake.HandleRequestAccepted(remote, std::move(message));
        case ID_INCOMING_LINK: return m_Handshake.HandleIncomingLink(remote, std::move(message));
        case ID_WRONG_PASSWORD: return m_Handshake.HandleWrongPassword(remote, std::move(message));
        case ID_LINK_PING: return HandlePing(remote, message);
        case ID_LINK_PONG: return HandlePong(remote, message);
        case ID_RPC_INDEX_MAPPING: return ReadIndexMapping(message, remote.rpcMap);
        case ID_DISCONNECT_NOTICE:
            if (remote.closing < Closing::WhenAcked) remote.BeginClosing(Closing::WhenAcked);
            return;
        default:
            if (!IsForPeer(message[0])) Deliver(remote, std::move(message));
    }
}

void UpdateCycle::HandlePing(RemoteSystemRecord& remote, ByteSpan ping) {
    if (ping.size() != kPingBytes) return;
    BitStream pong;
    pong.WriteUInt8(ID_LINK_PONG);
    pong.WriteBytes(ping.subspan(1));
    pong.WriteUInt64(GetTimeMS());
    m_Sender.Reply(remote, pong, Urgent(ReliabilityKind::Unreliable));
}

void UpdateCycle::Deliver(RemoteSystemRecord& remote, Payload message) {
    if (remote.WasConnected()) return m_State.incoming.push_back(remote.WrapPacket(std::move(message)));

    // An honest message may overtake those of the handshake, but not while a key is being agreed on.
    if (remote.IsAdmitted() || remote.mode == ConnectMode::Unverified || remote.mode == ConnectMode::Requesting) {
        remote.earlyBytes += HeldBytes(message.size());
        remote.earlyMessages.push_back(std::move(message));
    }
}

}  // namespace vexil::net
