/*
 * Puts one interface over parts that share a single PeerState. Outgoing messages go to m_Sender,
 * arrived ones come from m_Receiver, and m_Cycle joins the datagrams, the sender and the
 * connection attempts in each update pass. Settings are read and written right here, under a lock
 * held for one expression. The parts keep to references handed over at construction, so the order
 * of the fields at the end is part of the design.
 */
#pragma once

#include "transport/peer/RemoteCalls.h"
#include "transport/peer/UpdateCycle.h"
#include "transport/text/StringCompressor.h"
#include "transport/text/StringTable.h"

namespace vexil::net {

/// The peer: it owns the parts and the threads, and passes each call to the part that it concerns.
/// NetPeerInterface documents the calls. NetPeer.cpp has those that act, NetPeerQueries.cpp those that look things up.
class NetPeer final : public NetPeerInterface {
public:
    using NetPeerInterface::Send;
    using NetPeerInterface::Start;

    ~NetPeer() override;

    bool Start(uint16_t maximumPeers, std::span<const SocketBinding> bindings) override;
    void Stop(TimeMS blockDuration, uint8_t channel, SendPriority priority) override;
    // Read without the lock, so the answer may be out of date by the time it is used. Code that
    // depends on it must ask again under the lock, as ConnectOnSocket does.
    bool IsRunning() const override { return m_State.isRunning; }
    // The capacity, not the number of connections: Start creates the table for its maximumPeers
    // and Stop destroys it.
    uint16_t GetMaximumPeers() const override { return static_cast<uint16_t>(Locked()->remoteSystems.size()); }

    // Taken as given, even above the size of the table. The next Start lowers it to its
    // maximumPeers.
    void SetIncomingConnectionLimit(uint16_t limit) override { Locked()->settings.maximumIncoming = limit; }
    uint16_t GetIncomingConnectionLimit() const override { return Locked()->settings.maximumIncoming; }
    void SetConnectionPassword(std::string_view password) override {
        // A longer password is cut without a word, so GetConnectionPassword may give back less
        // than was set. A shorter or empty one is kept whole.
        Locked()->settings.incomingPassword = password.substr(0, PeerSettings::kMaxPasswordBytes);
    }
    // Copied into the result while the lock is still held, as the temporary lives to the end of
    // the expression.
    std::string GetConnectionPassword() const override { return std::string(Locked()->settings.incomingPassword); }
    void SetConnectionRateLimit(bool isOn) override { Locked()->settings.limitConnectionRate = isOn; }
    void BanAddress(std::string_view pattern, TimeMS duration) override { Locked()->bans.Ban(pattern, duration); }
    void UnbanAddress(std::string_view pattern) override { Locked()->bans.Unban(pattern); }
    void ClearBans() override { Locked()->bans.Clear(); }
    bool IsAddressBanned(std::string_view ip) override { return Locked()->bans.IsBanned(ip); }

    // False while the peer runs, and the keys are then left as they were: the test comes first and
    // keeps Enable from being called.
    bool EnableSecureConnections(const std::optional<RSAPublicKey>& publicKey,
                                 const std::optional<RSAPrivateKey>& privateKey) override {
        return !IsRunning() && Locked()->keyExchange.Enable(publicKey, privateKey);
    }
    // Silently ignored while the peer runs, where EnableSecureConnections reports the same case by
    // returning false.
    void DisableSecureConnections() override {
        if (!IsRunning()) Locked()->keyExchange.Disable();
    }
    void AddSecureExemption(std::string_view pattern) override { Locked()->keyExchange.AddExemption(pattern); }
    void RemoveSecureExemption(std::optional<std::string_view> ip) override {
        Locked()->keyExchange.RemoveExemption(ip);
    }
    bool IsSecureExempt(std::string_view ip) const override { return Locked()->keyExchange.IsExempt(ip); }

    bool Connect(std::string_view host, uint16_t port, const ConnectOptions& options) override;
    bool ConnectOnSocket(std::string_view host, uint16_t port, SocketPtr socket,
                         const ConnectOptions& options) override;
    void CancelConnectionAttempt(const SystemAddress& address) override;
    void CloseConnection(const PeerTarget& target, bool sendNotice, uint8_t channel, SendPriority priority) override;
    void AllowResponseAddressChange(bool isAllowed) override { Locked()->settings.allowAddressChange = isAllowed; }
    void ReassignAddress(const NetGUID& guid, const SystemAddress& address) override {
        m_Sender.ReassignAddress(guid, address);
    }
    void SetTimeout(TimeMS timeout, const SystemAddress& address) override;
    TimeMS GetTimeout(const SystemAddress& address) const override;

