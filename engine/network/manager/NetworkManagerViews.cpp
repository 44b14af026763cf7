// The network views: their IDs, and the way of their state.

#include <map>

#include "engine/network/NetworkLog.h"
#include "engine/network/manager/NetworkManager.h"
#include "engine/network/views/NetworkView.h"
#include "engine/scene/Transform.h"
#include "engine/scene/lifetime/Levels.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

/// By the number of parents. The state of a carried object follows that of its carrier, on which its place is found.
using CarriersFirst = std::multimap<int, PPtr<NetworkView>>;

int CountParents(const NetworkView& view) {
    const auto* transform = view.FindComponent<Transform>();
    return transform ? transform->GetHierarchyDepth() : -1;
}

}  // namespace

NetworkView* NetworkManager::FindView(const NetworkViewID& id) {
    NetworkView* view = FindEnabledView(id);
    if (!view) NetLogError("View ID %s not found during lookup. Strange behaviour may occur", id);
    return view;
}

NetworkView* NetworkManager::FindEnabledView(const NetworkViewID& id, const NetworkView* except) {
    // Should several have the ID, one that sends state comes first.
    NetworkView* unsynced = nullptr;
    for (NetworkView& view : m_Views.GetBucket(id)) {
        if (view.GetViewID() != id || &view == except) continue;
        if (view.IsSynced()) return &view;
        if (!unsynced) unsynced = &view;
    }
    return unsynced;
}

NetworkView* NetworkManager::FindAnyView(const NetworkViewID& id) {
    if (id == NetworkViewID()) return nullptr;
    if (NetworkView* view = FindEnabledView(id)) return view;
    for (NetworkView& view : m_Views.all) {
        const bool isPrefab = view.IsPersistent();
        if (view.GetViewID() == id && !isPrefab) return &view;
    }
    return nullptr;
}

NetworkView* NetworkManager::FindNamedView(const NetworkViewID& id) {
    if (NetworkView* view = FindAnyView(id)) return view;
    const auto found = m_Session.viewsByFormerID.find(id);
    return found != m_Session.viewsByFormerID.end() ? found->second.GetIfLoaded() : nullptr;
}

// IDs.

bool NetworkManager::IsViewIDMine(const NetworkViewID& id) const {
    return m_Session.ownPlayerID != kNoPlayer && GetViewIDOwner(id) == m_Session.ownPlayerID;
}

void NetworkManager::OnViewIDChange(const NetworkView& view, const NetworkViewID& id) {
    m_Session.viewsByFormerID.erase(id);
    const NetworkViewID former = view.GetViewID();
    if (former == NetworkViewID() || former == id) return;
    m_Session.viewsByFormerID[former] = &view;
    m_Session.firstIDs[id] = view.GetFirstID();

    // The order itself stays as it is: later players are told of the new ID after it, just as the others were.
    for (const RPCBuffer::iterator entry : FindBufferedRPCs(former)) {
        auto& [number, call] = *entry;
        if (call.viewID == former) call.viewID = id;
        std::ranges::replace(call.madeViews, former, id);
        m_Session.rpcsByView.erase({former, number});
        m_Session.rpcsByView.emplace(id, number);
    }
}

NetworkViewID NetworkManager::NextSceneViewID() const {
    uint32_t highest = 0;
    for (const NetworkView& view : m_Views.all) {
        if (view.GetViewID().IsSceneID()) highest = std::max(highest, view.GetViewID().number);
    }
    return NetworkViewID::Scene(highest + 1);
}

NetworkViewID NetworkManager::ValidateSceneViewID(const NetworkView& view, const NetworkViewID& id) {
    if (id.IsSceneID() && id.number != 0 && !FindEnabledView(id, &view)) return id;
    NetLog("Fixing invalid scene view ID %s", id);
    return NextSceneViewID();
}

void NetworkManager::OnViewIDBatchRequest(const net::RpcCallContext& call) {
    const PlayerRecord* player = IsServer() ? FindPlayerByAddress(call.caller) : nullptr;
    if (!player) return NetLogError("Failed to send RPC batch to because he is not in the player list!");

    const int batch = m_ViewIDAllocator.AllocateBatch(player->playerID);
    BitStream answer;
    answer.WriteUInt32(batch);
    if (CallOnPlayer(*player, kReceiveViewIDBatchRPC, answer, std::nullopt)) {
        NetLogFull("Sent batch %d of size %d to %d\n", batch, m_ViewIDAllocator.GetBatchSize(), player->playerID);
    } else {
        NetLogError("Failed to send RPC batch to client!");
    }
}

void NetworkManager::OnViewIDBatch(const net::RpcCallContext& call) {
    BitStream payload(call.arguments.Bytes());
    int batch;
    if (!IsClient() || call.caller != m_Session.serverAddress || !ReadInt(payload, batch)) {
        return NetLogError("Failed receiving RPC batch index");
    }
    m_ViewIDAllocator.AddBatch(batch);
    m_ViewIDAllocator.CountAnswer();
}

// State.

size_t NetworkManager::AllocateScopeIndex() {
    DynamicBitSet& used = m_Session.scopeIndices;
    size_t index = 0;
    while (index < used.size() && used.test(index)) ++index;
    if (index == used.size()) used.resize(index + 1);
    used.set(index);

    for (NetworkView& view : m_Views.all) {
        view.SetInitialStateSent(index, false);
        view.SetScope(index, true);
    }
    return index;
}

