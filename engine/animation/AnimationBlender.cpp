/*
 * Turns the curves of the playing states into one value per bound property and writes it to the
 * hierarchy. A blend settles which states take part, works their weights out into `m_Shares` and
 * sums the sampled curves with them; additive states come last, as offsets on the resulting pose.
 * Those offsets are remembered in `m_Additions` so that they can be taken back before the next
 * blend. Curve tables and bound curves share one index, so both must change together.
 */
#include "engine/animation/AnimationBlender.h"

#include <array>

#include "engine/animation/binding/WrittenComponents.h"

namespace vexil {
namespace {

using Kind = BoundCurve::Kind;

bool IsPlayingAs(AnimationBlendMode mode, const AnimationState& state) {
    return state.IsContributing() && state.GetBlendMode() == mode;
}

// `monostate` marks a property for which the state has no curve.
bool HasCurve(const AnimationState& state, size_t index) {
    return !std::holds_alternative<std::monostate>(state.GetCurveTable()[index]);
}

// `std::get` throws unless the reference holds a curve of exactly `T`, so `HasCurve` or the masks
// are consulted first and `T` follows the bound property.
template <class T>
const BasicCurve<T>& GetCurve(const CurveReference& reference) {
    return *std::get<const BasicCurve<T>*>(reference);
}

/// A transform's rotation, position or scale.
PoseValue ReadPose(const BoundCurve& bound) {
    const Transform& transform = bound.GetTransform();
    if (bound.kind == Kind::kRotation) return transform.GetLocalRotation();
    return bound.kind == Kind::kPosition ? transform.GetLocalPosition() : transform.GetLocalScale();
}

// Adds how far the curve has moved from its first key, not its absolute value. It reads the
// transform anew, so several additive states build on each other.
void AddOffset(const BoundCurve& bound, const CurveReference& reference, float time, float weight) {
    const Transform& transform = bound.GetTransform();
    if (bound.kind == Kind::kRotation) {
        const AnimationCurveQuat& curve = GetCurve<Quaternionf>(reference);
        // The turn is relative to the first key's own frame, hence its place to the right of the
        // current rotation.
        const Quaternionf turn = Inverse(curve.GetKey(0).value) * curve.EvaluateClamp(time);
        bound.Write(transform.GetLocalRotation() * QuaternionLerp(Quaternionf::kIdentity, turn, weight));
    } else {
        const AnimationCurveVec3& curve = GetCurve<Vector3f>(reference);
        const Vector3f& value =
            bound.kind == Kind::kPosition ? transform.GetLocalPosition() : transform.GetLocalScale();
        // With 2 at the first key, 5 now and a weight of 0.5, this adds 1.5. Scale is added to as
        // well, not multiplied.
        bound.Write(value + (curve.EvaluateClamp(time) - curve.GetKey(0).value) * weight);
    }
}

}  // namespace

void AnimationBlender::Blend(const AnimationStates& states, std::span<BoundCurve> boundCurves,
                             WrittenComponents& written) {
    if (UpdateBlendList(states, boundCurves)) {
        if (!m_BlendList.empty()) BlendListed(boundCurves, written);
    } else {
        BlendAll(states, boundCurves, written);
    }
    BlendAdditive(states, boundCurves);
}

// The list holds only who plays and in what order; weights and times are read from the states at
// every blend.
bool AnimationBlender::UpdateBlendList(const AnimationStates& states, std::span<BoundCurve> boundCurves) {
    std::array<const AnimationState*, kMaxListedStates> playing;
    size_t count = 0;
    for (const auto& state : states) {
        // Reached when 32 states are listed and another follows, even an idle one. The old list
        // and its masks stay as they were.
        if (count == kMaxListedStates) return false;
        if (IsPlayingAs(AnimationBlendMode::kBlend, *state)) playing[count++] = state.get();
    }
    // The same states in the same order keep their masks. States are compared by address, so a new
    // one at an old one's address would look unchanged; hence the need to invalidate the list.
    if (std::ranges::equal(std::span(playing).first(count), m_BlendList)) return true;

    m_BlendList.assign(playing.begin(), playing.begin() + count);
    for (size_t index = 0; index < boundCurves.size(); ++index) {
        uint32_t mask = 0;
        // Bit i stands for `playing[i]`: curves in the first and third states give 0b101.
        for (size_t i = 0; i < count; ++i) mask |= uint32_t{HasCurve(*playing[i], index)} << i;
        boundCurves[index].stateMask = mask;
    }
    return true;
}

// Relies on descending layers: a change of layer closes the group, and only what it leaves over
// goes to the next one.
template <class States, class Predicate>
void AnimationBlender::ComputeBlendWeights(const States& states, Predicate contributes) {
    m_Shares.clear();
    int layer = 0;
    size_t groupStart = 0;
    float groupSum = 0;
    float remaining = 1;
    float total = 0;
    const auto closeGroup = [&] {
        // Sums above 1 are scaled down to fit, smaller ones are not scaled up here. With 0.25 in
        // layer 1 and two states at 1 in layer 0, the upper state takes 0.25 and the lower two get
        // 0.375 each.
        const float scale = remaining / std::max(groupSum, 1.0f);
        for (Share& share : std::span(m_Shares).subspan(groupStart)) total += share.weight *= scale;
        remaining = std::max(remaining * (1 - groupSum), 0.0f);
        groupStart = m_Shares.size();
        groupSum = 0;
    };

    for (size_t i = 0; i < states.size(); ++i) {
        if (!contributes(i)) continue;
        const AnimationState& state = *states[i];
        // A first state outside layer 0 closes an empty group, which leaves `remaining` at 1.
        if (state.GetLayer() != std::exchange(layer, state.GetLayer())) closeGroup();
        m_Shares.push_back({state.GetCurveTable().data(), state.GetSampleTime(), state.GetWeight()});
        groupSum += state.GetWeight();
    }
    closeGroup();

    // A lone state at 0.5 is doubled to 1. A total near zero gives zero weights instead of a huge
    // factor.
    const float normalization = total > AnimationState::kWeightThreshold ? 1 / total : 0;
    for (Share& share : m_Shares) share.weight *= normalization;
}

template <class T>
T AnimationBlender::SumShares(size_t index) const {
    T sum = kZeroValue<T>;
    for (const Share& share : m_Shares) {
        T value = GetCurve<T>(share.curves[index]).EvaluateClamp(share.sampleTime);
        if constexpr (std::is_same_v<T, Quaternionf>) {
            // q and -q are one rotation, and must not cancel.
            if (Dot(sum, value) < 0) value = -value;
        }
        sum = sum + value * share.weight;
    }
    return sum;
}

void AnimationBlender::WriteBlend(const BoundCurve& bound, size_t index, WrittenComponents& written) const {
    // Without shares no state drives the property, and it keeps its value instead of being set to
    // zero.
    if (m_Shares.empty() || !bound.isInPlace) return;
    if (bound.Takes<Quaternionf>()) return bound.Write(SumShares<Quaternionf>(index));
    if (bound.Takes<Vector3f>()) return bound.Write(SumShares<Vector3f>(index));
    bound.Write(SumShares<float>(index));
    if (bound.IsField()) written.Add(*bound.component);
}

void AnimationBlender::BlendListed(std::span<const BoundCurve> boundCurves, WrittenComponents& written) {
    for (size_t index = 0; index < boundCurves.size(); ++index) {
        const uint32_t mask = boundCurves[index].stateMask;
        // A share points to a state's whole table, not to one curve, so the same shares serve the
        // following indices until the mask changes.
        if (index == 0 || mask != boundCurves[index - 1].stateMask) {
            ComputeBlendWeights(m_BlendList, [mask](size_t i) { return (mask >> i & 1) != 0; });
        }
        WriteBlend(boundCurves[index], index, written);
    }
}

void AnimationBlender::BlendAll(const AnimationStates& states, std::span<const BoundCurve> boundCurves,
                                WrittenComponents& written) {
    for (size_t index = 0; index < boundCurves.size(); ++index) {
        ComputeBlendWeights(states, [&](size_t i) {
            return IsPlayingAs(AnimationBlendMode::kBlend, *states[i]) && HasCurve(*states[i], index);
        });
        // If all weights came out as zero, nothing remains and the property is not written.
        std::erase_if(m_Shares, [](const Share& share) { return share.weight <= AnimationState::kWeightThreshold; });
        WriteBlend(boundCurves[index], index, written);
    }
}

void AnimationBlender::BlendAdditive(const AnimationStates& states, std::span<const BoundCurve> boundCurves) {
    const auto isAdditive = [](const auto& state) { return IsPlayingAs(AnimationBlendMode::kAdditive, *state); };
    if (std::ranges::none_of(states, isAdditive)) return;

    for (size_t index = 0; index < boundCurves.size(); ++index) {
        const BoundCurve& bound = boundCurves[index];
        if (bound.Takes<float>() || !bound.isInPlace) continue;
        const PoseValue before = ReadPose(bound);
        for (const auto& state : states) {
            if (!isAdditive(state) || !HasCurve(*state, index)) continue;
            AddOffset(bound, state->GetCurveTable()[index], state->GetSampleTime(), Clamp01(state->GetWeight()));
        }
        // `after` is read back from the transform, so the later comparison is between two values
        // read the same way.
        if (const PoseValue after = ReadPose(bound); after != before) m_Additions.push_back({index, before, after});
    }
}

void AnimationBlender::TakeBackAdditions(std::span<const BoundCurve> boundCurves) {
    for (const Addition& addition : m_Additions) {
        // Additions were recorded by rising index, so the remaining ones are out of range too.
        if (addition.index >= boundCurves.size()) break;
        const BoundCurve& bound = boundCurves[addition.index];
        if (!bound.isInPlace || ReadPose(bound) != addition.after) continue;  // Something else has posed it since.
        std::visit([&bound](const auto& value) { bound.Write(value); }, addition.before);
    }
    m_Additions.clear();
}

}  // namespace vexil
