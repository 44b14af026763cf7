/*
 * Finds the segment of keys around a time and turns it into a cubic polynomial, for floats,
 * vectors and rotations alike. A cache holds the polynomial with the span of time that it is good
 * for; beyond the keys it holds a constant instead. `m_ClampCache` serves clamped evaluation and
 * `m_Cache` the infinity modes, so neither spoils the other. Whatever changes keys or modes must
 * invalidate both.
 */
#include "engine/animation/curves/BasicCurve.h"

#include "engine/transfer/Transfer.h"

namespace vexil {
namespace {

/// Keys that are closer than this many seconds are joined as if they were this far apart.
constexpr float kShortestSegment = 0.0001f;
/// How many seconds before the asked time a held first key stays cached.
constexpr float kHoldReach = 1000;
/// How many segments are tried one by one before a binary search.
constexpr int kNearbySegments = 3;

template <class T>
void MakeConstant(T (&coeff)[4], const T& value) {
    // With only the last coefficient left, the result no longer depends on time.
    coeff[0] = coeff[1] = coeff[2] = kZeroValue<T>;
    coeff[3] = value;
}

void HandleSteps(const Keyframe& left, const Keyframe& right, float (&coeff)[4]) {
    if (left.outSlope == kInfinity || right.inSlope == kInfinity) MakeConstant(coeff, left.value);
}

/// Each axis steps by itself.
void HandleSteps(const KeyframeVec3& left, const KeyframeVec3& right, Vector3f (&coeff)[4]) {
    for (int axis = 0; axis < 3; ++axis) {
        if (left.outSlope[axis] == kInfinity || right.inSlope[axis] == kInfinity) {
            // `coeff[3]` already holds the left value, so this axis stays there until the next
            // key.
            coeff[0][axis] = coeff[1][axis] = coeff[2][axis] = 0;
        }
    }
}

/// A rotation steps as a whole.
void HandleSteps(const KeyframeQuat& left, const KeyframeQuat& right, Quaternionf (&coeff)[4]) {
    for (int axis = 0; axis < 4; ++axis) {
        // One infinite slope on any axis is enough, since holding single components would bend the
        // rotation.
        if (left.outSlope[axis] == kInfinity || right.inSlope[axis] == kInfinity) MakeConstant(coeff, left.value);
    }
}

}  // namespace

template <class T>
template <class TransferFunction>
void BasicCurve<T>::Transfer(TransferFunction& transfer) {
    transfer.SetVersion(2);
    transfer.Transfer(m_Curve, "m_Curve", kMetaHidden);
    transfer.Transfer(m_PreInfinity, "m_PreInfinity", kMetaHidden);
    transfer.Transfer(m_PostInfinity, "m_PostInfinity", kMetaHidden);
    // The caches still describe the keys from before the reading.
    if constexpr (TransferFunction::kIsReading) InvalidateCache();
}

template <class T>
TimeRange BasicCurve<T>::GetRange() const {
    // The start lies behind the end, so no time is within the range of an empty curve.
    if (m_Curve.empty()) return {kInfinity, -kInfinity};
    return {m_Curve.front().time, m_Curve.back().time};
}

template <class T>
void BasicCurve<T>::Assign(std::span<const Key> keys) {
    m_Curve.assign(keys.begin(), keys.end());
    InvalidateCache();
}

template <class T>
void BasicCurve<T>::SetInfinityModes(InfinityMode pre, InfinityMode post) {
    m_PreInfinity = pre;
    m_PostInfinity = post;
    InvalidateCache();
}

template <class T>
void BasicCurve<T>::InvalidateCache() {
    m_Cache = m_ClampCache = CurveCache();
}

template <class T>
T BasicCurve<T>::EvaluateClampAndCache(float time) const {
    if (m_Curve.empty()) return kZeroValue<T>;
    // Both ends are handled before the search, so a curve with one key does not need a segment. A
    // time on the first key does go on to the search.
    if (time >= m_Curve.back().time) return HoldLastKey(m_ClampCache);
    if (time < m_Curve.front().time) return HoldFirstKey(m_ClampCache, time);
    CalculateCacheData(m_ClampCache, FindSegment(m_ClampCache.index, time), 0);
    return m_ClampCache.Evaluate(time);
}

template <class T>
T BasicCurve<T>::HoldFirstKey(CurveCache& cache, float time) const {
    // The polynomial counts from `cache.time`, which must therefore be finite. With the first key
    // at 2, asking for -5 caches the span from -1005 to 2.
    cache.time = time - kHoldReach;
    cache.timeEnd = m_Curve.front().time;
    MakeConstant(cache.coeff, m_Curve.front().value);
    return m_Curve.front().value;
}

template <class T>
T BasicCurve<T>::HoldLastKey(CurveCache& cache) const {
    cache.time = m_Curve.back().time;
    cache.timeEnd = kInfinity;
    MakeConstant(cache.coeff, m_Curve.back().value);
    return m_Curve.back().value;
}

// Needs at least one key, and a `hint` that is a valid index. Gives the last key that is not after
// `time`, and the one behind it.
template <class T>
typename BasicCurve<T>::Segment BasicCurve<T>::FindSegment(int hint, float time) const {
    const int last = GetKeyCount() - 1;
    // At the last key both sides are the same key, so callers must cope with a segment of no
    // length.
    const auto startingAt = [last](int left) { return Segment{left, std::min(left + 1, last)}; };

    // Playback mostly moves in small steps, so the neighbours come first: from hint 4, going
    // forward tries segments 4, 5 and 6, and going back 4, 3 and 2.
    if (m_Curve[hint].time < time) {
        for (int left = hint; left < std::min(hint + kNearbySegments, last); ++left) {
            if (time < m_Curve[left + 1].time) return startingAt(left);
        }
    } else {
        for (int left = hint; left > hint - kNearbySegments && left >= 0; --left) {
            if (time >= m_Curve[left].time) return startingAt(left);
        }
    }
    // With keys at 0, 1 and 2, time 1 has reached two keys, so the segment starts at key 1. A time
    // before all keys gives the first segment.
    const auto keysReached = std::ranges::upper_bound(m_Curve, time, {}, &Key::time) - m_Curve.begin();
    return startingAt(std::max(static_cast<int>(keysReached) - 1, 0));
}

template <class T>
void BasicCurve<T>::CalculateCacheData(CurveCache& cache, Segment segment, float timeOffset) const {
    const Key& left = m_Curve[segment.left];
    const Key& right = m_Curve[segment.right];
    cache.index = segment.left;
    // `timeOffset` moves the span to the repetition that was asked for; the shape below uses only
    // differences of time and is not affected.
    cache.time = left.time + timeOffset;
    cache.timeEnd = right.time + timeOffset;

    // Keeps the divisions below finite for keys at one time.
    const float dx = std::max(right.time - left.time, kShortestSegment);
    const float inverseSquare = 1 / (dx * dx);
    const T rise = right.value - left.value;
    const T m1 = left.outSlope * dx;
    const T m2 = right.inSlope * dx;
    // The Hermite form, rewritten in seconds since the left key. From value 0 to 4 in 2 seconds
    // with both slopes 2, `m1`, `m2` and `rise` are 4, so the first two coefficients vanish and a
    // line of slope 2 remains.
    cache.coeff[0] = (m1 + m2 - rise - rise) * inverseSquare / dx;
    cache.coeff[1] = (rise + rise + rise - m1 - m1 - m2) * inverseSquare;
    cache.coeff[2] = left.outSlope;
    cache.coeff[3] = left.value;
    // Must come last: infinite slopes have spoilt the coefficients above, and this overwrites
    // them.
    HandleSteps(left, right, cache.coeff);
}

// The templates are defined in this source file, so a further value type needs a line both here
// and among the transfers below.
template class BasicCurve<float>;
template class BasicCurve<Vector3f>;
template class BasicCurve<Quaternionf>;
VEXIL_INSTANTIATE_TRANSFER(BasicCurve<float>);
VEXIL_INSTANTIATE_TRANSFER(BasicCurve<Vector3f>);
VEXIL_INSTANTIATE_TRANSFER(BasicCurve<Quaternionf>);

}  // namespace vexil
