#include "transport/peer/SendPath.h"

namespace vexil::net {
namespace {

constexpr size_t kMaxQueuedBeforeReply = 8192;

BitStream MakePing() {
    BitStream ping;
    ping.WriteUInt8(ID_LINK_PING);
    ping.WriteUInt64(GetTimeMS());
    return ping;
}

bool IsConnected(PeerState& state, const PeerTarget& target) {
    const auto lock = state.Lock();
    const RemoteSystemRecord* remote = state.remoteSystems.FindRemote(target);
    return remote && remote->IsConnected();
}

}  // namespace

uint32_t SendPath::Send(Payload message, Delivery delivery, const PeerTarget& target, bool broadcast, uint32_t receipt,
                        bool mayRoute) {
    const bool isSendable = !message.empty() && message.size() <= kMaxMessageBytes;
    if (!isSendable || !m_State.isRunning || (!broadcast && target.IsUndefined())) return 0;
    if (receipt == 0) receipt = TakeSendReceipt();

    Router* router = mayRoute ? GetRouter() : nullptr;
    if (!broadcast && m_State.IsSelf(target)) {
        SendToSelf(std::move(message));
        if (WantsReceipt(delivery.reliability)) SendToSelf(Payload::Join({BytesOf(ID_SEND_RECEIPT), BytesOf(receipt)}));
    } else if (!broadcast && router && !IsConnected(m_State, target)) {
        router->Send(message.Bits(), delivery, target.address);
    } else {
        SendBuffered({Kind::Send, std::move(message), delivery, target, broadcast, receipt});
    }
    return receipt;
}

void SendPath::SendToSelf(Payload message) {
    const LocalIdentity& self = m_State.identity;
    m_State.plugins.Notify(&PluginInterface2::OnPushBackPacket, message.Bits(), self.FirstLocalAddress());
    m_State.receiveQueue.Push(std::make_unique<Packet>(std::move(message), self.FirstLocalAddress(), self.GetGUID()));
}

void SendPath::SendInternalPing(const SystemAddress& address) {
    Send(MakePing().CopyOut(), Urgent(ReliabilityKind::Unreliable), address, false, 0);
}

void SendPath::SendDisconnectNotice(const PeerTarget& target, uint8_t channel, SendPriority priority) {
    SendBuffered({.data = Payload(BytesOf(ID_DISCONNECT_NOTICE)),
                  .delivery = {priority, ReliabilityKind::ReliableOrdered, channel},
                  .target = target,
                  .isLast = true});
}

void SendPath::ReassignAddress(const NetGUID& guid, const SystemAddress& address) {
    if (!guid.IsAssigned() || !address.IsAssigned()) return;
    PeerTarget both = guid;
    both.address = address;
    Queue({.kind = Kind::ChangeAddress, .target = both});
}

uint32_t SendPath::TakeSendReceipt() {
    uint32_t receipt = m_NextReceipt;
    while (!m_NextReceipt.compare_exchange_weak(receipt, std::max(receipt + 1, 1u))) continue;
    return receipt;
}

void SendPath::Queue(BufferedCommand&& command) {
    m_Commands.Post(std::move(command));
    m_State.EndDoze();
}

void SendPath::SendBuffered(BufferedCommand&& command) {
    const bool isUrgent = command.delivery.priority == SendPriority::Immediate;
    Queue(std::move(command));
    if (isUrgent) m_State.updateEvent.Signal();
}

bool SendPath::RunCommands() {
    return m_Commands.Drain([this, now = GetTimeUS()](BufferedCommand& command) { Run(command, now); });
}

void SendPath::Reset() {
    m_Commands.Clear();
    m_NextReceipt = 1;
}

void SendPath::Run(BufferedCommand& command, TimeUS now) {
    RemoteSystemTable& table = m_State.remoteSystems;
    RemoteSystemRecord* remote = table.FindRemote(command.target);
    if (command.broadcast) return Broadcast(command, remote, now);
    if (!remote) return;

    switch (command.kind) {
        case Kind::Send:
            if (command.isLast) remote->Layer().LetQueueGoFirst();
            SendImmediate(*remote, std::move(command.data), command.delivery, now, command.receipt);
            if (command.isLast) remote->closing = Closing::WhenSent;
            break;
        case Kind::Close: table.Release(*remote); break;
        case Kind::ChangeAddress:
            // Two connections cannot share an address.
            if (!table.FindRemoteByAddress(command.target.address)) {
                table.ReferenceRemoteSystem(*remote, command.target.address);
            }
            break;
    }
}

// A system that has yet to give its password, or to agree on a key, must not overhear the others.
void SendPath::Broadcast(const BufferedCommand& command, const RemoteSystemRecord* except, TimeUS now) {
    for (RemoteSystemRecord& remote : m_State.remoteSystems) {
        if (&remote == except || !remote.IsAdmitted()) continue;
        SendImmediate(remote, Payload(command.data.Bits()), command.delivery, now, command.receipt);
    }
}

void SendPath::SendImmediate(RemoteSystemRecord& remote, const BitStream& message, Delivery delivery) {
    SendImmediate(remote, message.CopyOut(), delivery, GetTimeUS(), 0);
    m_State.EndDoze();
}

void SendPath::Reply(RemoteSystemRecord& remote, const BitStream& message, Delivery delivery) {
    if (remote.Layer().CountQueued(delivery.priority) < kMaxQueuedBeforeReply) SendImmediate(remote, message, delivery);
}

void SendPath::SendInternalPing(RemoteSystemRecord& remote, ReliabilityKind reliability) {
    SendImmediate(remote, MakePing(), Urgent(reliability));
}

void SendPath::SendImmediate(RemoteSystemRecord& remote, Payload message, Delivery delivery, TimeUS now,
                             uint32_t receipt) {
    if (remote.IsClosing()) return;
    if (m_State.settings.trackFrequency) {
        for (const uint8_t byte : message) ++m_State.frequencyTable[byte];
    }
    remote.Layer().Send(m_State.outputLayer.Encode(std::move(message)), delivery, now, receipt);
    if (IsReliable(delivery.reliability)) remote.lastReliableSend = now / kMicrosecondsPerMS;
}

}  // namespace vexil::net
