/*
 * Steps the listed animations in an order that lets them join and leave while the pass runs.
 */
#include "engine/animation/AnimationManager.h"

#include "engine/animation/Animation.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {

void AnimationManager::Update() {
    const TimeManager& time = GetTimeManager();
    List<Animation>& list = time.IsInFixedStep() ? m_PhysicsList : m_FrameList;
    List<Animation> waiting;
    waiting.append(list);
    while (!waiting.empty()) {
        ListNode<Animation>& node = waiting.begin().GetNode();
        // Relinked before its update, which may unlink or destroy it; the node is not touched
        // afterwards.
        list.push_back(node);
        node.GetOwner()->UpdateAnimation(time.GetTime());
    }
}

}  // namespace vexil
