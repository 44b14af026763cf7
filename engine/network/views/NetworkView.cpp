/*
 * Keeps a view's identity and its place in the manager's lists, along with what is remembered for
 * each player. The synced list and the bucket depend on the mode and the ID, so whatever changes
 * either of them on an added view calls AddToManager again. The two bit sets are indexed by scope
 * index and grow on demand; an index past the end means in scope, but no initial state sent.
 */
#include "engine/network/views/NetworkView.h"

#include "base/PlayMode.h"
#include "engine/network/NetworkLog.h"
#include "engine/network/calls/ScriptRPCNames.h"
#include "engine/network/manager/NetworkManager.h"
#include "engine/object/DefineTransfer.h"
#include "engine/scene/Transform.h"

namespace vexil {

template <class TransferFunction>
void NetworkView::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_StateSynchronization, "m_StateSynchronization");
    transfer.Transfer(m_Observed, "m_Observed");
    // A copy is another object, and no part of the session until it is given an ID of its own.
    if (!transfer.HasFlag(kTransferCloning)) transfer.Transfer(m_ViewID, "m_ViewID", kMetaNotEditable);
}
VEXIL_DEFINE_TRANSFER(NetworkView)

void NetworkView::InitializeClass() {
    StartCollectingScriptRPCNames();
}

void NetworkView::CleanupClass() {
    StopCollectingScriptRPCNames();
}

void NetworkView::ResetWithContext() {
    if (m_Observed.GetInstanceID() == 0) m_Observed = FindComponent<Transform>();
}

void NetworkView::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    NetworkManager* manager = FindNetworkManager();
    if (!manager) return;

    manager->GetViews().all.push_back(m_AllViewsNode);
    if (IsActive() && !IsPlayModeActive()) m_ViewID = manager->ValidateSceneViewID(*this, m_ViewID);
    if (IsLoadedFromFile(mode) && m_ViewID.IsSceneID()) {
        // The file holds only the number and the type, so the prefix comes from the level that the
        // manager is in now.
        m_ViewID.levelPrefix = manager->GetLevelPrefix();
        manager->GetViews().loaded.emplace_back(this);
    }
    // The ID or the mode may have been read anew.
    if (IsAddedToManager()) AddToManager();
}

void NetworkView::AddToManager() {
    NetworkManager* manager = FindNetworkManager();
    if (!manager) return;

    // Taken off first because the mode may have become off, and then nothing below puts it back.
    m_SyncedNode.RemoveFromList();
    manager->GetViews().GetBucket(m_ViewID).push_back(m_BucketNode);
    if (IsSynced()) manager->GetViews().synced.push_back(m_SyncedNode);
}

// The node in the list of all views stays, so a disabled view can still be found there.
void NetworkView::RemoveFromManager() {
    m_BucketNode.RemoveFromList();
    m_SyncedNode.RemoveFromList();
}

void NetworkView::SetStateSynchronization(StateSynchronization mode) {
    m_StateSynchronization = mode;
    if (IsAddedToManager()) AddToManager();
}

void NetworkView::SetViewID(const NetworkViewID& id) {
    NetLogFull("Assigning a view ID: old view ID '%s', new view ID '%s'\n", m_ViewID, id);
    NetworkManager& manager = GetNetworkManager();
    // Cleared first, so that on a client the address stays unknown when the ID belongs to someone
    // else.
    ForgetOwner();
    if (manager.IsViewIDMine(id)) {
        m_OwnerAddress = manager.GetOwnAddress();
    } else if (manager.IsServer()) {
        m_OwnerAddress = manager.GetAddressFromPlayerID(manager.GetViewIDOwner(id));
    }

    m_InScope.resize(manager.GetScopeIndexCount(), true);
    // Another owner may have moved it since this peer last did.
    m_InitialStateSent = {};
    // Must run before m_ViewID changes. A view without an ID that is given 70 keeps m_FirstID
    // empty and answers 70; when it is then given 90, 70 is stored here and stays through later
    // changes.
    m_FirstID = GetFirstID();
    // The view still has its old ID during this call, so the manager can see both.
    manager.OnViewIDChange(*this, id);
    m_ViewID = id;
    if (IsAddedToManager()) AddToManager();
}

void NetworkView::SetScope(size_t scopeIndex, bool inScope) {
    const char* side = inScope ? "in" : "out of";
    if (scopeIndex < m_InScope.size()) {
        NetLogInfo("Scope index %d is now %s scope for %s", scopeIndex, side, m_ViewID);
    } else {
        // The players in between have not been asked about yet, so they too are in scope.
        m_InScope.resize(scopeIndex + 1, true);
        NetLogInfo("New scope index %d is now %s scope for %s", scopeIndex, side, m_ViewID);
    }
    m_InScope.assign(scopeIndex, inScope);
}

bool NetworkView::IsInScope(size_t scopeIndex) {
    if (scopeIndex >= m_InScope.size()) SetScope(scopeIndex, true);
    return m_InScope.test(scopeIndex);
}

// Clearing a bit past the end needs no growth, since a missing bit already reads as not sent.
void NetworkView::SetInitialStateSent(size_t scopeIndex, bool isSent) {
    if (scopeIndex < m_InitialStateSent.size()) {
        m_InitialStateSent.assign(scopeIndex, isSent);
        NetLogInfo("Initial state being sent to index %d", scopeIndex);
    } else if (isSent) {
        m_InitialStateSent.resize(scopeIndex + 1);
        m_InitialStateSent.set(scopeIndex);
    }
}

bool NetworkView::HasInitialStateSent(size_t scopeIndex) const {
    return scopeIndex < m_InitialStateSent.size() && m_InitialStateSent.test(scopeIndex);
}

void NetworkView::ResetState() {
    // The ID by which a player has taken it over will be another one's in the next session.
    const NetworkViewID first = GetFirstID();
    if (first.IsSceneID() && !GetNetworkManager().FindAnyView(first)) SetViewID(first);
    m_InitialStateSent = {};
    m_InitialStateReceived = false;
    // Comes last because SetViewID above may have worked out an owner again.
    ForgetOwner();
}

}  // namespace vexil
