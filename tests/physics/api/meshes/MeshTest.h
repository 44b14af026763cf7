/*
 * Gives mesh tests a scene in which the ground can be a mesh of their own. Mesh data is cooked
 * into a stream, the SDK builds a mesh from that stream, and a shape descriptor carries the mesh
 * into an actor. startOn does all of this in one call, in a scene that replaces the one before.
 */
#pragma once

#include "physics/api/meshes/PhMeshShape.h"
#include "tests/physics/api/PhysicsTest.h"
#include "tests/physics/support/CookedMeshes.h"

namespace ph::test {

/// Its scene has no ground plane.
class MeshTest : public PhysicsTest {
protected:
    MeshTest() {
        // The base class has already made a scene, so that one is released before its pointer is
        // overwritten.
        sdk.releaseScene(*scene);
        scene = sdk.createScene(describeSceneWithoutGround());
    }

    SceneDescriptor describeSceneWithoutGround() {
        SceneDescriptor desc = describeScene();
        desc.groundPlane = false;
        desc.userContactModify = &listener;
        return desc;
    }

    PhTriangleMesh* makeMesh(const TriangleMeshCookDesc& desc) {
        MemoryStream stream = cookTriangles(desc);
        return sdk.createTriangleMesh(stream);
    }

    PhTriangleMesh* makeMesh(const MeshData& data) { return makeMesh(data.triangleDesc()); }

    PhConvexMesh* makeHull(const MeshData& data) {
        MemoryStream stream = cookConvex(data.vertices);
        return sdk.createConvexMesh(stream);
    }

    // Hands back the first shape of the new actor, which is the only one that the descriptor
    // lists.
    PhShape& addStaticShape(const PhMat34& pose, const PhShapeDesc& shape) {
        return *scene->createActor({.globalPose = pose, .shapes = {&shape}})->getShapes().front();
    }

    /// The two ways in which a ground of triangles collides: through a contact manager, and in the core.
    enum class Ground { kPlainMesh, kHeightFieldMesh };
    static constexpr Ground kGrounds[] = {Ground::kPlainMesh, Ground::kHeightFieldMesh};

    static TriangleMeshCookDesc describeGround(const MeshData& data, Ground kind) {
        TriangleMeshCookDesc desc = data.triangleDesc();
        // A plain mesh keeps the descriptor as the data gives it; only the other kind gets an axis
        // and an extent.
        if (kind == Ground::kHeightFieldMesh) {
            desc.heightFieldVerticalAxis = PhHeightFieldAxis::kY;
            desc.heightFieldVerticalExtent = -10;
        }
        return desc;
    }

    /// Starts a new scene with friction 0.5.
    PhShape& startOn(const TriangleMeshCookDesc& ground, PhMeshShapeFlags flags = {}) {
        sdk.releaseScene(*scene);
        scene = sdk.createScene(describeSceneWithoutGround());
        scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
        PhTriangleMeshShapeDesc shape(makeMesh(ground));
        shape.meshFlags = flags;
        return addStaticShape({}, shape);
    }

    static constexpr char kDynamicMeshWarning[] = "createActor: Dynamic triangle mesh instantiated!";
};

}  // namespace ph::test
