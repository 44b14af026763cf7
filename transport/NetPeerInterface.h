#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "transport/Packet.h"
#include "transport/reliability/ConnectionStatistics.h"
#include "transport/rpc/RemoteCall.h"
#include "transport/security/RSAKeys.h"
#include "transport/socket/NetSocket.h"
#include "transport/text/DS_HuffmanEncodingTree.h"

namespace vexil::net {

class NetworkIDDirectory;
class PluginInterface2;

struct ConnectOptions {
    std::string password;    ///< Its first 255 bytes. It travels in the clear.
    size_t socketIndex = 0;  ///< Which of the bindings given to Start to connect from.
    /// One more request than this is sent; the first third try an MTU of 1492, the next 1200, the rest 576.
    uint32_t attemptCount = 12;
    TimeMS attemptInterval = 500;
    TimeMS timeout = 0;  ///< Of the connection; 0 for the peer's default.
};

/// Carries what is sent to systems with which the peer has no connection.
class Router {
public:
    virtual void Send(BitSpan message, Delivery delivery, const SystemAddress& target) = 0;

protected:
    ~Router() = default;
};

/// One node of a network, client and server alike. NetPeerFactory makes them.
///
/// The work is done on a thread of the peer's own, so no call waits for the network unless it says so. Any thread may
/// send and ask; starting, stopping and receiving are for one thread, the application's. Failures are results: false,
/// 0, -1, null, or an unassigned address or GUID. Where a call takes an address, the unassigned one stands for this
/// peer itself, or for all connections, if that makes sense.
class NetPeerInterface {
public:
    using UpdateCallback = std::function<void(NetPeerInterface&)>;

    virtual ~NetPeerInterface() = default;

    // Starting and stopping.

    /// Opens the sockets and starts the threads. `maximumPeers` counts connections in both directions.
    virtual bool Start(uint16_t maximumPeers, std::span<const SocketBinding> bindings) = 0;
    bool Start(uint16_t maximumPeers, const SocketBinding& binding = {}) { return Start(maximumPeers, {&binding, 1}); }
    /// With a `blockDuration`, tells every system and waits up to that long for them to hear it. Packets that the
    /// application has not taken are lost. The peer may be started again, and keeps its settings.
    virtual void Stop(TimeMS blockDuration = 0, uint8_t channel = 0, SendPriority priority = SendPriority::Low) = 0;
    virtual bool IsRunning() const = 0;
    virtual uint16_t GetMaximumPeers() const = 0;

    // Who may connect.

    /// 0 at first, so a peer accepts nobody until it is told to.
    virtual void SetIncomingConnectionLimit(uint16_t limit) = 0;
    virtual uint16_t GetIncomingConnectionLimit() const = 0;
    /// Keeps the first 255 bytes.
    virtual void SetConnectionPassword(std::string_view password) = 0;
    virtual std::string GetConnectionPassword() const = 0;
    /// Refuses a second connection from one ip within 100 ms.
    virtual void SetConnectionRateLimit(bool isOn) = 0;
    /// A pattern is a dotted quad, or the start of one and a "*". A `duration` of 0 is for ever, also after `Stop`. Nor
    /// can this peer connect to an address that it has banned.
    virtual void BanAddress(std::string_view pattern, TimeMS duration = 0) = 0;
    virtual void UnbanAddress(std::string_view pattern) = 0;
    virtual void ClearBans() = 0;
    virtual bool IsAddressBanned(std::string_view ip) = 0;

    // Secure connections. They are weak protection: see the README.

    /// A server gives its private key and a client the public key that it insists on. With neither, a pair is made
    /// and any server's key is accepted. False while running, and for a key that is unusable.
    virtual bool EnableSecureConnections(const std::optional<RSAPublicKey>& publicKey = std::nullopt,
                                         const std::optional<RSAPrivateKey>& privateKey = std::nullopt) = 0;
    /// Ignored while running.
    virtual void DisableSecureConnections() = 0;
    /// Addresses that fit the pattern connect in the clear.
    virtual void AddSecureExemption(std::string_view pattern) = 0;
    /// Removes the patterns that `ip` fits; without one, all of them.
    virtual void RemoveSecureExemption(std::optional<std::string_view> ip) = 0;
    virtual bool IsSecureExempt(std::string_view ip) const = 0;

