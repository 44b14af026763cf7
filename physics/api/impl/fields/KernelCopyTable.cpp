/*
 * Keeps one counted copy of each kernel, found by the kernel's address with a linear search. The
 * first acquire clones and refreshes, later ones only raise the count, and refreshAll brings the
 * copies up to date.
 */
#include "physics/api/impl/fields/KernelCopyTable.h"

#include "physics/foundation/containers/SwapRemove.h"
#include "physics/scene/Parameters.h"

namespace ph {

size_t KernelCopyTable::indexOf(const PhForceFieldKernel& kernel) const {
    return static_cast<size_t>(std::ranges::find(entries, &kernel, &Entry::kernel) - entries.begin());
}

PhForceFieldKernel& KernelCopyTable::acquire(const PhForceFieldKernel& kernel) {
    const size_t index = indexOf(kernel);
    if (index == entries.size()) {
        entries.push_back({&kernel, kernel.clone()});
        refresh(kernel, *entries.back().copy);
    }
    ++entries[index].uses;
    return *entries[index].copy;
}

// The kernel must be in the table, since the index is used unchecked.
void KernelCopyTable::release(const PhForceFieldKernel& kernel) {
    const size_t index = indexOf(kernel);
    // Removal may reorder the entries, but each copy sits behind its own pointer, so references
    // from acquire to other copies stay valid.
    if (--entries[index].uses == 0) swapRemoveAt(entries, index);
}

void KernelCopyTable::refreshAll() {
    for (const Entry& entry : entries) refresh(*entry.kernel, *entry.copy);
}

void KernelCopyTable::refresh(const PhForceFieldKernel& kernel, PhForceFieldKernel& copy) {
    kernel.update(copy);
    copy.takeSdkParameter(sdkParameters[PhParameter::kForceFieldKernelEpsilon]);
}

}  // namespace ph
