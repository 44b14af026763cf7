#pragma once

// Cooked meshes. The SDK makes them from what physics/cooking wrote, and the shapes of all scenes may share them.

#include "physics/foundation/math/Bounds3.h"
#include "physics/mesh/MeshDescs.h"
#include "physics/mesh/MeshMeasures.h"
#include "physics/mesh/stream/PhStream.h"

namespace ph {

class ConvexMesh;
class TriangleMesh;

/// What the two kinds share.
class PhCookedMesh {
public:
    /// The mesh's own arrays. There is one submesh, 0; any other is reported and has none.
    uint32_t getSubmeshCount() const { return 1; }
    virtual uint32_t getCount(uint32_t submeshIndex, PhInternalArray array) const = 0;
    virtual PhInternalFormat getFormat(uint32_t submeshIndex, PhInternalArray array) const = 0;
    virtual const void* getBase(uint32_t submeshIndex, PhInternalArray array) const = 0;
    virtual uint32_t getStride(uint32_t submeshIndex, PhInternalArray array) const = 0;

    /// Replaces the data, also for the shapes that use it; their actors keep their mass. False, with the mesh as it
    /// was, for data that is not sound. No query may run meanwhile. For ground that rises, see `PhHeightField`.
    virtual bool load(PhStream& stream) = 0;

    /// The number of shapes that use it. It cannot be released until that is 0.
    virtual uint32_t getReferenceCount() const = 0;

    /// At density 1. An open mesh has those of its bounds, and a flat one the mass -1.
    virtual MeshMass getMassProperties() const = 0;

protected:
    virtual ~PhCookedMesh() = default;
};

class PhConvexMesh : public PhCookedMesh {
public:
    /// The description points into the mesh.
    virtual void saveToDesc(ConvexMeshCookDesc& desc) const = 0;

    /// Null while another thread holds a scene.
    virtual ConvexMesh* getInternal() = 0;

protected:
    ~PhConvexMesh() override = default;
};

class PhTriangleMesh : public PhCookedMesh {
public:
    /// The description points into the mesh.
    virtual void saveToDesc(TriangleMeshCookDesc& desc) const = 0;

    /// What `PhCreatePMap` takes. Null while another thread holds a scene.
    virtual TriangleMesh* getInternal() = 0;

    /// Frees the data, with the penetration map, and keeps the object. It makes no shapes until the next `load`.
    /// Refused while shapes use it.
    virtual void releaseMeshData() = 0;

    /// By the mesh's own number of the triangle; 0xFFFF for a mesh without materials.
    virtual uint16_t getTriangleMaterial(uint32_t triangle) const = 0;

    /// Cooking makes no pages.
    virtual uint32_t getPageCount() const = 0;
    /// Empty for a page that does not exist.
    virtual PhBounds3 getPageBounds(uint32_t page) const = 0;

    // The penetration map. Two triangle meshes collide only when both have one.

    virtual bool loadPMap(const PhPMap& pmap) = 0;
    virtual bool hasPMap() const = 0;
    /// In bytes.
    virtual uint32_t getPMapSize() const = 0;
    /// Stores the map in `pmap.data`; false unless `pmap.dataSize` is its size.
    virtual bool getPMapData(const PhPMap& pmap) const = 0;
    /// Grid points along each axis.
    virtual uint32_t getPMapResolution() const = 0;

protected:
    ~PhTriangleMesh() override = default;
};

}  // namespace ph
