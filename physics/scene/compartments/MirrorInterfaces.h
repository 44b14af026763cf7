#pragma once

// The two sides of mirroring: a client names the regions of the main scene that it cares about, and the manager keeps
// copies of the shapes there in the client's own scene.

#include <span>

#include "physics/foundation/math/Primitives.h"
#include "physics/scene/PublicTypes.h"

namespace ph {

class Scene;
class Shape;

/// A soup of triangles in whatever form a client's solver wants it. Only clients know what it is.
class RawMesh;

/// It must outlive its regions and copies. All but `getScene` concern the solvers of fluids and cloth.
class ICoreMirrorManagerClient {
public:
    /// Its `SceneMode` decides what is copied, and how.
    virtual Scene& getScene() const = 0;

    /// It hears only of actors whose shapes would all collide with a shape of this group and mask.
    virtual uint16_t getGroup() const { return 0; }
    virtual const PhGroupsMask* getGroupsMask() const { return nullptr; }

    /// The share of a velocity that it gave a copy which goes back to the source in each step.
    virtual float getTransferFraction() const { return 1; }
    /// In seconds. While it steps beside the main scene, its copies stand where their sources will be by then.
    virtual float getLookAheadTime() const { return 0; }

    /// Not in a `kCpuFluid` scene, which is told of each region that a shape enters and leaves instead.
    virtual void onMirrorCreated(Shape& /*copy*/) {}
    virtual void onShapeEnter(Shape& /*copy*/, uint32_t /*regionValue*/) {}
    virtual void onShapeLeave(Shape& /*copy*/, uint32_t /*regionValue*/) {}

    /// A `kCpuCloth` scene takes static meshes and height fields as they are. It is told of every shape that goes.
    virtual void addRegionShape(Shape& /*source*/, const PhBounds3& /*region*/) {}
    virtual void removeRegionShape(Shape& /*sourceOrCopy*/) {}

    // Raw meshes. Without a solver there are none.

    virtual bool wantsConvexTriangles() const { return false; }
    virtual RawMesh* createRawMesh(std::span<const PhTriangle>, const PhBounds3& /*ofTheTriangles*/) { return nullptr; }
    virtual void releaseRawMesh(RawMesh&) {}
    /// Whether it can use a mesh that was made earlier, perhaps for another client.
    virtual bool acceptsMesh(const RawMesh*) const { return true; }
    /// The static triangles of a region, in world space, for as long as the region lasts.
    virtual void addRegionMesh(RawMesh&, const PhBounds3& /*region*/) {}
    /// Stands in for the copy of a body's mesh or height field, in the frame of that shape.
    virtual void addShapeMesh(RawMesh&, const Shape& /*source*/) {}

protected:
    ~ICoreMirrorManagerClient() = default;
};

class ICoreMirrorManager {
public:
    using Client = ICoreMirrorManagerClient;

    /// A region is known by its client and its lowest corner. Of several alike, the last one is removed first.
    virtual void addBounds(Client& client, const PhBounds3& bounds, uint32_t value) = 0;
    virtual void removeBounds(Client& client, const PhBounds3& bounds) = 0;

    /// Removes, then adds. Without `values`, all are 0.
    void updateBounds(Client& client, std::span<const PhBounds3> added, std::span<const uint32_t> values,
                      std::span<const PhBounds3> removed) {
        for (const PhBounds3& bounds : removed) removeBounds(client, bounds);
        for (size_t i = 0; i < added.size(); ++i) addBounds(client, added[i], values.empty() ? 0 : values[i]);
    }

    /// A counted copy of one shape, wherever it is. It goes with its source. Null for a kind that cannot be copied.
    virtual Shape* acquireShapeMirror(Client& client, Shape& source) = 0;
    virtual Shape* findShapeMirror(Client& client, const Shape& source) = 0;
    virtual void releaseShapeMirror(const Shape* copy) = 0;

    /// The client of a `kCpuFluid` scene counts the uses of its copies itself. An actor that has none loses its copy.
    virtual void changeShapeCounts(Client& client, std::span<Shape* const> sources,
                                   std::span<const int32_t> deltas) = 0;

    /// Makes the raw mesh that a region with these bounds will need. False when there are no triangles.
    virtual bool createStaticMesh(Client& client, const PhBounds3& bounds) = 0;
    /// Releases up to 100 of the raw meshes that nobody uses. False when there were none.
    virtual bool releasePendingMeshes(Client& client) = 0;

protected:
    ~ICoreMirrorManager() = default;
};

}  // namespace ph
