#pragma once

#include "transport/peer/state/LocalIdentity.h"
#include "transport/peer/state/PacketQueue.h"
#include "transport/peer/state/PingHistory.h"
#include "transport/reliability/ReliabilityLayer.h"
#include "transport/rpc/RPCMap.h"
#include "transport/socket/NetSocket.h"

namespace vexil::net {

struct PeerState;
struct RemoteSystemRecord;

enum class ConnectMode {
    NoChange = 0,                  ///< In a command: leave the mode as it is.
    CloseWhenSent = 1,             ///< Our notice is queued; the connection ends when everything has been acknowledged.
    CloseWhenSentQuietly = 2,      ///< The same without a notice, for a system that is refused.
    CloseWhenAcked = 3,            ///< Their notice came; the connection ends when we have acknowledged it.
    Requesting = 4,                ///< We sent the connection request.
    AnsweringRequest = 5,          ///< Their request was good, and we accepted or challenged it.
    Unverified = 6,                ///< We answered their open request, and know nothing else of them.
    AwaitingEncryptedTraffic = 7,  ///< We accepted their secure answer.
    Connected = 8,
};

/// A connection's reliability layer, joined to its socket and to the plug-ins.
class RemoteLink final : private ReliabilityHost, public HookAllocated {
public:
    RemoteLink(const RemoteSystemRecord& remote, PeerState& peer);

    ReliabilityLayer layer;

private:
    void SendDatagram(ByteSpan datagram) override;
    MersenneTwister& GetRandom() override;
    void OnPacketError(const char* error, size_t datagramBits) override;
    void OnInternalPacket(const InternalPacket& packet, uint32_t number, TimeUS now, bool isSend) override;
    void OnAck(Uint24 messageNumber, TimeUS now) override;

    const RemoteSystemRecord& m_Remote;
    PeerState& m_Peer;
};

/// One place in a peer's table. When its connection ends it keeps the address, the pings and the statistics.
struct RemoteSystemRecord {
    static constexpr size_t kDefaultMTU = 576;
    /// What a system that is not yet connected can make us keep: more than a full window of datagrams.
    static constexpr size_t kMaxHeldBytesInHandshake = 4 << 20;

    bool IsActive() const { return link != nullptr; }
    bool IsConnected() const { return IsActive() && mode == ConnectMode::Connected; }
    bool IsConnecting() const { return IsActive() && mode >= ConnectMode::Requesting && !IsConnected(); }
    bool IsClosing() const { return IsActive() && mode < ConnectMode::Requesting; }
    /// A key exchange has begun, and the datagrams are not yet enciphered.
    bool IsAwaitingKey() const { return (isChallenged || key) && !Layer().IsEncrypting(); }
    /// It has passed our checks, though its own last word of the handshake may be missing.
    bool IsAdmitted() const { return IsActive() && (wasConnected || (isAccepted && !IsAwaitingKey())); }

    /// Only while active.
    ReliabilityLayer& Layer() const { return link->layer; }
    PacketPtr WrapPacket(Payload data) const {
        return std::make_unique<Packet>(std::move(data), address, guid, localPort);
    }
    PacketPtr MakeNotice(MessageID id) const { return net::MakeNotice(id, address, guid, localPort); }

    SystemAddress address;
    NetGUID guid;
    std::unique_ptr<RemoteLink> link;
    SocketPtr socket;
    uint16_t localPort = 0;
    size_t mtu = kDefaultMTU;
    ConnectMode mode = ConnectMode::NoChange;

    // What has happened in the handshake.
    bool weInitiated = false;
    bool isChallenged = false;  ///< We sent it our challenge.
    bool isAccepted = false;    ///< We sent it our acceptance.
    bool isConfirmed = false;   ///< Its ID_INCOMING_LINK has come.
    bool wasConnected = false;
    std::optional<ConnectionKey> key;
    Vector<Payload> earlyMessages;  ///< For the application, once the handshake is over.
    size_t earlyBytes = 0;

    SystemAddress myExternalAddress;  ///< How it says that it sees us.
    AddressList internalAddresses;
    RPCMap rpcMap;
    PingHistory pings;
    TimeMS connectionTime = 0;
    TimeMS lastReliableSend = 0;
    TimeMS nextPingTime = 0;
    ConnectionStatistics finalStatistics;
};

}  // namespace vexil::net
