/*
 * Keeps a behaviour's place in its manager in step with its switch and its game object: loading,
 * switching and deactivating all end in `UpdateEnabledState`, which acts on changes alone.
 */
#include "engine/scene/Behaviour.h"

#include "engine/object/DefineTransfer.h"
#include "engine/scene/BehaviourManager.h"
#include "engine/scene/lifetime/DoomedBehaviours.h"

namespace vexil {

template <class TransferFunction>
void Behaviour::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    // A copy does not share the fate of its original.
    const bool isSaved = TransferFunction::kIsWriting && transfer.HasFlag(kTransferCloning) && IsOffAsDoomed(*this);
    uint8_t on = 1;
    // Writes a 1 in place of the member, so the copy is on while the original stays off.
    transfer.Transfer(isSaved ? on : m_Enabled, "m_Enabled", kMetaHidden | kMetaBoolean);
    transfer.Align();
}
VEXIL_DEFINE_TRANSFER(Behaviour)

void Behaviour::InitializeClass() {
    InitializeBehaviourManagers();
}

void Behaviour::CleanupClass() {
    CleanupBehaviourManagers();
}

void Behaviour::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    UpdateEnabledState(IsActive());
}

void Behaviour::Deactivate(DeactivateOperation) {
    // `m_Enabled` keeps its value, so the behaviour can rejoin when it is next awoken.
    UpdateEnabledState(false);
}

void Behaviour::SetEnabled(bool enabled) {
    if (enabled == GetEnabled()) return;
    m_Enabled = enabled;
    UpdateEnabledState(IsActive());
}

void Behaviour::UpdateEnabledState(bool gameObjectActive) {
    const bool shouldBeAdded = gameObjectActive && GetEnabled();
    if (shouldBeAdded == m_IsAddedToManager) return;

    // Set before the call, so that a nested change made from within it compares with the new
    // state.
    m_IsAddedToManager = shouldBeAdded;
    if (shouldBeAdded) {
        AddToManager();
    } else {
        RemoveFromManager();
    }
}

}  // namespace vexil
