/*
 * Runs the per-frame and per-step hooks of behaviours from four queues, which exist between
 * `InitializeBehaviourManagers` and `CleanupBehaviourManagers`; the getters must not be used
 * outside that time.
 */
#include "engine/scene/BehaviourManager.h"

#include <memory>

#include "engine/scene/Behaviour.h"

namespace vexil {
namespace {

struct Queues {
    BaseBehaviourManager update{&Behaviour::Update};
    BaseBehaviourManager fixedUpdate{&Behaviour::FixedUpdate};
    BaseBehaviourManager lateUpdate{&Behaviour::LateUpdate};
    // Shares its hook with `update`; the queue that a behaviour joins decides when it is called.
    BaseBehaviourManager beforeRendering{&Behaviour::Update};
};

std::unique_ptr<Queues> gQueues;

}  // namespace

void BaseBehaviourManager::AddBehaviour(BehaviourListNode& node, int key) {
    m_ListsByKey[key].pending.push_back(node);
}

void BaseBehaviourManager::IntegrateLists() {
    for (auto& [key, lists] : m_ListsByKey) lists.live.append(lists.pending);
}

void BaseBehaviourManager::Update() {
    // Done once for all keys before the walk, so that a behaviour joining under a later key during
    // it still waits for the next.
    IntegrateLists();
    for (auto& [key, lists] : m_ListsByKey) {
        // Each member is back in the live list before its hook runs, so the walk holds no node that a hook can remove.
        List<Behaviour> waiting;
        waiting.swap(lists.live);
        // Looks at the list afresh each time: if A's hook destroys B, the next one taken is C.
        while (!waiting.empty()) {
            BehaviourListNode& node = waiting.begin().GetNode();
            lists.live.push_back(node);
            (node.GetOwner()->*m_Hook)();
        }
    }
}

BaseBehaviourManager& GetBehaviourManager() {
    return gQueues->update;
}

BaseBehaviourManager& GetFixedBehaviourManager() {
    return gQueues->fixedUpdate;
}

BaseBehaviourManager& GetLateBehaviourManager() {
    return gQueues->lateUpdate;
}

BaseBehaviourManager& GetUpdateManager() {
    return gQueues->beforeRendering;
}

void InitializeBehaviourManagers() {
    gQueues = std::make_unique<Queues>();
}

void CleanupBehaviourManagers() {
    gQueues.reset();
}

}  // namespace vexil
