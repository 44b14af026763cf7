/*
 * Declares the public skeleton object as a counted wrapper around a core skeleton that it owns.
 * The two static factories hand over sole ownership, and coreOf leads from the public interface
 * back to the core.
 */
#pragma once

#include <memory>

#include "physics/api/ccd/PhCCDSkeleton.h"
#include "physics/api/impl/ApiMemoryTags.h"
#include "physics/api/impl/RefCountable.h"
#include "physics/collision/ccd/SourceCCDSkeleton.h"

namespace ph {

class ApiCCDSkeleton final : public PhCCDSkeleton,
                             public RefCountable,
                             public PhAllocateable<memoryTag::kApiCCDSkeleton> {
public:
    // Null for what makes no skeleton.
    static std::unique_ptr<ApiCCDSkeleton> build(const TriangleMeshCookDesc& desc);
    // Null for a null pointer, a zero size or data that the core cannot read.
    static std::unique_ptr<ApiCCDSkeleton> load(const void* memory, uint32_t size);

    /// Null for null.
    static const SourceCCDSkeleton* coreOf(const PhCCDSkeleton* skeleton);

    uint32_t save(void* buffer, uint32_t size) const override;
    uint32_t getDataSize() const override { return static_cast<uint32_t>(core->getDataSize()); }
    uint32_t saveToDesc(TriangleMeshCookDesc& desc) const override;
    uint32_t getReferenceCount() const override { return getUseCount(); }

private:
    // Made with the wrapper, so the methods use it without a null check.
    std::unique_ptr<SourceCCDSkeleton> core = std::make_unique<SourceCCDSkeleton>();
};

}  // namespace ph
