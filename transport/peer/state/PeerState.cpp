#include "transport/peer/state/PeerState.h"

#include <cstring>

namespace vexil::net {
namespace {

constexpr TimeMS kMinConnectionInterval = 100;

}  // namespace

PeerState::PeerState() {
    FillSecureRandom(std::as_writable_bytes(std::span(clockSecret)));
}

bool PeerState::IsSelf(const PeerTarget& target) {
    if (target.guid.IsAssigned()) return target.guid == identity.GetGUID();
    if (!identity.IsLoopbackAddress(target.address, /*comparePort=*/true)) return false;

    // Our external address is only hearsay: one system must not get another's messages turned back by naming its
    // address.
    const auto lock = Lock();
    return !remoteSystems.FindRemoteByAddress(target.address);
}

bool PeerState::HasIncomingCapacity() {
    const auto isIncoming = [](const RemoteSystemRecord& remote) {
        return remote.IsActive() && !remote.IsClosing() && remote.WasAccepted() && !remote.weInitiated;
    };
    return std::ranges::count_if(remoteSystems, isIncoming) < settings.maximumIncoming;
}

bool PeerState::HasConnectedRecently(const SystemAddress& address) {
    if (!settings.limitConnectionRate || identity.IsLoopbackAddress(address, /*comparePort=*/false)) return false;
    return std::ranges::any_of(remoteSystems, [&, now = GetTimeMS()](const RemoteSystemRecord& remote) {
        return remote.IsActive() && remote.address.ip == address.ip &&
               now - remote.connectionTime < kMinConnectionInterval;
    });
}

uint32_t PeerState::GetClockOffset(const SystemAddress& address) const {
    CSHA1 sha1;
    for (const ByteSpan field : {BytesOf(address.ip), BytesOf(address.port), ByteSpan(clockSecret)}) sha1.Append(field);
    sha1.Finish();
    uint32_t offset;
    std::memcpy(&offset, sha1.Digest().data(), sizeof offset);
    return offset;
}

SocketPtr PeerState::FindSocket(int descriptor, uint32_t localIp) {
    const auto socket = std::ranges::find(sockets, descriptor, &NetSocket::descriptor);
    if (socket == sockets.end()) return nullptr;
    if (localIp == 0 || (*socket)->boundAddress.ip != 0) return *socket;

    const auto isMeant = [=](const SocketPtr& s) { return s->descriptor == descriptor && s->sourceIp == localIp; };
    const auto known = std::ranges::find_if(answeringSockets, isMeant);
    return known != answeringSockets.end() ? *known
                                           : answeringSockets.emplace_back(MakeShared<NetSocket>(*socket, localIp));
}

RemoteSystemRecord* PeerState::AssignRemoteSlot(const SystemAddress& address, const NetGUID& guid, SocketPtr socket,
                                                size_t mtu) {
    RemoteSystemRecord* remote = remoteSystems.Claim(address, guid);
    if (!remote) return nullptr;

    remote->mtu = std::max(mtu, RemoteSystemRecord::kDefaultMTU);
    remote->localPort = socket->boundAddress.port;
    remote->socket = std::move(socket);
    remote->connectionTime = remote->lastReliableSend = GetTimeMS();
    remote->link = std::make_unique<RemoteLink>(*remote, *this);

    ReliabilityLayer& layer = remote->Layer();
    layer.SetTimeoutTime(settings.defaultTimeout);
    layer.SetUnreliableTimeout(settings.unreliableTimeout);
    layer.SetSplitMessageProgressInterval(settings.splitProgressInterval);
    return remote;
}

bool PeerState::SendDirect(const NetSocket& socket, const BitStream& datagram, const SystemAddress& to) const {
    plugins.Notify(&PluginInterface2::OnDirectSocketSend, datagram.Bits(), to);
    return socket.SendTo(datagram.Bytes(), to);
}

void PeerState::SendProbe(const NetSocket& socket, const BitStream& datagram, const SystemAddress& to) const {
    plugins.Notify(&PluginInterface2::OnDirectSocketSend, datagram.Bits(), to);
    SocketLayer::SendUnfragmented(socket.descriptor, datagram.Bytes(), to, socket.sourceIp);
}

}  // namespace vexil::net
