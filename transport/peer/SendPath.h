#pragma once

#include "transport/NetPeerInterface.h"
#include "transport/peer/state/PeerState.h"
#include "transport/system/Mailbox.h"

namespace vexil::net {

/// How the peer's own messages travel: at once, and on channel 0.
constexpr Delivery Urgent(ReliabilityKind reliability) {
    return {SendPriority::Immediate, reliability, 0};
}

/// The way from a call of the application to a connection's reliability layer. Calls become commands, which the update
/// thread carries out in order, so a close never overtakes the messages before it.
class SendPath {
public:
    explicit SendPath(PeerState& state) : m_State(state) {}

    // From any thread.

    /// Sends to the peer itself, through the router or by a command. Answers the receipt number, or 0.
    uint32_t Send(Payload message, Delivery delivery, const PeerTarget& target, bool broadcast, uint32_t receipt,
                  bool mayRoute = true);
    void SendToSelf(Payload message);
    void SendInternalPing(const SystemAddress& address);
    void SendDisconnectNotice(const PeerTarget& target, uint8_t channel, SendPriority priority);
    /// Ends a connection without a word to it.
    void DropConnection(const PeerTarget& target) { Queue({.kind = Kind::Close, .target = target}); }
    void ReassignAddress(const NetGUID& guid, const SystemAddress& address);

    uint32_t PeekSendReceipt() const { return m_NextReceipt; }
    uint32_t TakeSendReceipt();

    Router* GetRouter() const { return m_Router; }
    void SetRouter(Router* router) { m_Router = router; }
    void RemoveRouter(Router* router) { m_Router.compare_exchange_strong(router, nullptr); }

    // Under the peer's lock.

    /// False when there were none.
    bool RunCommands();
    /// Forgets the commands, and counts receipts from 1 again.
    void Reset();
    /// Does nothing for a connection that is closing.
    void SendImmediate(RemoteSystemRecord& remote, const BitStream& message, Delivery delivery);
    /// The same for an answer that the other side can provoke at will. A system that never reads them gets no more.
    void Reply(RemoteSystemRecord& remote, const BitStream& message, Delivery delivery);
    void SendInternalPing(RemoteSystemRecord& remote, ReliabilityKind reliability);

private:
    enum class Kind : uint8_t { Send = 0, Close = 1, ChangeAddress = 3 };

    struct BufferedCommand {
        Kind kind = Kind::Send;
        Payload data;
        Delivery delivery;
        PeerTarget target;
        bool broadcast = false;
        uint32_t receipt = 0;
        bool isLast = false;  ///< The connection closes once this has been sent.
    };

    void Queue(BufferedCommand&& command);
    void SendBuffered(BufferedCommand&& command);
    void Run(BufferedCommand& command, TimeUS now);
    void Broadcast(const BufferedCommand& command, const RemoteSystemRecord* except, TimeUS now);
    void SendImmediate(RemoteSystemRecord& remote, Payload message, Delivery delivery, TimeUS now, uint32_t receipt);

    PeerState& m_State;
    Mailbox<BufferedCommand> m_Commands;
    std::atomic<uint32_t> m_NextReceipt = 1;
    std::atomic<Router*> m_Router = nullptr;
};

}  // namespace vexil::net
