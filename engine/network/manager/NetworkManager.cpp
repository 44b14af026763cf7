/*
 * Begins and ends a multiplayer session, looks up its players and finds the way of messages to
 * them. The role, own player ID and player list sit in one session record, which closing replaces
 * as a whole. Scripts hear of the end while that record still stands, and may close the session
 * themselves from there. Sends and calls share one routing function, which alone chooses between
 * the direct way and the proxy.
 */
#include "engine/network/manager/NetworkManager.h"

#include "engine/host/QuitRequest.h"
#include "engine/network/NetworkLog.h"
#include "engine/network/NetworkMessages.h"
#include "engine/network/servers/MasterServerInterface.h"
#include "engine/network/views/NetworkView.h"
#include "engine/object/DefineTransfer.h"

namespace vexil {
namespace {

/// Time to repeat a lost farewell on a long way. A player that missed it would wait for a word for ten seconds.
constexpr net::TimeMS kGoodbyeAtQuit = 1000;

}  // namespace

// The map from prefab to asset is not transferred, since `AwakeAfterLoad` derives it from the one
// that is.
template <class TransferFunction>
void NetworkManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_DebugLevel, "m_DebugLevel");
    transfer.Transfer(m_Sendrate, "m_Sendrate");
    transfer.Transfer(m_AssetToPrefab, "m_AssetToPrefab", kMetaHidden);
}
VEXIL_DEFINE_TRANSFER(NetworkManager)

NetworkManager::NetworkManager() {
    RegisterRPCName(kInstantiateRPC, std::bind_front(&NetworkManager::OnInstantiate, this));
    RegisterRPCName(kReceiveViewIDBatchRPC, std::bind_front(&NetworkManager::OnViewIDBatch, this));
    RegisterRPCName(kRequestViewIDBatchRPC, std::bind_front(&NetworkManager::OnViewIDBatchRequest, this));
    RegisterRPCName(kDestroyRPC, std::bind_front(&NetworkManager::OnDestroy, this));
    m_Peer->SetPeriodicPing(true);
}

void NetworkManager::AwakeAfterLoad(AwakeMode) {
    // Emptied first, so that another load leaves no stale prefabs. If two assets name one prefab,
    // `emplace` keeps the one that comes first in the order of the GUIDs.
    m_PrefabToAsset.clear();
    for (const auto& [asset, prefab] : m_AssetToPrefab) m_PrefabToAsset.emplace(prefab, asset);
}

void NetworkManager::OnQuit() {
    if (!IsQuitRequested()) return;

    CloseSession(kGoodbyeAtQuit, true);
    SetNatEnabled(false);
    m_Settings = {};
    m_ConnectionTester = nullptr;
    m_ConnectionTesterStatus = ConnectionTesterStatus::kUndetermined;
    m_PingQueue.WaitForRunningPing();
}

// The session.

void NetworkManager::BeginServerSession() {
    // The session is set up before the broadcast below, as its handlers may already ask for the
    // role or the player ID.
    m_Session.role = NetworkRole::kServer;
    m_Session.ownPlayerID = kServerPlayerID;
    m_Session.sendGroupMask = kAllGroups;
    m_ViewIDAllocator.Reset(ViewIDAllocator::kDefaultBatchSize, m_Settings.initialViewIDCount, kServerPlayerID,
                            kServerPlayerID);
    // With a proxy the server is not ready until that has answered.
    if (!m_Settings.proxyEnabled) BroadcastNetworkMessage(messages::kOnServerInitialized, kServerPlayerID);
}

// The flag keeps a `CloseSession` called by a handler from broadcasting again. That nested call
// replaces the session, which clears the flag, so the exchange answers false. If no handler closed
// the session, the flag is still set and the answer is true.
bool NetworkManager::TellOfEnd(uint8_t why) {
    m_Session.isEnding = true;
    BroadcastNetworkMessage(messages::kOnDisconnectedFromServer, why);
    return std::exchange(m_Session.isEnding, false);
}

