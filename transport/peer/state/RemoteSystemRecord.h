#pragma once

#include "transport/peer/state/LocalIdentity.h"
#include "transport/peer/state/PacketQueue.h"
#include "transport/peer/state/PingHistory.h"
#include "transport/reliability/ReliabilityLayer.h"
#include "transport/rpc/RPCMap.h"
#include "transport/security/KeyExchange.h"
#include "transport/socket/NetSocket.h"

namespace vexil::net {

struct PeerState;
struct RemoteSystemRecord;

/// How far the handshake has come. Each side may skip some of these.
enum class ConnectMode {
    Unverified,                ///< We answered their open request, and know nothing else of them.
    Requesting,                ///< We sent the connection request.
    AnsweringChallenge,        ///< Our request was challenged, and we sent the answer.
    AwaitingAnswer,            ///< Their request was good, and we challenged it.
    AwaitingEncryptedTraffic,  ///< So was their answer, and we accepted them.
    Admitted,                  ///< They have passed all our checks, though their own last word may be missing.
    Connected,
    ConnectedAndConfirmed,  ///< That last word, ID_INCOMING_LINK, has come.
};

/// What a closing connection still waits for.
enum class Closing {
    No,
    WhenSent,   ///< For all that was queued to be acknowledged. The last of it is our notice or refusal.
    WhenAcked,  ///< Their notice came, and is to be acknowledged.
    Refused,    ///< One of us has refused the other, and the application need hear no more of it.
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

    bool IsActive() const { return link != nullptr; }
    bool IsClosing() const { return IsActive() && closing != Closing::No; }
    bool IsConnected() const { return IsActive() && closing == Closing::No && WasConnected(); }
    bool IsConnecting() const { return IsActive() && closing == Closing::No && !WasConnected(); }
    bool IsAdmitted() const { return IsActive() && mode >= ConnectMode::Admitted; }
    bool WasConnected() const { return mode >= ConnectMode::Connected; }
    /// We have accepted their request, or they ours.
    bool WasAccepted() const { return mode >= ConnectMode::AwaitingEncryptedTraffic; }
    /// A stranger can make us keep such a record, so it may have to make room for others.
    bool IsHalfOpen() const { return IsActive() && !weInitiated && !WasConnected(); }

    /// For an end that is to wait for none of our own messages.
    void BeginClosing(Closing how) {
        closing = how;
        closingTime = GetTimeMS();
    }

    /// Only while active.
    ReliabilityLayer& Layer() const { return link->layer; }
    /// The memory that is kept for this system, beside the packets that wait for the application.
    size_t CountHeldBytes() const { return Layer().GetHeldBytes() + Layer().GetOutgoingBytes() + earlyBytes; }
    PacketPtr WrapPacket(Payload data) const {
        auto packet = std::make_unique<Packet>(std::move(data), address, guid, localPort);
        packet->connectionTime = connectionTime;
        return packet;
    }
    PacketPtr MakeNotice(MessageID id) const { return net::MakeNotice(id, address, guid, localPort); }

    SystemAddress address;
    NetGUID guid;
    std::unique_ptr<RemoteLink> link;
    SocketPtr socket;
    uint16_t localPort = 0;
    size_t mtu = kDefaultMTU;
    ConnectMode mode = ConnectMode::Unverified;
    Closing closing = Closing::No;
    bool weInitiated = false;
    bool isKnownForExcess = false;  ///< It has once sent more than the application took, which was logged.
    KeyExchange::Cookie cookie{};   ///< Of the challenge that we sent it.
    std::optional<ConnectionKey> key;
    std::optional<uint32_t> firstSourceTime;  ///< Of the first datagram that had a message of the handshake.
    Vector<Payload> earlyMessages;            ///< For the application, once the handshake is over.
    size_t earlyBytes = 0;
    size_t heldBytes = 0;  ///< All memory that is kept for it, as of the latest pass.

    SystemAddress myExternalAddress;  ///< How it says that it sees us.
    AddressList internalAddresses;
    RPCMap rpcMap;
    PingHistory pings;
    TimeMS connectionTime = 0;
    TimeMS closingTime = 0;  ///< Set by `BeginClosing`.
    TimeMS doubtTime = 0;    ///< When another asked for its place, and it was to show that it is still there; or 0.
    TimeMS lastReliableSend = 0;
    TimeMS nextPingTime = 0;
    ConnectionStatistics finalStatistics;
};

}  // namespace vexil::net
