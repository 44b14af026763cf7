/*
 * Ties a component to its owner through m_GameObject, the one field it stores itself. Names and
 * messages pass through to the owner, and these calls cope with a link that resolves to null. The
 * link holds only while the owner's list agrees with it.
 */
#include "engine/scene/Component.h"

#include "base/Log.h"
#include "engine/object/DefineTransfer.h"
#include "engine/scene/messages/Messages.h"
#include "engine/scene/messages/NotificationManager.h"

namespace vexil {

template <class TransferFunction>
void Component::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_GameObject, "m_GameObject", kMetaOwnership);
}
VEXIL_DEFINE_TRANSFER(Component)

Component::~Component() {
    // The derived parts are already destroyed here, so a receiver can use the pointer only as a
    // plain Component.
    if (NotificationManager* manager = GetNotificationManager()) {
        manager->PostNotification(messages::kOnDestroyedComponent, this);
    }
}

const std::string& Component::GetName() const {
    const GameObject* owner = GetGameObject();
    return owner ? owner->GetName() : GetClassName();
}

void Component::SetName(std::string_view name) {
    if (GameObject* owner = GetGameObject()) owner->SetName(name);
}

void Component::ClearForReuse() {
    Super::ClearForReuse();
    m_GameObject = nullptr;
}

void Component::CheckOwner() {
    const GameObject* owner = GetGameObject();
    if (!owner) return;
    // The index alone is not enough: the entry is found by instance ID and must also resolve to
    // this very object.
    const int index = owner->IndexOfComponent(*this);
    if (index >= 0 && owner->GetComponentAtIndex(index) == this) return;

    LogError("CheckConsistency: " + GetClassName() + " is not a component of its game object", GetInstanceID());
    m_GameObject = nullptr;
}

void Component::SendMessageToGameObject(const MessageIdentifier& message, const MessageData& data) {
    if (GameObject* owner = GetGameObject()) owner->SendMessageToComponents(message, data);
}

}  // namespace vexil
