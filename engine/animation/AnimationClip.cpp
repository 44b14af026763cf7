/*
 * Loads and saves a clip, works out its time range on demand and tells the states that use it when
 * it changes or goes away. In memory the rotations are held as plain curves; the compressed form
 * exists only while a file is read or written. The range is cached until the clip awakes again, so
 * edits to curves or events show in it only after `AwakeAfterLoad`.
 */
#include "engine/animation/AnimationClip.h"

#include <algorithm>
#include <cmath>

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/animation/AnimationState.h"
#include "engine/animation/curves/CompressedAnimationCurve.h"
#include "engine/object/DefineTransfer.h"

namespace vexil {
namespace {

bool HasNegativeTimes(const QuaternionCurve& record) {
    constexpr float kEarliestTime = -0.00001f;
    return record.curve.GetRange().start < kEarliestTime;
}

// A step has an infinite slope. The dot products are sums of squares, so infinities cannot cancel
// each other out.
bool HasSteps(const QuaternionCurve& record) {
    return std::ranges::any_of(record.curve.GetKeys(), [](const KeyframeQuat& key) {
        return !std::isfinite(Dot(key.inSlope, key.inSlope) + Dot(key.outSlope, key.outSlope));
    });
}

}  // namespace

template <class TransferFunction>
void AnimationClip::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(3);
    // A step has no compressed form.
    bool isCompressed =
        m_Compressed && !(TransferFunction::kIsWriting && std::ranges::any_of(m_RotationCurves, HasSteps));
    transfer.Transfer(isCompressed, "m_Compressed", kMetaNotEditable);
    transfer.Align();
    // Set only when reading: a clip that is written uncompressed because of its steps keeps its
    // own setting in memory.
    if constexpr (TransferFunction::kIsReading) m_Compressed = isCompressed;

    // Files always hold both forms of the rotations, one of them empty.
    std::vector<QuaternionCurve> unused;
    std::vector<CompressedAnimationCurve> compressed;
    if (TransferFunction::kIsWriting && isCompressed) compressed = CompressRotationCurves();
    // For a compressed clip the empty `unused` takes the place of the real curves, which are
    // therefore neither written twice nor overwritten by the file's empty list.
    transfer.Transfer(isCompressed ? unused : m_RotationCurves, "m_RotationCurves", kMetaHidden);
    transfer.Transfer(compressed, "m_CompressedRotationCurves", kMetaHidden);
    if (TransferFunction::kIsReading && isCompressed) DecompressRotationCurves(compressed);

    transfer.Transfer(m_PositionCurves, "m_PositionCurves", kMetaHidden);
    transfer.Transfer(m_ScaleCurves, "m_ScaleCurves", kMetaHidden);
    transfer.Transfer(m_FloatCurves, "m_FloatCurves", kMetaHidden);
    transfer.Transfer(m_SampleRate, "m_SampleRate");
    transfer.Transfer(m_WrapMode, "m_WrapMode");
    transfer.Transfer(m_Events, "m_Events", kMetaHidden);
}
VEXIL_DEFINE_TRANSFER(AnimationClip)

AnimationClip::~AnimationClip() {
    // Null tells the states that there is no clip any more.
    for (AnimationState& state : m_UserStates) state.OnClipModified(nullptr);
}

void AnimationClip::AwakeAfterLoad(AwakeMode) {
    // Cleared before the states are told, so that one asking for the range at once gets the new
    // one.
    m_Range.reset();
    for (AnimationState& state : m_UserStates) state.OnClipModified(this);
}

TimeRange AnimationClip::GetRange() const {
    if (!m_Range) m_Range = ComputeRange();
    return *m_Range;
}

TimeRange AnimationClip::ComputeRange() const {
    // The reversed infinities give way to whatever is included first. A curve from 0.5 to 2 and
    // events at 0 and 1.5 make (0, 2).
    constexpr TimeRange kEmpty = {kInfinity, -kInfinity};
    TimeRange range = kEmpty;
    const auto include = [&range](TimeRange other) {
        range = {std::min(range.start, other.start), std::max(range.end, other.end)};
    };
    for (const auto& record : m_RotationCurves) include(record.curve.GetRange());
    for (const auto& record : m_PositionCurves) include(record.curve.GetRange());
    for (const auto& record : m_ScaleCurves) include(record.curve.GetRange());
    for (const auto& record : m_FloatCurves) include(record.curve.GetRange());
    // First and last suffice because events are kept in order of time.
    if (!m_Events.empty()) include({m_Events.front().time, m_Events.back().time});
    return range == kEmpty ? TimeRange{0, 1} : range;
}

std::vector<CompressedAnimationCurve> AnimationClip::CompressRotationCurves() const {
    // This only warns; the curves are compressed all the same.
    if (std::ranges::any_of(m_RotationCurves, HasNegativeTimes)) {
        LogInfo(Format("Animation Clip %s contains negative time keys. This may cause your animation to look wrong, "
                       "as negative time keys are not supported in compressed animation clips!",
                       m_Name.c_str()),
                GetInstanceID());
    }
    std::vector<CompressedAnimationCurve> compressed;
    for (const QuaternionCurve& record : m_RotationCurves) compressed.emplace_back().CompressQuaternionCurve(record);
    return compressed;
}

void AnimationClip::DecompressRotationCurves(std::span<const CompressedAnimationCurve> compressed) {
    m_RotationCurves.resize(compressed.size());
    for (size_t i = 0; i < compressed.size(); ++i) {
        // A damaged curve is logged and keeps its slot, and the others are still loaded.
        if (compressed[i].DecompressQuaternionCurve(m_RotationCurves[i])) continue;
        LogError(Format("Animation Clip %s has a damaged rotation curve for '%s'.", m_Name.c_str(),
                        compressed[i].m_Path.c_str()),
                 GetInstanceID());
    }
}

}  // namespace vexil
