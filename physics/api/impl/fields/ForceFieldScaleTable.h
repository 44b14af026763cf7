#pragma once

#include "physics/foundation/Allocator.h"

namespace ph {

/// How strongly each variety of field acts on each force-field material. A scale that was never set is 1.
class ForceFieldScaleTable {
public:
    /// The lowest free numbers from 1 upward; 0 when all are taken.
    uint16_t createVariety();
    uint16_t createMaterial() { return materials.acquire(); }

    /// These forget the scales of the number. False for one that is not in use.
    bool releaseVariety(uint16_t variety);
    bool releaseMaterial(uint16_t material);

    uint16_t getHighestVariety() const { return varieties.getHighest(); }
    uint16_t getHighestMaterial() const { return materials.getHighest(); }

    float getScale(uint16_t variety, uint16_t material) const;
    /// False for a variety beyond the table, which grows by 32 rows as varieties are created.
    bool setScale(uint16_t variety, uint16_t material, float scale);

private:
    class Numbers {
    public:
        uint16_t acquire();
        bool release(uint16_t number);
        uint16_t getHighest() const { return static_cast<uint16_t>(inUse.size()); }

    private:
        PhArray<bool> inUse;  ///< By number less one. The last is always in use.
    };

    Numbers varieties;
    Numbers materials;
    PhArray<PhArray<float>> rows;  ///< By variety, then by material.
};

}  // namespace ph
