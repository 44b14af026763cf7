#pragma once

#include "engine/animation/curves/ClipCurves.h"
#include "engine/transfer/PackedBitVector.h"

namespace vexil {

/// A rotation curve as a compressed clip stores it: times in hundredths of a second, 32 bits for each rotation and 6
/// for each component of a slope. A curve that starts before time 0 comes back shifted to start at 0.
struct CompressedAnimationCurve {
    void CompressQuaternionCurve(const QuaternionCurve& source);

    /// A record whose arrays are damaged or disagree gives a curve without keys, and false.
    bool DecompressQuaternionCurve(QuaternionCurve& result) const;

    static const char* GetTypeString() { return "CompressedAnimationCurve"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);

    std::string m_Path;
    PackedIntVector m_Times;  ///< Each the distance from the key before.
    PackedQuatVector m_Values;
    PackedFloatVector m_Slopes;  ///< All in-slopes, then all out-slopes unless they are the same.
    InfinityMode m_PreInfinity = InfinityMode::kClamp;
    InfinityMode m_PostInfinity = InfinityMode::kClamp;

private:
    void PackTimes(std::span<const KeyframeQuat> keys);
    void PackSlopes(std::span<const KeyframeQuat> keys);
    void UnpackTimes(std::span<KeyframeQuat> keys) const;
    void UnpackSlopes(std::span<KeyframeQuat> keys) const;
    bool IsValid() const;
};

}  // namespace vexil
