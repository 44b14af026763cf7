/*
 * Keeps a game object's components as pairs of class ID and lazy link, each matched by the
 * component's own link back. Calls to components may run scripts that add, remove or destroy, so
 * the loops that notify go through ComponentWalk, and other code asks the instance-ID map before
 * it touches an object again. The active state decides the place in the lists for tag searches and
 * whether the mask of supported messages is kept up to date. Destruction has two stages: the last
 * calls in WillDestroyGameObject, and the freeing of memory in the Delete methods.
 */
#include "engine/scene/GameObject.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/object/DefineTransfer.h"
#include "engine/scene/ComponentRules.h"
#include "engine/scene/ComponentWalk.h"
#include "engine/scene/ScriptComponentPolicy.h"
#include "engine/scene/TagManager.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"

namespace vexil {
namespace {

// An active game object is in one of the two, depending on whether its tag is kUntagged, so a
// search for a tag need not pass the untagged ones.
List<GameObject> gActiveTagged;
List<GameObject> gActiveUntagged;

/// Asks the instance-ID map, because the object itself may be freed memory by now.
bool IsAlive(InstanceID id) {
    return Object::FindLoadedObject(id) != nullptr;
}

void ReportRemoval(const GameObject& gameObject, ClassID component) {
    LogError("Failed to load component (" + Object::ClassIDToName(component) + ")! Removing it!",
             gameObject.GetInstanceID());
}

}  // namespace

template <class TransferFunction>
void GameObject::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(3);
    transfer.Transfer(m_Components, "m_Component", kMetaOwnership);
    transfer.TransferAs(m_Layer, "m_Layer", "UInt32");
    transfer.Transfer(m_Name, "m_Name");
    transfer.Transfer(m_Tag, "m_Tag");
    transfer.Transfer(m_IsActive, "m_IsActive", kMetaHidden);
}
VEXIL_DEFINE_TRANSFER(GameObject)

GameObject::~GameObject() {
    // A walk belongs to a caller and may outlive the game object. With its link cleared, Next
    // returns null and the walk's destructor does not touch freed memory.
    for (ComponentWalk* walk = m_InnermostWalk; walk; walk = walk->m_Outer) walk->m_GameObject = nullptr;
}

void GameObject::Reset() {
    m_Layer = kDefaultLayer;
    m_Tag = kUntagged;
}

void GameObject::CheckConsistency() {
    if (m_Layer >= kLayerCount) m_Layer = kDefaultLayer;
    // The order matters. DropForeignComponents leaves only entries that resolve and corrects their
    // class IDs. The search for a transform relies on those IDs, and
    // DropComponentsThatNeedATransform dereferences the entries without a check.
    DropUnavailableComponents();
    DropForeignComponents();
    if (!FindComponentOfClass(ClassID::kTransform)) DropComponentsThatNeedATransform();
    RefreshSupportedMessages();
}

void GameObject::DropUnavailableComponents() {
    std::erase_if(m_Components, [this](const ComponentEntry& entry) {
        if (IsInstanceIDAvailable(entry.second.GetInstanceID())) return false;
        LogError(Format("Component %s could not be loaded when loading game object. Cleaning up!",
                        ClassIDToName(entry.first).c_str()),
                 GetInstanceID());
        return true;
    });
}

void GameObject::DropForeignComponents() {
    for (size_t i = 0; i < m_Components.size();) {
        Component* component = GetComponentAtIndex(i);
        const bool isOwn = component && component->GetGameObject() == this;
        // The index found is that of the first entry with this ID, so a repeated entry fails the
        // test. In the list T, A, A the last one has i = 2 but is found at 1, and is dropped.
        if (isOwn && IndexOfComponent(*component) == static_cast<int>(i)) {
            // A file may name only a base class, which would hide the component from searches.
            m_Components[i++].first = component->GetClassID();
            continue;
        }
        ReportRemoval(*this, component ? component->GetClassID() : m_Components[i].first);
        // A repeated component still belongs here through its first entry, so its flags are left
        // alone.
        if (component && !isOwn) component->SetHideFlags(kHideFlagsEngineOwned);
        // The next entry moves to the same index, so i does not advance.
        m_Components.erase(m_Components.begin() + i);
    }
}

