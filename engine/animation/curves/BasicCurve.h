#pragma once

#include <span>
#include <vector>

#include "engine/animation/curves/Keyframe.h"
#include "engine/animation/curves/WrapMode.h"

namespace vexil {

/// What a curve does beyond its first or last key, as files store it. An unknown number repeats.
enum class InfinityMode : int32_t { kPingPong = 0, kRepeat = 1, kClamp = 2 };

/// Keys in order of time, joined by cubic Hermite segments. `T` is float, `Vector3f` or `Quaternionf`.
///
/// Evaluation remembers the segment it used, so sampling at advancing times costs one cubic. For the same reason two
/// threads must not evaluate one curve at once.
template <class T>
class BasicCurve {
public:
    using Key = BasicKeyframe<T>;

    std::span<const Key> GetKeys() const { return m_Curve; }
    int GetKeyCount() const { return static_cast<int>(m_Curve.size()); }
    const Key& GetKey(int index) const { return m_Curve[index]; }

    /// From the first key to the last; (+infinity, -infinity) without keys.
    TimeRange GetRange() const;

    /// Replaces the keys, in the order they come.
    void Assign(std::span<const Key> keys);

    InfinityMode GetPreInfinityMode() const { return m_PreInfinity; }
    InfinityMode GetPostInfinityMode() const { return m_PostInfinity; }
    void SetInfinityModes(InfinityMode pre, InfinityMode post);

    /// Holds the end values beyond the keys, whatever the infinity modes; zero without keys. A quaternion is
    /// interpolated component by component and not normalised.
    T EvaluateClamp(float time) const {
        if (!m_ClampCache.Covers(time)) [[unlikely]] {
            return EvaluateClampAndCache(time);
        }
        return m_ClampCache.Evaluate(time);
    }

    void InvalidateCache();

    static const char* GetTypeString() { return "AnimationCurve"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);

protected:
    /// The cubic of the segment that was evaluated last.
    struct CurveCache {
        int index = 0;  ///< The segment's left key, where the next search starts.
        float time = kInfinity;
        float timeEnd = 0;
        T coeff[4] = {};  ///< Highest power first, of the seconds since `time`.

        bool Covers(float t) const { return time <= t && t < timeEnd; }

        T Evaluate(float t) const {
            const float u = t - time;
            return ((coeff[0] * u + coeff[1]) * u + coeff[2]) * u + coeff[3];
        }
    };

    /// The keys on both sides of a time. At the last key both are that key.
    struct Segment {
        int left;
        int right;
    };

    /// Looks near the key `hint` first. `time` lies within the range.
    Segment FindSegment(int hint, float time) const;

    /// Makes `cache` the cubic of `segment`, moved `timeOffset` seconds later.
    void CalculateCacheData(CurveCache& cache, Segment segment, float timeOffset) const;

    /// Both make `cache` hold an end key's value on that side of the range, and answer the value.
    T HoldFirstKey(CurveCache& cache, float time) const;
    T HoldLastKey(CurveCache& cache) const;

    mutable CurveCache m_ClampCache;
    mutable CurveCache m_Cache;  ///< For evaluation that follows the infinity modes.
    std::vector<Key> m_Curve;
    InfinityMode m_PreInfinity = InfinityMode::kClamp;
    InfinityMode m_PostInfinity = InfinityMode::kClamp;

private:
    T EvaluateClampAndCache(float time) const;
};

using AnimationCurveVec3 = BasicCurve<Vector3f>;
using AnimationCurveQuat = BasicCurve<Quaternionf>;

}  // namespace vexil
