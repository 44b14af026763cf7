#pragma once

#include "engine/scene/Component.h"

namespace vexil {

/// Visits each component of a game object once, in order, whatever is done to it in between: the game object corrects
/// its walks when a component leaves and ends them when it is deleted. Components that are added meanwhile are reached.
///
///     ComponentWalk walk(gameObject);
///     while (Component* component = walk.Next()) ...
class ComponentWalk {
public:
    explicit ComponentWalk(GameObject& gameObject);
    ComponentWalk(const ComponentWalk&) = delete;
    ~ComponentWalk();

    bool IsGameObjectAlive() const { return m_GameObject != nullptr; }

    /// The next component whose class `isWanted`; null at the end. The others are not loaded.
    template <class Filter>
    Component* Next(Filter isWanted) {
        while (m_GameObject && m_Next < m_GameObject->GetComponentCount()) {
            const size_t index = m_Next++;
            if (!isWanted(m_GameObject->GetComponentClassIDAtIndex(index))) continue;
            if (Component* component = m_GameObject->GetComponentAtIndex(index)) return component;
        }
        return nullptr;
    }

    Component* Next() {
        return Next([](ClassID) { return true; });
    }

    Component* NextScript() {
        return Next([](ClassID id) { return id == ClassID::kMonoBehaviour; });
    }

private:
    friend class GameObject;

    GameObject* m_GameObject;
    ComponentWalk* m_Outer;  ///< The walk of the same game object that was under way when this one began.
    size_t m_Next = 0;
};

}  // namespace vexil
