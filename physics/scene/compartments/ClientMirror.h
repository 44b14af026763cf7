#pragma once

#include "physics/scene/MemoryTags.h"
#include "physics/scene/compartments/ActorCopy.h"
#include "physics/scene/compartments/RawMeshTable.h"

namespace ph {

/// What one client has of an actor that is near its regions: a copy of each shape that it may see.
class ClientMirror : public PhAllocateable<memoryTag::kClientMirror> {
public:
    using Client = ICoreMirrorManagerClient;

    /// It has no copies until `updateShapes`.
    ClientMirror(RbActor& source, Client& owner, RawMeshTable& table)
        : client(owner), copy(source, owner.getScene()), rawMeshTable(table) {}
    ~ClientMirror();

    Client& getClient() const { return client; }
    ActorCopy& getCopy() { return copy; }

    /// Makes, changes and releases copies, until they are what the source's shapes call for.
    void updateShapes();
    void onShapeReleased(Shape& source);

    /// In a restricted scene, the pages of static meshes are loaded only where a region is.
    void mapMeshPages(const PhBounds3& region, bool mapped);

    /// Counts the overlaps of the actor's shapes with the client's regions.
    void changeShapeCount(int32_t delta);

    /// To be asked once per step. A region that takes over from another hears of its shapes a step later, and the copy
    /// must not be missing meanwhile; so it expires only when nothing has counted for two steps in a row.
    bool hasExpired();

private:
    struct ShapeMesh {
        const Shape* source;
        RawMeshRecord* record;
    };

    SceneMode getMode() const;
    bool maySeeActor() const;
    void updateShape(Shape& source);
    void addRawMesh(const Shape& source);
    void dropShape(const Shape& source);

    Client& client;
    ActorCopy copy;
    RawMeshTable& rawMeshTable;
    PhArray<ShapeMesh> rawMeshes;
    int32_t shapeCount = 0;
    bool wasUnused = false;
};

}  // namespace ph
