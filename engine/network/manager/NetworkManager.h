#pragma once

#include <map>
#include <set>

#include "base/containers/DynamicBitSet.h"
#include "engine/network/NetworkLog.h"
#include "engine/network/calls/Instantiation.h"
#include "engine/network/calls/ViewCallHeader.h"
#include "engine/network/manager/PlayerList.h"
#include "engine/network/ping/Ping.h"
#include "engine/network/servers/ConnectionTester.h"
#include "engine/network/servers/OutsideServer.h"
#include "engine/network/state/LevelStates.h"
#include "engine/network/views/ViewIDAllocator.h"
#include "engine/network/views/ViewLists.h"
#include "engine/object/ManagerTable.h"
#include "engine/object/PPtr.h"
#include "transport/nat/NatPunchthroughClient.h"

namespace vexil {

class MasterServerInterface;

enum class NetworkRole { kNone = 0, kServer = 1, kClient = 2 };

/// Settings that outlast a session, and go back to these values when the player quits.
struct NetworkSettings {
    int initialViewIDCount = ViewIDAllocator::kDefaultMinimumAvailable;  ///< For each client that joins.
    int playerLimit = 0;                                                 ///< As the master server lists it.
    size_t maxBufferedBytes = 4 << 20;        ///< Of the calls that a server keeps of each client for later players.
    size_t maxBufferedBytesInAll = 32 << 20;  ///< Of those of all clients, also of those who have left.

    OutsideServer facilitator{"facilitator.invalid", 50005};
    OutsideServer connectionTester{"connection-tester.invalid", 10737};
    OutsideServer proxy{"proxy.invalid", 10746};
    bool proxyEnabled = false;  ///< A client goes through the proxy, and a server accepts those that do.
    std::string proxyPassword;
};

/// The multiplayer session: one server and the clients that have joined it. The server is the hub, and passes on what
/// the clients have to say to each other.
///
/// Its peer opens no socket and starts no thread until someone starts it. Each section has a source file of its own.
class NetworkManager final : public GlobalGameManager {
    VEXIL_CLASS(NetworkManager, GlobalGameManager)
    VEXIL_DECLARE_TRANSFER()

public:
    NetworkManager();

    void AwakeAfterLoad(AwakeMode mode) override;
    bool IgnoresReferenceTracking() const override { return true; }
    void NetworkUpdate() override { ProcessNetwork(); }
    void NotifyQuit() override { OnQuit(); }

    /// Once a frame: handles all that has arrived, then sends the views' state if that is due.
    void ProcessNetwork();
    /// Does nothing unless the application is quitting.
    void OnQuit();

    // Settings.

    NetworkSettings& GetSettings() { return m_Settings; }
    int GetPlayerLimit() const { return m_Settings.playerLimit; }
    /// A `NetworkDebugLevel`.
    int GetDebugLevel() const { return m_DebugLevel; }
    void SetDebugLevel(int level) { m_DebugLevel = level; }
    netlog::ErrorLimit& GetErrorLimit() { return m_ErrorLimit; }
    bool HasIncomingPassword() const { return !m_Peer->GetConnectionPassword().empty(); }
    void SetIncomingPassword(std::string_view password) { m_Peer->SetConnectionPassword(password); }

    // The session. Both kinds begin with a peer that the caller has started.

    net::NetPeerInterface& GetPeer() { return *m_Peer; }
    SystemAddress GetOwnAddress() const { return m_Peer->GetInternalAddress(); }
    /// 0 while the peer is not running.
    uint16_t GetOwnPort() const { return m_Peer->IsRunning() ? GetOwnAddress().port : 0; }

    /// From now on, clients that the peer lets in may join.
    void BeginServerSession();
    /// A `ConnectionError`. With none, the outcome comes as "OnConnectedToServer" or "OnFailedToConnect". Another
    /// server that has yet to answer is given up.
    int ConnectToServer(const std::string& host, uint16_t port, const std::string& password = {});
    /// Stops the peer, after waiting up to `timeout` for the others to hear of it. `resetSecurity` also drops its keys
    /// and its password.
    void CloseSession(net::TimeMS timeout, bool resetSecurity);

    bool IsServer() const { return m_Session.role == NetworkRole::kServer; }
    bool IsClient() const { return m_Session.role == NetworkRole::kClient; }
    int GetOwnPlayerID() const { return m_Session.ownPlayerID; }

