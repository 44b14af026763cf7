#pragma once

#include "engine/mesh/CollisionCooker.h"

namespace ph {
class PhConvexMesh;
class PhPhysicsSDK;
class PhTriangleMesh;
class PhUserOutputStream;
}  // namespace ph

namespace vexil {

/// A mesh of one kind or the other. It keeps the physics library running, since mesh assets outlive the manager.
class PhysicsMesh final : public CollisionMesh {
public:
    PhysicsMesh(ph::PhPhysicsSDK& sdk, ph::PhTriangleMesh* triangles, ph::PhConvexMesh* convex);
    PhysicsMesh(const PhysicsMesh&) = delete;
    PhysicsMesh& operator=(const PhysicsMesh&) = delete;
    /// No shape may use it any more.
    ~PhysicsMesh() override;

    ph::PhTriangleMesh* GetTriangleMesh() const { return m_Triangles; }
    ph::PhConvexMesh* GetConvexMesh() const { return m_Convex; }

private:
    ph::PhPhysicsSDK& m_SDK;
    ph::PhTriangleMesh* m_Triangles;
    ph::PhConvexMesh* m_Convex;
};

/// Cooks the collision meshes of all mesh assets for as long as it lives. It makes `PhysicsMesh`es.
class PhysicsCooker final : public CollisionCooker {
public:
    PhysicsCooker(ph::PhPhysicsSDK& sdk, ph::PhUserOutputStream& errors);
    PhysicsCooker(const PhysicsCooker&) = delete;
    PhysicsCooker& operator=(const PhysicsCooker&) = delete;
    ~PhysicsCooker() override;

    bool Cook(const Source& source, std::vector<uint8_t>& stream) override;
    std::unique_ptr<CollisionMesh> CreateMesh(CollisionMeshKind kind, std::span<const uint8_t> stream) override;

private:
    ph::PhPhysicsSDK& m_SDK;
    bool m_IsLibraryOpen;
};

}  // namespace vexil
