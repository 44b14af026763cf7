/*
 * Holds the library's global state, a stack of nested openings with one foundation and one set of
 * parameters, and runs the cooking functions on it. Opening or closing first releases the
 * foundation of the level in effect, then acquires one for the level that replaces it, if there is
 * one. The functions that cook or scale create a builder from the current parameters for a single
 * call, and save to the stream only after the builder has accepted its input. Nothing here locks
 * that state.
 */
#include "physics/cooking/Cooking.h"

#include <cstring>
#include <utility>

#include "physics/cooking/convex/ConvexMeshBuilder.h"
#include "physics/cooking/triangle/TriangleMeshBuilder.h"
#include "physics/foundation/FoundationSDK.h"
#include "physics/geo/BlockArray.h"

namespace ph {
namespace {

constexpr size_t kMaxDepth = 31;
constexpr PhMemoryTag kPMapTag{283};

/// The arguments of one `PhInitCooking`, or of the calls around it.
struct Level {
    PhUserAllocator* allocator = nullptr;
    PhUserOutputStream* stream = nullptr;
};

// Each entry is stored with its inherited allocator and stream already filled in, so reopening a
// level needs no look at the ones below it.
std::array<Level, kMaxDepth> levels;
size_t depth = 0;
PhFoundationSDK* foundation = nullptr;  ///< Held while the library is open.
CookingParameters currentParameters;

// While a stream of this library's user is in use.
PhUserOutputStream* ownStream = nullptr;
PhUserOutputStream* formerStream = nullptr;

bool AcquireCookingFoundation(const Level& level) {
    foundation = FoundationSDKCreate(kPhSdkVersion, nullptr, level.allocator);
    // The parameters are reset even if the foundation could not be created.
    currentParameters = {};
    if (foundation == nullptr) return false;
    // This must be read before the new stream is set, or there would be nothing to go back to.
    formerStream = foundation->getErrorStream();
    ownStream = level.stream;
    if (ownStream != nullptr) foundation->setErrorStream(ownStream);
    return true;
}

void ReleaseCookingFoundation() {
    if (foundation == nullptr) return;
    // Unless someone has chosen another meanwhile.
    if (ownStream != nullptr && foundation->getErrorStream() == ownStream) foundation->setErrorStream(formerStream);
    // The global is cleared before `release` runs, so a second call returns at once.
    std::exchange(foundation, nullptr)->release();
}

bool isOpen(const char* operation) {
    if (foundation != nullptr) return true;
    PhFoundationReport(PhErrorCode::kInvalidOperation, "%s: PhInitCooking must be called first!", operation);
    return false;
}

/// Runs `cook` on a new builder. Running out of memory is one more way for it to fail.
template <typename Builder, typename Cook>
bool withBuilder(Cook cook) {
    // Creating the builder is inside the block too, so a failure to allocate the builder itself
    // becomes a report and `false`.
    try {
        return cook(*std::make_unique<Builder>(currentParameters));
    } catch (const std::bad_alloc&) {
        PhFoundationReport(PhErrorCode::kOutOfMemory, "Cooking: there is not enough memory!");
        return false;
    }
}

}  // namespace

bool PhInitCooking(PhUserAllocator* allocator, PhUserOutputStream* stream) {
    // This comes first so that the previous level puts back the stream it found. Otherwise the new
    // level would remember that level's stream as the former one.
    ReleaseCookingFoundation();
    const Level enclosing = depth > 0 ? levels[depth - 1] : Level();
    const Level level{allocator != nullptr ? allocator : enclosing.allocator,
                      stream != nullptr ? stream : enclosing.stream};
    if (depth < kMaxDepth) {
        // The level is recorded before the foundation is acquired, so even a call that returns
        // false has to be undone by `PhCloseCooking`.
        levels[depth++] = level;
    } else if (level.stream != nullptr) {
        // The foundation is already released here, so the report goes straight to the stream.
        level.stream->reportError(
            PhErrorCode::kInternalError,
            "PhInitCooking() state stack overflow, you should call PhCloseCooking() once for each "
            "initialization. Please see the API documentation.",
            __FILE__, __LINE__);
    }
    return AcquireCookingFoundation(level);
}

void PhCloseCooking() {
    ReleaseCookingFoundation();
    // From two levels, `depth` drops to 1 and `levels[0]` is opened again; from one level it drops
    // to 0 and the library stays closed. With no level left, a further call changes nothing.
    if (depth > 0 && --depth > 0) AcquireCookingFoundation(levels[depth - 1]);
}

bool SetCookingParameters(const CookingParameters& parameters) {
    currentParameters = parameters;
    return true;
}

const CookingParameters& GetCookingParameters() {
    return currentParameters;
}

bool TargetPlatformDiffers() {
    return currentParameters.getByteOrder() != std::endian::native;
}

bool CookTriangleMeshToStream(const TriangleMeshCookDesc& desc, PhStream& stream) {
    if (!isOpen("CookTriangleMeshToStream")) return false;
    return withBuilder<TriangleMeshBuilder>([&](TriangleMeshBuilder& builder) {
        if (!builder.loadFromDesc(desc)) return false;
        builder.save(stream);
        return true;
    });
}

bool CookConvexMeshToStream(const ConvexMeshCookDesc& desc, PhStream& stream) {
    if (!isOpen("CookConvexMeshToStream")) return false;
    return withBuilder<ConvexMeshBuilder>([&](ConvexMeshBuilder& builder) {
        if (!builder.loadFromDesc(desc)) return false;
        builder.save(stream, desc.flags.has(PhConvexFlag::kFullPrecisionNormals));
        return true;
    });
}

bool ScaleCookedConvexMesh(PhStream& source, float factor, PhStream& destination) {
    // Writing the test as `!(factor > 0)` also rejects a NaN, for which every comparison is false.
    if (!(factor > 0) || !std::isfinite(factor)) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "ScaleCookedConvexMesh: the factor must be positive!");
        return false;
    }
    return withBuilder<ConvexMeshBuilder>([&](ConvexMeshBuilder& builder) {
        if (!builder.load(source) || !builder.scale(factor)) return false;
        builder.save(destination, false);
        return true;
    });
}

bool PhCreatePMap(PhPMap& pmap, const TriangleMesh& mesh, uint32_t density, PhUserOutputStream* output) {
    const std::unique_ptr<PenetrationMap> map = PenetrationMap::Create(mesh, density, output);
    if (!map) return false;
    const GeoBlockArray saved = map->save();
    const size_t size = saved.GetBytes().size();
    void* data = userAllocator().allocate(size, kPMapTag);
    if (data == nullptr) return false;
    // `pmap` is written only here, so a failure above leaves it as it was. `memcpy` returns
    // `data`, which becomes the pointer of the map.
    pmap = {static_cast<uint32_t>(size), std::memcpy(data, saved.GetBytes().data(), size)};
    return true;
}

bool PhReleasePMap(PhPMap& pmap) {
    if (pmap.data != nullptr) userAllocator().free(pmap.data);
    // Clearing the pointer makes a second release of the same map harmless.
    pmap = {};
    return true;
}

}  // namespace ph
