#pragma once

#include "base/containers/List.h"
#include "engine/object/EditorExtension.h"
#include "engine/object/LazyPPtr.h"
#include "engine/scene/messages/MessageIdentifier.h"

struct _MonoClass;

namespace vexil {

class Component;
class ComponentWalk;
class Transform;

/// A class of the managed runtime.
using ManagedClass = _MonoClass;

/// Why a component is being deactivated.
enum class DeactivateOperation {
    kNormal = 0,
    kLevelLoad = 1,  ///< Only until the new level is in place.
    kComponentRemoval = 2,
    kDestroy = 3,
};

/// Costly messages that some component of a game object listens to, so that senders can skip the rest.
enum SupportedMessages : uint32_t {
    SupportsCollisionStay = 0x1,
    SupportsCollisionEnterExit = 0x2,
    SupportsTransformChanged = 0x8,
    SupportsWillRenderObject = 0x10,
    kSupportedMessagesUnknown = ~0u,
};

/// A named container of components, with a layer, a tag and an active flag. It does nothing by itself.
///
/// Any operation that calls components may run scripts, and so may destroy the game object before it returns.
class GameObject final : public EditorExtension {
    VEXIL_CLASS(GameObject, EditorExtension)
    VEXIL_DECLARE_TRANSFER()

public:
    ~GameObject() override;

    void Reset() override;
    /// Drops the components that are missing, belong elsewhere or cannot do without a transform that is missing.
    void CheckConsistency() override;
    void AwakeAfterLoad(AwakeMode mode) override;
    void ClearForReuse() override;
    /// Passes the flags on to the components.
    void SetHideFlags(uint32_t flags) override;

    const std::string& GetName() const override { return m_Name; }
    void SetName(std::string_view name) override { m_Name = name; }

    int GetLayer() const { return static_cast<int>(m_Layer); }
    uint32_t GetLayerMask() const { return 1u << m_Layer; }
    /// Refuses a layer outside 0 to 31.
    void SetLayer(int layer);
    int GetTag() const { return m_Tag; }
    void SetTag(int tag);

    /// The player keeps no static flag.
    bool IsStatic() const { return false; }
    void SetStatic(bool) {}

    // Activation concerns this game object alone, not those of its child transforms.

    bool IsActive() const { return m_IsActive != 0; }
    /// Does nothing once the destruction has begun.
    void Activate();
    /// Stops short if a script activates the game object again.
    void DeactivateComponents(DeactivateOperation operation = DeactivateOperation::kNormal);
    /// True also while a deactivation has yet to reach every component.
    bool MayHaveActiveComponents() const { return IsActive() || m_IsDeactivating; }
    /// Sets the flag and tells nobody; for an object that has yet to be awakened or is only to be written to a file.
    void SetActiveFlag(bool active) { m_IsActive = active; }

    // Components. Searches load only the components they return.

    size_t GetComponentCount() const { return m_Components.size(); }
    ClassID GetComponentClassIDAtIndex(size_t index) const { return m_Components[index].first; }
    /// Null if the component cannot be loaded.
    Component* GetComponentAtIndex(size_t index) const;
    /// -1 if it is not here.
    int IndexOfComponent(const Component& component) const;
    int CountDerivedComponents(ClassID id) const;
    /// The first component of that class or a subclass, or null.
    Component* FindComponentOfClass(ClassID id) const;
    /// For `kMonoBehaviour`, the first script whose class is, extends or implements `scriptClass`.
    Component* FindComponentOfClassOrScript(ClassID id, ManagedClass* scriptClass) const;

    template <class T>
    T* FindComponent() const {
        return static_cast<T*>(FindComponentOfClass(T::kClassID));
    }

    /// Appends a component and tells nobody; for an object that is only to be written to a file.
    void AttachComponent(Component& component);
    /// Appends and awakens a component, without the checks of `AddComponentWithChecks`.
    void AddComponentInternal(Component& component);
    /// Takes a component off the list; the caller deletes it.
    void RemoveComponentAtIndex(size_t index);

    // Messages.

    void SendMessageToComponents(const MessageIdentifier& message, const MessageData& data = {});
    bool WillHandleMessage(const MessageIdentifier& message) const;

    /// `SupportedMessages` bits; all are set while they have not been worked out.
    uint32_t GetSupportedMessages() const { return m_SupportedMessages; }
    uint32_t CollectSupportedMessages();
    /// Works the bits out again and tells the components if they changed.
    void RefreshSupportedMessages();

    // Destruction; see `DestroyObjectWithChecks`.

    bool IsBeingDestroyed() const { return m_IsBeingDestroyed; }
    /// Deactivates for good and gives every component its last call.
    void WillDestroyGameObject();
    /// Deletes the components in order, then this game object, for good.
    void DeleteWithComponents();
    /// Unloads the loaded components and this game object, without any notice. They can be loaded again.
    void DeleteAllComponents();

    /// The transform of an active game object, by name or by a path such as "Ship/Gun". A leading "/" starts at a root.
    static Transform* Find(std::string_view path);

private:
    friend class ComponentWalk;

    /// The class lies beside the reference, so that searches and messages need not follow it.
    using ComponentEntry = std::pair<ClassID, LazyPPtr<Component>>;

    void DropUnavailableComponents();
    void DropForeignComponents();
    void DropComponentsThatNeedATransform();
    void UpdateActiveListNode();

    std::vector<ComponentEntry> m_Components;
    std::string m_Name;
    ListNode<GameObject> m_ActiveListNode{this};
    ComponentWalk* m_InnermostWalk = nullptr;
    uint32_t m_Layer = 0;
    uint32_t m_SupportedMessages = 0;
    uint16_t m_Tag = 0;
    uint8_t m_IsActive = 0;
    bool m_IsDeactivating = false;
    bool m_IsBeingDestroyed = false;
};

/// The active game objects that have a tag, and those that have none, in the order they became so.
List<GameObject>& GetActiveTaggedGameObjects();
List<GameObject>& GetActiveUntaggedGameObjects();

/// Both find only active game objects, and none for `kUntagged`. The first one prefers those that are not doomed.
GameObject* FindGameObjectWithTag(int tag);
std::vector<GameObject*> FindGameObjectsWithTag(int tag);

/// Sends to the game objects that are active now and still are when their turn comes, in order of instance ID.
void SendMessageToAllGameObjects(const MessageIdentifier& message, const MessageData& data = {});

}  // namespace vexil
