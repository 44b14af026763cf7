#pragma once

#include "engine/animation/AnimationState.h"
#include "engine/animation/binding/BoundCurve.h"

namespace vexil {

class WrittenComponents;

using PoseValue = std::variant<Vector3f, Quaternionf>;

/// Mixes the curves of the playing states and writes the results to their properties.
///
/// Each property is blended by itself, among the states that have a curve for it. The highest layer takes the weight
/// that its states ask for, lower layers share what is left, and the result is scaled to a total of 1.
class AnimationBlender {
public:
    /// `states` are sorted by descending layer and have their curve tables for `boundCurves`.
    void Blend(const AnimationStates& states, std::span<BoundCurve> boundCurves, WrittenComponents& written);

    /// Before each blend and before the bound curves change: what additive states add must not add up where no other
    /// state sets the pose.
    void TakeBackAdditions(std::span<const BoundCurve> boundCurves);

    /// Must follow any change of the bound curves or of the set of states.
    void InvalidateBlendList() { m_BlendList.clear(); }

private:
    /// As many states as `BoundCurve::stateMask` has bits.
    static constexpr size_t kMaxListedStates = 32;

    /// What one state gives to a property.
    struct Share {
        const CurveReference* curves;  ///< The state's table.
        float sampleTime;
        float weight;
    };

    /// What additive states have made of a property.
    struct Addition {
        size_t index;
        PoseValue before;
        PoseValue after;
    };

    /// False if too many states play to be listed.
    bool UpdateBlendList(const AnimationStates& states, std::span<BoundCurve> boundCurves);

    /// The usual way: neighbouring properties that the same states drive get their weights worked out once.
    void BlendListed(std::span<const BoundCurve> boundCurves, WrittenComponents& written);
    void BlendAll(const AnimationStates& states, std::span<const BoundCurve> boundCurves, WrittenComponents& written);
    void BlendAdditive(const AnimationStates& states, std::span<const BoundCurve> boundCurves);

    /// Fills `m_Shares` from the states at the positions that `contributes`.
    template <class States, class Predicate>
    void ComputeBlendWeights(const States& states, Predicate contributes);

    /// Writes the blend of `m_Shares` to the property with that binding index.
    void WriteBlend(const BoundCurve& bound, size_t index, WrittenComponents& written) const;
    template <class T>
    T SumShares(size_t index) const;

    std::vector<const AnimationState*> m_BlendList;  ///< The states for which the masks were built.
    std::vector<Share> m_Shares;                     ///< Kept only for its capacity.
    std::vector<Addition> m_Additions;
};

}  // namespace vexil
