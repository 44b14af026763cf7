#pragma once

#include "engine/animation/AnimationState.h"
#include "engine/animation/binding/BoundCurve.h"

namespace vexil {

/// Every property that the clips of one `Animation` drive, each once. A property's place here is its binding index,
/// by which the states find their curves for it.
class AnimationBindings {
public:
    AnimationBindings() = default;
    AnimationBindings(const AnimationBindings&) = delete;
    AnimationBindings& operator=(const AnimationBindings&) = delete;
    ~AnimationBindings() { ClearBindings(); }

    /// Finds the properties below `root` and gives every state its curve table. A curve whose property is not there is
    /// left out in silence, so that one clip serves models that lack some of its bones.
    void RebuildBindings(const AnimationStates& states, Transform& root);

    /// Also happens when a bound component is destroyed.
    void ClearBindings();

    /// Whether they were cleared, or never built.
    bool NeedRebuilding() const { return m_NeedRebuilding; }

    std::span<BoundCurve> GetBoundCurves() { return m_BoundCurves; }

    /// Sends "OnTransformChanged" through the animated parts of the hierarchy, with `extraChanges` among its bits.
    void NotifyAnimatedTransforms(int32_t extraChanges) const;

private:
    void ObserveComponents();
    void CollectAnimatedTransforms(Transform& transform, std::span<const Transform* const> driven);

    std::vector<BoundCurve> m_BoundCurves;
    std::vector<Transform*> m_AnimatedTransforms;  ///< Only the topmost, since a notice reaches all descendants.
    int32_t m_TransformChangeMask = 0;             ///< `TransformChange` bits.
    bool m_NeedRebuilding = true;
};

}  // namespace vexil