    // Connecting and closing.

    /// True when the attempt is under way. Its outcome comes as a packet: ID_REQUEST_ACCEPTED, ID_CONNECT_FAILED or a
    /// rejection. A host name is looked up before this returns.
    virtual bool Connect(std::string_view host, uint16_t port, const ConnectOptions& options = {}) = 0;
    virtual bool ConnectOnSocket(std::string_view host, uint16_t port, SocketPtr socket,
                                 const ConnectOptions& options = {}) = 0;
    virtual void CancelConnectionAttempt(const SystemAddress& address) = 0;
    /// With notice, what is queued goes out first and both sides get ID_DISCONNECT_NOTICE; a notice of a higher
    /// priority may overtake and so lose it. Without, this side gets ID_LINK_LOST at once, and the other when it times
    /// out.
    virtual void CloseConnection(const PeerTarget& target, bool sendNotice, uint8_t channel = 0,
                                 SendPriority priority = SendPriority::Low) = 0;
    /// Lets a connected system accept us anew, telling us another address of ours.
    virtual void AllowResponseAddressChange(bool isAllowed) = 0;
    /// Moves a connection to where its system can now be reached.
    virtual void ReassignAddress(const NetGUID& guid, const SystemAddress& address) = 0;
    /// After this long without a sign of life, a connection is lost. 10 s at first.
    virtual void SetTimeout(TimeMS timeout, const SystemAddress& address = {}) = 0;
    virtual TimeMS GetTimeout(const SystemAddress& address = {}) const = 0;

    // Sending. Each call answers the number that ID_SEND_RECEIPT will carry, `receipt` if that is not 0, or 0 when the
    // message is refused. A broadcast goes to every system but the target.

    virtual uint32_t Send(BitSpan message, Delivery delivery, const PeerTarget& target, bool broadcast = false,
                          uint32_t receipt = 0) = 0;
    uint32_t Send(ByteSpan message, Delivery delivery, const PeerTarget& target, bool broadcast = false,
                  uint32_t receipt = 0) {
        return Send(BitSpan(message), delivery, target, broadcast, receipt);
    }
    uint32_t SendStream(const BitStream& message, Delivery delivery, const PeerTarget& target, bool broadcast = false,
                        uint32_t receipt = 0) {
        return Send(message.Bits(), delivery, target, broadcast, receipt);
    }
    /// The blocks as one message. It never goes through the router.
    virtual uint32_t SendGather(std::span<const ByteSpan> blocks, Delivery delivery, const PeerTarget& target,
                                bool broadcast = false, uint32_t receipt = 0) = 0;
    virtual void SendToSelf(ByteSpan message) = 0;
    virtual uint32_t PeekSendReceipt() const = 0;
    virtual uint32_t TakeSendReceipt() = 0;
    /// Unreliable messages that cannot be sent within this time are dropped. 1 s at first; 0 keeps them.
    virtual void SetUnreliableTimeout(TimeMS timeout) = 0;
    /// 0 for none.
    virtual void SetPerConnectionBandwidthLimit(uint32_t bitsPerSecond) = 0;
    virtual void SetRouter(Router* router) = 0;
    /// Does nothing unless that one is set.
    virtual void RemoveRouter(Router* router) = 0;

    // Receiving.

    /// The next packet, or null. Plug-ins and remote calls run from here, so call it often. Once the calls have taken
    /// 100 ms it also answers null, and the rest waits for the next time.
    virtual PacketPtr Receive() = 0;
    /// The same, but a remote call comes as a packet, for HandleRPCMessage.
    virtual PacketPtr ReceiveWithoutRPC() = 0;
    /// Letting the pointer go does the same.
    void ReleasePacket(PacketPtr) {}
    /// For all that this peer keeps for other systems: messages that are incomplete, that wait for an earlier one, that
    /// the application has yet to take, or that they have yet to acknowledge. 256 MB at first. Beyond it, the
    /// connection that takes up most is lost. So raise it before you send more than that at once.
    virtual void SetMemoryLimit(size_t bytes) = 0;
    /// A packet of that many zero bytes, for RequeuePacket.
    virtual PacketPtr CreatePacket(size_t size) = 0;
    virtual void RequeuePacket(PacketPtr packet, bool atHead) = 0;
    virtual size_t CountWaitingPackets() const = 0;
    /// ID_SPLIT_PROGRESS after every so many parts of a long message; 0 for never.
    virtual void SetSplitProgressInterval(uint32_t parts) = 0;
    virtual uint32_t GetSplitProgressInterval() const = 0;

