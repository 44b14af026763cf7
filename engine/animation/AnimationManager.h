#pragma once

#include "base/containers/List.h"
#include "engine/object/ManagerTable.h"

namespace vexil {

class Animation;

/// Steps the `Animation` components that are awake and in sight.
class AnimationManager final : public GlobalGameManager {
    VEXIL_CLASS(AnimationManager, GlobalGameManager)

public:
    /// A component leaves by unlinking its node.
    void AddAnimation(ListNode<Animation>& node, bool animatesPhysics) {
        (animatesPhysics ? m_PhysicsList : m_FrameList).push_back(node);
    }

    /// Within a fixed step, steps the components that animate physics; otherwise the rest. One that leaves before its
    /// turn is not stepped, and one that joins waits for the next pass.
    void Update();

private:
    List<Animation> m_FrameList;
    List<Animation> m_PhysicsList;
};

inline AnimationManager& GetAnimationManager() {
    return GetManager<AnimationManager>(kAnimationManagerIndex);
}

}  // namespace vexil
