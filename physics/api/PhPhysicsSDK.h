#pragma once

// The way into the physics library:
//
//     PhPhysicsSDK* sdk = PhysicsSDKCreate(kPhSdkVersion);
//     PhScene* scene = sdk->createScene(sceneDescriptor);
//     PhActor* ball = scene->createActor(actorDesc);
//     scene->simulate(0.02f);
//     scene->fetchResults(PhSimulationStatus::kAllFinished, true);
//     sdk->release();
//
// A call that is refused says why through the output stream, changes nothing and returns a neutral result. Only
// queries wait for a running step: a call that would change a scene which another thread has locked is refused.

#include <array>
#include <cstdint>

#include "physics/foundation/FoundationSDK.h"
#include "physics/scene/Parameters.h"

namespace ph {

class PhCCDSkeleton;
class PhConvexMesh;
class PhHeightField;
class PhScene;
class PhStream;
class PhTriangleMesh;
struct PhHeightFieldDesc;
struct SceneDescriptor;
struct TriangleMeshCookDesc;

struct PhBuildInfo {
    uint32_t version;
    std::array<uint32_t, 3> revisions;
};

/// The SDK's statistics. It gathers none, so its counters stay at zero.
class PhInterfaceStats {
public:
    using Counters = std::array<uint32_t, 2>;

    virtual uint32_t interfaceVersion() const = 0;
    virtual uint32_t interfaceKind() const = 0;
    virtual Counters readCounters() const = 0;

protected:
    ~PhInterfaceStats() = default;
};

/// The root of the library. There is one per process; it owns every scene, and the meshes that they share.
class PhPhysicsSDK {
public:
    /// Drops one reference. The last one destroys the SDK and the scenes that are left; not from a callback.
    virtual void release() = 0;
    virtual PhPhysicsSDK& addReference() = 0;
    virtual uint32_t getReferenceCount() const = 0;

    /// False for an unknown parameter or a value outside its range.
    virtual bool setParameter(PhParameter parameter, float value) = 0;
    virtual float getParameter(PhParameter parameter) const = 0;

    // Scenes come and go on one thread at a time, and only while none of them steps. Otherwise the call is skipped.

    virtual PhScene* createScene(const SceneDescriptor& desc) = 0;

    /// Destroys the scene and everything in it. Not from one of its own callbacks.
    virtual void releaseScene(PhScene& scene) = 0;

    virtual uint32_t getNbScenes() const = 0;

    /// Null for an index beyond the count.
    virtual PhScene* getScene(uint32_t index) = 0;

    // Meshes are read from cooked streams; data that is not sound gives null. One that a shape uses cannot be released.
    // With `PhParameter::kAsynchronousMeshCreation` these calls also work while another thread steps a scene.

    virtual PhTriangleMesh* createTriangleMesh(PhStream& stream) = 0;
    virtual void releaseTriangleMesh(PhTriangleMesh& mesh) = 0;
    virtual uint32_t getNbTriangleMeshes() const = 0;

    virtual PhConvexMesh* createConvexMesh(PhStream& stream) = 0;
    virtual void releaseConvexMesh(PhConvexMesh& mesh) = 0;
    virtual uint32_t getNbConvexMeshes() const = 0;

    /// Copies the samples; an invalid description gives null. In all else a height field is treated as a mesh is.
    virtual PhHeightField* createHeightField(const PhHeightFieldDesc& desc) = 0;
    virtual void releaseHeightField(PhHeightField& field) = 0;
    virtual uint32_t getNbHeightFields() const = 0;

    /// Copies a mesh of at most 64 vertices and 256 edges, or what `PhCCDSkeleton::save` wrote; anything else gives
    /// null. In all else a skeleton is treated as a mesh is.
    virtual PhCCDSkeleton* createCCDSkeleton(const TriangleMeshCookDesc& desc) = 0;
    virtual PhCCDSkeleton* createCCDSkeleton(const void* memory, uint32_t size) = 0;
    virtual void releaseCCDSkeleton(PhCCDSkeleton& skeleton) = 0;
    virtual uint32_t getNbCCDSkeletons() const = 0;

    virtual PhFoundationSDK& getFoundationSDK() const = 0;
    virtual PhBuildInfo getBuildInfo() const = 0;
    virtual const PhInterfaceStats& getStatsInterface() const = 0;
    virtual PhInterfaceStats::Counters readCounters() const = 0;

protected:
    ~PhPhysicsSDK() = default;
};

/// Sizes that the caller declares when it creates the SDK. They are checked and have no further effect.
struct PhysicsSDKDescriptor {
    static constexpr uint32_t kFixedSize = 65536;
    static constexpr uint32_t kHasExtendedCounts = 0x80000000;
    static constexpr uint32_t kNoSubCount = 0xFFFFFFFF;

    uint32_t fixedSize = kFixedSize;
    uint32_t countA = 256;  ///< Zero or a power of two, like the other counts.
    uint32_t countB = 2048;
    uint32_t flags = kHasExtendedCounts;
    uint32_t extendedCount = 128;
    uint32_t extendedSubCount = kNoSubCount;  ///< Otherwise a power of two below `extendedCount`.

    bool isValid() const;
};

enum class PhSDKCreateError : uint32_t { kNone = 0, kWrongVersion = 2, kInvalidDescriptor = 3 };

/// Creates the SDK, or adds a reference to the one that exists. `version` must be `kPhSdkVersion`. The allocator
/// (null: the C heap) and the stream (null: the standard error output) count only on the first call, and must outlive
/// the SDK.
PhPhysicsSDK* PhysicsSDKCreate(uint32_t version, PhUserAllocator* allocator = nullptr,
                               PhUserOutputStream* outputStream = nullptr, const PhysicsSDKDescriptor& desc = {},
                               PhSDKCreateError* error = nullptr);

}  // namespace ph
