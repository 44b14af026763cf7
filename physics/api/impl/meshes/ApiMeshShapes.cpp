/*
 * Implements the public convex and triangle mesh shapes on top of `ApiShape`, mostly through three
 * overrides. `findResource` picks the cooked mesh out of a descriptor, `getGeometry` turns that
 * mesh and its flags into core geometry, and `getSolid` gives mass properties about the center of
 * mass. The factories at the end make shapes that have no mesh until they are loaded. Triangle
 * lookups and page mapping are passed on to the core shape.
 */
#include "physics/api/impl/meshes/ApiMeshShapes.h"

#include "physics/api/impl/actors/Actor.h"
#include "physics/api/impl/compartments/CompartmentThread.h"
#include "physics/api/impl/meshes/ApiMeshes.h"
#include "physics/api/meshes/PhMeshShape.h"
#include "physics/scene/Scene.h"
#include "physics/scene/meshes/ConvexShape.h"
#include "physics/scene/meshes/TriangleMeshShape.h"

namespace ph {
namespace {

// Moves the cooked inertia from the mesh's origin to the center of mass by the parallel axis
// theorem: the inertia of a point mass at the center, taken about the origin, is subtracted. A
// mass of 2 at (3, 0, 0) has the diagonal (0, 18, 18), so that much comes off, and `rounding` is 2
// * 36 = 72 float epsilons. Without cooked mass the result is empty.
std::optional<MassProperties> solidOf(const std::optional<MeshMass>& cooked) {
    if (!cooked) return std::nullopt;
    const MassProperties atCenter{cooked->mass, cooked->centerOfMass};
    const PhMat33 ofOffset = atCenter.inertiaAbout({});

    // For a thin solid far from the mesh's origin the difference is mostly rounding, and must not come out negative.
    const float rounding = 2 * kFloatEpsilon * dot(ofOffset.diagonal(), PhVec3(1));
    return MassProperties{atCenter.mass, atCenter.center, cooked->inertia - ofOffset + PhMat33() * rounding};
}

class ApiConvexShape final : public PhConvexShape, public ApiShape {
public:
    explicit ApiConvexShape(Actor& owner) : ApiShape(owner) {}

    // The cast holds as long as the shape's resource is the one that `findResource` returned.
    ApiConvexMesh& getConvexMesh() const override { return static_cast<ApiConvexMesh&>(*getResource()); }

    void saveToDesc(PhConvexShapeDesc& desc) const override {
        desc.meshData = &getConvexMesh();
        desc.meshFlags = getCoreShape().getMeshFlags();
        saveCommonFields(desc);
    }

private:
    ApiConvexMesh* findResource(const PhShapeDesc& desc) const override {
        return static_cast<ApiConvexMesh*>(static_cast<const PhConvexShapeDesc&>(desc).meshData);
    }

    // The mesh pointer is dereferenced unchecked, so `meshData` must be set before the descriptor
    // gets here.
    CoreGeometry getGeometry(const PhShapeDesc& desc) const override {
        return ConvexGeometry{&findResource(desc)->getCoreMesh(),
                              static_cast<const PhConvexShapeDesc&>(desc).meshFlags};
    }

    std::optional<MassProperties> getSolid() const override {
        return solidOf(getConvexMesh().getCoreMesh().getMassInformation());
    }
};

class ApiTriangleMeshShape final : public PhTriangleMeshShape, public ApiShape {
public:
    explicit ApiTriangleMeshShape(Actor& owner) : ApiShape(owner) {}

    // Refuses only a mesh without triangles, as after `releaseMeshData`; the other conditions warn
    // and loading goes on. The refusal comes first, so a refused shape gives no warnings and does
    // not reach the base class.
    bool loadFromDesc(const PhShapeDesc& desc) override {
        if (findResource(desc)->getCoreMesh().getTriangles().empty()) {
            reportRefusal("PhTriangleMeshShape", "loadFromDesc", "the data of the mesh has been released!");
            return false;
        }
        const auto warn = [](const char* text) { PhFoundationReport(PhErrorCode::kWarning, "%s", text); };
        if (getOwner().getBody() != nullptr) warn("createActor: Dynamic triangle mesh instantiated!");
        // A page count of zero is taken as the sign of a mesh cooked for software.
        if (getOwner().getCoreScene().isHardwareScene() && findResource(desc)->getPageCount() == 0) {
            warn("createActor: Software cooked triangle mesh instantiated in hardware scene!");
        }
        if (desc.shapeFlags.has(PhShapeFlag::kFluidDrain)) {
            warn("PhTriangleMeshShape::loadFromDesc: PH_SF_FLUID_DRAIN not supported for triangle meshes!");
        }
        return ApiShape::loadFromDesc(desc);
    }

