#pragma once

#include "transport/peer/state/BanList.h"
#include "transport/peer/state/CompressionLayer.h"
#include "transport/peer/state/PluginList.h"
#include "transport/peer/state/RemoteSystemTable.h"
#include "transport/security/KeyExchange.h"
#include "transport/socket/DatagramBatch.h"
#include "transport/system/Random.h"
#include "transport/system/WakeEvent.h"

namespace vexil::net {

struct PeerSettings {
    static constexpr size_t kMaxPasswordBytes = 255;

    uint16_t maximumIncoming = 0;
    String incomingPassword;
    Vector<uint8_t> unconnectedPingReply;
    TimeMS defaultTimeout = ReliabilityLayer::kDefaultTimeout;
    TimeMS unreliableTimeout = 1000;
    size_t memoryLimit = 256 << 20;
    uint32_t splitProgressInterval = 0;
    uint32_t bandwidthLimit = 0;  ///< In bits a second for each connection; 0 for none.
    bool periodicPing = false;
    bool limitConnectionRate = false;
    bool allowAddressChange = false;
    bool trackFrequency = false;
};

/// What the parts of a peer share.
///
/// One lock guards the connections and all that belongs with them, and the update thread holds it for a whole pass.
/// It is recursive because plug-ins call the peer from inside a pass. Sending and receiving meet that thread only in
/// queues with locks of their own, so neither waits for a pass.
struct PeerState {
    PeerState();

    [[nodiscard]] std::unique_lock<std::recursive_mutex> Lock() const { return std::unique_lock(mutex); }

    /// Whether a message to the target would come back to this peer. Takes the lock only when it might.
    bool IsSelf(const PeerTarget& target);

    /// For work that can wait for the next pass, but not for the end of a doze.
    void EndDoze() {
        if (isDozing) updateEvent.Signal();
    }

    // The rest of the functions need the lock.

    bool HasIncomingCapacity();
    /// The rate limit is on, and this ip was given a connection a moment ago.
    bool HasConnectedRecently(const SystemAddress& address);
    /// A new, unverified connection, or null when the table is full.
    RemoteSystemRecord* AssignRemoteSlot(const SystemAddress& address, const NetGUID& guid, SocketPtr socket,
                                         size_t mtu);
    /// Added to our clock for a system. It cannot be guessed by others, and stays the same, so that the times of one
    /// connection are never taken for those of the next.
    uint32_t GetClockOffset(const SystemAddress& address) const;
    /// The socket for the answer to a datagram, which must leave from where that came to. Null once it is closed.
    SocketPtr FindSocket(int descriptor, uint32_t localIp);
    SocketPtr GetSocket(size_t userIndex) const { return userIndex < sockets.size() ? sockets[userIndex] : nullptr; }
    // These send a datagram outside any connection.
    bool SendDirect(const NetSocket& socket, const BitStream& datagram, const SystemAddress& to) const;
    /// A datagram whose arrival shows that the way has room for its length.
    void SendProbe(const NetSocket& socket, const BitStream& datagram, const SystemAddress& to) const;

    // Safe from any thread.
    std::atomic<bool> isRunning = false;
    std::atomic<bool> isDozing = false;  ///< The update thread has had nothing to do, and pauses for longer.
    LocalIdentity identity;
    PluginList plugins;
    PacketQueue receiveQueue;
    WakeEvent updateEvent;

    // Under the lock.
    mutable std::recursive_mutex mutex;
    PeerSettings settings;
    Vector<SocketPtr> sockets;
    Vector<SocketPtr> answeringSockets;  ///< For each address of this host that a socket on all of them was asked at.
    RemoteSystemTable remoteSystems;
    // These two are empty except while one connection is being worked on.
    DatagramBatch outgoing;
    Vector<PacketPtr> incoming;  ///< For the application.
    BanList bans;
    KeyExchange keyExchange;
    MersenneTwister cipherRandom;
    CSHA1::Hash clockSecret;
    CompressionLayer inputLayer, outputLayer;
    FrequencyTable frequencyTable{};
};

}  // namespace vexil::net
