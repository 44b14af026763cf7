/*
 * Implements the one SDK object of the process, which starts the low-level layer and then creates,
 * lists and releases scenes, meshes, height fields and skeletons. Changes to scenes and parameters
 * take an `SDKWriteLockGuard` and stop if it is refused, while the shared resources pass a loader
 * to their `ResourceList`. `acquire` and `release` count references, and the last release destroys
 * the object before it lets go of the foundation.
 */
#include "physics/api/impl/ApiPhysicsSDK.h"

#include "physics/api/actors/PhActor.h"
#include "physics/api/impl/SDKWriteLockGuard.h"
#include "physics/api/impl/ccd/ApiCCDSkeleton.h"
#include "physics/api/impl/heightfield/ApiHeightField.h"
#include "physics/api/impl/meshes/ApiMeshes.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/api/impl/shapes/ApiShape.h"
#include "physics/dynamics/DynContext.h"
#include "physics/scene/compartments/MirrorManager.h"

namespace ph {
namespace {

ApiPhysicsSDK* instance = nullptr;
// Not reset when an SDK goes, so that a later one gets a serial number no thread has seen.
uint64_t instancesMade = 0;

DynHooks makeLowLevelHooks() {
    DynHooks hooks;
    hooks.memory.allocate = [](size_t size, const char* file, int line) {
        return userAllocator().allocateDebug(size, file, line, "LowLevel", memoryTag::kLowLevel);
    };
    hooks.memory.free = [](void* memory, const char*, int) {
        // Null is dropped here and does not reach the user's allocator.
        if (memory) userAllocator().free(memory);
    };
    // The text goes in as an argument of "%s", so a percent sign in it is not read as a format.
    // The layer's own code is dropped, and its messages count as internal errors.
    hooks.report = [](int, const char* text) { PhFoundationReport(PhErrorCode::kInternalError, "%s", text); };
    return hooks;
}

// Makes an empty mesh and fills its core from the stream. If that fails, the `unique_ptr` destroys
// the mesh on return, and the caller gets null after the report.
template <class Mesh>
std::unique_ptr<Mesh> loadMesh(const ApiPhysicsSDK& sdk, PhStream& stream, Operation operation) {
    auto mesh = std::make_unique<Mesh>(sdk);
    if (mesh->getCoreMesh().load(stream)) return mesh;
    reportRefusal("PhysicsSDK", operation, "the stream holds no cooked mesh of this kind!");
    return nullptr;
}

}  // namespace

ApiPhysicsSDK::LowLevelLayer::LowLevelLayer() {
    DynInit(makeLowLevelHooks());
}

// Members are destroyed in reverse order of declaration, so this runs after the scenes, the
// resources and the core are gone.
ApiPhysicsSDK::LowLevelLayer::~LowLevelLayer() {
    DynShutdown();
}

ApiPhysicsSDK& ApiPhysicsSDK::acquire(PhUserAllocator* allocator, PhUserOutputStream* outputStream) {
    if (instance) {
        // Here both arguments are ignored: the allocator and output stream of the first call stay
        // in use. A new SDK needs no such step, as its count starts at 1.
        instance->addReference();
    } else {
        // The foundation comes first: it installs the allocator that the SDK itself is taken from.
        PhFoundationSDK& foundation = *FoundationSDKCreate(kPhSdkVersion, outputStream, allocator);
        instance = new ApiPhysicsSDK(foundation);
    }
    return *instance;
}

ApiPhysicsSDK::ApiPhysicsSDK(PhFoundationSDK& foundation)
    : foundation(foundation),
      serialNumber(++instancesMade),
      triangleMeshes(*this),
      convexMeshes(*this),
      heightFields(*this),
      skeletons(*this) {}

// Defined here, where `ApiScene` is a complete type, which the `unique_ptr`s to the scenes need in
// order to delete them.
ApiPhysicsSDK::~ApiPhysicsSDK() = default;

uint32_t& ApiPhysicsSDK::getThreadSeed() const {
    constexpr uint32_t kFirstSeed = 42;
    thread_local uint64_t seededBy = 0;
    thread_local uint32_t seed = 0;
    // Serial numbers start at 1, so the initial 0 matches no SDK. On a thread's first call under
    // SDK 1, 0 is swapped for 1 and the seed becomes 42; later calls find 1 and keep the state.
    // Under SDK 2 the 1 differs, and the seed is 42 again.
    if (std::exchange(seededBy, serialNumber) != serialNumber) seed = kFirstSeed;
    return seed;
}

void ApiPhysicsSDK::release() {
    // Only the last reference asks the scenes. If one refuses, the count stays at 1 and the SDK
    // remains whole, so `release` can be called again.
    if (references == 1 && std::ranges::any_of(scenes.all(), &ApiScene::refusesRelease)) return;
    if (--references != 0) return;
    // Copied to a local because the member cannot be read after `delete this`. The foundation must
    // go last, since the SDK's own memory came from the allocator it installed.
    PhFoundationSDK& lastToGo = foundation;
    instance = nullptr;
    delete this;
    lastToGo.release();
}

PhPhysicsSDK& ApiPhysicsSDK::addReference() {
    ++references;
    return *this;
}

uint32_t ApiPhysicsSDK::getReferenceCount() const {
    return references;
}

bool ApiPhysicsSDK::setParameter(PhParameter parameter, float value) {
    const SDKWriteLockGuard guard(*this, "setParameter");
    return guard && core->setParameter(parameter, value);
}

float ApiPhysicsSDK::getParameter(PhParameter parameter) const {
    return core->getParameter(parameter);
}

PhScene* ApiPhysicsSDK::createScene(const SceneDescriptor& desc) {
    const SDKWriteLockGuard guard(*this, "createScene");
    if (!guard) return nullptr;
    if (const char* fault = desc.findFault()) {
        reportInvalidDesc("PhysicsSDK", "createScene", "desc.isValid() is false!", fault);
        return nullptr;
    }
    // The scene joins the list only once it has started. After a failed start the `unique_ptr`
    // destroys it, and `getScene` never shows it.
    auto scene = std::make_unique<ApiScene>(*this, desc);
    if (!scene->start()) {
        PhFoundationReport(PhErrorCode::kInternalError, "Unable to create scene.");
        return nullptr;
    }
    return &scenes.add(std::move(scene));
}

void ApiPhysicsSDK::releaseScene(PhScene& scene) {
    // Destroyed after the guard has let go: its thread may be waiting for one of the locks, and must be joined.
    std::unique_ptr<ApiScene> released;
    // Locals are destroyed in reverse order, so the guard must stay declared after `released`.
    const SDKWriteLockGuard guard(*this, "releaseScene");
    if (!guard) return;
    ApiScene* found = scenes.find(&scene);
    if (!found)
        return PhFoundationReport(PhErrorCode::kInvalidOperation,
                                  "PhysicsSDK::releaseScene: double deletion detected!");
    // A scene that refuses stays in the list, and `released` stays null.
    if (!found->refusesRelease()) released = scenes.remove(*found);
}

uint32_t ApiPhysicsSDK::getNbScenes() const {
    return scenes.size();
}

PhScene* ApiPhysicsSDK::getScene(uint32_t index) {
    // With three scenes, index 2 gives the last and 3 gives null.
    return index < scenes.size() ? scenes.allPublic()[index] : nullptr;
}

PhTriangleMesh* ApiPhysicsSDK::createTriangleMesh(PhStream& stream) {
    return triangleMeshes.create("createTriangleMesh",
                                 [&] { return loadMesh<ApiTriangleMesh>(*this, stream, "createTriangleMesh"); });
}

void ApiPhysicsSDK::releaseTriangleMesh(PhTriangleMesh& mesh) {
    triangleMeshes.release("releaseTriangleMesh", mesh,
                           {"instances of this mesh still exist!", "double deletion detected!"});
}

uint32_t ApiPhysicsSDK::getNbTriangleMeshes() const {
    return triangleMeshes.size();
}

PhConvexMesh* ApiPhysicsSDK::createConvexMesh(PhStream& stream) {
    return convexMeshes.create("createConvexMesh",
                               [&] { return loadMesh<ApiConvexMesh>(*this, stream, "createConvexMesh"); });
}

void ApiPhysicsSDK::releaseConvexMesh(PhConvexMesh& mesh) {
    convexMeshes.release(
        "releaseConvexMesh", mesh,
        {"instances of this mesh still exist!", "can't delete mesh: shape instances still exist or already deleted!"});
}

uint32_t ApiPhysicsSDK::getNbConvexMeshes() const {
    return convexMeshes.size();
}

PhHeightField* ApiPhysicsSDK::createHeightField(const PhHeightFieldDesc& desc) {
    return heightFields.create("createHeightField", [&] {
        auto field = std::make_unique<ApiHeightField>(*this);
        // On a failed load the lambda returns null, and the unfinished field is destroyed with it.
        return field->getCoreField().load(desc) ? std::move(field) : nullptr;
    });
}

void ApiPhysicsSDK::releaseHeightField(PhHeightField& field) {
    heightFields.release("releaseHeightField", field,
                         {"instances of this heightfield still exist!",
                          "can't delete heightfield: shape instances still exist or already deleted!"});
}

uint32_t ApiPhysicsSDK::getNbHeightFields() const {
    return heightFields.size();
}

PhCCDSkeleton* ApiPhysicsSDK::createCCDSkeleton(const TriangleMeshCookDesc& desc) {
    // Built from a mesh description here and loaded from memory in the other overload, skeletons
    // enter the same list, so they are counted and released alike.
    return skeletons.create("createCCDSkeleton", [&] { return ApiCCDSkeleton::build(desc); });
}

PhCCDSkeleton* ApiPhysicsSDK::createCCDSkeleton(const void* memory, uint32_t size) {
    return skeletons.create("createCCDSkeleton", [&] { return ApiCCDSkeleton::load(memory, size); });
}

void ApiPhysicsSDK::releaseCCDSkeleton(PhCCDSkeleton& skeleton) {
    skeletons.release("releaseCCDSkeleton", skeleton,
                      {"instances of this mesh still exist!", "double deletion detected!"});
}

uint32_t ApiPhysicsSDK::getNbCCDSkeletons() const {
    return skeletons.size();
}

PhFoundationSDK& ApiPhysicsSDK::getFoundationSDK() const {
    return foundation;
}

}  // namespace ph
