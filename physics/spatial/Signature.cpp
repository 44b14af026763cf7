#include "physics/spatial/Signature.h"

#include <mutex>
#include <utility>

#include "physics/foundation/Report.h"
#include "physics/spatial/HandleManager.h"

namespace ph::Spatial {
namespace {

struct Registry : HandleManager<const Signature*>, PhAllocateable<> {};

std::mutex registryMutex;
/// Exists only while it has entries, so that it never holds memory of an allocator that the user has taken away.
Registry* registry = nullptr;

}  // namespace

Signature::Signature() {
    const std::scoped_lock lock(registryMutex);
    if (registry == nullptr) registry = new Registry;
    handle = registry->Add(this);
    if (!handle) {
        PhReportAssertFailure("mCurrentNbObjects<0xffff && \"Internal error - 64K objects in HandleManager!\"");
    }
}

Signature::~Signature() {
    if (!handle) return;
    const std::scoped_lock lock(registryMutex);
    registry->Remove(*handle);
    if (registry->GetObjects().empty()) delete std::exchange(registry, nullptr);
}

void Signature::ReleaseManager() {
    const std::scoped_lock lock(registryMutex);
    if (registry == nullptr) return;
    PhReportAssertFailure(
        "!\"The signature manager still contains objects! Please release everything before closing the lib.\"");
}

}  // namespace ph::Spatial