    /// While this is off, packets wait with the peer.
    void SetReceivePackets(bool receive) { m_Session.receivePackets = receive; }
    /// The groups whose views send state.
    void SetSendGroupMask(uint32_t mask) { m_Session.sendGroupMask = mask; }
    /// Goes into the scene IDs of the views that are loaded from now on.
    uint32_t GetLevelPrefix() const { return m_Session.levelPrefix; }
    void SetLevelPrefix(uint32_t prefix) { m_Session.levelPrefix = prefix; }

    // Players. A record lasts until the next player joins or leaves.

    const PlayerList& GetPlayers() const { return m_Session.players; }
    int GetPlayerCount() const { return static_cast<int>(m_Session.players.size()); }
    PlayerRecord* FindPlayerByID(int playerID);
    PlayerRecord* FindPlayerByAddress(const SystemAddress& address);
    /// `kNoPlayer` and the unassigned address stand for a stranger.
    int GetPlayerIDFromAddress(const SystemAddress& address);
    SystemAddress GetAddressFromPlayerID(int playerID);
    /// Both are false for a stranger.
    bool IsReceivingEnabled(const SystemAddress& address, int group);
    bool IsSendingEnabled(const SystemAddress& address, int group);

    /// Both go through the proxy where they must, and answer false if the peer refuses.
    bool SendToPlayer(const PlayerRecord& player, const BitStream& message, net::Delivery delivery);
    bool CallOnPlayer(const PlayerRecord& player, std::string_view name, const BitStream& payload,
                      std::optional<net::TimeMS> timeStamp, net::SendPriority priority = kInOrder.priority);

    NetworkMessageInfo DescribeMessage(std::optional<net::TimeMS> timeStamp, const SystemAddress& sender,
                                       const NetworkViewID& viewID = {});

    // Views.

    ViewLists& GetViews() { return m_Views; }
    /// Among the enabled ones. A miss is logged.
    NetworkView* FindView(const NetworkViewID& id);
    /// Also one that is disabled or inactive, but not a prefab's.
    NetworkView* FindAnyView(const NetworkViewID& id);
    /// The same, also by an ID that it had before: a sender may not know yet that it has changed hands.
    NetworkView* FindNamedView(const NetworkViewID& id);

    ViewIDAllocator& GetViewIDAllocator() { return m_ViewIDAllocator; }
    int GetViewIDOwner(const NetworkViewID& id) const { return m_ViewIDAllocator.FindOwner(id); }
    bool IsViewIDMine(const NetworkViewID& id) const;
    /// A view has been given its first ID, or another one, as when its object is handed to another player.
    void OnViewIDChange(const NetworkView& view, const NetworkViewID& id);
    NetworkViewID NextSceneViewID() const;
    /// `id` if it is a scene ID that no other enabled view has, else a new one.
    NetworkViewID ValidateSceneViewID(const NetworkView& view, const NetworkViewID& id);

    size_t GetScopeIndexCount() const { return m_Session.scopeIndices.size(); }

    // Calls. A payload is always sent whole, wherever its reading stands.

    void RegisterRPCName(std::string_view name, net::RpcFunction handler);
    /// To every player but the one at `excluded`, as far as they are sent that group. Without one, to all of them.
    void BroadcastRPC(std::string_view name, const BitStream& payload, net::SendPriority priority,
                      const SystemAddress& excluded, std::optional<net::TimeMS> timeStamp, std::optional<int> group);
    void RelayRPCToPlayer(std::string_view name, const BitStream& payload, int playerID);
    /// What a server does with a call that it has received, beside running it. A client does nothing.
    void RelayAndBuffer(std::string_view name, RPCMode mode, const NetworkViewID& viewID, int group,
                        net::TimeMS timeStamp, const SystemAddress& sender, const BitStream& payload);
    /// Logs it if the caller has no more room. A server's own calls always have.
    void AddToRPCBuffer(std::string_view name, int playerID, const NetworkViewID& viewID, int group,
                        const BitStream& payload);
    /// Takes calls out of the server's buffer; a client asks it to. `kNoPlayer` and the zero ID match any.
    void RemoveRPCs(int playerID, const NetworkViewID& viewID, uint32_t groupMask);
    /// For a server that is about to destroy the view's object: takes the order to make it, and calls to it, out of the
    /// buffer. If players that join later would still get it, the order to destroy it goes into the buffer too.
    void BufferDestruction(const NetworkViewID& viewID);

    // Prefabs that players may create on each other's peers.

    void AddPrefab(const AssetGUID& asset, PPtr<GameObject> prefab);
    std::optional<AssetGUID> FindPrefabGUID(PPtr<GameObject> prefab) const;
    /// Carries an `Instantiation` out on this peer alone. Null if nothing was made, which is logged, or if its scripts
    /// have destroyed it.
    Object* InstantiateFromStream(BitStream& payload, const NetworkMessageInfo& info);

