#pragma once

#include "engine/scene/Component.h"

namespace vexil {

/// A component that can be switched off. It is added to its manager, such as an update queue or a list of cameras,
/// exactly while it is enabled and its game object is active.
class Behaviour : public Component {
    VEXIL_ABSTRACT_CLASS(Behaviour, Component)
    VEXIL_DECLARE_TRANSFER()

public:
    static void InitializeClass();
    static void CleanupClass();

    void AwakeAfterLoad(AwakeMode mode) override;
    void Deactivate(DeactivateOperation operation) override;

    bool GetEnabled() const { return m_Enabled != 0; }
    virtual void SetEnabled(bool enabled);
    bool IsAddedToManager() const { return m_IsAddedToManager; }

    /// Called by the queues that the behaviour joined; see `BaseBehaviourManager`.
    virtual void Update() {}
    virtual void FixedUpdate() {}
    virtual void LateUpdate() {}

protected:
    virtual void AddToManager() = 0;
    virtual void RemoveFromManager() = 0;

    void UpdateEnabledState(bool gameObjectActive);

private:
    uint8_t m_Enabled = 1;
    bool m_IsAddedToManager = false;
};

}  // namespace vexil
