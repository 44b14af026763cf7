/*
 * Declares the public convex and triangle meshes, each a thin wrapper that owns one core mesh and
 * counts its users. The common part sits in `ApiCookedMesh`, whose larger members are defined and
 * instantiated in the source file; the two final classes add what their kind needs and choose the
 * memory tags. Most reads go straight to the core mesh, while changes take the SDK write lock.
 */
#pragma once

#include <memory>

#include "physics/api/impl/ApiMemoryTags.h"
#include "physics/api/impl/RefCountable.h"
#include "physics/api/impl/Refusals.h"
#include "physics/api/meshes/PhMesh.h"
#include "physics/mesh/convex/ConvexMesh.h"
#include "physics/mesh/triangle/TriangleMesh.h"

namespace ph {

class ApiPhysicsSDK;

/// What the public meshes of both kinds share. It owns its `Core` mesh.
template <class Public, class Core>
class ApiCookedMesh : public Public, public RefCountable {
public:
    // Hands out a mutable mesh even from a const wrapper, since constness does not pass through
    // the owning pointer.
    Core& getCoreMesh() const { return *core; }

    uint32_t getCount(uint32_t submeshIndex, PhInternalArray array) const override;
    PhInternalFormat getFormat(uint32_t submeshIndex, PhInternalArray array) const override;
    const void* getBase(uint32_t submeshIndex, PhInternalArray array) const override;
    uint32_t getStride(uint32_t submeshIndex, PhInternalArray array) const override;
    bool load(PhStream& stream) override;
    Core* getInternal() override;
    uint32_t getReferenceCount() const override { return getUseCount(); }
    // A mass of -1 tells the user that the mesh has no mass information; the shapes test the
    // optional itself instead.
    MeshMass getMassProperties() const override { return core->getMassInformation().value_or(MeshMass{.mass = -1}); }

protected:
    // `publicName` is kept as a pointer and must outlive the mesh; both kinds pass string
    // literals.
    ApiCookedMesh(const ApiPhysicsSDK& owner, const char* publicName, PhMemoryTag coreTag)
        : sdk(owner), core(new(coreTag) Core), name(publicName) {}

    const ApiPhysicsSDK& sdk;
    std::unique_ptr<Core> core;

private:
    // `Operation` is made from the getter's name, and supplies the name and place for the warning.
    PhInternalArrayView getArray(Operation operation, uint32_t submeshIndex, PhInternalArray array) const;

    const char* name;
};

class ApiConvexMesh final : public ApiCookedMesh<PhConvexMesh, ConvexMesh>,
                            public PhAllocateable<memoryTag::kApiConvexMesh> {
public:
    explicit ApiConvexMesh(const ApiPhysicsSDK& owner) : ApiCookedMesh(owner, "PhConvexMesh", memoryTag::kConvexMesh) {}

    void saveToDesc(ConvexMeshCookDesc& desc) const override { desc = core->saveToDesc(); }
};

class ApiTriangleMesh final : public ApiCookedMesh<PhTriangleMesh, TriangleMesh>,
                              public PhAllocateable<memoryTag::kApiTriangleMesh> {
public:
    explicit ApiTriangleMesh(const ApiPhysicsSDK& owner)
        : ApiCookedMesh(owner, "PhTriangleMesh", memoryTag::kTriangleMesh) {}

    void saveToDesc(TriangleMeshCookDesc& desc) const override { desc = core->saveToDesc(); }
    void releaseMeshData() override;
    uint16_t getTriangleMaterial(uint32_t triangle) const override { return core->getTriangleMaterial(triangle); }
    // Zero pages make `ApiTriangleMeshShape` warn when it is loaded in a hardware scene.
    uint32_t getPageCount() const override { return static_cast<uint32_t>(core->pages.size()); }
    PhBounds3 getPageBounds(uint32_t page) const override;

    bool loadPMap(const PhPMap& pmap) override;
    bool hasPMap() const override { return core->getPenetrationMap() != nullptr; }
    uint32_t getPMapSize() const override { return core->getPMapSize(); }
    bool getPMapData(const PhPMap& pmap) const override { return core->getPMapData(pmap); }
    uint32_t getPMapResolution() const override { return core->getPMapDensity(); }
};

}  // namespace ph
