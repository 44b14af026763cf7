#pragma once

#include "transport/Packet.h"
#include "transport/reliability/Delivery.h"
#include "transport/system/NetTime.h"

namespace vexil::net {

class BitStream;
class NetPeerInterface;
struct InternalPacket;

enum class ReceiveResult {
    Consumed = 0,  ///< Nobody else sees the packet.
    Continue = 1,  ///< On to the next plug-in, and at last to the application.
    Kept = 2,      ///< The plug-in has moved the packet out.
};

enum class ClosedReason { ClosedByUser = 0, DisconnectNotice = 1, LinkLost = 2 };

enum class FailedAttemptReason {
    ConnectFailed = 0,
    AlreadyLinked = 1,
    ServerFull = 2,
    KeyMismatch = 3,
    AddressBanned = 4,
    WrongPassword = 5,
    ProtocolMismatch = 6,
    ReconnectTooSoon = 7,
};

/// The base of a peer's plug-ins. A plug-in and its peer may be destroyed in either order.
class PluginInterface2 : public HookAllocated {
public:
    PluginInterface2() = default;
    virtual ~PluginInterface2() { Detach(); }
    PluginInterface2(const PluginInterface2&) = delete;
    PluginInterface2& operator=(const PluginInterface2&) = delete;

    /// Null while detached.
    NetPeerInterface* GetPeer() const { return m_Peer; }
    /// For the peer, when it attaches and detaches the plug-in.
    void SetNetPeerInterface(NetPeerInterface* peer) { m_Peer = peer; }

    // On the application's thread, from inside its calls of the peer.
    virtual void OnAttach() {}
    virtual void OnDetach() {}
    virtual void OnStartup() {}
    virtual void OnShutdown() {}
    /// At the start of every ReceiveWithoutRPC.
    virtual void Update() {}
    /// For every packet before the application gets it, unconnected ones too.
    virtual ReceiveResult OnReceive(PacketPtr&) { return ReceiveResult::Continue; }
    virtual void OnNewConnection(const SystemAddress&, const NetGUID&, bool /*isIncoming*/) {}
    virtual void OnClosedConnection(const SystemAddress&, const NetGUID&, ClosedReason) {}
    virtual void OnFailedConnectionAttempt(const SystemAddress&, FailedAttemptReason) {}
    virtual void OnPushBackPacket(BitSpan, const SystemAddress&) {}

    // Mostly on the update thread, and always under the peer's lock. They may ask and send, but not stop the peer or
    // wait for it.
    virtual void OnDirectSocketSend(BitSpan, const SystemAddress&) {}
    virtual void OnDirectSocketReceive(BitSpan, const SystemAddress&) {}
    virtual void OnPacketError(const char* /*error*/, size_t /*datagramBits*/, const SystemAddress&) {}
    /// `number` is the message's when sending, and the count of datagrams processed when receiving.
    virtual void OnInternalPacket(const InternalPacket&, uint32_t /*number*/, const SystemAddress&, TimeMS,
                                  bool /*isSend*/) {}
    virtual void OnAck(uint32_t /*messageNumber*/, const SystemAddress&, TimeMS) {}

    /// Sends through the peer and answers the receipt number; 0 while detached.
    uint32_t SendUnified(const BitStream& message, Delivery delivery, const PeerTarget& target, bool broadcast = false);

protected:
    /// Leaves the peer. A plug-in that may die while its peer runs calls this first in its destructor, so that the
    /// update thread never meets half an object.
    void Detach();

private:
    NetPeerInterface* m_Peer = nullptr;
};

}  // namespace vexil::net