    ApiTriangleMesh& getTriangleMesh() const override { return static_cast<ApiTriangleMesh&>(*getResource()); }

    void saveToDesc(PhTriangleMeshShapeDesc& desc) const override {
        desc.meshData = &getTriangleMesh();
        desc.meshFlags = mesh().getMeshFlags();
        desc.meshPagingMode = mesh().getPages().getMeshPagingMode();
        saveCommonFields(desc);
    }

    // Returns false, with the outputs untouched, when the guard yields no shape.
    bool getTriangle(PhTriangle& triangle, PhTriangle* edgeNormals, PhTriangleFlags* flags, uint32_t index,
                     bool worldTranslation, bool worldRotation) const override {
        const ShapeReadGuard shape(mesh(), "getTriangle");
        return shape && static_cast<const TriangleMeshShape&>(*shape).getTriangle(triangle, edgeNormals, flags, index,
                                                                                  worldTranslation, worldRotation);
    }

    std::span<const uint32_t> overlapAABBTriangles(const PhBounds3& bounds, PhTriangleQueryFlags flags) const override {
        return emulateOverlapAABBTriangles(bounds, flags);
    }

    bool overlapAABBTriangles(const PhBounds3& bounds, PhTriangleQueryFlags flags,
                              PhUserEntityReport<uint32_t>& report) const override {
        return reportAABBTriangles(bounds, flags, report);
    }

    // The thread check comes before the lock, so a refused caller does not wait. False means
    // either that refusal or the answer of the core pages.
    bool mapPageInstance(uint32_t page) override {
        if (CompartmentThread::refuses(mesh().getScene(), "mapPageInstance")) return false;
        const std::scoped_lock lock(mesh().getScene());
        return mesh().getPages().mapPageInstance(page);
    }

    void unmapPageInstance(uint32_t page) override {
        if (const auto guard = lockForWriting("unmapPageInstance")) mesh().getPages().unmapPageInstance(page);
    }

    bool isPageInstanceMapped(uint32_t page) const override { return mesh().getPages().isPageInstanceMapped(page); }

private:
    // Usable only once a core shape exists; the cast relies on it having been made from the
    // `TriangleMeshGeometry` of `getGeometry`.
    TriangleMeshShape& mesh() const { return static_cast<TriangleMeshShape&>(getCoreShape()); }

    ApiTriangleMesh* findResource(const PhShapeDesc& desc) const override {
        return static_cast<ApiTriangleMesh*>(static_cast<const PhTriangleMeshShapeDesc&>(desc).meshData);
    }

    CoreGeometry getGeometry(const PhShapeDesc& desc) const override {
        const auto& own = static_cast<const PhTriangleMeshShapeDesc&>(desc);
        return TriangleMeshGeometry{&findResource(desc)->getCoreMesh(), own.meshFlags, own.meshPagingMode};
    }

    std::optional<MassProperties> getSolid() const override {
        return solidOf(mesh().getCoreMesh().getMassInformation());
    }
};

}  // namespace

// The returned pointer deletes through `ApiShape`, so that base needs a virtual destructor. The
// same holds for the triangle mesh factory.
std::unique_ptr<ApiShape> makeApiConvexShape(Actor& actor) {
    return std::unique_ptr<ApiShape>(new (memoryTag::kApiConvexShape) ApiConvexShape(actor));
}

std::unique_ptr<ApiShape> makeApiTriangleMeshShape(Actor& actor) {
    return std::unique_ptr<ApiShape>(new (memoryTag::kApiTriangleMeshShape) ApiTriangleMeshShape(actor));
}

}  // namespace ph
