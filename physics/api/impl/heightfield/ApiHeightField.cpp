/*
 * Loads a height field or edits its samples under the SDK's write lock. The shapes are refreshed
 * only once the core field has accepted the change, so a refused call leaves them alone.
 */
#include "physics/api/impl/heightfield/ApiHeightField.h"

#include "physics/api/impl/ApiPhysicsSDK.h"
#include "physics/api/impl/SDKWriteLockGuard.h"

namespace ph {

bool ApiHeightField::loadFromDesc(const PhHeightFieldDesc& desc) {
    const SDKWriteLockGuard guard(sdk, "loadFromDesc");
    if (!guard || !core->load(desc)) return false;
    refreshShapes();
    return true;
}

bool ApiHeightField::modifySamples(const PhHeightFieldBlock& block, uint32_t sourceStride, const void* source) {
    const SDKWriteLockGuard guard(sdk, "modifySamples");
    if (!guard || !core->modifySamples(block, sourceStride, source)) return false;
    refreshShapes();
    return true;
}

}  // namespace ph
