#pragma once

#include <optional>
#include <span>
#include <variant>

#include "engine/mesh/MeshGeometry.h"

namespace vexil {

/// The two strongest bones of a vertex, with weights that add up to 1.
struct TwoBoneInfluence {
    std::array<float, 2> weight;
    std::array<int32_t, 2> boneIndex;
};

/// The first of one record for each vertex: a bone index, two bones or four.
using SkinInfluences = std::variant<std::monostate, const int32_t*, const TwoBoneInfluence*, const BoneInfluence*>;

/// What is worked out from a mesh's influences on first request. Always pass the same influences, or `Clear` first.
class SkinCache {
public:
    SkinInfluences Get(std::span<const BoneInfluence> skin, int bonesPerVertex);
    uint64_t GetRequiredBoneCount(std::span<const BoneInfluence> skin);
    void Clear() { *this = {}; }

private:
    std::vector<int32_t> m_OneBone;
    std::vector<TwoBoneInfluence> m_TwoBones;
    std::optional<uint64_t> m_RequiredBoneCount;
};

}  // namespace vexil
