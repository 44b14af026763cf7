#include "physics/scene/meshes/StaticTriangles.h"

#include "physics/scene/Scene.h"
#include "physics/scene/meshes/TriangleMeshShape.h"

namespace ph {

// Not through the pruners: shapes that are hidden from the scene's other queries count too.
void appendStaticTriangles(Scene& scene, const PhBounds3& bounds, std::vector<PhTriangle>& triangles) {
    const std::lock_guard lock(scene);
    for (const FwActor* actor : scene.getFwScene().getActors()) {
        if (!actor->isStatic()) continue;
        for (const auto& shape : static_cast<const RbActor*>(actor)->getShapes()) {
            if (shape->getType() != PhShapeType::kTriangleMesh || !shape->getWorldBounds().intersects(bounds)) continue;
            static_cast<const TriangleMeshShape&>(*shape).appendWorldTriangles(bounds, triangles);
        }
    }
}

}  // namespace ph
