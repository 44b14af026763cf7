#include "physics/api/impl/ApiPhysicsSDK.h"

#include "physics/api/impl/scene/ApiScene.h"
#include "physics/dynamics/DynContext.h"
#include "physics/foundation/SwapRemove.h"

namespace ph {
namespace {

ApiPhysicsSDK* instance = nullptr;

DynHooks makeLowLevelHooks() {
    DynHooks hooks;
    hooks.memory.allocate = [](size_t size, const char*, int) {
        return userAllocator().allocate(size, memoryTag::kLowLevel);
    };
    hooks.memory.free = [](void* memory, const char*, int) {
        if (memory) userAllocator().free(memory);
    };
    hooks.report = [](int, const char* text) { PhFoundationReport(PhErrorCode::kInternalError, "%s", text); };
    return hooks;
}

}  // namespace

/// Holds the write locks of all scenes for one call, if that is possible without waiting. If not, it holds none,
/// reports the call as skipped and tests false.
class ApiPhysicsSDK::SDKWriteLockGuard {
public:
    explicit SDKWriteLockGuard(const ApiPhysicsSDK& sdk, std::source_location call = std::source_location::current()) {
        for (const auto& scene : sdk.scenes) {
            if (!locks.emplace_back(scene->getWriteMutex(), std::try_to_lock)) {
                locks.clear();
                acquired = false;
                reportBusyScene(call);
                return;
            }
        }
    }

    explicit operator bool() const { return acquired; }

private:
    PhArray<std::unique_lock<PhRecursiveMutex>, PhMemoryTag::kTemporary> locks;
    bool acquired = true;
};

ApiPhysicsSDK& ApiPhysicsSDK::acquire(PhUserAllocator* allocator, PhUserOutputStream* outputStream) {
    if (instance) {
        instance->addReference();
    } else {
        // The foundation comes first: it installs the allocator that the SDK itself is taken from.
        PhFoundationSDK& foundation = *FoundationSDKCreate(kPhSdkVersion, outputStream, allocator);
        instance = new ApiPhysicsSDK(foundation);
    }
    return *instance;
}

ApiPhysicsSDK::ApiPhysicsSDK(PhFoundationSDK& foundation) : foundation(foundation) {
    DynInit(makeLowLevelHooks());
    core = std::make_unique<PhysicsSDK>();
}

ApiPhysicsSDK::~ApiPhysicsSDK() {
    scenes.clear();
    core.reset();
    DynShutdown();
}

void ApiPhysicsSDK::release() {
    if (--references != 0) return;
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
    const SDKWriteLockGuard guard(*this);
    return guard && core->setParameter(parameter, value);
}

float ApiPhysicsSDK::getParameter(PhParameter parameter) const {
    return core->getParameter(parameter);
}

PhScene* ApiPhysicsSDK::createScene(const SceneDescriptor& desc) {
    const SDKWriteLockGuard guard(*this);
    if (!guard) return nullptr;
    if (!desc.isValid()) {
        reportRefusal("PhysicsSDK", "desc.isValid() is false!");
        return nullptr;
    }
    auto scene = std::make_unique<ApiScene>(*this, desc);
    if (!scene->start()) {
        PhFoundationReport(PhErrorCode::kInternalError, "Unable to create scene.");
        return nullptr;
    }
    return scenes.emplace_back(std::move(scene)).get();
}

void ApiPhysicsSDK::releaseScene(PhScene& scene) {
    // Destroyed after the guard has let go: its thread may be waiting for one of the locks, and must be joined.
    std::unique_ptr<ApiScene> released;
    const SDKWriteLockGuard guard(*this);
    if (!guard) return;
    const auto found = std::ranges::find_if(scenes, [&scene](const auto& own) { return own.get() == &scene; });
    if (found == scenes.end())
        return PhFoundationReport(PhErrorCode::kInvalidOperation,
                                  "PhysicsSDK::releaseScene: double deletion detected!");
    if ((*found)->refusesRelease()) return;
    released = std::move(*found);
    swapRemoveAt(scenes, static_cast<size_t>(found - scenes.begin()));
}

uint32_t ApiPhysicsSDK::getNbScenes() const {
    return static_cast<uint32_t>(scenes.size());
}

PhScene* ApiPhysicsSDK::getScene(uint32_t index) {
    return index < scenes.size() ? scenes[index].get() : nullptr;
}

PhFoundationSDK& ApiPhysicsSDK::getFoundationSDK() const {
    return foundation;
}

}  // namespace ph