void GameObject::DropComponentsThatNeedATransform() {
    std::erase_if(m_Components, [this](const ComponentEntry& entry) {
        Component& component = *entry.second.Resolve();
        if (!RequiresComponent(component.GetClassID(), ClassID::kTransform)) return false;
        ReportRemoval(*this, component.GetClassID());
        // Without this the component would still name a game object that no longer lists it.
        component.m_GameObject = nullptr;
        return true;
    });
}

void GameObject::AwakeAfterLoad(AwakeMode) {
    // Neither the mask nor the place in the active lists is stored, so both are worked out from
    // the loaded fields.
    RefreshSupportedMessages();
    UpdateActiveListNode();
}

void GameObject::ClearForReuse() {
    Super::ClearForReuse();
    m_Components.clear();
}

void GameObject::SetHideFlags(uint32_t flags) {
    Super::SetHideFlags(flags);
    ComponentWalk walk(*this);
    while (Component* component = walk.Next()) component->SetHideFlags(flags);
}

void GameObject::SetLayer(int layer) {
    if (layer < 0 || layer >= kLayerCount) {
        LogError("A game object can only be in one layer. The layer needs to be in the range [0...32]");
        return;
    }
    m_Layer = layer;
    SendMessageToComponents(messages::kOnLayersChanged);
}

void GameObject::SetTag(int tag) {
    m_Tag = static_cast<uint16_t>(tag);
    // Comes before the message, so a listener that searches by tag finds an active game object
    // under its new tag.
    UpdateActiveListNode();
    SendMessageToComponents(messages::kOnLayersChanged);
}

void GameObject::Activate() {
    if (IsActive() || m_IsBeingDestroyed) return;
    if (IsPrefabParent()) {
        LogError(Format("Prefab GameObject's can not be made active! (%s)", m_Name.c_str()));
        return;
    }
    // Set before the walk, so the components already see an active game object while they awaken.
    m_IsActive = true;
    ComponentWalk walk(*this);
    while (Component* component = walk.Next()) {
        component->m_GameObject = this;
        component->AwakeAfterLoad(AwakeMode::kActivated);
    }
    // An awakening script may have deleted this object, and only the walk, a local, can still
    // tell. Tag searches find the object only from here on.
    if (walk.IsGameObjectAlive()) UpdateActiveListNode();
}

void GameObject::DeactivateComponents(DeactivateOperation operation) {
    // A destruction cannot wait for the deactivation that it interrupts.
    if (operation == DeactivateOperation::kDestroy ? !MayHaveActiveComponents() : !IsActive()) return;
    // IsActive is false from here on, although components further along have not been told yet.
    // The second flag marks that interval.
    m_IsActive = false;
    m_IsDeactivating = true;

    ComponentWalk walk(*this);
    while (Component* component = walk.Next()) {
        // A component has activated the game object again from its Deactivate. Activate has
        // already awakened the components, so going on would switch off active ones.
        if (IsActive()) break;
        component->Deactivate(operation);
    }
    if (!walk.IsGameObjectAlive()) return;
    m_IsDeactivating = false;
    UpdateActiveListNode();
}

void GameObject::UpdateActiveListNode() {
    // Leaves whichever list it was in, since the tag may have changed as well as the state.
    // Joining again puts it at the end, which changes the order of search results.
    m_ActiveListNode.RemoveFromList();
    if (IsActive()) (m_Tag == kUntagged ? gActiveUntagged : gActiveTagged).push_back(m_ActiveListNode);
}

Component* GameObject::GetComponentAtIndex(size_t index) const {
    // Resolving may load the component and may give null, so callers check the result or select by
    // class ID first.
    const auto& [classID, component] = m_Components[index];
    return component.Resolve(classID);
}

