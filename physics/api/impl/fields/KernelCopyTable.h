#pragma once

#include "physics/api/fields/PhForceFieldKernel.h"
#include "physics/foundation/Allocator.h"

namespace ph {

/// One copy of each kernel that the fields of a scene use. The step evaluates the copies, and so is not disturbed by
/// what the user does to the kernels meanwhile.
class KernelCopyTable {
public:
    /// The copy lives until every `acquire` has had its `release`.
    PhForceFieldKernel& acquire(const PhForceFieldKernel& kernel);
    void release(const PhForceFieldKernel& kernel);
    bool contains(const PhForceFieldKernel& kernel) const { return indexOf(kernel) != entries.size(); }

    void refreshAll();
    static void refresh(const PhForceFieldKernel& kernel, PhForceFieldKernel& copy);

private:
    struct Entry {
        const PhForceFieldKernel* kernel;
        std::unique_ptr<PhForceFieldKernel> copy;
        uint32_t uses = 0;
    };

    size_t indexOf(const PhForceFieldKernel& kernel) const;

    PhArray<Entry> entries;
};

}  // namespace ph
