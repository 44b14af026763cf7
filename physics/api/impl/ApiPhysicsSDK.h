#pragma once

#include <memory>

#include "physics/api/PhPhysicsSDK.h"
#include "physics/api/impl/ApiMemoryTags.h"
#include "physics/api/impl/ObjectList.h"
#include "physics/api/impl/ResourceList.h"
#include "physics/foundation/threads/Mutex.h"
#include "physics/scene/PhysicsSDK.h"

namespace ph {

class ApiCCDSkeleton;
class ApiConvexMesh;
class ApiHeightField;
class ApiScene;
class ApiTriangleMesh;

/// Starts and ends the layers below, and keeps the scenes and what they share.
class ApiPhysicsSDK final : public PhPhysicsSDK,
                            public PhInterfaceStats,
                            public PhAllocateable<memoryTag::kApiPhysicsSdk> {
public:
    /// The one SDK of the process, with one more reference; made if there is none.
    static ApiPhysicsSDK& acquire(PhUserAllocator* allocator, PhUserOutputStream* outputStream);

    PhysicsSDK& getCoreSDK() { return *core; }
    std::span<const std::unique_ptr<ApiScene>> getScenes() const { return scenes.all(); }

    /// Held during the step by every scene that must not step at the same time as others.
    PhRecursiveMutex& getStepMutex() { return stepMutex; }

    /// The calling thread's state of the force fields' noise. With a new SDK, every thread's starts anew.
    uint32_t& getThreadSeed() const;

    void release() override;
    PhPhysicsSDK& addReference() override;
    uint32_t getReferenceCount() const override;
    bool setParameter(PhParameter parameter, float value) override;
    float getParameter(PhParameter parameter) const override;
    PhScene* createScene(const SceneDescriptor& desc) override;
    void releaseScene(PhScene& scene) override;
    uint32_t getNbScenes() const override;
    PhScene* getScene(uint32_t index) override;
    PhTriangleMesh* createTriangleMesh(PhStream& stream) override;
    void releaseTriangleMesh(PhTriangleMesh& mesh) override;
    uint32_t getNbTriangleMeshes() const override;
    PhConvexMesh* createConvexMesh(PhStream& stream) override;
    void releaseConvexMesh(PhConvexMesh& mesh) override;
    uint32_t getNbConvexMeshes() const override;
    PhHeightField* createHeightField(const PhHeightFieldDesc& desc) override;
    void releaseHeightField(PhHeightField& field) override;
    uint32_t getNbHeightFields() const override;
    PhCCDSkeleton* createCCDSkeleton(const TriangleMeshCookDesc& desc) override;
    PhCCDSkeleton* createCCDSkeleton(const void* memory, uint32_t size) override;
    void releaseCCDSkeleton(PhCCDSkeleton& skeleton) override;
    uint32_t getNbCCDSkeletons() const override;
    PhFoundationSDK& getFoundationSDK() const override;
    PhBuildInfo getBuildInfo() const override { return {283, {1, 0, 0}}; }
    const PhInterfaceStats& getStatsInterface() const override { return *this; }

    uint32_t interfaceVersion() const override { return 100; }
    uint32_t interfaceKind() const override { return 0; }
    Counters readCounters() const override { return {}; }

private:
    /// The low-level layer runs for as long as this lives.
    struct LowLevelLayer {
        LowLevelLayer();
        ~LowLevelLayer();
    };

    explicit ApiPhysicsSDK(PhFoundationSDK& foundation);
    ~ApiPhysicsSDK();

    PhFoundationSDK& foundation;
    PhRecursiveMutex stepMutex;
    uint32_t references = 1;
    uint64_t serialNumber;  ///< Among all that the process has made, from 1.

    // Each of these uses those above it, and is destroyed before them.
    LowLevelLayer lowLevel;
    std::unique_ptr<PhysicsSDK> core = std::make_unique<PhysicsSDK>();
    ResourceList<ApiTriangleMesh, PhTriangleMesh> triangleMeshes;
    ResourceList<ApiConvexMesh, PhConvexMesh> convexMeshes;
    ResourceList<ApiHeightField, PhHeightField> heightFields;
    ResourceList<ApiCCDSkeleton, PhCCDSkeleton> skeletons;
    ObjectList<ApiScene, PhScene> scenes;
};

}  // namespace ph