    // The relay proxy.

    void ResolveProxyAddress();
    /// Where the proxy takes clients for this server; 0 until it has said so.
    uint16_t GetRelayPort() const { return m_RelayPort; }

    // Reaching players behind NAT routers.

    bool GetNatEnabled() const { return m_NatClient.GetPeer() != nullptr; }
    void SetNatEnabled(bool enabled);
    /// The server to punch through to, once the caller's connection to the facilitator stands. To go on to another
    /// server, close that connection and make it anew in a later frame.
    void SetNatTarget(const net::NetGUID& server, const std::string& password);
    /// The caller has pinged the addresses that the server has behind its router. The first to answer is joined.
    void AwaitNatPong(std::vector<SystemAddress> targets);
    SystemAddress ResolveFacilitatorAddress(bool resolve);
    /// Takes the connection along, if there is one.
    void ChangeFacilitator(const SystemAddress& address);

    // Tests of the network.

    void SetConnectionTester(std::unique_ptr<ConnectionTester> tester) {
        m_ConnectionTester = std::move(tester);
        m_ConnectionTesterStatus = ConnectionTesterStatus::kUndetermined;
    }
    ConnectionTesterStatus GetConnectionTesterStatus() const { return m_ConnectionTesterStatus; }
    PingQueue& GetPingQueue() { return m_PingQueue; }

private:
    struct BufferedRPC {
        size_t CountBytes() const { return sizeof *this + name.size() + payload.size(); }

        std::string name;
        NetworkViewID viewID;
        int playerID;  ///< Of the caller.
        int group;
        std::vector<uint8_t> payload;
        std::vector<NetworkViewID> madeViews;  ///< By an order to create an object; otherwise none.
    };
    using RPCBuffer = std::map<uint64_t, BufferedRPC>;  ///< By numbers that rise.

    /// All that `CloseSession` forgets.
    struct Session {
        NetworkRole role = NetworkRole::kNone;
        bool isEnding = false;  ///< Scripts are being told.
        int ownPlayerID = kNoPlayer;
        PlayerList players;
        bool receivePackets = true;
        uint32_t sendGroupMask = 0;
        uint32_t levelPrefix = 0;
        std::map<NetworkViewID, PPtr<NetworkView>> viewsByFormerID;  ///< Unless another one has had it since.
        double lastStateSendTime = -1;                               ///< As planned.
        double lastFrameTime = 0;

        // A server's.
        int lastIssuedPlayerID = kServerPlayerID;
        DynamicBitSet scopeIndices;  ///< Those in use.
        RPCBuffer rpcBuffer;
        /// The calls to each view, and the order that made it.
        std::set<std::pair<NetworkViewID, uint64_t>> rpcsByView;
        std::map<int, size_t> bufferedBytes;              ///< By the caller's player ID.
        std::map<NetworkViewID, NetworkViewID> firstIDs;  ///< Of views that have changed hands, by the present ones.

        // A client's.
        SystemAddress serverAddress;  ///< Once it has joined through the proxy, that of the proxy.
        SystemAddress askedToJoin;    ///< The one system whose answer it waits for.
        std::string connectPassword;
        LevelStates levelStates;
        std::optional<int> levelToLeave;  ///< While a packet's order to load another one is being carried out.
        std::vector<SystemAddress> natPongTargets;  ///< Empty unless a pong is awaited.
        int64_t natPongStart = 0;
    };

    /// How a message gets to a player.
    struct Route {
        SystemAddress firstHop;
        net::RelayPrefix prefix;
    };

    Route GetRoute(const PlayerRecord& player) const;
    /// False if a script has thereupon closed the session, and may have begun the next one.
    bool TellOfEnd(uint8_t why);

    // NetworkManagerPackets.cpp. Each answers false for a message that is unknown, or not that sender's to send.
    bool MayReceive() const;
    bool HandlePacket(const net::Packet& packet, IncomingMessage& message);
    bool HandleNotice(const net::Packet& packet, IncomingMessage& message);
    bool HandleMasterServerMessage(const net::Packet& packet, IncomingMessage& message);
    bool HandleEngineMessage(const net::Packet& packet, IncomingMessage& message);
    void OnConnectionAccepted(const SystemAddress& sender);
    void OnIncomingConnection(const SystemAddress& sender);
    void OnAttemptFailed(uint8_t id, const SystemAddress& sender);
    void OnConnectionEnded(uint8_t id, const SystemAddress& sender);
    void OnLocationChange(MasterServerInterface& master, BitStream& fields);