    uint32_t Send(BitSpan message, Delivery delivery, const PeerTarget& target, bool broadcast,
                  uint32_t receipt) override {
        return m_Sender.Send(Payload(message), delivery, target, broadcast, receipt);
    }
    // Joins the blocks in order into one message, so the receiver gets a single message and not
    // one for each block. It turns routing off, where Send leaves that to the default.
    uint32_t SendGather(std::span<const ByteSpan> blocks, Delivery delivery, const PeerTarget& target, bool broadcast,
                        uint32_t receipt) override {
        return m_Sender.Send(Payload::Join(blocks), delivery, target, broadcast, receipt, /*mayRoute=*/false);
    }
    void SendToSelf(ByteSpan message) override { m_Sender.SendToSelf(Payload(message)); }
    uint32_t PeekSendReceipt() const override { return m_Sender.PeekSendReceipt(); }
    uint32_t TakeSendReceipt() override { return m_Sender.TakeSendReceipt(); }
    void SetUnreliableTimeout(TimeMS timeout) override;
    // Stored without a pass over the active systems, unlike the timeouts, which are also handed to
    // each active layer.
    void SetPerConnectionBandwidthLimit(uint32_t limit) override { Locked()->settings.bandwidthLimit = limit; }
    void SetRouter(Router* router) override { m_Sender.SetRouter(router); }
    void RemoveRouter(Router* router) override { m_Sender.RemoveRouter(router); }

    PacketPtr Receive() override;
    // Returns call messages like any other packet. A caller that uses this in place of Receive has
    // to pass them to HandleRPCMessage itself, or the calls do not run.
    PacketPtr ReceiveWithoutRPC() override { return m_Receiver.ReceiveWithoutRPC(); }
    void SetMemoryLimit(size_t bytes) override { Locked()->settings.memoryLimit = bytes; }
    PacketPtr CreatePacket(size_t size) override;
    // Takes the packet over, so the caller's pointer is empty afterwards.
    void RequeuePacket(PacketPtr packet, bool atHead) override { m_Receiver.RequeuePacket(std::move(packet), atHead); }
    size_t CountWaitingPackets() const override { return m_Receiver.CountWaitingPackets(); }
    void SetSplitProgressInterval(uint32_t parts) override;
    uint32_t GetSplitProgressInterval() const override { return Locked()->settings.splitProgressInterval; }

    // Fills in function and leaves memberFunction empty; RegisterMemberRPC does the reverse.
    bool RegisterRPC(std::string_view name, RpcFunction function) override {
        return m_Calls.Register({.name = String(name), .function = std::move(function)});
    }
    bool RegisterMemberRPC(std::string_view name, RpcMemberFunction function) override {
        return m_Calls.Register({.name = String(name), .memberFunction = std::move(function)});
    }
    void UnregisterRPC(std::string_view name) override { m_Calls.Unregister(name); }
    void SetNetworkIDDirectory(NetworkIDDirectory* directory) override { m_Calls.SetDirectory(directory); }
    NetworkIDDirectory* GetNetworkIDDirectory() const override { return m_Calls.GetDirectory(); }
    bool CallRPCCore(std::string_view name, BitSpan arguments, const PeerTarget& target, const RpcOptions& options,
                     const RelayPrefix& relay) override {
        return m_Calls.CallRPCCore(name, arguments, target, options, relay);
    }
    const char* HandleRPCMessage(ByteSpan message, const SystemAddress& caller) override {
        return m_Calls.HandleRPCMessage(message, caller);
    }
    std::string GetRPCName(BitSpan message, const SystemAddress& callee) const override {
        return m_Calls.GetRPCName(message, callee);
    }

    bool PingHost(std::string_view host, uint16_t port, bool onlyIfAccepting, size_t socketIndex) override;
    void SetUnconnectedPingReply(ByteSpan reply) override;
    std::vector<uint8_t> GetUnconnectedPingReply() const override;
    bool SendUnconnected(std::string_view host, uint16_t port, uint8_t subId, ByteSpan payload,
                         size_t socketIndex) override;
    void WriteUnconnectedHeader(BitStream& datagram, uint8_t subId) const override;
    void SendWithTTL(std::string_view host, uint16_t port, int timeToLive, size_t socketIndex) override;

    bool IsConnected(const PeerTarget& target, bool includeInProgress, bool includeDisconnecting) const override;
    bool IsConnectionPending(const SystemAddress& address) const override;
    uint16_t CountConnections() const override;
    size_t GetConnectedAddresses(std::span<SystemAddress> addresses) const override;
    void GetConnectedLists(std::vector<SystemAddress>& addresses, std::vector<NetGUID>& guids) const override;
    bool IsFromFormerConnection(const Packet& packet) const override;
    int GetIndexFromAddress(const SystemAddress& address) const override;
    SystemAddress GetAddressFromIndex(size_t index) const override;
    NetGUID GetGUIDFromIndex(size_t index) const override;
    NetGUID GetGUIDFromAddress(const SystemAddress& address) const override;
    SystemAddress GetAddressFromGUID(const NetGUID& guid) const override;
    SystemAddress GetInternalAddress(const SystemAddress& address, size_t index) const override;
    SystemAddress GetExternalAddress(const SystemAddress& address) const override;
    size_t GetMTU(const SystemAddress& address) const override;
    std::optional<ConnectionStatistics> GetStatistics(const SystemAddress& address) override;
    std::optional<ConnectionStatistics> GetStatisticsByIndex(size_t index) override;

