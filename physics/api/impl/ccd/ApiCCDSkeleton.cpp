/*
 * Wraps the core CCD skeleton for the public interface. Building and loading both check their
 * input, fill the core of a new wrapper and return null if that fails, so a caller doesn't receive
 * a half-made skeleton. Saving passes straight through to the core.
 */
#include "physics/api/impl/ccd/ApiCCDSkeleton.h"

#include "physics/api/impl/Refusals.h"

namespace ph {
namespace {

// Returns nullptr_t so that a factory can report and return null in one statement.
std::nullptr_t refuse(const char* reason) {
    reportRefusal("PhysicsSDK", "createCCDSkeleton", reason);
    return nullptr;
}

}  // namespace

std::unique_ptr<ApiCCDSkeleton> ApiCCDSkeleton::build(const TriangleMeshCookDesc& desc) {
    if (const char* fault = desc.findFault()) {
        reportInvalidDesc("PhysicsSDK", "createCCDSkeleton", "desc.isValid() is false!", fault);
        return nullptr;
    }
    // Checked after the general validity, so a broken descriptor is reported as such and not as
    // too large.
    if (desc.numVertices > SourceCCDSkeleton::kMaxVertices)
        return refuse("at the moment CCDSkeletons of more than 64 vertices are not supported!");
    auto skeleton = std::make_unique<ApiCCDSkeleton>();
    return skeleton->core->build(desc) ? std::move(skeleton) : nullptr;
}

std::unique_ptr<ApiCCDSkeleton> ApiCCDSkeleton::load(const void* memory, uint32_t size) {
    if (memory == nullptr || size == 0) return refuse("both parameters must be nonzero!");
    auto skeleton = std::make_unique<ApiCCDSkeleton>();
    if (!skeleton->core->load({static_cast<const std::byte*>(memory), size}))
        return refuse("the data is not a saved skeleton!");
    return skeleton;
}

const SourceCCDSkeleton* ApiCCDSkeleton::coreOf(const PhCCDSkeleton* skeleton) {
    // The downcast relies on the public skeleton having been made as an ApiCCDSkeleton.
    return skeleton != nullptr ? static_cast<const ApiCCDSkeleton*>(skeleton)->core.get() : nullptr;
}

uint32_t ApiCCDSkeleton::save(void* buffer, uint32_t size) const {
    // A null buffer saves nothing and gives 0.
    return buffer != nullptr ? static_cast<uint32_t>(core->save({static_cast<std::byte*>(buffer), size})) : 0;
}

uint32_t ApiCCDSkeleton::saveToDesc(TriangleMeshCookDesc& desc) const {
    desc = {core->getTriangleData()};
    return desc.numTriangles;
}

}  // namespace ph