    // NetworkManagerJoin.cpp
    bool ConnectDirectly(const std::string& host, uint16_t port, const std::string& password);
    void SendJoinRequest(const SystemAddress& acceptor);
    /// `relayedFrom` is the client's address if the request came through the proxy, and otherwise unassigned.
    void OnJoinRequest(const net::Packet& packet, BitStream& fields, const SystemAddress& relayedFrom);
    void SendJoinAccept(const PlayerRecord& player);
    void OnJoinAccept(const SystemAddress& sender, BitStream& fields);
    void OnClientDisconnected(const SystemAddress& address);
    void OnServerDisconnected(uint8_t id);

    // NetworkManagerProxy.cpp
    BitStream MakeProxiedJoinRequest() const;
    void RegisterWithProxy();
    bool IsFromProxy(const SystemAddress& sender);
    bool OnProxyAnswer(BitStream& fields);
    bool OnRelayedMessage(const net::Packet& packet, IncomingMessage& frame);
    void OnProxyLost(uint8_t id);

    // NetworkManagerNat.cpp
    void OnFacilitatorConnected();
    void ReconnectToFacilitator();
    bool OnNatRefusal(IncomingMessage& message, const SystemAddress& sender);
    void OnPunchthroughEnded(const net::Packet& packet, IncomingMessage& message);
    void OnPong(const SystemAddress& sender);
    void CheckNatPongTimeout();

    // NetworkManagerViews.cpp
    NetworkView* FindEnabledView(const NetworkViewID& id, const NetworkView* except = nullptr);
    size_t AllocateScopeIndex();
    bool IsLinkFull(const PlayerRecord& player);
    void SendStateIfDue();
    /// Gives the views that have been loaded since the last frame the state that the server told before.
    void CatchUpLoadedViews();
    void OnStateMessage(const SystemAddress& sender, IncomingMessage& message);
    bool MaySendState(const SystemAddress& sender, const NetworkView& view);
    void OnViewIDBatchRequest(const net::RpcCallContext& call);
    void OnViewIDBatch(const net::RpcCallContext& call);

    // NetworkManagerCalls.cpp
    /// Null, or what was wrong with it.
    const char* RunCall(net::ByteSpan message, const SystemAddress& sender);
    void SendRPCBuffer(const PlayerRecord& player);
    bool HasRoomInRPCBuffer(int playerID, size_t bytes) const;
    /// Answers the call after it.
    RPCBuffer::iterator RemoveFromRPCBuffer(RPCBuffer::iterator call);
    /// The calls to that view, and the order that made it.
    std::vector<RPCBuffer::iterator> FindBufferedRPCs(const NetworkViewID& viewID);
    /// As many as its prefab has views, however many IDs the order names.
    std::vector<NetworkViewID> ReadMadeViews(const BitStream& order) const;
    bool OnPurgeRequest(BitStream& fields);
    GameObject* FindPrefab(const AssetGUID& asset) const;
    Object* Instantiate(const Instantiation& order, const NetworkMessageInfo& info);
    void OnInstantiate(const net::RpcCallContext& call);
    void OnDestroy(const net::RpcCallContext& call);

    netlog::ErrorLimit m_ErrorLimit;
    int m_DebugLevel = 0;
    float m_Sendrate = 15;  ///< Rounds of state per second.
    std::map<AssetGUID, PPtr<GameObject>> m_AssetToPrefab;

    std::map<PPtr<GameObject>, AssetGUID> m_PrefabToAsset;
    NetworkSettings m_Settings;
    net::PeerPtr m_Peer = net::NetPeerFactory::CreatePeer();
    Session m_Session;
    ViewLists m_Views;
    ViewIDAllocator m_ViewIDAllocator;

    uint16_t m_RelayPort = 0;
    net::NatPunchthroughClient m_NatClient;
    net::NetGUID m_NatTargetGUID;
    // Where two servers were before they moved, so that the end of those connections is not taken for a player's.
    SystemAddress m_OldMasterServerAddress;
    SystemAddress m_OldFacilitatorAddress;

    std::unique_ptr<ConnectionTester> m_ConnectionTester;
    ConnectionTesterStatus m_ConnectionTesterStatus = ConnectionTesterStatus::kUndetermined;
    PingQueue m_PingQueue;
};

/// Null until the global managers are loaded.
inline NetworkManager* FindNetworkManager() {
    return static_cast<NetworkManager*>(GetManagerFromContext(kNetworkManagerIndex));
}

inline NetworkManager& GetNetworkManager() {
    return *FindNetworkManager();
}

}  // namespace vexil
