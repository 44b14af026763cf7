#pragma once

#include <functional>

#include "engine/scene/Behaviour.h"
#include "engine/scene/BehaviourManager.h"
#include "engine/scene/GameObject.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"

namespace vexil {

/// A behaviour that writes down whatever happens to it and can react, standing in for a script.
class Probe : public Behaviour {
    VEXIL_CLASS_WITH_ID(Probe, Behaviour, ClassID{190}, false)
    VEXIL_DECLARE_TRANSFER()

public:
    static void InitializeClass();

    /// What happened to all probes since the last call, each entry as "name:event".
    static std::vector<std::string> TakeJournal();
    /// Adds an entry as it is.
    static void Note(std::string entry);

    void Update() override { Record("Update"); }
    void FixedUpdate() override { Record("FixedUpdate"); }
    void LateUpdate() override { Record("LateUpdate"); }
    void WillDestroyComponent() override { Record("Destroy"); }
    uint32_t GetSupportedMessagesMask() override {
        return on.contains("OnWillRenderObject") ? uint32_t{SupportsWillRenderObject} : 0;
    }

    /// Runs after an event, named as in the journal, was written down. It may destroy the probe.
    std::map<std::string, std::function<void()>> on;
    int queueKey = 0;
    PPtr<Object> target;  ///< Serialized.

protected:
    void AddToManager() override;
    void RemoveFromManager() override;

private:
    void Record(const std::string& event);

    BehaviourListNode m_UpdateNode{this};
    BehaviourListNode m_FixedNode{this};
    BehaviourListNode m_LateNode{this};
};

}  // namespace vexil
