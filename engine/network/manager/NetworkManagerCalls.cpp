// Remote calls: how the server passes them on and keeps them, and the two that create and destroy objects.

#include "engine/network/NetworkLog.h"
#include "engine/network/calls/ScriptRPCNames.h"
#include "engine/network/manager/NetworkManager.h"
#include "engine/network/views/NetworkView.h"
#include "engine/scene/Transform.h"
#include "engine/scene/lifetime/Destruction.h"

namespace vexil {

// Passes remote calls on from the server to the other players and keeps the buffered ones to
// replay to whoever joins later. The buffer lives in m_Session as three parts that must change
// together: the calls by rising number, pairs of view ID and number to find them by, and the bytes
// held for each player. AddToRPCBuffer and RemoveFromRPCBuffer keep these in step. Creating an
// object goes through RelayAndBuffer like other buffered calls, while BufferDestruction takes out
// the calls whose objects are gone and adds orders to destroy what the remaining calls would still
// bring back.
void NetworkManager::RegisterRPCName(std::string_view name, net::RpcFunction handler) {
    if (!m_Peer->RegisterRPC(name, std::move(handler))) {
        NetLogError("Couldn't register RPC function '%s': the name is taken, or there are too many", name);
    }
}

// The result is an error text for HandlePacket to log, or null if there is none.
const char* NetworkManager::RunCall(net::ByteSpan message, const SystemAddress& sender) {
    // The call before this one may have loaded a prefab with new scripts.
    for (const std::string& name : TakeNewScriptRPCNames()) RegisterRPCName(name, NetworkView::ReceiveRPC);
    return m_Peer->HandleRPCMessage(message, sender);
}

// Passing calls on.

void NetworkManager::BroadcastRPC(std::string_view name, const BitStream& payload, net::SendPriority priority,
                                  const SystemAddress& excluded, std::optional<net::TimeMS> timeStamp,
                                  std::optional<int> group) {
    for (const PlayerRecord& player : m_Session.players) {
        // Without a group the call goes out whatever groups a player gets, which OnDestroy relies
        // on.
        const bool isSentGroup = !group || HasGroup(player.sendingGroups, *group);
        // A leaving player stays in the list, marked as disconnected, while OnClientDisconnected
        // tells of it, so calls made in answer to that must pass it over.
        if (player.address == excluded || player.disconnected || !isSentGroup) continue;
        if (CallOnPlayer(player, name, payload, timeStamp, priority)) continue;
        NetLogError("Couldn't send RPC function '%s'%s\n", name, player.relayed ? " through proxy" : "");
    }
}

// The call goes out with the server's present time as its stamp, as the caller's own stamp is not
// among the arguments.
void NetworkManager::RelayRPCToPlayer(std::string_view name, const BitStream& payload, int playerID) {
    const PlayerRecord* player = FindPlayerByID(playerID);
    if (!player) {
        return NetLogError("Couldn't relay RPC call '%s' because the player %d is not connected", name, playerID);
    }
    if (player->relayed)
        NetLogFull("Server sending proxied relay specific target RPC '%s' to %s", name, player->address);
    if (!CallOnPlayer(*player, name, payload, net::GetTimeMS())) NetLogError("Couldn't relay RPC call '%s'", name);
}

// Does nothing but log on a client. Targets other than kOthers and kAll are not broadcast here,
// but a buffered call is kept whatever its target.
void NetworkManager::RelayAndBuffer(std::string_view name, RPCMode mode, const NetworkViewID& viewID, int group,
                                    net::TimeMS timeStamp, const SystemAddress& sender, const BitStream& payload) {
    NetLogFull("Relay RPC - name: %s - mode %d - sender %s", name, mode.target, sender);
    if (!IsServer()) return;

    if (mode.target == RPCTarget::kOthers || mode.target == RPCTarget::kAll) {
        // The transport gives 0 for a call without a stamp.
        const std::optional<net::TimeMS> asReceived = timeStamp != 0 ? std::optional(timeStamp) : std::nullopt;
        // The sender is left out for kAll as well as for kOthers, so a call does not come back to
        // its caller.
        BroadcastRPC(name, payload, kInOrder.priority, sender, asReceived, group);
    }
    if (mode.isBuffered) AddToRPCBuffer(name, GetPlayerIDFromAddress(sender), viewID, group, payload);
}

// The buffer.

void NetworkManager::AddToRPCBuffer(std::string_view name, int playerID, const NetworkViewID& viewID, int group,
                                    const BitStream& payload) {
    const net::ByteSpan bytes = payload.Bytes();
    // The bytes are copied, because the entry outlives the caller's stream.
    BufferedRPC call{std::string(name), viewID, playerID, group, {bytes.begin(), bytes.end()}};
    if (!HasRoomInRPCBuffer(playerID, call.CountBytes())) {
        return NetLogError("The buffer has no room for player %d's call to '%s'. Who joins later will not get it",
                           playerID, name);
    }
    // An order to create an object is also filed under the views it makes, so that
    // BufferDestruction can find it from any of them.
    if (name == kInstantiateRPC) call.madeViews = ReadMadeViews(payload);

    // One more than the highest number in use: with 0, 1 and 5 left, the new call gets 6. So the
    // map's order is the order in which the calls were added. A number can come back after its
    // call is removed, which is why its index pairs must go with it.
    const uint64_t number = m_Session.rpcBuffer.empty() ? 0 : m_Session.rpcBuffer.rbegin()->first + 1;
    m_Session.rpcsByView.emplace(viewID, number);
    for (const NetworkViewID& id : call.madeViews) m_Session.rpcsByView.emplace(id, number);
    // RemoveFromRPCBuffer takes off CountBytes again, so a filed call must not change in size.
    m_Session.bufferedBytes[playerID] += call.CountBytes();
    m_Session.rpcBuffer.emplace(number, std::move(call));
    NetLogInfo("Added RPC '%s' to buffer.", name);
}

// The server's own calls have no limit. Those of a player must fit both the limit for one player
// and the one for all players together.
bool NetworkManager::HasRoomInRPCBuffer(int playerID, size_t bytes) const {
    if (playerID == kServerPlayerID) return true;
    // Both sums start with the new call. With limits of 100 and 300 and players holding 80, 90 and
    // 100, the first may add 20, giving 100 and 290, but not 30, as its own sum would be 110.
    size_t own = bytes, all = bytes;
    for (const auto& [player, held] : m_Session.bufferedBytes) {
        if (player == playerID) own += held;
        if (player != kServerPlayerID) all += held;
    }
    return own <= m_Settings.maxBufferedBytes && all <= m_Settings.maxBufferedBytesInAll;
}

std::vector<NetworkViewID> NetworkManager::ReadMadeViews(const BitStream& order) const {
    // A second stream over the same bytes leaves the read position of the caller's one alone.
    BitStream fields(order.Bytes());
    const Instantiation read = Instantiation::Read(fields).value_or(Instantiation());
    const GameObject* prefab = FindPrefab(read.asset);
    const auto* root = prefab ? prefab->FindComponent<Transform>() : nullptr;
    const size_t viewCount = root ? CollectViewIDs(*root).size() : 0;
    // No more IDs count than the prefab has views: of 5 IDs for a prefab with 3 views the first 3
    // are taken, and of 2 IDs both. A malformed order or an unknown prefab gives an empty list.
    return {read.viewIDs.begin(), read.viewIDs.begin() + std::min(read.viewIDs.size(), viewCount)};
}

// Returns a list of its own, so the caller may remove the calls one by one while going through it.
std::vector<NetworkManager::RPCBuffer::iterator> NetworkManager::FindBufferedRPCs(const NetworkViewID& viewID) {
    std::vector<RPCBuffer::iterator> calls;
    if (viewID == NetworkViewID()) return calls;  // Those are to no view.
    const auto& filed = m_Session.rpcsByView;
    // The pairs are sorted by view and then by number. Among (A,2), (B,1), (B,4) and (C,3), a
    // search for B starts at (B,1) and stops at (C,3).
    for (auto entry = filed.lower_bound({viewID, 0}); entry != filed.end() && entry->first == viewID; ++entry) {
        // The result is not compared with the end, because a pair lasts exactly as long as its
        // call.
        calls.push_back(m_Session.rpcBuffer.find(entry->second));
    }
    return calls;
}

NetworkManager::RPCBuffer::iterator NetworkManager::RemoveFromRPCBuffer(RPCBuffer::iterator entry) {
    // Both names refer into the entry, so the entry itself has to be erased last.
    const auto& [number, call] = *entry;
    m_Session.bufferedBytes[call.playerID] -= call.CountBytes();
    m_Session.rpcsByView.erase({call.viewID, number});
    for (const NetworkViewID& id : call.madeViews) m_Session.rpcsByView.erase({id, number});
    return m_Session.rpcBuffer.erase(entry);
}

void NetworkManager::SendRPCBuffer(const PlayerRecord& player) {
    // One stamp serves all, so replayed calls carry the time of joining and not that of the
    // original call.
    const net::TimeMS now = net::GetTimeMS();
    for (const auto& [number, call] : m_Session.rpcBuffer) {
        if (CallOnPlayer(player, call.name, BitStream(net::ByteSpan(call.payload)), now)) continue;
        NetLogError("Couldn't send buffered RPCs to %s", player.relayed ? "proxied client" : "client");
    }
}

// A client only asks the server, and OnPurgeRequest reads the fields in the order written here.
// The server removes the calls itself.
void NetworkManager::RemoveRPCs(int playerID, const NetworkViewID& viewID, uint32_t groupMask) {
    if (IsClient()) {
        BitStream request = BeginMessage(ID_PURGE_RPCS);
        request.WriteUInt32(playerID);
        viewID.Write(request);
        request.WriteUInt32(groupMask);
        if (!m_Peer->SendStream(request, kInOrder, m_Session.serverAddress)) {
            return NetLogError("Failed to send remove RPCs command to network");
        }
        return NetLogInfo("Sent remove RPCs player command to server");
    }

    const size_t count = m_Session.rpcBuffer.size();
    for (auto entry = m_Session.rpcBuffer.begin(); entry != m_Session.rpcBuffer.end();) {
        const BufferedRPC& call = entry->second;
        // The order to destroy a view is no call to it.
        const bool isToView = viewID == call.viewID && call.name != kDestroyRPC;
        // All three conditions must hold. An empty view ID matches calls to any view, orders to
        // destroy included, and kNoPlayer matches any player, but the group mask applies in each
        // case.
        const bool matches = HasGroup(groupMask, call.group) && (viewID == NetworkViewID() || isToView) &&
                             (playerID == kNoPlayer || playerID == call.playerID);
        if (matches) {
            NetLogInfo("RPC %s with %s, player ID %d and group %d, removed from RPC buffer.", call.name, call.viewID,
                       call.playerID, call.group);
        }
        entry = matches ? RemoveFromRPCBuffer(entry) : std::next(entry);
    }
    NetLogInfo("%d RPC function were removed with RemoveRPC", count - m_Session.rpcBuffer.size());
}

void NetworkManager::BufferDestruction(const NetworkViewID& viewID) {
    if (!IsServer()) return;
    const NetworkView* view = FindAnyView(viewID);
    std::vector<NetworkViewID> gone = view ? CollectViewIDs(*view->FindComponent<Transform>()) : std::vector{viewID};
    // A fixed copy of what is destroyed now, since the list itself grows below.
    const std::set<NetworkViewID> goneNow(gone.begin(), gone.end());
    // Parts of an object may have been destroyed before it.
    const auto isOver = [&](const NetworkViewID& id) { return goneNow.contains(id) || (view && !FindAnyView(id)); };
    // A view that came along from another level may share its ID with one of this level.
    const auto getFirstID = [&](const NetworkViewID& id) {
        // If firstIDs leads from 40 to 7, the result is 7, even when no view goes by 7. It is 40
        // when 7 leads to a view with another ID than 40.
        const auto found = m_Session.firstIDs.find(id);
        if (found == m_Session.firstIDs.end()) return id;
        const NetworkView* named = FindNamedView(found->second);
        return named && named->GetViewID() != id ? id : found->second;
    };

    // A player that joins still gets the objects of the level, and those that were made together with one that is left.
    // The order to destroy them lasts as long as the one that makes them, whoever gave it.
    struct Maker {
        int playerID;
        int group;
    };
    std::map<NetworkViewID, Maker> remnants;
    for (const NetworkViewID& id : gone) {
        const NetworkView* part = FindAnyView(id);
        // Filed under no player, so that removing the calls of a single player leaves the order in
        // place.
        if (getFirstID(id).IsSceneID()) remnants[id] = {kNoPlayer, part ? part->GetGroup() : 0};
    }
    // Counts by index, because the insertion below may move the list's elements.
    for (size_t i = 0; i < gone.size(); ++i) {
        for (const RPCBuffer::iterator entry : FindBufferedRPCs(gone[i])) {
            const BufferedRPC& call = entry->second;
            // Ordinary calls made no views, and all_of holds for an empty list, so they go with
            // their view. Say one order made views 5, 6 and 7. If 6 is destroyed alone, the order
            // stays and a destruction of 6 is buffered. When 5 and 7 go later, 6 has no view any
            // more, so the order is removed.
            if (std::ranges::all_of(call.madeViews, isOver)) {
                // Adding all the made views leads the loop to the buffered destructions of parts
                // that went earlier, which are then dropped too. This comes before the removal,
                // which frees the call.
                gone.insert(gone.end(), call.madeViews.begin(), call.madeViews.end());
                RemoveFromRPCBuffer(entry);
            } else {
                // With the same player and group as the order that makes the view, RemoveRPCs by
                // player or group takes both or neither.
                remnants[gone[i]] = {call.playerID, call.group};
            }
        }
    }
    // Added after the search, which would otherwise find and drop these new orders.
    for (const auto& [id, maker] : remnants) {
        BitStream payload;
        getFirstID(id).Write(payload);
        AddToRPCBuffer(kDestroyRPC, maker.playerID, id, maker.group, payload);
    }
}

// A message cut short gives false and removes nothing.
bool NetworkManager::OnPurgeRequest(BitStream& fields) {
    int playerID;
    NetworkViewID viewID;
    uint32_t groupMask;
    if (!ReadInt(fields, playerID) || !viewID.Read(fields) || !fields.ReadUInt32(groupMask)) return false;
    RemoveRPCs(playerID, viewID, groupMask);
    return true;
}

// Creating and destroying objects.

void NetworkManager::AddPrefab(const AssetGUID& asset, PPtr<GameObject> prefab) {
    m_AssetToPrefab[asset] = prefab;
    m_PrefabToAsset[prefab] = asset;
}

std::optional<AssetGUID> NetworkManager::FindPrefabGUID(PPtr<GameObject> prefab) const {
    const auto found = m_PrefabToAsset.find(prefab);
    return found != m_PrefabToAsset.end() ? std::optional(found->second) : std::nullopt;
}

// Creates the object here without relaying or buffering the order, unlike OnInstantiate. Null if
// the order cannot be read.
Object* NetworkManager::InstantiateFromStream(BitStream& payload, const NetworkMessageInfo& info) {
    const std::optional<Instantiation> order = Instantiation::Read(payload);
    return order ? Instantiate(*order, info) : nullptr;
}

// Null has two causes, an unknown asset or one that yields no prefab, and Instantiate tells them
// apart for its error messages.
GameObject* NetworkManager::FindPrefab(const AssetGUID& asset) const {
    const auto found = m_AssetToPrefab.find(asset);
    return found != m_AssetToPrefab.end() ? found->second.Dereference() : nullptr;
}

Object* NetworkManager::Instantiate(const Instantiation& order, const NetworkMessageInfo& info) {
    if (!m_AssetToPrefab.contains(order.asset)) {
        NetLogError(
            "Network.Instantiate on the receiving client failed because the asset couldn't be found in the project");
        return nullptr;
    }
    if (GameObject* prefab = FindPrefab(order.asset)) return order.CarryOut(*prefab, info);
    NetLogError("Network.Instantiate sent component but found asset is not a prefab.");
    return nullptr;
}

void NetworkManager::OnInstantiate(const net::RpcCallContext& call) {
    BitStream payload(call.arguments.Bytes());
    const std::optional<Instantiation> order = Instantiation::Read(payload);
    if (!order) return;
    // Returning here also keeps the server from relaying and buffering the order.
    if (!IsReceivingEnabled(call.caller, order->group)) {
        return NetLogInfo("Network.Instantiate was ignored since the group of the network view is disabled.");
    }
    // Calls to a view would reach a new one with its ID instead.
    const int playerID = GetPlayerIDFromAddress(call.caller);
    const auto isOwn = [&](const NetworkViewID& id) { return id == NetworkViewID() || GetViewIDOwner(id) == playerID; };
    // Checked on the server alone: a client gets other players' orders from the server's address,
    // so their view IDs would not match the caller.
    if (IsServer() && !std::ranges::all_of(order->viewIDs, isOwn)) {
        return NetLogError("Refused a Network.Instantiate from %s with the view IDs of another player", call.caller);
    }

    // First, as the new object's scripts may have something to say to its copies.
    RelayAndBuffer(call.functionName, {RPCTarget::kAll, true}, {}, order->group, call.timeStamp, call.caller, payload);
    Instantiate(*order, DescribeMessage(call.timeStamp, call.caller));
}

void NetworkManager::OnDestroy(const net::RpcCallContext& call) {
    BitStream payload(call.arguments.Bytes());
    NetworkViewID id;
    if (!FindPlayerByAddress(call.caller) || !id.Read(payload)) {
        return NetLogError("Refused a Network.Destroy from %s", call.caller);
    }

    NetLogFull("Network destroying view ID '%s'", id);
    const NetworkView* view = FindNamedView(id);
    // Comes before the object is destroyed, as it collects the IDs of the object's views from its
    // Transform.
    BufferDestruction(view ? view->GetViewID() : id);
    if (view) {
        DestroyObjectDelayed(view->GetGameObject());
    } else {
        // Not a reason to stop: the server still passes the order on, as other players may have
        // the object.
        NetLogError("Couldn't perform remote Network.Destroy because the network view '%s' could not be located.", id);
    }
    // Whatever its group, as players that no longer get that may still have the object.
    if (IsServer()) BroadcastRPC(kDestroyRPC, payload, kInOrder.priority, call.caller, std::nullopt, std::nullopt);
}

}  // namespace vexil
