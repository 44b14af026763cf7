/*
 * Makes triangle meshes from shapes through the client and keeps them in counted records for
 * reuse. A record for the static shapes of a region has no source and is found by the region's
 * lowest corner; one for a single shape is found by its source. Records that have a mesh outlast
 * their last use and wait until they are found again or releasePendingMeshes removes them.
 */
#include "physics/scene/compartments/RawMeshTable.h"

#include "physics/foundation/Report.h"
#include "physics/scene/Scene.h"
#include "physics/scene/compartments/FluidTri.h"
#include "physics/scene/compartments/MirrorRules.h"
#include "physics/scene/meshes/TriangleMeshShape.h"

namespace ph {
namespace {

// The flags that switch off collision with fluids matter only for a client that wants convex
// triangles. Any other client gets just meshes and height fields.
bool offersTriangles(const Shape& shape, const ICoreMirrorManagerClient& client) {
    if (shape.getFlags().has({PhShapeFlag::kTrigger, PhShapeFlag::kDisableCollision})) return false;
    if (!client.wantsConvexTriangles()) return isMeshOrHeightField(shape);
    return !shape.getFlags().has(PhShapeFlag::kFluidDisableCollision) &&
           !shape.getActor().getActorFlags().has(PhActorFlag::kFluidDisableCollision);
}

}  // namespace

PhArray<Shape*> findStaticShapes(Scene& scene, const PhBounds3& region, const PhGroupsMask* groupsMask) {
    PhArray<Shape*> found;
    // Shapes of all groups are found, and only the mask narrows the search. Callers that care
    // about groups must filter the result themselves.
    scene.getQueries().forEachOverlap(region, {PhShapesType::kStatic, kAllGroups, groupsMask}, false,
                                      [&](Shape& shape) {
                                          found.push_back(&shape);
                                          return true;
                                      });
    return found;
}

RawMeshRecord* RawMeshTable::find(const Client& client, const void* source, const PhVec3& regionCorner) {
    const auto found = std::ranges::find_if(records, [&](const RawMeshRecord& record) {
        // Once a shape's record is unused, the address of its source may come to be another's.
        const bool isCurrent = source == nullptr || record.references != 0;
        // The size of a region plays no part, so regions with the same lowest corner share a mesh
        // if the client accepts it. Unused records of regions match as well, which is how a mesh
        // made in advance is found.
        return isCurrent && record.source == source && record.regionCorner == regionCorner &&
               client.acceptsMesh(record.mesh);
    });
    return found != records.end() ? &*found : nullptr;
}

RawMeshRecord* RawMeshTable::createFromStatics(Client& client, const PhBounds3& bounds, const FluidTri& triangles) {
    // The limit is 8192 / 3 = 2730 triangles, or 8190 vertices. The mesh is still made from those
    // that were kept.
    if (triangles.hasOverflowed()) {
        PhFoundationReport(PhErrorCode::kWarning,
                           "Maximal number of static triangles per fluid packet exceeded. Dropping some triangles.");
    }
    // Nothing is recorded for an empty region, so the next request for it searches the scene
    // again.
    if (triangles.getTriangles().empty()) return nullptr;
    RawMesh* mesh = client.createRawMesh(triangles.getTriangles(), triangles.getBounds());
    // The corner is that of the region, not of the triangles, because find is given the region's.
    // No use is counted here; that is up to the caller.
    return &records.emplace_back(RawMeshRecord{.mesh = mesh, .regionCorner = bounds.min});
}

RawMeshRecord* RawMeshTable::mirrorRegionMesh(Client& client, const PhBounds3& region) {
    RawMeshRecord* record = find(client, nullptr, region.min);
    const bool takesShapes = client.getScene().getSceneMode() == SceneMode::kCpuCloth;
    FluidTri triangles;
    // A kCpuCloth scene has to be handed its shapes for each region, even if the mesh exists
    // already. The triangles gathered along the way are then not needed.
    if (record == nullptr || takesShapes) {
        for (Shape* shape : findStaticShapes(scene, region, client.getGroupsMask())) {
            const bool wanted = offersTriangles(*shape, client) && passesGroupFilters(*shape, client) &&
                                passesCompartmentFilter(*shape, client.getScene());
            if (!wanted) continue;
            if (takesShapes && isMeshOrHeightField(*shape)) {
                client.addRegionShape(*shape, region);
            } else {
                triangles.addPlacedShape(*shape, region);
            }
        }
    }
    if (record == nullptr) record = createFromStatics(client, region, triangles);
    // Each use counted here is given back by one call of release. Null means that there was
    // nothing to make a mesh from, though shapes may have gone to the client directly.
    if (record != nullptr) ++record->references;
    return record;
}

// The new record stays unused until mirrorRegionMesh finds it by its corner. Until then,
// releasePendingMeshes may take it away.
bool RawMeshTable::createStaticMesh(Client& client, const PhBounds3& bounds) {
    if (find(client, nullptr, bounds.min) != nullptr) return true;
    FluidTri triangles;
    for (const Shape* shape : findStaticShapes(scene, bounds, nullptr)) {
        if (offersTriangles(*shape, client)) triangles.addPlacedShape(*shape, bounds);
    }
    return createFromStatics(client, bounds, triangles) != nullptr;
}

RawMeshRecord& RawMeshTable::shapeToRawMesh(Client& client, const Shape& shape) {
    // All shapes of a mesh have the same triangles, while each shape of a height field has scales of its own.
    const void* source = &shape;
    if (shape.getType() == PhShapeType::kTriangleMesh)
        source = &static_cast<const TriangleMeshShape&>(shape).getCoreMesh();

    // The triangles are in the shape's own frame, so no region matters and the corner keeps its
    // default, as in the record made below.
    RawMeshRecord* record = find(client, source, {});
    if (record == nullptr) {
        FluidTri triangles;
        triangles.addShape(shape);
        // Unlike for a region, a record is made even without triangles or a mesh, so the caller
        // always has one to release.
        RawMesh* mesh = client.createRawMesh(triangles.getTriangles(), triangles.getBounds());
        record = &records.emplace_back(RawMeshRecord{.mesh = mesh, .source = source});
    }
    ++record->references;
    return *record;
}

void RawMeshTable::release(RawMeshRecord& record) {
    // A record with a mesh stays for reuse. One without is removed at once, and the reference is
    // then no longer valid.
    if (--record.references != 0 || record.mesh != nullptr) return;
    records.remove_if([&](const RawMeshRecord& listed) { return &listed == &record; });
}

bool RawMeshTable::releasePendingMeshes(Client& client) {
    constexpr uint32_t kMostPerCall = 100;
    uint32_t released = 0;
    records.remove_if([&](const RawMeshRecord& record) {
        // Once the limit is reached, the rest are kept for later calls. With 250 unused records,
        // three calls remove 100, 100 and 50, and a fourth returns false.
        if (record.references != 0 || released == kMostPerCall) return false;
        if (record.mesh != nullptr) client.releaseRawMesh(*record.mesh);
        ++released;
        return true;
    });
    return released != 0;
}

}  // namespace ph