// Compares instance IDs, so no entry has to be loaded. Gives -1 if there is none.
int GameObject::IndexOfComponent(const Component& component) const {
    const auto found = std::ranges::find(m_Components, component.GetInstanceID(),
                                         [](const ComponentEntry& entry) { return entry.second.GetInstanceID(); });
    return found == m_Components.end() ? -1 : static_cast<int>(found - m_Components.begin());
}

// Reads only the stored class IDs, so an entry counts even if its component is not loaded.
int GameObject::CountDerivedComponents(ClassID id) const {
    const auto isDerived = [id](const ComponentEntry& entry) { return IsClassDerivedFrom(entry.first, id); };
    return static_cast<int>(std::ranges::count_if(m_Components, isDerived));
}

Component* GameObject::FindComponentOfClass(ClassID id) const {
    for (size_t i = 0; i < m_Components.size(); ++i) {
        if (!IsClassDerivedFrom(m_Components[i].first, id)) continue;
        if (Component* component = GetComponentAtIndex(i)) return component;
    }
    return nullptr;
}

Component* GameObject::FindComponentOfClassOrScript(ClassID id, ManagedClass* scriptClass) const {
    // Script components share one class ID, so among them the script's own class has to decide.
    // Those without a script wrapper are passed over.
    if (id != ClassID::kMonoBehaviour) return FindComponentOfClass(id);
    for (size_t i = 0; i < m_Components.size(); ++i) {
        if (!IsClassDerivedFrom(m_Components[i].first, id)) continue;
        Component* script = GetComponentAtIndex(i);
        if (script && script->GetScriptWrapper() && IsComponentOfScriptType(*script, scriptClass)) return script;
    }
    return nullptr;
}

void GameObject::AttachComponent(Component& component) {
    m_Components.emplace_back(component.GetClassID(), &component);
    component.SetHideFlags(GetHideFlags());
    component.m_GameObject = this;
}

void GameObject::AddComponentInternal(Component& component) {
    // Both IDs are taken beforehand, because the awakening and the message may free this object or
    // the component, and neither could be asked afterwards.
    const InstanceID id = GetInstanceID();
    const InstanceID componentID = component.GetInstanceID();

    AttachComponent(component);
    component.AwakeAfterLoad(IsActive() ? AwakeMode::kActivated : AwakeMode::kDefault);
    // The message carries a pointer to the component, so it is left out if the component is gone.
    if (IsAlive(componentID)) {
        SendMessageToComponents(messages::kOnDidAddComponent,
                                MessageData::EngineObject(ClassID::kComponent, &component));
    }
    if (IsAlive(id)) RefreshSupportedMessages();
}

void GameObject::RemoveComponentAtIndex(size_t index) {
    if (Component* component = GetComponentAtIndex(index)) component->m_GameObject = nullptr;
    m_Components.erase(m_Components.begin() + index);
    for (ComponentWalk* walk = m_InnermostWalk; walk; walk = walk->m_Outer) {
        // Keeps a walk from skipping an entry. A walk that has visited 0 to 2 has m_Next at 3. If
        // entry 1 leaves, the rest move down and the next one is at 2. If entry 3 leaves, its
        // successor takes that place and m_Next stays.
        if (walk->m_Next > index) --walk->m_Next;
    }
    RefreshSupportedMessages();
}

void GameObject::SendMessageToComponents(const MessageIdentifier& message, const MessageData& data) {
    const MessageHandler& handler = GetMessageHandler();
    // Decides by the stored class ID, so components that do not listen are not loaded for the
    // message.
    const auto listens = [&](ClassID id) { return handler.HasMessageCallback(id, message.messageID); };
    ComponentWalk walk(*this);
    while (Component* component = walk.Next(listens)) {
        handler.HandleMessage(*component, component->GetClassID(), message.messageID, data);
    }
}

bool GameObject::WillHandleMessage(const MessageIdentifier& message) const {
    const MessageHandler& handler = GetMessageHandler();
    for (size_t i = 0; i < m_Components.size(); ++i) {
        const ClassID classID = m_Components[i].first;
        // The class must have a callback before the component itself is loaded and asked.
        if (!handler.HasMessageCallback(classID, message.messageID)) continue;
        Component* component = GetComponentAtIndex(i);
        if (component && handler.WillHandleMessage(*component, classID, message)) return true;
    }
    return false;
}

