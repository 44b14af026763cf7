/*
 * Presents a core height field to the user. The getters read straight from the core and take no
 * lock, while the two calls that change the field are implemented elsewhere under the SDK's write
 * lock.
 */
#pragma once

#include <memory>

#include "physics/api/heightfield/PhHeightField.h"
#include "physics/api/impl/ApiMemoryTags.h"
#include "physics/api/impl/RefCountable.h"
#include "physics/mesh/heightfield/HeightField.h"

namespace ph {

class ApiPhysicsSDK;

/// It owns its core field, which must be loaded before anything else is called.
class ApiHeightField final : public PhHeightField,
                             public RefCountable,
                             public PhAllocateable<memoryTag::kApiHeightField> {
public:
    explicit ApiHeightField(const ApiPhysicsSDK& owner) : sdk(owner) {}

    HeightField& getCoreField() const { return *core; }

    void saveToDesc(PhHeightFieldDesc& desc) const override { desc = core->saveToDesc(); }
    bool loadFromDesc(const PhHeightFieldDesc& desc) override;
    bool modifySamples(const PhHeightFieldBlock& block, uint32_t sourceStride, const void* source) override;
    size_t saveCells(std::span<std::byte> buffer) const override { return core->saveCells(buffer); }
    // Hands out the pointer that the layout holds, where saveCells writes into the caller's buffer
    // instead. Step through the samples by getSampleStride.
    const void* getCells() const override { return core->getLayout().samples; }

    uint32_t getNbRows() const override { return core->getNbRows(); }
    uint32_t getNbColumns() const override { return core->getNbColumns(); }
    PhHeightFieldFormat getFormat() const override { return core->getLayout().format; }
    uint32_t getSampleStride() const override { return core->getLayout().sampleStride; }
    float getVerticalExtent() const override { return core->getLayout().verticalExtent; }
    float getThickness() const override { return core->getLayout().thickness; }
    float getEdgeThreshold() const override { return core->getLayout().convexEdgeThreshold; }
    PhFlags<PhHeightFieldFlag> getFlags() const override { return core->getLayout().flags; }
    float getHeight(float row, float column) const override { return core->sampleHeight(row, column); }
    uint32_t getReferenceCount() const override { return getUseCount(); }

private:
    // Needed for the write lock of the changing calls, so the SDK must outlive this object.
    const ApiPhysicsSDK& sdk;
    // Made with this object and not replaced by a reload, which works on the same core field. The
    // address given out by getCoreField therefore stays good for as long as this object lives.
    std::unique_ptr<HeightField> core = std::make_unique<HeightField>();
};

}  // namespace ph
