/*
 * Turns a rotation curve into three packed arrays and back. Packing writes times, values and
 * slopes independently; unpacking first checks that the arrays agree on the number of keys,
 * because later steps index times and slopes by key without looking at their sizes. The values
 * then create the keys, and times and slopes are filled in afterwards.
 */
#include "engine/animation/curves/CompressedAnimationCurve.h"

#include "engine/transfer/Transfer.h"

namespace vexil {
namespace {

constexpr float kTicksPerSecond = 100;
// A double, so a large tick count keeps its digits until the cast to float: above 2^24 a float
// cannot hold each whole number.
constexpr double kSecondsPerTick = 0.01;
constexpr int kSlopeBits = 6;
constexpr size_t kFloatsPerSlope = 4;

}  // namespace

template <class TransferFunction>
void CompressedAnimationCurve::Transfer(TransferFunction& transfer) {
    transfer.Transfer(m_Path, "m_Path");
    transfer.Transfer(m_Times, "m_Times");
    transfer.Transfer(m_Values, "m_Values");
    transfer.Transfer(m_Slopes, "m_Slopes");
    transfer.Transfer(m_PreInfinity, "m_PreInfinity");
    transfer.Transfer(m_PostInfinity, "m_PostInfinity");
}
VEXIL_INSTANTIATE_TRANSFER(CompressedAnimationCurve);

void CompressedAnimationCurve::CompressQuaternionCurve(const QuaternionCurve& source) {
    const std::span<const KeyframeQuat> keys = source.curve.GetKeys();
    std::vector<Quaternionf> values;
    for (const KeyframeQuat& key : keys) values.push_back(key.value);

    PackTimes(keys);
    m_Values.Pack(values);
    PackSlopes(keys);
    m_PreInfinity = source.curve.GetPreInfinityMode();
    m_PostInfinity = source.curve.GetPostInfinityMode();
    m_Path = source.path;
}

bool CompressedAnimationCurve::DecompressQuaternionCurve(QuaternionCurve& result) const {
    // Clears the keys and the binding hash first, so a refused record leaves only the path behind.
    result = {.path = m_Path};
    if (!IsValid()) return false;

    std::vector<KeyframeQuat> keys;
    keys.reserve(m_Values.m_NumItems);
    for (const Quaternionf& value : m_Values.Unpack()) keys.push_back({.value = value});
    UnpackTimes(keys);
    UnpackSlopes(keys);
    result.curve.Assign(keys);
    result.curve.SetInfinityModes(m_PreInfinity, m_PostInfinity);
    return true;
}

bool CompressedAnimationCurve::IsValid() const {
    const size_t keyCount = m_Values.m_NumItems;
    const size_t slopeFloats = m_Slopes.m_NumItems;
    // For 3 keys this admits 12 to 24 slope floats; fewer would let UnpackSlopes read past the
    // array.
    return m_Times.IsValid() && m_Values.IsValid() && m_Slopes.IsValid() && m_Times.m_NumItems == keyCount &&
           slopeFloats >= kFloatsPerSlope * keyCount && slopeFloats <= 2 * kFloatsPerSlope * keyCount;
}

void CompressedAnimationCurve::PackTimes(std::span<const KeyframeQuat> keys) {
    // Starts at 0, so only negative times shift the curve: keys at -0.5 and 0.25 become ticks 0
    // and 75, while a lone key at 1 stays at tick 100.
    float base = 0;
    for (const KeyframeQuat& key : keys) base = std::min(base, key.time);

    std::vector<uint32_t> distances;
    uint32_t previous = 0;
    for (const KeyframeQuat& key : keys) {
        const auto ticks = SaturatingCast<uint32_t>((key.time - base) * kTicksPerSecond);
        distances.push_back(ticks - previous);
        previous = ticks;
    }
    m_Times.PackInts(distances);
}

void CompressedAnimationCurve::UnpackTimes(std::span<KeyframeQuat> keys) const {
    const std::vector<uint32_t> distances = m_Times.UnpackInts();
    uint32_t ticks = 0;
    for (size_t i = 0; i < keys.size(); ++i) {
        ticks += distances[i];
        keys[i].time = static_cast<float>(ticks * kSecondsPerTick);
    }
}

void CompressedAnimationCurve::PackSlopes(std::span<const KeyframeQuat> keys) {
    std::vector<float> floats;
    const auto append = [&](const Quaternionf& q) { floats.insert(floats.end(), {q.x, q.y, q.z, q.w}); };
    for (const KeyframeQuat& key : keys) append(key.inSlope);
    // One key whose slopes differ makes the out-slopes of all keys stored.
    if (std::ranges::any_of(keys, [](const KeyframeQuat& key) { return key.inSlope != key.outSlope; })) {
        for (const KeyframeQuat& key : keys) append(key.outSlope);
    }
    m_Slopes.PackFloats(floats, kSlopeBits);
}

void CompressedAnimationCurve::UnpackSlopes(std::span<KeyframeQuat> keys) const {
    const std::vector<float> floats = m_Slopes.UnpackFloats();
    const auto slopeAt = [&](size_t index) {
        const float* q = &floats[index * kFloatsPerSlope];
        return Quaternionf{q[0], q[1], q[2], q[3]};
    };
    // With 3 keys, 24 floats put the out-slopes at index 3 onwards; at any other count the
    // in-slopes serve for both sides.
    const size_t firstOutSlope = floats.size() == 2 * kFloatsPerSlope * keys.size() ? keys.size() : 0;
    for (size_t i = 0; i < keys.size(); ++i) {
        keys[i].inSlope = slopeAt(i);
        keys[i].outSlope = slopeAt(firstOutSlope + i);
    }
}

}  // namespace vexil
