/*
 * Ties each script `AnimationCurve` to a native curve, which `Init` creates and `Cleanup`
 * releases. The calls in between reach it through the record in the managed object, and those that
 * take the index of a key check it in `WithKey` first. All of them are open to script constructors
 * and other threads.
 */
#include <memory>

#include "engine/animation/curves/AnimationCurve.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/runtime/CommonClasses.h"

namespace vexil {
namespace {

using Curve = NativeRecord<AnimationCurve>;

/// The curve, which must have a key at `index`.
AnimationCurve& WithKey(Curve self, int index) {
    // With 3 keys, 0 to 2 pass and 3 raises. An empty curve has no valid index.
    AnimationCurve& curve = self.Get();
    if (index < 0 || index >= curve.GetKeyCount()) RaiseOutOfRangeException();
    return curve;
}

// Replaces all keys. They may come in any order, as the curve sorts them afterwards.
void SetKeys(Curve self, std::span<const Keyframe> keys) {
    self.Get().Assign(keys);
    self.Get().Sort();
}

void Init(Curve self, std::span<const Keyframe> keys) {
    // The curve must be in place before `SetKeys`, which fetches it from the record. A null array
    // leaves it without keys.
    self.Set(new AnimationCurve());
    SetKeys(self, keys);
}

void AddKeyCalls(InternalCalls& calls) {
    calls.Add<SetKeys>("SetKeys");
    calls.Add("GetKeys", [](Curve self) {
        return CreateManagedArrayFromBuffer(self.Get().GetKeys(), GetCommonClasses().keyframe);
    });
    calls.Add("get_length", [](Curve self) { return self.Get().GetKeyCount(); });
    calls.Add("GetKey_Internal", [](Curve self, int index) { return WithKey(self, index).GetKey(index); });
    calls.Add("AddKey", [](Curve self, float time, float value) { return self.Get().AddKeySmoothed(time, value); });
    calls.Add("INTERNAL_CALL_AddKey_Internal", [](Curve self, const Keyframe& key) { return self.Get().AddKey(key); });
    calls.Add("INTERNAL_CALL_MoveKey",
              [](Curve self, int index, const Keyframe& key) { return WithKey(self, index).MoveKey(index, key); });
    // The end of the range is exclusive: index 2 removes the keys from 2 up to 3, which is one
    // key.
    calls.Add("RemoveKey", [](Curve self, int index) { WithKey(self, index).RemoveKeys(index, index + 1); });
    calls.Add("SmoothTangents",
              [](Curve self, int index, float weight) { WithKey(self, index).SmoothTangents(index, weight); });
}

}  // namespace

void RegisterAnimationCurveBindings() {
    InternalCalls calls("AnimationCurve");
    // Must come before the calls are added, since each takes the setting as it stands at that
    // moment.
    calls.AllowInConstructors();
    calls.Add<Init>("Init");
    calls.Add("Cleanup", [](Curve self) { self.ReleaseOnMainThread(std::default_delete<AnimationCurve>()); });
    calls.Add("Evaluate", [](Curve self, float time) { return self.Get().Evaluate(time); });
    calls.Add("get_preWrapMode", [](Curve self) { return self.Get().GetPreInfinity(); });
    calls.Add("set_preWrapMode", [](Curve self, WrapMode mode) { self.Get().SetPreInfinity(mode); });
    calls.Add("get_postWrapMode", [](Curve self) { return self.Get().GetPostInfinity(); });
    calls.Add("set_postWrapMode", [](Curve self, WrapMode mode) { self.Get().SetPostInfinity(mode); });
    AddKeyCalls(calls);
}

}  // namespace vexil
