/*
 * Opens and closes the peer, runs its update passes, and carries out the calls that change
 * connections, send datagrams outside a connection or manage plug-ins. Start prepares the shared
 * state under the lock and then sets passes going, on an own thread or on a time driver; Stop ends
 * the passes first and only then clears what they used. A pass holds the recursive lock on m_State
 * from start to end, so a call that takes the lock finds no half-done pass. Calls that take a host
 * name resolve it before locking, so that a slow lookup does not hold up the passes.
 */
#include "transport/peer/NetPeer.h"

#include "base/Log.h"
#include "base/text/Strings.h"
#include "transport/peer/handshake/UnconnectedFormats.h"

namespace vexil::net {
namespace {

constexpr TimeMS kGoodbyePollInterval = 15;
/// Calls may come in faster than they run, and must not keep the application for ever.
constexpr TimeMS kMaxTimeInCalls = 100;

// Gives null for a binding that cannot be used: one with a lobby port, a fixed port already in
// use, or a socket that fails to open or to send. Port 0 skips the in-use check, as the system
// then picks a free port itself.
SocketPtr OpenSocket(const SocketBinding& binding, size_t userIndex) {
    if (binding.lobbyPort != 0) return nullptr;
    if (binding.port != 0 && SocketLayer::IsPortInUse(binding.port, binding.host)) return nullptr;
    const SocketPtr socket =
        MakeShared<NetSocket>(SocketLayer::CreateBoundSocket(binding.port, binding.host), userIndex);
    if (socket->descriptor == kNoSocket) return nullptr;

    // A socket that cannot even reach itself is better found out now.
    constexpr std::array<uint8_t, 4> kProbe{};
    SystemAddress self = socket->boundAddress;
    // A socket bound to all interfaces reports address 0, which is no destination to send to, so
    // the probe goes to the loopback address at the bound port.
    if (self.ip == 0) self.ip = SystemAddress::kLoopbackIp;
    return socket->SendTo(kProbe, self) ? socket : nullptr;
}

}  // namespace

NetPeer::~NetPeer() {
    Stop(0, 0, SendPriority::Low);
    // The plug-ins may outlive the peer, so their pointers to it are cleared. This comes after
    // Stop, whose OnShutdown call still finds them attached.
    m_State.plugins.Notify(&PluginInterface2::SetNetPeerInterface, nullptr);
}

// Fails without touching a running peer. The check for empty bindings is also what makes
// sockets[0] below valid, since OpenSockets yields one socket for each binding.
bool NetPeer::Start(uint16_t maximumPeers, std::span<const SocketBinding> bindings) {
    if (IsRunning() || maximumPeers == 0 || bindings.empty()) return false;
    m_State.identity.FindInterfaces();
    {
        const LockedState state = Locked();
        if (!OpenSockets(bindings)) return false;
        state->identity.SetPort(state->sockets[0]->boundAddress.port);
        state->remoteSystems.Create(maximumPeers);
        // The lowered limit stays in the settings. With a limit of 100, a start for 32 peers makes
        // it 32, and a later start for 64 leaves it at 32 unless it is set again.
        state->settings.maximumIncoming = std::min(state->settings.maximumIncoming, maximumPeers);
        state->cipherRandom.Seed(state->identity.GuidSeed());
        state->frequencyTable = {};
        state->inputLayer.ResetCounts();
        state->outputLayer.ResetCounts();
        m_Sender.Reset();
        // Must be true before the threads start, because UpdateThreadLoop leaves as soon as it
        // finds the peer not running.
        state->isRunning = true;
    }
    if (!StartThreads()) {
        Stop(0, 0, SendPriority::Low);
        return false;
    }
    // Told last and without the lock, when sockets and passes are ready for whatever a plug-in
    // does first.
    m_State.plugins.Notify(&PluginInterface2::OnStartup);
    return true;
}

// All bindings open or none is kept. The sockets gather in a local vector, so if the third fails,
// the first two are released on return and m_State.sockets is unchanged. Each socket gets its
// position in the list as its user index: 0, 1, 2.
bool NetPeer::OpenSockets(std::span<const SocketBinding> bindings) {
    Vector<SocketPtr> sockets;
    for (const SocketBinding& binding : bindings) {
        if (!sockets.emplace_back(OpenSocket(binding, sockets.size()))) return false;
    }
    m_State.sockets = std::move(sockets);
    return true;
}

bool NetPeer::StartThreads() {
    const auto listen = [this](const SocketPtr& socket) { return m_Datagrams.Listen(socket); };
    // With a socket layer override no listening is set up here, and the start goes on to the
    // passes.
    if (!SocketLayer::GetOverride() && !std::ranges::all_of(m_State.sockets, listen)) return false;

    TimeDriver* driver = GetTimeDriver();
    if (!driver) return NetThreadCreate(m_UpdateThread, [this] { UpdateThreadLoop(); });
    // The driver's task has no event to wait on, so it repeats passes while they ask for another
    // at once by returning 0, and otherwise leaves the next to the driver.
    driver->AddTask(this, [this] {
        while (RunPass() == 0) continue;
    });
    return true;
}

// The result of a pass is the longest wait before the next, in microseconds. A signal on
// updateEvent cuts the wait short, which Stop needs to end the loop promptly.
void NetPeer::UpdateThreadLoop() {
    while (IsRunning()) m_State.updateEvent.Wait(std::chrono::microseconds(RunPass()));
}

TimeUS NetPeer::RunPass() {
    const auto lock = m_State.Lock();
    // Held by a copy, since the callback may set another.
    const NetSharedPtr<const UpdateCallback> callback = m_UpdateCallback;
    if (!callback) return m_Cycle.RunUpdateCycle();

    (*callback)(*this);
    // With a callback set, the wait is capped at one interval. An idle cycle may ask for a longer
    // one, and the callback would then run too seldom.
    return std::min(m_Cycle.RunUpdateCycle(), UpdateCycle::kInterval);
}

// Safe order matters here: plug-ins hear of the end while connections still exist, then the passes
// and the listening end, and only then is the state cleared. A blockDuration of 0 skips the
// disconnect notices.
void NetPeer::Stop(TimeMS blockDuration, uint8_t channel, SendPriority priority) {
    if (blockDuration > 0) SayGoodbye(blockDuration, channel, priority);
    m_State.plugins.Notify(&PluginInterface2::OnShutdown);

    // Cleared before the signal, so that the woken loop sees it and leaves. The lock must not be
    // held while waiting for the thread, which needs it to finish its pass.
    m_State.isRunning = false;
    m_State.updateEvent.Signal();
    m_UpdateThread.WaitForExit();
    if (TimeDriver* driver = GetTimeDriver()) driver->RemoveTask(this);
    m_Datagrams.Stop();

    const LockedState state = Locked();
    m_Attempts.ClearConnectionRequests();
    m_Sender.Reset();
    m_Receiver.Clear();
    state->remoteSystems.Destroy();
    state->answeringSockets.clear();
    state->sockets.clear();
}

// Queues a notice to each active system, then lets go of the lock, since the passes need it to
// send them. It returns once no system is active or the time is up. With 100 ms, polls fall at
// about 0, 15 and so on to 90, and the one near 105 ends the wait.
void NetPeer::SayGoodbye(TimeMS blockDuration, uint8_t channel, SendPriority priority) {
    {
        const LockedState state = Locked();
        for (const RemoteSystemRecord& remote : state->remoteSystems) {
            if (remote.IsActive()) m_Sender.SendDisconnectNotice(remote.address, channel, priority);
        }
    }
    const TimeMS start = GetTimeMS();
    while (CountConnections() > 0 && GetTimeMS() - start < blockDuration) NetSleep(kGoodbyePollInterval);
}

bool NetPeer::Connect(std::string_view host, uint16_t port, const ConnectOptions& options) {
    // The temporary lock ends with this statement, so the host lookup in ConnectOnSocket runs
    // without it.
    SocketPtr socket = Locked()->GetSocket(options.socketIndex);
    return ConnectOnSocket(host, port, std::move(socket), options);
}

// True means that the request was queued, not that a connection exists.
bool NetPeer::ConnectOnSocket(std::string_view host, uint16_t port, SocketPtr socket, const ConnectOptions& options) {
    if (!socket || !IsRunning()) return false;
    const std::optional<SystemAddress> target = SystemAddress::Resolve(host, port);
    const auto lock = m_State.Lock();
    // Asked again under the lock, because the peer may have been stopped during the lookup.
    return target && IsRunning() && m_Attempts.QueueConnectionRequest(*target, std::move(socket), options);
}

void NetPeer::CancelConnectionAttempt(const SystemAddress& address) {
    const auto lock = m_State.Lock();
    m_Attempts.Take(address);
}

// Plug-ins are told first, with both address and GUID, whichever of the two the caller gave, and
// even if no such system is found. With a notice the connection ends later, in the passes; without
// one it is dropped here, and the application gets ID_LINK_LOST through the receive queue.
void NetPeer::CloseConnection(const PeerTarget& target, bool sendNotice, uint8_t channel, SendPriority priority) {
    if (target.IsUndefined()) return;
    const SystemAddress address = target.guid.IsAssigned() ? GetAddressFromGUID(target.guid) : target.address;
    const NetGUID guid = target.guid.IsAssigned() ? target.guid : GetGUIDFromAddress(address);
    m_State.plugins.Notify(&PluginInterface2::OnClosedConnection, address, guid, ClosedReason::ClosedByUser);

    const LockedState state = Locked();
    RemoteSystemRecord* remote = state->remoteSystems.FindRemote(target);
    if (!remote) return;
    if (sendNotice) return m_Sender.SendDisconnectNotice(target, channel, priority);

    m_Sender.DropConnection(target);
    // Also if the connection was being closed with notice, as the application has yet to hear of its end.
    const Closing before = std::exchange(remote->closing, Closing::Refused);
    // A connection already marked Refused gets no second notice, so closing it twice tells the
    // application once. One that never got connected gets none.
    if (remote->WasConnected() && before != Closing::Refused) {
        state->receiveQueue.DropExcess(remote->address);
        state->receiveQueue.Push(remote->MakeNotice(ID_LINK_LOST));
    }
}

// An unassigned address means everyone: the default changes, and so does each active system. An
// assigned one changes that system and leaves the default alone.
void NetPeer::SetTimeout(TimeMS timeout, const SystemAddress& address) {
    const LockedState state = Locked();
    if (!address.IsAssigned()) state->settings.defaultTimeout = timeout;
    for (RemoteSystemRecord& remote : state->remoteSystems) {
        const bool isMeant = !address.IsAssigned() || remote.address == address;
        if (remote.IsActive() && isMeant) remote.Layer().SetTimeoutTime(timeout);
    }
}

void NetPeer::SetUnreliableTimeout(TimeMS timeout) {
    const LockedState state = Locked();
    state->settings.unreliableTimeout = timeout;
    // The active layers hold a value of their own, so storing the setting alone would not reach
    // them.
    for (RemoteSystemRecord& remote : state->remoteSystems) {
        if (remote.IsActive()) remote.Layer().SetUnreliableTimeout(timeout);
    }
}

void NetPeer::SetSplitProgressInterval(uint32_t parts) {
    const LockedState state = Locked();
    state->settings.splitProgressInterval = parts;
    for (RemoteSystemRecord& remote : state->remoteSystems) {
        if (remote.IsActive()) remote.Layer().SetSplitMessageProgressInterval(parts);
    }
}

// Runs incoming calls on the caller's thread and returns the first packet that is not a call. Null
// can also mean that the time for calls ran out, so packets may still be waiting. The clock is
// read only after a call: one that ends at 60 ms lets another start, however long that takes.
PacketPtr NetPeer::Receive() {
    const TimeMS start = GetTimeMS();
    do {
        PacketPtr packet = ReceiveWithoutRPC();
        // A packet from outside a connection goes to the application even if it starts with
        // ID_RPC_CALL, so that strangers cannot run calls.
        if (!packet || packet->isUnconnected || GetMessageID(packet->data) != ID_RPC_CALL) return packet;
        HandleRPCMessage(packet->data, packet->systemAddress);
    } while (!HasElapsed(kMaxTimeInCalls, start, GetTimeMS()));
    return nullptr;
}

PacketPtr NetPeer::CreatePacket(size_t size) {
    // The payload is sized in bits, so 10 bytes ask for 80. A huge size overflows the product and
    // yields a smaller payload, which the next line turns into null.
    Payload data(size * 8);
    if (data.size() != size) return nullptr;
    std::fill_n(data.data(), size, 0);
    return std::make_unique<Packet>(std::move(data));
}

bool NetPeer::PingHost(std::string_view host, uint16_t port, bool onlyIfAccepting, size_t socketIndex) {
    return SendDirect(host, port, MakeOfflinePing(onlyIfAccepting, GetTimeMS()), socketIndex);
}

bool NetPeer::SendUnconnected(std::string_view host, uint16_t port, uint8_t subId, ByteSpan payload,
                              size_t socketIndex) {
    if (payload.size() > kMaxUnconnectedPayloadBytes) return false;
    BitStream datagram;
    WriteUnconnectedHeader(datagram, subId);
    datagram.WriteBytes(payload);
    return SendDirect(host, port, datagram, socketIndex);
}

void NetPeer::WriteUnconnectedHeader(BitStream& datagram, uint8_t subId) const {
    WriteOutOfBandHeader(datagram, subId, m_State.identity.GetGUID());
}

// Nothing is sent, and the result is false, if the host does not resolve or no socket has this
// index.
bool NetPeer::SendDirect(std::string_view host, uint16_t port, const BitStream& datagram, size_t socketIndex) {
    const std::optional<SystemAddress> target = SystemAddress::Resolve(host, port);
    const LockedState state = Locked();
    const SocketPtr socket = state->GetSocket(socketIndex);
    return target && socket && state->SendDirect(*socket, datagram, *target);
}

void NetPeer::SendWithTTL(std::string_view host, uint16_t port, int timeToLive, size_t socketIndex) {
    constexpr std::array<uint8_t, 2> kDatagram = {0, 1};
    const std::optional<SystemAddress> target = SystemAddress::Resolve(host, port);
    // The lock also keeps the update thread's datagrams from going out with the short life.
    const LockedState state = Locked();
    const SocketPtr socket = state->GetSocket(socketIndex);
    if (target && socket) SocketLayer::SendToTTL(socket->descriptor, kDatagram, *target, timeToLive);
}

// An immediate ping is sent unreliably and wakes the update loop, so that it need not wait out the
// current pause. An address without a connection is ignored.
void NetPeer::PingConnected(const SystemAddress& address, bool immediately) {
    if (!immediately) return m_Sender.SendInternalPing(address);

    const LockedState state = Locked();
    if (RemoteSystemRecord* remote = state->remoteSystems.FindRemoteByAddress(address)) {
        m_Sender.SendInternalPing(*remote, ReliabilityKind::Unreliable);
        state->updateEvent.Signal();
    }
}

void NetPeer::SetUnconnectedPingReply(ByteSpan reply) {
    // A reply that is too long is still stored after the warning; one of exactly the limit passes
    // without it.
    if (reply.size() > kMaxUnconnectedPayloadBytes) {
        LogWarning(
            Format("This peer will answer no pings: a reply of %zu bytes is too long for a pong.", reply.size()));
    }
    Locked()->settings.unconnectedPingReply.assign(reply.begin(), reply.end());
}

// Refused while the peer runs, so the tables cannot change under messages in transit. Start resets
// the counts but keeps the layers, so they are to be created before it.
bool NetPeer::CreateCompressionLayer(const FrequencyTable& frequencies, bool isInputLayer) {
    if (IsRunning()) return false;
    const LockedState state = Locked();
    (isInputLayer ? state->inputLayer : state->outputLayer).Create(frequencies);
    return true;
}

bool NetPeer::DeleteCompressionLayer(bool isInputLayer) {
    if (IsRunning()) return false;
    const LockedState state = Locked();
    (isInputLayer ? state->inputLayer : state->outputLayer).Delete();
    return true;
}

void NetPeer::AddPlugin(PluginInterface2* plugin) {
    if (!plugin || m_State.plugins.Contains(plugin)) return;
    // A plug-in belongs to one peer at a time. It gets its new peer before OnAttach, which may use
    // it, and enters the list last, so that no notification reaches it before it is attached.
    if (NetPeerInterface* former = plugin->GetPeer()) former->RemovePlugin(plugin);
    plugin->SetNetPeerInterface(this);
    plugin->OnAttach();
    m_State.plugins.Add(plugin);
}

void NetPeer::RemovePlugin(PluginInterface2* plugin) {
    // Taking the lock waits for a pass that may be inside the plug-in.
    if (!Locked()->plugins.Remove(plugin)) return;
    // The plug-in has left the list but still has its peer here, so OnDetach can use it for a last
    // time.
    plugin->OnDetach();
    plugin->SetNetPeerInterface(nullptr);
}

void NetPeer::SetUpdateCallback(UpdateCallback callback) {
    const auto lock = m_State.Lock();
    m_UpdateCallback = callback ? MakeShared<UpdateCallback>(std::move(callback)) : nullptr;
    // A pause chosen without a callback may be long, so it is ended for the new callback to run
    // soon.
    m_State.EndDoze();
}

}  // namespace vexil::net
