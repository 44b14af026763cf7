#pragma once

#include <vector>

#include "engine/object/PPtr.h"
#include "engine/scene/Component.h"

namespace vexil {

/// The components whose fields a sampling has written. They are awakened only after it, because that can run scripts,
/// which may destroy what the sampling still needs.
class WrittenComponents {
public:
    /// The curves of one component usually lie together, and awaken it once.
    void Add(const Component& component) {
        if (m_Components.empty() || m_Components.back() != &component) m_Components.push_back(&component);
    }

    /// Awakens those that still exist, and leaves the list empty.
    void AwakenAll() {
        for (const PPtr<Component> reference : m_Components) {
            if (Component* component = reference.GetIfLoaded()) component->AwakeAfterLoad(AwakeMode::kDefault);
        }
        m_Components.clear();
    }

private:
    std::vector<PPtr<Component>> m_Components;
};

}  // namespace vexil
