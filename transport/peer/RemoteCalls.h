#pragma once

#include "transport/peer/ReceivePath.h"
#include "transport/peer/SendPath.h"
#include "transport/rpc/RpcHeader.h"

namespace vexil::net {

/// Makes and runs remote procedure calls. The first call to a system carries the name; the callee answers with its
/// index, which later calls carry instead.
class RemoteCalls {
public:
    RemoteCalls(NetPeerInterface& peer, PeerState& state, SendPath& sender, ReceivePath& receiver)
        : m_Peer(peer), m_State(state), m_Sender(sender), m_Receiver(receiver) {}

    bool Register(RPCEntry entry);
    void Unregister(std::string_view name);
    void SetDirectory(NetworkIDDirectory* directory);
    NetworkIDDirectory* GetDirectory() const { return m_Directory; }

    bool CallRPCCore(std::string_view name, BitSpan arguments, const PeerTarget& target, const RpcOptions& options,
                     const RelayPrefix& relay);
    const char* HandleRPCMessage(ByteSpan message, const SystemAddress& caller);
    std::string GetRPCName(BitSpan message, const SystemAddress& callee) const;

private:
    struct Callee {
        SystemAddress address;
        uint8_t index = RPCMap::kNoIndex;
        Router* router = nullptr;  ///< The way to a system that is not connected.
    };

    SystemAddress AddressOf(const PeerTarget& target) const;
    Vector<Callee> FindCallees(std::string_view name, const SystemAddress& target, bool broadcast) const;
    bool AwaitReply(const SystemAddress& target, ReliabilityKind reliability, bool isRouted);
    std::optional<TimeMS> GetPatience(const SystemAddress& target, ReliabilityKind reliability) const;

    /// Also fills in the header's index.
    NetSharedPtr<const RPCEntry> FindProcedure(RpcHeader& header) const;
    void AnnounceIndex(const RPCEntry& entry, uint8_t index, const SystemAddress& caller);
    /// Null, or why nothing was run.
    const char* Run(RpcHeader& header, BitStream& fields, const SystemAddress& caller, BitStream& reply);

    NetPeerInterface& m_Peer;
    PeerState& m_State;
    SendPath& m_Sender;
    ReceivePath& m_Receiver;
    RPCMap m_Procedures;  ///< Under the peer's lock.
    std::atomic<NetworkIDDirectory*> m_Directory = nullptr;
};

}  // namespace vexil::net
