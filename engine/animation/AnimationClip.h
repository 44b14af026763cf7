#pragma once

#include <optional>

#include "base/containers/List.h"
#include "engine/animation/AnimationEvent.h"
#include "engine/animation/curves/ClipCurves.h"
#include "engine/object/NamedObject.h"

namespace vexil {

struct CompressedAnimationCurve;

/// One recorded animation: curves for a hierarchy, and events for its scripts.
///
/// Code that changes the public fields calls `AwakeAfterLoad` afterwards, which tells the states that play the clip.
class AnimationClip final : public NamedObject {
    VEXIL_CLASS(AnimationClip, NamedObject)
    VEXIL_DECLARE_TRANSFER()

public:
    ~AnimationClip() override;

    void AwakeAfterLoad(AwakeMode mode) override;
    size_t GetRuntimeMemorySize() const override { return sizeof(*this); }

    /// From the first key or event to the last; (0, 1) if there is neither.
    TimeRange GetRange() const;

    /// The state hears of changes for as long as its node stays linked.
    void AddUserState(ListNode<AnimationState>& node) { m_UserStates.push_back(node); }

    std::vector<QuaternionCurve> m_RotationCurves;
    std::vector<Vector3Curve> m_PositionCurves;
    std::vector<Vector3Curve> m_ScaleCurves;
    std::vector<FloatCurve> m_FloatCurves;
    std::vector<AnimationEvent> m_Events;  ///< In order of time.
    WrapMode m_WrapMode = WrapMode::kDefault;
    float m_SampleRate = 60;    ///< Frames per second it was authored at; playback does not care.
    bool m_Compressed = false;  ///< Files hold the rotations as `CompressedAnimationCurve`s.

private:
    TimeRange ComputeRange() const;
    std::vector<CompressedAnimationCurve> CompressRotationCurves() const;
    void DecompressRotationCurves(std::span<const CompressedAnimationCurve> compressed);

    List<AnimationState> m_UserStates;
    mutable std::optional<TimeRange> m_Range = TimeRange();  ///< Absent: to be worked out again.
};

}  // namespace vexil
