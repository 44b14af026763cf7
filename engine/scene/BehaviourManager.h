#pragma once

#include <map>

#include "base/containers/List.h"

namespace vexil {

class Behaviour;

/// A behaviour's membership in one queue. The behaviour owns it, and leaves with `RemoveFromList`.
using BehaviourListNode = ListNode<Behaviour>;

/// A queue that calls one hook of every member, by ascending key and then in the order of joining.
///
/// A hook may enable, disable or destroy any behaviour, its own included. One that leaves before its turn is not
/// called; one that joins, or leaves and joins again, waits for the next walk.
class BaseBehaviourManager {
public:
    using Hook = void (Behaviour::*)();

    explicit BaseBehaviourManager(Hook hook) : m_Hook(hook) {}

    void AddBehaviour(BehaviourListNode& node, int key = 0);
    void Update();

private:
    struct Lists {
        List<Behaviour> live;
        List<Behaviour> pending;
    };

    void IntegrateLists();

    Hook m_Hook;
    std::map<int, Lists> m_ListsByKey;
};

/// Calls `Update`, once per frame.
BaseBehaviourManager& GetBehaviourManager();
/// Calls `FixedUpdate`, once per fixed step.
BaseBehaviourManager& GetFixedBehaviourManager();
/// Calls `LateUpdate`, after animation.
BaseBehaviourManager& GetLateBehaviourManager();
/// Calls `Update`, just before rendering.
BaseBehaviourManager& GetUpdateManager();

void InitializeBehaviourManagers();
void CleanupBehaviourManagers();

}  // namespace vexil