    // Remote calls. A name that is already registered keeps its function; there is room for 255.

    virtual bool RegisterRPC(std::string_view name, RpcFunction function) = 0;
    /// The function runs on the object that the call's NetworkID names in the directory.
    virtual bool RegisterMemberRPC(std::string_view name, RpcMemberFunction function) = 0;
    virtual void UnregisterRPC(std::string_view name) = 0;
    virtual void SetNetworkIDDirectory(NetworkIDDirectory* directory) = 0;
    virtual NetworkIDDirectory* GetNetworkIDDirectory() const = 0;
    /// False when there is nobody to send to, or the system went away while its reply was awaited.
    virtual bool CallRPCCore(std::string_view name, BitSpan arguments, const PeerTarget& target,
                             const RpcOptions& options, const RelayPrefix& relay) = 0;
    bool CallRPC(std::string_view name, BitSpan arguments, const PeerTarget& target, const RpcOptions& options = {}) {
        return CallRPCCore(name, arguments, target, options, {});
    }
    bool CallRPCStream(std::string_view name, const BitStream* arguments, const PeerTarget& target,
                       const RpcOptions& options = {}) {
        return CallRPCStreamEx(name, arguments, target, options, {});
    }
    bool CallRPCStreamEx(std::string_view name, const BitStream* arguments, const PeerTarget& target,
                         const RpcOptions& options, const RelayPrefix& relay) {
        return CallRPCCore(name, arguments ? arguments->Bits() : BitSpan(), target, options, relay);
    }
    /// Runs the call in an ID_RPC_CALL message. Null, or what was wrong with it.
    virtual const char* HandleRPCMessage(ByteSpan message, const SystemAddress& caller) = 0;
    /// The procedure that a call names, if it is meant for `callee`; "[UNKNOWN]" when that cannot be told.
    virtual std::string GetRPCName(BitSpan message, const SystemAddress& callee = {}) const = 0;

    // Without a connection. These go out at once, once, and arrive marked `isUnconnected`.

    /// The answer is ID_OFFLINE_PONG.
    virtual bool PingHost(std::string_view host, uint16_t port, bool onlyIfAccepting, size_t socketIndex = 0) = 0;
    /// What this peer's pongs carry: up to 399 bytes. With a longer reply no pong is sent, since others would ignore
    /// it.
    virtual void SetUnconnectedPingReply(ByteSpan reply) = 0;
    virtual std::vector<uint8_t> GetUnconnectedPingReply() const = 0;
    /// Arrives as `subId` followed by the payload, which may have up to 399 bytes.
    virtual bool SendUnconnected(std::string_view host, uint16_t port, uint8_t subId, ByteSpan payload,
                                 size_t socketIndex = 0) = 0;
    bool AnnounceTo(std::string_view host, uint16_t port, ByteSpan payload, size_t socketIndex = 0) {
        return SendUnconnected(host, port, ID_ANNOUNCEMENT, payload, socketIndex);
    }
    virtual void WriteUnconnectedHeader(BitStream& datagram, uint8_t subId) const = 0;
    /// Two bytes that open our own router's way to the host, and die before they reach the host's.
    virtual void SendWithTTL(std::string_view host, uint16_t port, int timeToLive, size_t socketIndex = 0) = 0;

    // The connections. A closed one is remembered by its address until its place in the table is needed.

