/*
 * Lets an object's dynamic flag and section change only while it is in no pool; otherwise the
 * setters report it, return false and keep the old value. Destroying an object that is still in a
 * pool is reported too, but does not take it out.
 */
#include "physics/spatial/pruning/Prunable.h"

#include "physics/foundation/Report.h"

namespace ph::Spatial {

Prunable::~Prunable() {
    if (IsInPool()) {
        PhReportAssertFailure(
            "mHandle==INVALID_PRUNING_HANDLE && \"WARNING: deleting an object still in use! "
            "Call PruningEngine::RemoveObject() before!\"");
    }
}

bool Prunable::SetDynamic(bool isDynamic) {
    if (!checkNotInPool()) return false;
    dynamic = isDynamic;
    return true;
}

bool Prunable::SetSection(PruningSection newSection) {
    if (newSection > PruningSection::kLow) {
        PhReportAssertFailure("Invalid pruning section");
        return false;
    }
    if (!checkNotInPool()) return false;
    section = newSection;
    return true;
}

bool Prunable::checkNotInPool() const {
    if (IsInPool()) PhReportAssertFailure("mHandle==INVALID_PRUNING_HANDLE");
    return !IsInPool();
}

}  // namespace ph::Spatial
