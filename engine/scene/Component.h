#pragma once

#include "engine/scene/GameObject.h"

namespace vexil {

/// Something that a game object has or does.
///
/// Components are added with `AddComponentWithChecks` and removed with `DestroyObjectWithChecks`. One takes part in
/// the world from an `AwakeAfterLoad` in which it is active until its `Deactivate`.
class Component : public EditorExtension {
    VEXIL_CLASS(Component, EditorExtension)
    VEXIL_DECLARE_TRANSFER()

public:
    ~Component() override;

    /// The name of the game object; without one, the name of the class.
    const std::string& GetName() const override;
    void SetName(std::string_view name) override;
    void ClearForReuse() override;
    /// Leaves a game object that does not list it, and so would not take it along when it is destroyed.
    void CheckOwner() final;

    /// Null for a component that belongs to none.
    GameObject* GetGameObject() const { return m_GameObject.Resolve(); }

    bool IsActive() const {
        const GameObject* owner = GetGameObject();
        return owner && owner->IsActive();
    }

    /// The first component of class `T` on the same game object, or null.
    template <class T>
    T* FindComponent() const {
        const GameObject* owner = GetGameObject();
        return owner ? owner->FindComponent<T>() : nullptr;
    }

    void SendMessageToGameObject(const MessageIdentifier& message, const MessageData& data = {});

    /// The `SupportedMessages` bits that this component contributes to its game object.
    virtual uint32_t GetSupportedMessagesMask() { return 0; }
    virtual void SupportedMessagesDidChange(uint32_t /*mask*/) {}
    /// The game object is no longer active, or this component is leaving an active one.
    virtual void Deactivate(DeactivateOperation) {}
    /// The last call while the component's surroundings are still whole.
    virtual void WillDestroyComponent() {}
    /// True if the component has had its `WillDestroyComponent` and must not be destroyed a second time.
    virtual bool IsDestructionUnderWay() const { return false; }

private:
    friend class GameObject;

    LazyPPtr<GameObject> m_GameObject;
};

}  // namespace vexil