    /// This peer itself counts as connected.
    virtual bool IsConnected(const PeerTarget& target, bool includeInProgress = false,
                             bool includeDisconnecting = false) const = 0;
    virtual bool IsConnectionPending(const SystemAddress& address) const = 0;
    /// Counts connections that are being made or closed too.
    virtual uint16_t CountConnections() const = 0;
    /// Fills in as many as fit, and answers how many there are.
    virtual size_t GetConnectedAddresses(std::span<SystemAddress> addresses) const = 0;
    virtual void GetConnectedLists(std::vector<SystemAddress>& addresses, std::vector<NetGUID>& guids) const = 0;
    /// Whether its sender has since left and come back from the same address. An answer would reach the new connection.
    virtual bool IsFromFormerConnection(const Packet& packet) const = 0;
    virtual int GetIndexFromAddress(const SystemAddress& address) const = 0;
    virtual SystemAddress GetAddressFromIndex(size_t index) const = 0;
    virtual NetGUID GetGUIDFromIndex(size_t index) const = 0;
    virtual NetGUID GetGUIDFromAddress(const SystemAddress& address = {}) const = 0;
    virtual SystemAddress GetAddressFromGUID(const NetGUID& guid) const = 0;
    /// One of the addresses that a system has on its own networks.
    virtual SystemAddress GetInternalAddress(const SystemAddress& address = {}, size_t index = 0) const = 0;
    /// This peer's address as that system sees it, or as the latest to connect saw it.
    virtual SystemAddress GetExternalAddress(const SystemAddress& address = {}) const = 0;
    virtual size_t GetMTU(const SystemAddress& address = {}) const = 0;
    virtual std::optional<ConnectionStatistics> GetStatistics(const SystemAddress& address = {}) = 0;
    virtual std::optional<ConnectionStatistics> GetStatisticsByIndex(size_t index) = 0;

    // Round trips, in milliseconds. They also keep the clocks of two systems in step.

    virtual void PingConnected(const SystemAddress& address, bool immediately = false) = 0;
    /// Every 5 s. Otherwise a connection is pinged only until it has answered once, and later when it has been quiet
    /// for a quarter of its time-out. With one of minutes, routers may have forgotten it by then.
    virtual void SetPeriodicPing(bool isOn) = 0;
    /// -1 for an unknown system. Before its first answer the average is -1 too, and the other two are 65535.
    virtual int GetAveragePing(const PeerTarget& target) const = 0;
    virtual int GetLastPing(const PeerTarget& target) const = 0;
    virtual int GetLowestPing(const PeerTarget& target) const = 0;

    // This host.

    virtual size_t CountLocalAddresses() const = 0;
    /// A dotted quad, or empty. A peer that is not running looks its interfaces up first.
    virtual std::string GetLocalAddressText(size_t index) = 0;
    virtual bool IsLocalAddressText(std::string_view ip) const = 0;
    /// The socket that the connection with a system uses.
    virtual SocketPtr GetSocket(const SystemAddress& address = {}) const = 0;
    virtual std::vector<SocketPtr> GetSockets() const = 0;

    // Compression of all messages by one Huffman code. One side's output layer must be the other's input layer. The
    // calls that answer false or nothing do so while the peer runs.

    /// Counts the bytes that are sent, for a table to build layers from.
    virtual void SetFrequencyTableTracking(bool isOn) = 0;
    virtual std::optional<FrequencyTable> GetOutgoingFrequencyTable() const = 0;
    virtual bool CreateCompressionLayer(const FrequencyTable& frequencies, bool isInputLayer) = 0;
    virtual bool DeleteCompressionLayer(bool isInputLayer) = 0;
    /// Bytes out of the layer for each byte into it; 0 before the first.
    virtual float GetCompressionRatio() const = 0;
    virtual float GetDecompressionRatio() const = 0;

    // Extensions.

    /// The peer does not own its plug-ins.
    virtual void AddPlugin(PluginInterface2* plugin) = 0;
    virtual void RemovePlugin(PluginInterface2* plugin) = 0;
    /// Runs on the update thread before every pass, so at least every 10 ms, under the peer's lock.
    virtual void SetUpdateCallback(UpdateCallback callback) = 0;
    /// The peer never loses datagrams on purpose; a SocketOverride can.
    void SetSimulatedLoss(float /*loss*/, TimeMS /*extraPing*/, TimeMS /*variance*/) {}
    bool IsSimulatingLoss() const { return false; }
};

}  // namespace vexil::net
