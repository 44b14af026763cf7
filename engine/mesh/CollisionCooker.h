#pragma once

#include <memory>
#include <span>
#include <vector>

#include "base/math/Vector3.h"

namespace vexil {

enum class CollisionMeshKind { kTriangles, kConvex };

/// A mesh as the physics engine holds it. Deleting it releases it there.
class CollisionMesh {
public:
    virtual ~CollisionMesh() = default;
};

/// What meshes need of the physics engine, which lies above them.
class CollisionCooker {
public:
    struct Source {
        CollisionMeshKind kind;  ///< A convex mesh is the hull of the points.
        std::span<const Vector3f> points;
        std::span<const uint32_t> triangles;  ///< Three indices each.
        bool flipNormals;
    };

    virtual ~CollisionCooker() = default;

    /// Appends the cooked form to `stream`. Also called on the loading thread.
    virtual bool Cook(const Source& source, std::vector<uint8_t>& stream) = 0;
    /// Null on failure. Main thread only.
    virtual std::unique_ptr<CollisionMesh> CreateMesh(CollisionMeshKind kind, std::span<const uint8_t> stream) = 0;
};

/// Without a cooker, cooking fails.
void SetCollisionCooker(CollisionCooker* cooker);

}  // namespace vexil
