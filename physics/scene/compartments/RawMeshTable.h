#pragma once

#include <list>

#include "physics/foundation/Allocator.h"
#include "physics/scene/compartments/MirrorInterfaces.h"

namespace ph {

class FluidTri;

/// A raw mesh and what it was made of.
struct RawMeshRecord {
    RawMesh* mesh = nullptr;       ///< Null when the client could not make one.
    const void* source = nullptr;  ///< A triangle mesh or a height-field shape; null for a region.
    PhVec3 regionCorner{};
    uint32_t references = 0;
};

/// Makes raw meshes of the main scene's triangles, and shares them. A mesh that nobody uses any more waits to be
/// released by a client; until then, that of a region can be taken back. The caller holds the main scene's lock.
class RawMeshTable {
public:
    using Client = ICoreMirrorManagerClient;

    explicit RawMeshTable(Scene& mainScene) : scene(mainScene) {}

    // These count one more reference.

    /// For the static triangles in a region. Null when there are none.
    RawMeshRecord* mirrorRegionMesh(Client& client, const PhBounds3& region);
    /// For a body's mesh or height field.
    RawMeshRecord& shapeToRawMesh(Client& client, const Shape& shape);

    void release(RawMeshRecord& record);

    // See `ICoreMirrorManager`.
    bool createStaticMesh(Client& client, const PhBounds3& bounds);
    bool releasePendingMeshes(Client& client);

private:
    using Records = std::list<RawMeshRecord, PhStdAllocator<RawMeshRecord>>;

    RawMeshRecord* find(const Client& client, const void* source, const PhVec3& regionCorner);
    RawMeshRecord* createFromStatics(Client& client, const PhBounds3& bounds, const FluidTri& triangles);

    Scene& scene;
    Records records;
};

/// The static shapes whose bounds touch a region, and which pass the mask if there is one.
PhArray<Shape*> findStaticShapes(Scene& scene, const PhBounds3& region, const PhGroupsMask* groupsMask);

}  // namespace ph
