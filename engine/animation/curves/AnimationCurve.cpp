/*
 * Evaluates float curves within and beyond their keys, and edits those keys. `Evaluate` keeps the
 * polynomial of the last segment in `m_Cache`, so nearby queries skip both search and wrapping.
 * The edits therefore drop the cache, whose index also serves as the starting point for the next
 * search. The search and `AddKey` expect keys in order of time; after keys were assigned in
 * another order, `Sort` must come first.
 */
#include "engine/animation/curves/AnimationCurve.h"

namespace vexil {
namespace {

/// Keys that are closer than this many seconds count as being at one time.
constexpr float kTimeTolerance = 0.00001f;

InfinityMode ScriptWrapModeToInfinity(WrapMode mode) {
    switch (mode) {
        case WrapMode::kLoop: return InfinityMode::kRepeat;
        case WrapMode::kPingPong: return InfinityMode::kPingPong;
        default: return InfinityMode::kClamp;
    }
}

// Not a full inverse of the function above: any mode that was stored as a clamp reads back as
// `kClampForever`.
WrapMode InfinityToScriptWrapMode(InfinityMode mode) {
    switch (mode) {
        case InfinityMode::kRepeat: return WrapMode::kLoop;
        case InfinityMode::kPingPong: return WrapMode::kPingPong;
        default: return WrapMode::kClampForever;
    }
}

/// From `p0` at s = 0 to `p1` at s = 1, with the slopes `m0` and `m1`.
float HermiteInterpolate(float s, float p0, float m0, float m1, float p1) {
    // The slopes are per unit of s, so callers multiply them by the segment's length. At s = 0.5
    // the result is (p0 + p1) / 2 + (m0 - m1) / 8.
    const float s2 = s * s;
    const float s3 = s2 * s;
    return (s3 - 2 * s2 + s) * m0 + (2 * s3 - 3 * s2 + 1) * p0 + (s3 - s2) * m1 + (3 * s2 - 2 * s3) * p1;
}

float SafeDivide(float a, float b) {
    // Keys at practically one time give a slope of 0 instead of a huge one.
    return std::abs(b) > kTimeTolerance ? a / b : 0;
}

}  // namespace

float AnimationCurve::Evaluate(float time) const {
    if (m_Cache.Covers(time)) return m_Cache.Evaluate(time);
    if (m_Curve.size() < 2) return m_Curve.empty() ? 0 : m_Curve.front().value;

    const TimeRange range = GetRange();
    float wrapped = time;
    // The end itself counts as after, so a repeating curve is back at its first key there. With
    // keys at 0 and 2, time 5 wraps to 1, and the segment is cached for 4 to 6.
    if (const bool isAfter = time >= range.end; isAfter || time < range.start) {
        const InfinityMode mode = isAfter ? m_PostInfinity : m_PreInfinity;
        if (mode == InfinityMode::kClamp) return isAfter ? HoldLastKey(m_Cache) : HoldFirstKey(m_Cache, time);
        // Ping-pong runs every other repetition backwards, which a cached segment shifted in time
        // cannot express.
        if (mode != InfinityMode::kRepeat) return EvaluateWithoutCache(time);
        wrapped = range.start + Repeat(time - range.start, range.GetLength());
    }
    // The segment is cached where it lies in this repetition, so that the next query need not wrap.
    CalculateCacheData(m_Cache, FindSegment(m_Cache.index, wrapped), time - wrapped);
    return m_Cache.Evaluate(time);
}

float AnimationCurve::EvaluateWithoutCache(float time) const {
    const float wrapped = WrapTime(time);
    const Segment segment = FindSegment(m_Cache.index, wrapped);
    const Keyframe& left = m_Curve[segment.left];
    const Keyframe& right = m_Curve[segment.right];
    const float dx = right.time - left.time;
    // A step holds the left value. The test for `dx == 0` also covers the end of the range, where
    // `FindSegment` gives the last key as both sides.
    if (dx == 0 || left.outSlope == kInfinity || right.inSlope == kInfinity) return left.value;
    return HermiteInterpolate((wrapped - left.time) / dx, left.value, dx * left.outSlope, dx * right.inSlope,
                              right.value);
}

float AnimationCurve::WrapTime(float time) const {
    const TimeRange range = GetRange();
    const bool isBefore = time < range.start;
    // Unlike in `Evaluate`, the end of the range is left as it is. With keys at 0 and 2, ping-pong
    // turns time 3 into 1.
    if (!isBefore && time <= range.end) return time;
    switch (isBefore ? m_PreInfinity : m_PostInfinity) {
        case InfinityMode::kClamp: return isBefore ? range.start : range.end;
        case InfinityMode::kPingPong: return range.start + PingPong(time - range.start, range.GetLength());
        default: return range.start + Repeat(time - range.start, range.GetLength());
    }
}

int AnimationCurve::FindIndex(float time) const {
    const TimeRange range = GetRange();
    // Written as a negation so that a time that is not a number gives `kNoKey` too. Curves with
    // fewer than two keys also stop here.
    if (!(time > range.start && time < range.end)) return kNoKey;
    const auto keysBefore = std::ranges::lower_bound(m_Curve, time, {}, &Keyframe::time) - m_Curve.begin();
    // A time on an inner key belongs to the segment before it: with keys at 0, 1 and 2, time 1
    // gives 0 and time 1.5 gives 1.
    return std::clamp(static_cast<int>(keysBefore) - 1, 0, GetKeyCount() - 2);
}

int AnimationCurve::AddKey(const Keyframe& key) {
    InvalidateCache();
    const auto place = std::ranges::lower_bound(m_Curve, key.time, {}, &Keyframe::time);
    if (place != m_Curve.end() && place->time == key.time) return kNoKey;
    // The index is taken first, because inserting invalidates the iterator.
    const auto index = static_cast<int>(place - m_Curve.begin());
    m_Curve.insert(place, key);
    return index;
}

int AnimationCurve::AddKeySmoothed(float time, float value) {
    const int index = AddKey({time, value});
    if (index == kNoKey) return kNoKey;
    // The neighbours' slopes depend on the new key as well; the bounds leave out those that do not
    // exist at either end.
    for (int i = std::max(index - 1, 0); i < std::min(index + 2, GetKeyCount()); ++i) SmoothTangents(i, 0);
    return index;
}

bool AnimationCurve::IsNearKey(float time) const {
    return std::ranges::any_of(
        m_Curve, [time](const Keyframe& key) { return CompareApproximately(key.time, time, kTimeTolerance); });
}

int AnimationCurve::MoveKey(int index, Keyframe key) {
    const float oldTime = m_Curve[index].time;
    // Removed before the check, or the key would be found near itself. With keys at 0, 1 and 2,
    // moving the middle one to 2 leaves it at 1.
    RemoveKeys(index, index + 1);
    if (IsNearKey(key.time)) key.time = oldTime;
    return AddKey(key);
}

void AnimationCurve::RemoveKeys(int first, int last) {
    m_Curve.erase(m_Curve.begin() + first, m_Curve.begin() + last);
    InvalidateCache();
}

void AnimationCurve::Sort() {
    // Times come from scripts, and a stable sort stays in bounds even if one is not a number.
    std::ranges::stable_sort(m_Curve, {}, &Keyframe::time);
    InvalidateCache();
}

void AnimationCurve::SmoothTangents(int index, float weight) {
    const int last = GetKeyCount() - 1;
    if (last < 1) return;
    const auto rise = [this](int left) { return m_Curve[left + 1].value - m_Curve[left].value; };
    const auto run = [this](int left) { return m_Curve[left + 1].time - m_Curve[left].time; };

    float slope;
    if (index == 0 || index == last) {
        // An end key has one chord only: the first takes the one to its right, the last the one to
        // its left.
        const int chord = std::min(index, last - 1);
        slope = rise(chord) / run(chord);
    } else {
        // The two weights add up to 1. With chords of slope 2 on the left and 4 on the right,
        // `weight` 0 gives 3 and `weight` 1 gives 2.
        slope = SafeDivide(rise(index - 1), run(index - 1)) * ((weight + 1) * 0.5f) +
                SafeDivide(rise(index), run(index)) * ((1 - weight) * 0.5f);
    }
    m_Curve[index].inSlope = m_Curve[index].outSlope = slope;
    InvalidateCache();
}

WrapMode AnimationCurve::GetPreInfinity() const {
    return InfinityToScriptWrapMode(m_PreInfinity);
}

WrapMode AnimationCurve::GetPostInfinity() const {
    return InfinityToScriptWrapMode(m_PostInfinity);
}

void AnimationCurve::SetPreInfinity(WrapMode mode) {
    // Goes through the common setter, which keeps the other mode and drops cached values that
    // followed the old one.
    SetInfinityModes(ScriptWrapModeToInfinity(mode), m_PostInfinity);
}

void AnimationCurve::SetPostInfinity(WrapMode mode) {
    SetInfinityModes(m_PreInfinity, ScriptWrapModeToInfinity(mode));
}

}  // namespace vexil