uint32_t GameObject::CollectSupportedMessages() {
    uint32_t mask = 0;
    for (size_t i = 0; i < m_Components.size(); ++i) {
        // Bits add up across components: masks 1 and 4 give 5.
        if (Component* component = GetComponentAtIndex(i)) mask |= component->GetSupportedMessagesMask();
    }
    return m_SupportedMessages = mask;
}

void GameObject::RefreshSupportedMessages() {
    // Marked as unknown first, so an inactive or dying game object does not keep an outdated mask.
    const uint32_t oldMask = std::exchange(m_SupportedMessages, kSupportedMessagesUnknown);
    if (m_IsBeingDestroyed || !IsActive()) return;

    const uint32_t mask = CollectSupportedMessages();
    // With an old mask of 5, a newcomer that contributes 4 leaves it at 5, and nobody is notified.
    if (mask == oldMask) return;
    ComponentWalk walk(*this);
    while (Component* component = walk.Next()) component->SupportedMessagesDidChange(mask);
}

void GameObject::WillDestroyGameObject() {
    // Begun before the deactivation, so it notices if a script deletes the game object during it.
    ComponentWalk walk(*this);
    // Set before any script can run, because Activate refuses from then on.
    m_IsBeingDestroyed = true;
    DeactivateComponents(DeactivateOperation::kDestroy);
    if (!walk.IsGameObjectAlive()) return;

    // Not those that the last calls add, or a script could go on for ever.
    for (size_t remaining = m_Components.size(); remaining > 0; --remaining) {
        // Next gives null once the list is used up, which happens early if one of these calls
        // removes other components.
        if (Component* component = walk.Next()) component->WillDestroyComponent();
    }
}

void GameObject::DeleteWithComponents() {
    for (size_t i = 0; i < m_Components.size(); ++i) {
        Component* component = GetComponentAtIndex(i);
        // The destructors of later components must not find this one.
        m_Components[i].second = nullptr;
        DeleteObject(component);
    }
    DeleteObject(this);
}

void GameObject::DeleteAllComponents() {
    // Held until the game object itself is deleted. Only components already in memory are deleted;
    // the others are not loaded for it.
    const ObjectMapLock lock;
    for (ComponentEntry& entry : m_Components) {
        if (Component* component = std::exchange(entry.second, nullptr).GetIfLoaded()) DeleteWithAllocator(component);
    }
    DeleteWithAllocator(this);
}

List<GameObject>& GetActiveTaggedGameObjects() {
    return gActiveTagged;
}

List<GameObject>& GetActiveUntaggedGameObjects() {
    return gActiveUntagged;
}

GameObject* FindGameObjectWithTag(int tag) {
    // Gives the first match in list order, which is the order in which the objects last joined the
    // list.
    for (GameObject& candidate : gActiveTagged) {
        if (candidate.GetTag() == tag) return &candidate;
    }
    return nullptr;
}

std::vector<GameObject*> FindGameObjectsWithTag(int tag) {
    std::vector<GameObject*> found;
    for (GameObject& candidate : gActiveTagged) {
        if (candidate.GetTag() == tag) found.push_back(&candidate);
    }
    return found;
}

void SendMessageToAllGameObjects(const MessageIdentifier& message, const MessageData& data) {
    const auto findActive = [](InstanceID id) {
        GameObject* gameObject = PPtr<GameObject>(id).GetIfLoaded();
        return gameObject && gameObject->IsActive() ? gameObject : nullptr;
    };

    std::vector<InstanceID> receivers = Object::FindInstanceIDsOfClass(ClassID::kGameObject);
    // The receivers are fixed before the first message and checked again just before their turn.
    // If the first one destroys the second and activates a third, neither of them gets the
    // message.
    std::erase_if(receivers, std::not_fn(findActive));
    for (const InstanceID id : receivers) {
        if (GameObject* receiver = findActive(id)) receiver->SendMessageToComponents(message, data);
    }
}

}  // namespace vexil