void NetworkManager::CloseSession(net::TimeMS timeout, bool resetSecurity) {
    const bool isNews = m_Session.role != NetworkRole::kNone && !m_Session.isEnding;
    // On false the nested call has already done the rest, and going on would stop a session that a
    // script may have just begun.
    if (isNews && !TellOfEnd(net::ID_DISCONNECT_NOTICE)) return;
    if (MasterServerInterface* master = FindMasterServerInterface()) {
        master->UnregisterHost();
        master->ShutdownQueryPeer();
    }

    m_Peer->Stop(timeout);
    if (resetSecurity) {
        m_Peer->DisableSecureConnections();
        SetIncomingPassword("");
    }
    for (NetworkView& view : m_Views.all) view.ResetState();
    m_Session = {};
}

// Players.

PlayerRecord* NetworkManager::FindPlayerByID(int playerID) {
    const auto found = std::ranges::find(m_Session.players, playerID, &PlayerRecord::playerID);
    return found != m_Session.players.end() ? &*found : nullptr;
}

PlayerRecord* NetworkManager::FindPlayerByAddress(const SystemAddress& address) {
    const auto found = std::ranges::find(m_Session.players, address, &PlayerRecord::address);
    return found != m_Session.players.end() ? &*found : nullptr;
}

int NetworkManager::GetPlayerIDFromAddress(const SystemAddress& address) {
    const PlayerRecord* player = FindPlayerByAddress(address);
    return player ? player->playerID : kNoPlayer;
}

SystemAddress NetworkManager::GetAddressFromPlayerID(int playerID) {
    const PlayerRecord* player = FindPlayerByID(playerID);
    return player ? player->address : net::UNASSIGNED_SYSTEM_ADDRESS;
}

bool NetworkManager::IsReceivingEnabled(const SystemAddress& address, int group) {
    const PlayerRecord* player = FindPlayerByAddress(address);
    return player && HasGroup(player->receivingGroups, group);
}

bool NetworkManager::IsSendingEnabled(const SystemAddress& address, int group) {
    const PlayerRecord* player = FindPlayerByAddress(address);
    if (!player) NetLogInfo("NetworkPlayer instance not found for address %s, probably not connected", address);
    return player && HasGroup(player->sendingGroups, group);
}

// An assigned address in the prefix marks a detour. For a relayed player the first hop is the
// proxy, and the prefix holds the player's own address. For a client that uses the proxy, the
// record's address is itself the first hop.
NetworkManager::Route NetworkManager::GetRoute(const PlayerRecord& player) const {
    if (player.relayed) return {m_Settings.proxy.address, {ID_RELAY_TO_PLAYER, player.address}};
    if (IsClient() && m_Settings.proxyEnabled) return {player.address, {ID_FORWARD_TO_SERVER, player.address}};
    return {player.address, {}};
}

bool NetworkManager::SendToPlayer(const PlayerRecord& player, const BitStream& message, net::Delivery delivery) {
    const auto [firstHop, prefix] = GetRoute(player);
    if (!prefix.address.IsAssigned()) return m_Peer->SendStream(message, delivery, firstHop) != 0;

    BitStream frame = BeginMessage(prefix.id);
    // A frame for the server carries no address, just its ID and then the message.
    if (prefix.id == ID_RELAY_TO_PLAYER) frame.WriteSystemAddress(prefix.address);
    frame.WriteBits(message.Bits());
    return m_Peer->SendStream(frame, delivery, firstHop) != 0;
}

bool NetworkManager::CallOnPlayer(const PlayerRecord& player, std::string_view name, const BitStream& payload,
                                  std::optional<net::TimeMS> timeStamp, net::SendPriority priority) {
    const auto [firstHop, prefix] = GetRoute(player);
    // The caller chooses only the priority; reliability and channel are the same for each call.
    // The prefix goes to the peer as it is, so no frame is built here.
    const net::Delivery delivery{priority, kInOrder.reliability, kInOrder.channel};
    return m_Peer->CallRPCStreamEx(name, &payload, firstHop, {.delivery = delivery, .timeStamp = timeStamp}, prefix);
}

NetworkMessageInfo NetworkManager::DescribeMessage(std::optional<net::TimeMS> timeStamp, const SystemAddress& sender,
                                                   const NetworkViewID& viewID) {
    NetworkMessageInfo info{.sender = GetPlayerIDFromAddress(sender), .viewID = viewID};
    // Milliseconds become seconds: 2500 gives 2.5, where a whole-number division would give 2.
    // Without a stamp the field keeps its default.
    if (timeStamp) info.timeStamp = static_cast<double>(*timeStamp) / 1000;
    return info;
}

}  // namespace vexil
