#include "transport/peer/handshake/UnconnectedHandler.h"

namespace vexil::net {
namespace {

/// How long a connection has for showing that it lives, and how long that holds.
constexpr TimeMS kDoubtPatience = 3000;
constexpr TimeMS kDoubtMemory = 5000;
/// An acknowledgement that comes sooner may have been sent before the doubt arose.
constexpr TimeMS kDoubtDelay = 150;

}  // namespace

bool UnconnectedHandler::HandleUnconnectedDatagram() {
    const bool isBanned = !m_State.bans.IsEmpty() && m_State.bans.IsBanned(m_Sender.ToString(false));
    // A system that is thrown out and banned must still acknowledge the notice, or it would keep its place until the
    // time-out.
    const RemoteSystemRecord* banned = isBanned ? m_State.remoteSystems.FindRemoteByAddress(m_Sender) : nullptr;
    if ((!isBanned || (banned && banned->IsClosing())) && !IsUnconnectedDatagram(m_Datagram)) return false;
    TellPlugins();

    if (isBanned) {
        // Two peers that have banned each other would otherwise tell each other so for ever.
        const bool isBanItself = m_Datagram[0] == ID_ADDRESS_BANNED && IsUnconnectedDatagram(m_Datagram);
        if (!isBanItself) Answer(MakeRejection(ID_ADDRESS_BANNED, m_State.identity.GetGUID()));
        return true;
    }
    if (m_Datagram.size() <= 2) return true;

    const UnconnectedMessage message(m_Datagram);
    switch (message.id) {
        case ID_OFFLINE_PING:
        case ID_OFFLINE_PING_IF_OPEN: HandlePing(message); break;
        case ID_OFFLINE_PONG: Deliver(m_Datagram.first(1 + sizeof message.time), message); break;
        case ID_OUT_OF_BAND_MESSAGE: Deliver(BytesOf(message.versionOrSubId), message); break;
        case ID_OPEN_REQUEST: HandleOpenRequest(message); break;
        case ID_OPEN_REPLY: HandleOpenReply(message); break;
        case ID_CONNECTION_REQUEST: break;  // It counts only inside a connection.
        default:
            // The rest are rejections.
            if (m_Attempts.Take(m_Sender) || EndRequest(message.id)) Report(message.id, message.guid);
    }
    return true;
}

void UnconnectedHandler::HandlePing(const UnconnectedMessage& ping) {
    if (ping.id == ID_OFFLINE_PING_IF_OPEN && !m_State.HasIncomingCapacity()) return;
    const ByteSpan reply = m_State.settings.unconnectedPingReply;
    if (reply.size() <= kMaxUnconnectedPayloadBytes) {
        Answer(MakeOfflinePong(ping.time, m_State.identity.GetGUID(), reply));
    }
    Deliver(BytesOf(ping.id), ping);
}

void UnconnectedHandler::HandleOpenRequest(const UnconnectedMessage& request) {
    const NetGUID& ownGuid = m_State.identity.GetGUID();
    if (request.versionOrSubId != kProtocolVersion) return Answer(MakeRejection(ID_PROTOCOL_MISMATCH, ownGuid));

    TellPlugins();
    RemoteSystemTable& table = m_State.remoteSystems;
    RemoteSystemRecord* const byGuid = table.FindRemoteByGUID(request.guid);
    RemoteSystemRecord* const byAddress = table.FindRemoteByAddress(m_Sender);
    const bool wasRefused = byAddress && byAddress == byGuid && byAddress->IsClosing();
    // The requester will ask again in a moment.
    if (wasRefused || (byGuid && MayBeOver(*byGuid)) || (byAddress && MayBeOver(*byAddress))) return;
    if (byAddress && byAddress == byGuid && byAddress->IsHalfOpen() && byAddress->mode != ConnectMode::Unverified) {
        // A late copy of a request, or a system that has left in the middle of the handshake and begins anew.
        if (!HasElapsed(kDoubtPatience, byAddress->connectionTime, GetTimeMS())) return;
        table.Release(*byAddress);
    }
    const std::optional<MessageID> refusal = Admit(request.guid);
    if (refusal == ID_SERVER_FULL && m_State.HasIncomingCapacity() && table.WillHaveRoom()) return;
    if (refusal) return Answer(MakeRejection(*refusal, request.guid));
    m_State.SendProbe(*m_Socket, MakeOpenReply(ownGuid, m_Sender, m_Datagram.size()), m_Sender);
}

// A system that rejoins at once is not refused for its last connection. If that is closing, it soon ends; if it was
// left without a word, it no longer answers. A living one stays, as a stranger may use a player's GUID.
bool UnconnectedHandler::MayBeOver(RemoteSystemRecord& former) {
    if (!former.IsConnected()) return former.IsClosing() && !former.IsHalfOpen();

    const TimeMS now = GetTimeMS();
    if (former.doubtTime == 0 || HasElapsed(kDoubtMemory, former.doubtTime, now)) {
        former.doubtTime = now;
    } else if (HasElapsed(kDoubtDelay, former.doubtTime, former.Layer().GetLastProgress())) {
        return false;
    } else if (HasElapsed(kDoubtPatience, former.doubtTime, now)) {
        former.Layer().GiveUp();
    }
    return true;
}

std::optional<MessageID> UnconnectedHandler::Admit(const NetGUID& requester) {
    RemoteSystemTable& table = m_State.remoteSystems;
    RemoteSystemRecord* byAddress = table.FindRemoteByAddress(m_Sender);
    const RemoteSystemRecord* byGuid = table.FindRemoteByGUID(requester);
    const bool isRepeat = byAddress && byAddress->guid == requester && byAddress->mode == ConnectMode::Unverified;
    // A shorter request than before means that our reply was too long for the way back.
    if (isRepeat && byAddress->mtu <= GetMTU()) return std::nullopt;

    // A half-open connection may be an impostor's, so it must not keep another system from the address or the GUID.
    const bool isInTheWay = byAddress && !byAddress->IsHalfOpen();
    if (isInTheWay || (byGuid && byGuid != byAddress && !byGuid->IsHalfOpen())) return ID_ALREADY_LINKED;
    if (!m_State.HasIncomingCapacity()) return ID_SERVER_FULL;
    if (byAddress) table.Release(*byAddress);
    if (m_State.HasConnectedRecently(m_Sender)) return ID_RECONNECT_TOO_SOON;
    table.MakeRoomFor(m_Sender);
    const RemoteSystemRecord* remote = m_State.AssignRemoteSlot(m_Sender, requester, m_Socket, GetMTU());
    if (!remote) return ID_SERVER_FULL;
    remote->Layer().AwaitEcho();
    return std::nullopt;
}

void UnconnectedHandler::HandleOpenReply(const UnconnectedMessage& reply) {
    TellPlugins();
    const std::optional<PendingConnection> attempt = m_Attempts.Take(m_Sender);
    if (!attempt) return;

    // There is a record already when the other side is connecting to us at the same moment.
    RemoteSystemRecord* remote = m_State.remoteSystems.FindRemoteByAddress(m_Sender);
    if (!remote) {
        if (m_State.HasConnectedRecently(m_Sender)) return Report(ID_RECONNECT_TOO_SOON, reply.guid);
        m_State.remoteSystems.MakeRoomFor(m_Sender);
        remote = m_State.AssignRemoteSlot(m_Sender, reply.guid, attempt->socket, GetMTU());
        // The reply to the next request may find room.
        if (!remote && m_State.remoteSystems.WillHaveRoom()) return m_Attempts.Resume(*attempt);
        if (!remote) return Report(ID_CONNECT_FAILED, reply.guid);
    }
    m_Handshake.RequestConnection(*remote, attempt->options);
}

// A server that has replied may yet be full by the time that it gets our request.
bool UnconnectedHandler::EndRequest(MessageID rejection) {
    RemoteSystemRecord* remote = m_State.remoteSystems.FindRemoteByAddress(m_Sender);
    const bool isAwaited = remote && remote->mode == ConnectMode::Requesting && !remote->IsClosing();
    if (!isAwaited || rejection != ID_SERVER_FULL) return false;
    remote->BeginClosing(Closing::Refused);
    return true;
}

void UnconnectedHandler::TellPlugins() const {
    m_State.plugins.Notify(&PluginInterface2::OnDirectSocketReceive, BitSpan(m_Datagram), m_Sender);
}

void UnconnectedHandler::Deliver(ByteSpan head, const UnconnectedMessage& message) const {
    if (message.payload.size() > kMaxUnconnectedPayloadBytes) return;

    const RemoteSystemRecord* known = m_State.remoteSystems.FindRemoteByAddress(m_Sender);
    auto packet = std::make_unique<Packet>(Payload::Join({head, message.payload}), known ? known->address : m_Sender,
                                           message.guid, m_Socket->boundAddress.port);
    packet->isUnconnected = true;
    m_State.receiveQueue.PushUnlessFlooded(std::move(packet));
}

void UnconnectedHandler::Report(MessageID id, const NetGUID& guid) const {
    m_State.receiveQueue.Push(MakeNotice(id, m_Sender, guid, m_Socket->boundAddress.port));
}

}  // namespace vexil::net
