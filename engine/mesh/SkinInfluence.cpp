/*
 * Derives smaller influence records from the four-bone ones and caches them. A table is filled on
 * its first request and then returned as is, whatever influences are passed, until `Clear`. The
 * pointers handed out refer to these tables, or for four bones to the caller's own array, so
 * neither may change while a job uses them.
 */
#include "engine/mesh/SkinInfluence.h"

#include <algorithm>

namespace vexil {
namespace {

int32_t KeepOneBone(const BoneInfluence& influence) {
    // Influences are sorted strongest first, so this is the main bone. It gets full weight, since
    // no weight is stored.
    return influence.boneIndex[0];
}

TwoBoneInfluence KeepTwoBones(const BoneInfluence& influence) {
    const float sum = influence.weight[0] + influence.weight[1];
    // Weights 0.5 and 0.3 are scaled by 1.25 to 0.625 and 0.375. If both are 0 they stay 0 instead
    // of being divided by zero.
    const float scale = sum != 0 ? 1 / sum : 0;
    return {{influence.weight[0] * scale, influence.weight[1] * scale},
            {influence.boneIndex[0], influence.boneIndex[1]}};
}

template <class Record>
const Record* GetTable(std::vector<Record>& table, std::span<const BoneInfluence> skin,
                       Record (*reduce)(const BoneInfluence&)) {
    // `Get` has turned away an empty skin, so an empty table can only mean one not filled yet.
    if (table.empty()) {
        table.resize(skin.size());
        std::ranges::transform(skin, table.begin(), reduce);
    }
    return table.data();
}

}  // namespace

SkinInfluences SkinCache::Get(std::span<const BoneInfluence> skin, int bonesPerVertex) {
    if (skin.empty()) return {};
    switch (bonesPerVertex) {
        case 1: return GetTable(m_OneBone, skin, KeepOneBone);
        case 2: return GetTable(m_TwoBones, skin, KeepTwoBones);
        case 4: return skin.data();
        default: return {};
    }
}

uint64_t SkinCache::GetRequiredBoneCount(std::span<const BoneInfluence> skin) {
    if (!m_RequiredBoneCount) {
        uint64_t count = 0;
        for (const BoneInfluence& influence : skin) {
            // Bones of zero weight count too, as their matrices may still be read. A negative
            // index converts to a huge one: -1 asks for 2^32 bones, and 64 bits keep that from
            // wrapping to 0.
            for (const uint32_t index : influence.boneIndex) count = std::max(count, uint64_t{index} + 1);
        }
        m_RequiredBoneCount = count;
    }
    return *m_RequiredBoneCount;
}

}  // namespace vexil
