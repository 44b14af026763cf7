#pragma once

#include "engine/animation/curves/BasicCurve.h"

namespace vexil {

/// A curve of floats. Unlike the others it can be edited key by key, and can repeat beyond its ends.
///
/// Key indices must lie within the key count.
class AnimationCurve : public BasicCurve<float> {
public:
    static constexpr int kNoKey = -1;

    /// Follows the infinity modes beyond the keys; 0 without keys.
    float Evaluate(float time) const;

    /// The time within the range that has the value of `time`. The curve must have a key.
    float WrapTime(float time) const;

    /// The key that starts the segment around `time`; `kNoKey` at the ends of the range and beyond.
    int FindIndex(float time) const;

    /// Answers the new key's index, or `kNoKey` and changes nothing if its time is taken.
    int AddKey(const Keyframe& key);
    /// The same, and smooths the new key and its neighbours.
    int AddKeySmoothed(float time, float value);

    /// Replaces a key and answers its new index. A key that would land on another keeps its old time.
    int MoveKey(int index, Keyframe key);

    /// Removes the keys from `first` up to but not including `last`.
    void RemoveKeys(int first, int last);

    void Sort();

    /// Gives a key one slope, between that of the chord to its right (`weight` -1) and to its left (`weight` 1).
    void SmoothTangents(int index, float weight);

    // The infinity modes as scripts see them: whatever neither loops nor ping-pongs is `kClampForever`.
    WrapMode GetPreInfinity() const;
    WrapMode GetPostInfinity() const;
    void SetPreInfinity(WrapMode mode);
    void SetPostInfinity(WrapMode mode);

private:
    float EvaluateWithoutCache(float time) const;
    bool IsNearKey(float time) const;
};

}  // namespace vexil
