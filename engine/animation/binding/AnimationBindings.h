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

    /// Also happens when a bound component, or a transform on the way to one, is destroyed.
    void ClearBindings();

    /// Finds out which properties scripts have moved to other parents, such as those of a sword that was dropped.
    void CheckPlaces();

    /// Whether they were cleared, or never built.
    bool NeedRebuilding() const { return m_NeedRebuilding; }

    std::span<BoundCurve> GetBoundCurves() { return m_BoundCurves; }

    /// Sends "OnTransformChanged" through the animated parts of the hierarchy, with `extraChanges` among its bits.
    void NotifyAnimatedTransforms(int32_t extraChanges) const;

private:
    /// A transform on the way from the root to something bound.
    struct PathStep {
        Transform* transform;
        const Transform* parent;  ///< Under which it was found; null where paths begin.
        size_t previous;
        bool isInPlace = true;
    };

    /// Gives the step that ends at `transform`.
    size_t AddPath(Transform& transform);
    void ObserveComponents();
    void CollectAnimatedTransforms(Transform& transform, std::span<const Transform* const> driven);

    std::vector<BoundCurve> m_BoundCurves;
    std::vector<PathStep> m_PathSteps;    ///< Each behind the one before it on the path.
    std::vector<size_t> m_AnimatedSteps;  ///< Only the topmost, since a notice reaches all descendants.
    int32_t m_TransformChangeMask = 0;    ///< `TransformChange` bits.
    bool m_NeedRebuilding = true;
};

}  // namespace vexil
