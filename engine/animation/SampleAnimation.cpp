/*
 * Evaluates the driving curves of a clip at one wrapped time, writes the values straight into the
 * properties that they bind to, and then wakes the components written.
 */
#include "engine/animation/SampleAnimation.h"

#include "engine/animation/binding/AnimationBindingCache.h"
#include "engine/animation/binding/WrittenComponents.h"

namespace vexil {

void SampleAnimation(GameObject& gameObject, const AnimationClip& clip, float time, WrapMode wrapMode) {
    Transform* root = gameObject.FindComponent<Transform>();
    if (!root) return;
    const float sampleTime = WrapAnimationTime(time, clip.GetRange(), wrapMode);

    WrittenComponents written;
    ForEachCurve(clip, [&]<class T>(const BindingKey& key, const BasicCurve<T>& curve) {
        if (!IsDriving(curve)) return;
        const std::optional<BoundCurve> bound = AnimationBindingCache::Get().BindCurve(key, *root);
        if (!bound || !bound->Takes<T>()) return;
        bound->Write(curve.EvaluateClamp(sampleTime));
        if (bound->kind != BoundCurve::Kind::kMaterial) written.Add(*bound->component);
    });
    // Left until after the last curve, so that a component wakes with all its values in place.
    written.AwakenAll();
}

}  // namespace vexil
