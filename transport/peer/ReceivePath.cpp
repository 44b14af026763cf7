/*
 * Takes arrived packets from the shared receive queue, shows them to the plug-ins and hands on
 * what they leave. While a remote call waits for its reply, KeepWaiting drains the same queue: the
 * reply goes to the waiting stream, and other packets are set aside for ReceiveWithoutRPC to
 * return first, which keeps their order. BeginWaiting opens such a wait and EndWaiting closes it;
 * KeepWaiting, MayReplyCome and IsAnswered may be called only in between, as they use m_Awaited
 * unchecked.
 */
#include "transport/peer/ReceivePath.h"

namespace vexil::net {
namespace {

// Nullopt means that the message reports no failed attempt, which TellOfConnection uses as its
// test.
std::optional<FailedAttemptReason> FailureOf(uint8_t id) {
    using enum FailedAttemptReason;
    switch (id) {
        case ID_CONNECT_FAILED: return ConnectFailed;
        case ID_ALREADY_LINKED: return AlreadyLinked;
        case ID_SERVER_FULL: return ServerFull;
        case ID_KEY_MISMATCH: return KeyMismatch;
        case ID_ADDRESS_BANNED: return AddressBanned;
        case ID_WRONG_PASSWORD: return WrongPassword;
        case ID_PROTOCOL_MISMATCH: return ProtocolMismatch;
        case ID_RECONNECT_TOO_SOON: return ReconnectTooSoon;
        default: return std::nullopt;
    }
}

void TellOfConnection(PluginInterface2& plugin, const Packet& packet) {
    const uint8_t id = packet.data[0];
    if (id == ID_REQUEST_ACCEPTED || id == ID_INCOMING_LINK) {
        plugin.OnNewConnection(packet.systemAddress, packet.guid, id == ID_INCOMING_LINK);
    } else if (id == ID_DISCONNECT_NOTICE || id == ID_LINK_LOST) {
        const ClosedReason reason = id == ID_LINK_LOST ? ClosedReason::LinkLost : ClosedReason::DisconnectNotice;
        plugin.OnClosedConnection(packet.systemAddress, packet.guid, reason);
    } else if (const std::optional<FailedAttemptReason> reason = FailureOf(id)) {
        plugin.OnFailedConnectionAttempt(packet.systemAddress, *reason);
    }
}

}  // namespace

PacketPtr ReceivePath::ReceiveWithoutRPC() {
    if (!m_State.isRunning) return nullptr;
    m_State.plugins.Notify(&PluginInterface2::Update);
    // These packets went through the plug-ins when they were set aside, so they are not offered
    // again.
    if (PacketPtr packet = m_SetAside.Pop()) return packet;
    return ScreenNextPacket();
}

// The packet goes back to the receive queue and so will pass the plug-ins again. Even at its head
// it comes after packets that were set aside.
void ReceivePath::RequeuePacket(PacketPtr packet, bool atHead) {
    if (!packet) return;
    m_State.plugins.Notify(&PluginInterface2::OnPushBackPacket, packet->data.Bits(), packet->systemAddress);
    m_State.receiveQueue.Push(std::move(packet), atHead);
}

void ReceivePath::Clear() {
    m_State.receiveQueue.Clear();
    m_SetAside.Clear();
}

bool ReceivePath::BeginWaiting(AwaitedReply reply) {
    const auto lock = m_State.Lock();
    // One wait at a time: a second is refused and the first stays untouched.
    if (m_Awaited) return false;
    m_Awaited = std::move(reply);
    return true;
}

bool ReceivePath::KeepWaiting() {
    m_State.plugins.Notify(&PluginInterface2::Update);
    // Only as many as have come so far: a stream of packets must not keep the caller from its deadline.
    for (size_t left = m_State.receiveQueue.Count(); left > 0; --left) m_SetAside.Push(ScreenNextPacket());

    const auto lock = m_State.Lock();
    // AcceptRPCReply empties the stream once the final reply is in, so true means that the wait
    // goes on.
    return m_Awaited->stream != nullptr;
}

// Callees that have answered are off the list, so this is false once each one left has lost its
// connection, and waiting longer would be pointless.
bool ReceivePath::MayReplyCome() const {
    const auto lock = m_State.Lock();
    return std::ranges::any_of(m_Awaited->callees, [this](const SystemAddress& callee) {
        const RemoteSystemRecord* remote = m_State.remoteSystems.FindRemoteByAddress(callee);
        return remote && remote->IsConnected();
    });
}

bool ReceivePath::IsAnswered() const {
    const auto lock = m_State.Lock();
    return m_Awaited->isAnswered;
}

void ReceivePath::EndWaiting() {
    const auto lock = m_State.Lock();
    m_Awaited.reset();
}

PacketPtr ReceivePath::ScreenNextPacket() {
    while (PacketPtr packet = m_State.receiveQueue.Pop()) {
        // Converted before the plug-ins see the packet, so that they read local time too.
        if (!packet->isUnconnected && packet->data[0] == ID_TIME_STAMP) ConvertTimeStampToLocal(*packet);
        // Taken out even when no wait is open, so a late answer does not reach the application.
        if (!packet->isUnconnected && packet->data[0] == ID_RPC_ANSWER) {
            AcceptRPCReply(*packet);
            continue;
        }
        OfferToPlugins(packet);
        if (packet) return packet;
    }
    return nullptr;
}

void ReceivePath::ConvertTimeStampToLocal(Packet& packet) {
    TimeMS time;
    // A message too short to hold a time is left as it is.
    if (packet.isTimeLocal || !BitStream(ByteSpan(packet.data).subspan(1)).ReadUInt64(time)) return;

    const auto lock = m_State.Lock();
    // The sender may have left while its message waited here.
    const RemoteSystemRecord* sender =
        m_State.remoteSystems.FindRemoteByAddress(packet.systemAddress, RemoteSystemTable::Include::AlsoClosed);
    // The clock of a sender that has yet to answer a ping may be hours away. Its message was sent a moment ago.
    const bool isClockUnknown = sender && sender->pings.GetLowest() == PingHistory::kNoPing;
    BitStream local;
    // The offset is how far the sender's clock is ahead: with 5000, a stamp of 12000 becomes 7000
    // here. A sender no longer in the table counts as offset 0, which leaves the stamp unchanged.
    local.WriteUInt64(isClockUnknown ? GetTimeMS() : time - (sender ? sender->pings.GetLowestPingClockOffset() : 0));
    std::ranges::copy(local.Bytes(), &packet.data[1]);
    // Keeps a packet that is put back into the queue from being converted a second time.
    packet.isTimeLocal = true;
}

void ReceivePath::AcceptRPCReply(const Packet& packet) {
    const auto lock = m_State.Lock();
    // Erasing the sender from the callees makes each one's answer count once, and turns away
    // systems that were not asked.
    if (!m_Awaited || !m_Awaited->stream || std::erase(m_Awaited->callees, packet.systemAddress) == 0) return;
    m_Awaited->isAnswered = true;
    const ByteSpan reply = ByteSpan(packet.data).subspan(1);
    // A system that cannot run the call answers with nothing, while another may have more to say.
    if (reply.empty() && !m_Awaited->callees.empty()) return;
    // Taking the stream away ends the wait. With two callees, an empty answer from the first
    // leaves it open; the second then ends it, whatever it says.
    std::exchange(m_Awaited->stream, nullptr)->WriteBytes(reply);
}

void ReceivePath::OfferToPlugins(PacketPtr& packet) {
    m_State.plugins.ForEach([&](PluginInterface2& plugin) {
        if (packet && !packet->isUnconnected) TellOfConnection(plugin, *packet);
        // The notification above may have led to the plug-in's removal, and a former plug-in must
        // not be offered the packet.
        if (!packet || !m_State.plugins.Contains(&plugin)) return;
        // Any result but Continue ends the packet's way, and later plug-ins and the application do
        // not get it. A plug-in that wants to keep it moves it out through the reference.
        if (plugin.OnReceive(packet) != ReceiveResult::Continue) packet = nullptr;
    });
}

}  // namespace vexil::net
