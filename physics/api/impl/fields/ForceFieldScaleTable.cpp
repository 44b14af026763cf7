/*
 * Hands out numbers for varieties and materials and stores a scale for each pair. Pairs without an
 * entry scale by 1, so rows grow only as far as a material that has been set.
 */
#include "physics/api/impl/fields/ForceFieldScaleTable.h"

#include <algorithm>

namespace ph {

uint16_t ForceFieldScaleTable::Numbers::acquire() {
    // Finds the lowest free slot, or the end if all are taken. Numbers start at 1: with slots
    // {true, false, true} the result is 2.
    const auto index = static_cast<size_t>(std::find(inUse.begin(), inUse.end(), false) - inUse.begin());
    // Index 65535 would give 65536, which wraps to 0, the value that means failure.
    if (index == UINT16_MAX) return 0;
    if (index == inUse.size()) inUse.emplace_back();
    inUse[index] = true;
    return static_cast<uint16_t>(index + 1);
}

bool ForceFieldScaleTable::Numbers::release(uint16_t number) {
    if (number == 0 || number > inUse.size() || !inUse[number - 1]) return false;
    inUse[number - 1] = false;
    while (!inUse.empty() && !inUse.back()) inUse.pop_back();
    return true;
}

uint16_t ForceFieldScaleTable::createVariety() {
    constexpr size_t kRowsAtOnce = 32;
    const uint16_t variety = varieties.acquire();
    // Rounds up to whole blocks: variety 1 makes 32 rows, variety 32 makes 64.
    if (variety >= rows.size()) rows.resize((variety / kRowsAtOnce + 1) * kRowsAtOnce);
    if (variety != 0) rows[variety].clear();
    return variety;
}

bool ForceFieldScaleTable::releaseVariety(uint16_t variety) {
    if (!varieties.release(variety)) return false;
    rows[variety].clear();
    return true;
}

bool ForceFieldScaleTable::releaseMaterial(uint16_t material) {
    if (!materials.release(material)) return false;
    // The number can be issued again, and its next material must start at 1.
    for (PhArray<float>& row : rows) {
        if (material < row.size()) row[material] = 1;
    }
    return true;
}

float ForceFieldScaleTable::getScale(uint16_t variety, uint16_t material) const {
    return variety < rows.size() && material < rows[variety].size() ? rows[variety][material] : 1;
}

bool ForceFieldScaleTable::setScale(uint16_t variety, uint16_t material, float scale) {
    if (variety >= rows.size()) return false;
    PhArray<float>& row = rows[variety];
    // Setting material 4 in an empty row fills 0 to 3 with 1.
    if (material >= row.size()) row.resize(material + 1u, 1);
    row[material] = scale;
    return true;
}

}  // namespace ph
