#pragma once

#include <cstddef>
#include <span>

#include "physics/mesh/heightfield/HeightFieldDesc.h"

namespace ph {

/// A grid of heights that any number of shapes may share. The SDK creates and releases it.
///
/// A change reaches all of its shapes, and so is refused while another thread steps a scene. It wakes the bodies that
/// rest there. They sink into ground that rises by more than a metre a second, unless its user lifts them by as much.
class PhHeightField {
public:
    /// The description gets no samples; see `saveCells`.
    virtual void saveToDesc(PhHeightFieldDesc& desc) const = 0;
    /// Replaces the whole grid. False, with the field as it was, for an invalid description.
    virtual bool loadFromDesc(const PhHeightFieldDesc& desc) = 0;

    /// Overwrites a block with rows that lie `sourceStride` bytes apart. False when the block leaves the grid.
    /// A field that was loaded with one material besides its holes keeps that material for all contacts.
    virtual bool modifySamples(const PhHeightFieldBlock& block, uint32_t sourceStride, const void* source) = 0;

    /// Copies as many bytes of the samples as fit, and returns their number.
    virtual size_t saveCells(std::span<std::byte> buffer) const = 0;
    /// Valid until the next `loadFromDesc`.
    virtual const void* getCells() const = 0;

    virtual uint32_t getNbRows() const = 0;
    virtual uint32_t getNbColumns() const = 0;
    virtual PhHeightFieldFormat getFormat() const = 0;
    virtual uint32_t getSampleStride() const = 0;
    virtual float getVerticalExtent() const = 0;
    virtual float getThickness() const = 0;
    virtual float getEdgeThreshold() const = 0;
    virtual PhFlags<PhHeightFieldFlag> getFlags() const = 0;

    /// Interpolated, in the units of the samples; 0 beyond the grid.
    virtual float getHeight(float row, float column) const = 0;

    /// The number of shapes that use it.
    virtual uint32_t getReferenceCount() const = 0;

protected:
    virtual ~PhHeightField() = default;
};

}  // namespace ph