bool NetworkManager::IsLinkFull(const PlayerRecord& player) {
    const SystemAddress firstHop = GetRoute(player).firstHop;
    const auto statistics = m_Peer->GetStatistics(firstHop);
    if (!statistics) return false;
    // A lost datagram takes a second round trip. The way may have grown longer since the quickest one, but it also
    // looks longer where several players share a line that is full, so the latest counts once.
    const net::TimeUS usualWait = 200'000 + 1000 * std::max(m_Peer->GetLowestPing(firstHop), 0) + statistics->roundTrip;
    return statistics->longestWait > usualWait;
}

void NetworkManager::SendStateIfDue() {
    // A round goes out in the frame nearest to its time. At 30 frames a second two of them take just as long as it
    // should be to the next: were it to wait until then, it would often come a frame late, and all copies would move
    // unevenly.
    const double now = GetTimeManager().GetRealtimeSinceStartup();
    const double halfFrame = (now - std::exchange(m_Session.lastFrameTime, now)) / 2;
    const double interval = 1 / m_Sendrate;
    const double dueTime = m_Session.lastStateSendTime + interval;
    if (now + halfFrame < dueTime || m_Session.players.empty()) return;
    m_Session.lastStateSendTime = now < dueTime + interval ? dueTime : now;
    // On a link that carries less than there is to tell, state and calls would otherwise come later and later.
    for (PlayerRecord& player : m_Session.players) player.isBehind = IsLinkFull(player);

    // A script that packs its state may destroy, disable or create views.
    CarriersFirst views;
    for (const NetworkView& view : m_Views.synced) views.emplace(CountParents(view), &view);

    const SystemAddress ownAddress = GetOwnAddress();
    for (const auto& [parents, reference] : views) {
        NetworkView* view = reference.GetIfLoaded();
        if (!view || !view->IsAddedToManager() || view->GetViewID() == NetworkViewID()) continue;
        if (!HasGroup(m_Session.sendGroupMask, view->GetGroup())) continue;
        if (IsServer()) {
            view->SendStateToAll();
        } else if (view->GetOwnerAddress() == ownAddress) {
            view->SendState(m_Session.serverAddress, false);
        }
    }
}

void NetworkManager::CatchUpLoadedViews() {
    const SystemAddress server = m_Session.serverAddress;
    CarriersFirst views;
    for (const PPtr<NetworkView> reference : std::exchange(m_Views.loaded, {})) {
        const NetworkView* view = reference.GetIfLoaded();
        if (!view) continue;
        views.emplace(CountParents(*view), view);
        m_Session.viewsByFormerID.erase(view->GetViewID());
    }
    for (const auto& [parents, reference] : views) {
        NetworkView* view = reference.GetIfLoaded();
        if (!view || !IsClient()) continue;
        view->CatchUp(m_Session.levelStates, DescribeMessage(std::nullopt, server, view->GetViewID()),
                      view->GetEnabled() && IsReceivingEnabled(server, view->GetGroup()));
    }
}

void NetworkManager::OnStateMessage(const SystemAddress& sender, IncomingMessage& message) {
    NetworkViewID id;
    if (!id.Read(message.fields)) return NetLogError("Received a state update without a view ID from %s", sender);

    NetworkView* view = FindAnyView(id);
    if (IsClient() && id.IsSceneID() && sender == m_Session.serverAddress) {
        m_Session.levelStates.Receive(id, message.id, message.fields, view != nullptr);
        if (message.id == ID_VIEW_DELTA) {
            for (const NetworkViewID& restored : m_Session.levelStates.Restore(id, GetLoadedLevel())) {
                if (NetworkView* waiting = FindAnyView(restored)) m_Views.loaded.emplace_back(waiting);
            }
            CatchUpLoadedViews();
        }
    }
    if (!view) return NetLogError("Received state update for view id' %s' but the NetworkView doesn't exist", id);
    const bool isHeard = IsReceivingEnabled(sender, view->GetGroup());
    if (!isHeard) {
        NetLogInfo("Received state update for view '%s' and ignored it because the channel %d is disabled.\n", id,
                   view->GetGroup());
    }
    if (FindPlayerByAddress(sender) && MaySendState(sender, *view)) {
        view->ReceiveState(message.fields, DescribeMessage(message.timeStamp, sender, id), message.id,
                           isHeard && view->GetEnabled());
    }
}

bool NetworkManager::MaySendState(const SystemAddress& sender, const NetworkView& view) {
    const InstanceID context = view.GetInstanceID();
    if (IsServer()) {
        if (GetViewIDOwner(view.GetViewID()) == GetPlayerIDFromAddress(sender)) return true;
        NetLogError(context,
                    "State update was received from someone else than the owner. Packet was ignored. Sender was %s",
                    sender);
    } else if (view.GetOwnerAddress().ip != 0) {
        NetLogError(context, "State update for an object this players owns has been received. Packet was ignored.");
    } else if (sender != m_Session.serverAddress) {
        NetLogError(context,
                    "State update was received from someone else than the server. Packet was ignored. Sender was %s",
                    sender);
    } else {
        return true;
    }
    return false;
}

}  // namespace vexil
