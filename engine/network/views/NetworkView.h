#pragma once

#include "base/containers/DynamicBitSet.h"
#include "engine/network/calls/NetworkMessageInfo.h"
#include "engine/network/manager/PlayerList.h"
#include "engine/network/state/LevelStates.h"
#include "engine/object/PPtr.h"
#include "engine/scene/Behaviour.h"
#include "transport/rpc/RemoteCall.h"

namespace vexil {

enum class StateSynchronization : int32_t {
    kOff = 0,
    kReliableDelta = 1,  ///< Only what has changed is sent, and all of that arrives.
    kUnreliable = 2,     ///< All is sent each time, and may be lost.
};

/// Makes a game object part of the network session: its owner sends the state of the observed component to the other
/// players, and all can call the scripts beside it.
///
/// Sending and receiving may run scripts, and so may destroy the view before they return.
class NetworkView final : public Behaviour {
    VEXIL_CLASS(NetworkView, Behaviour)
    VEXIL_DECLARE_TRANSFER()

public:
    static void InitializeClass();
    static void CleanupClass();

    /// Observes the transform, unless it observes something already.
    void ResetWithContext() override;
    void AwakeAfterLoad(AwakeMode mode) override;

    NetworkViewID GetViewID() const { return m_ViewID; }
    /// Also works out the owner's address.
    void SetViewID(const NetworkViewID& id);
    /// The ID by which players that have yet to join will know it, whatever it has been given since.
    NetworkViewID GetFirstID() const { return m_FirstID != NetworkViewID() ? m_FirstID : m_ViewID; }
    /// Its ip is 0 unless the owner is this peer or a client of this server.
    SystemAddress GetOwnerAddress() const { return m_OwnerAddress; }
    void ForgetOwner() { m_OwnerAddress.ip = 0; }

    int GetGroup() const { return m_Group; }
    void SetGroup(int group) { m_Group = group; }

    /// A transform, a rigidbody, an animation, or a script with OnSerializeNetworkView.
    PPtr<Component> GetObserved() const { return m_Observed; }
    void SetObserved(PPtr<Component> observed) { m_Observed = observed; }
    bool IsSynced() const { return m_StateSynchronization != StateSynchronization::kOff; }
    void SetStateSynchronization(StateSynchronization mode);

    // What is kept for each player, by scope index.

    /// State goes only to the players that have the view in scope, as all do at first.
    void SetScope(size_t scopeIndex, bool inScope);
    bool IsInScope(size_t scopeIndex);
    void SetInitialStateSent(size_t scopeIndex, bool isSent);
    bool HasInitialStateSent(size_t scopeIndex) const;
    /// The session is over.
    void ResetState();

    // Traffic.

    /// To the player at `address` or, as a broadcast, to all others. A client always sends to its server.
    void SendState(const SystemAddress& address, bool broadcast);
    void SendStateToAll() { SendState(GetOwnerAddress(), true); }
    /// `stream` stands at the packed state of the message `id`. A state that is cut short changes nothing. One that is
    /// not to be applied is still remembered, since later ones tell only what has changed.
    void ReceiveState(BitStream& stream, const NetworkMessageInfo& info, uint8_t id, bool mayApply);
    /// Receives what the server told before the level with this view was loaded.
    void CatchUp(LevelStates& states, const NetworkMessageInfo& info, bool mayApply);

    /// The procedure that is registered under the name of each script method with the `RPC` attribute.
    static void ReceiveRPC(const net::RpcCallContext& call);

private:
    using Recipients = std::vector<PlayerRecord>;

    void AddToManager() override;
    void RemoveFromManager() override;

    bool UsesDeltas() const { return m_StateSynchronization == StateSynchronization::kReliableDelta; }
    /// False if a script destroyed the view.
    bool PackAndSend(uint8_t id, const Recipients& recipients, bool broadcast);

    StateSynchronization m_StateSynchronization = StateSynchronization::kReliableDelta;
    PPtr<Component> m_Observed;
    NetworkViewID m_ViewID;
    NetworkViewID m_FirstID;  ///< None until it is given another one.

    SystemAddress m_OwnerAddress{.ip = 0};
    int m_Group = 0;

    // The bases of the next deltas.
    std::vector<uint8_t> m_LastSentState;
    std::vector<uint8_t> m_LastReceivedState;
    bool m_InitialStateReceived = false;

    DynamicBitSet m_InitialStateSent;
    DynamicBitSet m_InScope;

    ListNode<NetworkView> m_AllViewsNode{this};
    ListNode<NetworkView> m_SyncedNode{this};
    ListNode<NetworkView> m_BucketNode{this};
};

}  // namespace vexil
