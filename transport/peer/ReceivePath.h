#pragma once

#include "transport/peer/state/PeerState.h"

namespace vexil::net {

/// The way from the receive queue to the application, on its thread: time stamps are converted, the reply to a blocking
/// call is picked out, and the plug-ins have their say.
class ReceivePath {
public:
    /// The reply that a blocking call waits for.
    struct AwaitedReply {
        BitStream* stream;              ///< Null once the reply is in.
        Vector<SystemAddress> callees;  ///< Those that have not answered.
        bool isAnswered = false;
    };

    explicit ReceivePath(PeerState& state) : m_State(state) {}

    PacketPtr ReceiveWithoutRPC();
    void RequeuePacket(PacketPtr packet, bool atHead);
    size_t CountWaitingPackets() const { return m_SetAside.Count() + m_State.receiveQueue.Count(); }
    void Clear();

    /// False while another reply is awaited.
    bool BeginWaiting(AwaitedReply reply);
    /// Works through the packets that have come, setting aside those for the application. False once the reply is in.
    bool KeepWaiting();
    /// Whether a system that has not answered is still connected.
    bool MayReplyCome() const;
    /// Whether anyone has answered, if only with nothing.
    bool IsAnswered() const;
    void EndWaiting();

private:
    PacketPtr ScreenNextPacket();
    void ConvertTimeStampToLocal(Packet& packet);
    void AcceptRPCReply(const Packet& packet);
    void OfferToPlugins(PacketPtr& packet);

    PeerState& m_State;
    PacketQueue m_SetAside;  ///< Screened during a blocking call, and so ahead of everything in the receive queue.
    std::optional<AwaitedReply> m_Awaited;  ///< Under the peer's lock.
};

}  // namespace vexil::net
