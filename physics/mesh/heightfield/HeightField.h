#pragma once

#include <optional>
#include <span>

#include "physics/geo/GeoContainer.h"
#include "physics/mesh/heightfield/HeightGrid.h"

namespace ph {

/// A grid with its own copy of the samples, which any number of shapes may share. It needs no cooking. Nothing but
/// `load` may be asked of it until a load has succeeded.
class HeightField : public HeightGrid, public PhAllocateable<PhMemoryTag{51}> {
public:
    HeightField() = default;
    HeightField(const HeightField&) = delete;
    HeightField& operator=(const HeightField&) = delete;

    /// False, with a report and the field as it was, for an invalid description or for lack of memory.
    bool load(const PhHeightFieldDesc& desc);

    /// Overwrites a block with rows that lie `sourceStride` bytes apart. False, with a report, when it leaves the grid.
    bool modifySamples(const PhHeightFieldBlock& block, uint32_t sourceStride, const void* source);

    /// The description has no samples.
    PhHeightFieldDesc saveToDesc() const;

    /// Copies as many bytes of the samples as fit, and returns their number.
    size_t saveCells(std::span<std::byte> buffer) const;

    /// The interpolated height; 0 beyond the first and last rows and columns.
    float sampleHeight(float sx, float sz) const;

    /// Holds every height. Modifying the samples only widens it.
    const HeightRange& getHeightRange() const { return heights; }

    /// The materials of the triangles as they were loaded, the lower first, if there were exactly two.
    const std::optional<std::array<uint16_t, 2>>& getMaterialPair() const { return materialPair; }

private:
    bool copySamples(const PhHeightFieldDesc& desc);
    void findMaterialPair();

    GeoContainer<std::byte> cells;
    HeightRange heights;
    std::optional<std::array<uint16_t, 2>> materialPair;
};

}  // namespace ph