    void PingConnected(const SystemAddress& address, bool immediately) override;
    void SetPeriodicPing(bool isOn) override { Locked()->settings.periodicPing = isOn; }
    int GetAveragePing(const PeerTarget& target) const override;
    int GetLastPing(const PeerTarget& target) const override;
    int GetLowestPing(const PeerTarget& target) const override;

    size_t CountLocalAddresses() const override;
    std::string GetLocalAddressText(size_t index) override;
    bool IsLocalAddressText(std::string_view ip) const override;
    SocketPtr GetSocket(const SystemAddress& address) const override;
    std::vector<SocketPtr> GetSockets() const override;

    // Takes effect on what GetOutgoingFrequencyTable gives: a table only while this is on and the
    // peer is stopped. Start empties the table, so it has to be read before the next start.
    void SetFrequencyTableTracking(bool isOn) override { Locked()->settings.trackFrequency = isOn; }
    std::optional<FrequencyTable> GetOutgoingFrequencyTable() const override;
    bool CreateCompressionLayer(const FrequencyTable& frequencies, bool isInputLayer) override;
    bool DeleteCompressionLayer(bool isInputLayer) override;
    float GetCompressionRatio() const override { return Locked()->outputLayer.GetRatio(); }
    float GetDecompressionRatio() const override { return Locked()->inputLayer.GetRatio(); }

    void AddPlugin(PluginInterface2* plugin) override;
    void RemovePlugin(PluginInterface2* plugin) override;
    void SetUpdateCallback(UpdateCallback callback) override;

private:
    /// The shared state, locked for as long as this lives.
    struct LockedState {
        // Gives write access even from const queries, which is why m_State is mutable.
        PeerState* operator->() const { return &state; }

        PeerState& state;
        // Recursive, so a method that holds the lock may call another that takes it again on the
        // same thread, as GetGUIDFromIndex does with GetAddressFromIndex.
        std::unique_lock<std::recursive_mutex> lock;
    };

    // Used as a temporary, it holds the lock to the end of the full expression, enough for one
    // read or write. Several steps that belong together need a named LockedState. So does a
    // range-for loop, as before C++23 a temporary inside its range expression is gone before the
    // first turn.
    LockedState Locked() const { return {m_State, m_State.Lock()}; }
    /// `read(record)` of a system under the lock, or `otherwise` when the table has no such system.
    template <class Result, class Reader>
    Result Ask(const PeerTarget& target, RemoteSystemTable::Include include, Reader read, Result otherwise) const;

    bool OpenSockets(std::span<const SocketBinding> bindings);
    bool StartThreads();
    void UpdateThreadLoop();
    // Returns the time until the next pass is due; 0 asks for another at once.
    TimeUS RunPass();
    void SayGoodbye(TimeMS blockDuration, uint8_t channel, SendPriority priority);
    bool SendDirect(std::string_view host, uint16_t port, const BitStream& datagram, size_t socketIndex);

    // Declared ahead of the state and the parts, so these two references are taken first and
    // released last.
    StringCompressor::Reference m_StringCompressor;
    StringTable::Reference m_StringTable;

    // Has to stand before the parts, each of which is built from it and must be gone before it is.
    // Mutable because const queries lock it too.
    mutable PeerState m_State;
    // Gets only the event, not the whole state. It is the one on which UpdateThreadLoop waits
    // between passes.
    DatagramReceiver m_Datagrams{m_State.updateEvent};
    SendPath m_Sender{m_State};
    ReceivePath m_Receiver{m_State};
    // Receives *this while the peer is still being built, and the fields below do not exist yet.
    // Its constructor may keep the reference but must not call the peer.
    RemoteCalls m_Calls{*this, m_State, m_Sender, m_Receiver};
    ConnectionAttempts m_Attempts{m_State};
    // Comes after all the parts it refers to. A new part that the cycle needs belongs above this
    // line.
    UpdateCycle m_Cycle{m_State, m_Datagrams, m_Sender, m_Attempts};

    // Shared, so that a pass can hold on to the callback it is running while SetUpdateCallback
    // puts another in its place. Null when none is set.
    NetSharedPtr<const UpdateCallback> m_UpdateCallback;  ///< Under the lock.
    // Not started when a time driver runs the passes; Stop waits for it in either case. The
    // destructor calls Stop, so the thread has ended before any field is destroyed.
    Thread m_UpdateThread;
};

}  // namespace vexil::net
