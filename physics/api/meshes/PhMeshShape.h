#pragma once

#include "physics/api/meshes/PhMesh.h"
#include "physics/api/shapes/PhShape.h"

namespace ph {

/// A convex mesh, at the size at which it was cooked.
class PhConvexShapeDesc final : public PhShapeDesc {
public:
    explicit PhConvexShapeDesc(PhConvexMesh* meshData = nullptr)
        : PhShapeDesc(PhShapeType::kConvex), meshData(meshData) {}
    const char* findFault() const override {
        return meshData ? PhShapeDesc::findFault() : "PhConvexShapeDesc::meshData must not be null.";
    }
    void setToDefault() override { *this = PhConvexShapeDesc(); }

    PhConvexMesh* meshData;
    PhMeshShapeFlags meshFlags{};
};

/// A triangle mesh, at the size at which it was cooked. It is meant for static actors, and collides from the front of
/// its triangles only.
class PhTriangleMeshShapeDesc final : public PhShapeDesc {
public:
    explicit PhTriangleMeshShapeDesc(PhTriangleMesh* meshData = nullptr)
        : PhShapeDesc(PhShapeType::kTriangleMesh), meshData(meshData) {}
    const char* findFault() const override {
        return meshData ? PhShapeDesc::findFault() : "PhTriangleMeshShapeDesc::meshData must not be null.";
    }
    void setToDefault() override { *this = PhTriangleMeshShapeDesc(); }

    PhTriangleMesh* meshData;
    /// `kSmoothSphereCollisions` is for wheels. Balls feel it only on a mesh that was cooked as a height field.
    PhMeshShapeFlags meshFlags{};
    PhMeshPagingMode meshPagingMode = PhMeshPagingMode::kManual;
};

class PhConvexShape : public virtual PhShape {
public:
    virtual PhConvexMesh& getConvexMesh() const = 0;
    virtual void saveToDesc(PhConvexShapeDesc& desc) const = 0;
};

/// Triangles go by the mesh's own numbers here, as in `PhRaycastHit::internalFaceIndex`.
class PhTriangleMeshShape : public virtual PhShape {
public:
    virtual PhTriangleMesh& getTriangleMesh() const = 0;
    virtual void saveToDesc(PhTriangleMeshShapeDesc& desc) const = 0;

    /// Gives a triangle, in the world or without the translation or the rotation of the shape's pose. On request also
    /// the flags of its edges and, for the active edge that starts at each vertex, the mean of the normals beside it.
    /// False for no such triangle.
    virtual bool getTriangle(PhTriangle& triangle, PhTriangle* edgeNormals, PhTriangleFlags* flags, uint32_t index,
                             bool worldTranslation = true, bool worldRotation = true) const = 0;

    /// The triangles that touch the bounds, and some beside them if those are turned against the shape. The list is the
    /// scene's, and lasts until the next such call on any shape.
    virtual std::span<const uint32_t> overlapAABBTriangles(const PhBounds3& bounds,
                                                           PhTriangleQueryFlags flags) const = 0;
    /// The same, handed to a report in one batch. Returns whether there were any.
    virtual bool overlapAABBTriangles(const PhBounds3& bounds, PhTriangleQueryFlags flags,
                                      PhUserEntityReport<uint32_t>& report) const = 0;

    // Only a static shape in a hardware scene has pages; no other page is ever mapped.
    virtual bool mapPageInstance(uint32_t page) = 0;
    virtual void unmapPageInstance(uint32_t page) = 0;
    virtual bool isPageInstanceMapped(uint32_t page) const = 0;
};

}  // namespace ph
