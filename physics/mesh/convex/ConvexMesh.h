#pragma once

#include "physics/mesh/BuiltOnFirstUse.h"
#include "physics/mesh/CollisionModel.h"
#include "physics/mesh/MeshDescs.h"
#include "physics/mesh/MeshMeasures.h"
#include "physics/mesh/convex/ConvexHull.h"
#include "physics/mesh/convex/SupportVertexMap.h"
#include "physics/mesh/convex/Valencies.h"
#include "physics/mesh/stream/PhStream.h"
#include "physics/mesh/topology/EdgeList.h"

namespace ph {

/// A cooked convex mesh. Nothing but `load` may be asked of it until a load has succeeded; from then on any number of
/// threads may read it.
class ConvexMesh : public PhAllocateable<PhMemoryTag{13}> {
public:
    /// A hull with more vertices has a support map; up to here it is faster to visit them all.
    static constexpr uint32_t kMaxSmallCount = 32;

    /// Reads what `CookConvexMeshToStream` wrote. False, with the mesh as it was, when the data is not sound.
    bool load(PhStream& stream);

    const ConvexHull& getHull() const { return hull; }
    std::span<const PhVec3> getVertices() const { return hull.vertices; }
    std::span<const TriangleIndices> getTriangles() const { return hull.getTriangles(); }

    /// Null for a hull of up to `kMaxSmallCount` vertices.
    const SupportVertexMap* getSupportMap() const { return supportMap ? &*supportMap : nullptr; }
    const Spatial::HybridModel& getModel() const { return model->tree; }

    const PhBounds3& getBounds() const { return measures.bounds; }
    const PhSphere& getBoundingSphere() const { return measures.sphere; }
    float getGeometricEpsilon() const { return measures.geometricEpsilon; }
    const std::optional<MeshMass>& getMassInformation() const { return measures.mass; }
    bool isSmall() const { return getTriangles().size() <= kMaxSmallCount && getVertices().size() <= kMaxSmallCount; }

    /// Of the hull's triangles, built on first use.
    const EdgeList* getEdgeList() const;

    /// The hull's shadow on an axis of its own frame. `stamps` belongs to the calling thread.
    Projection projectHull(const PhVec3& localAxis, VertexStamps& stamps) const;

    /// The shadow of the hull, placed at `pose`, on a world axis.
    Projection projectHull(const PhVec3& axis, const PhMat34& pose, VertexStamps& stamps) const;

    /// The point is in the hull's frame; the surface counts as inside.
    bool isPointInside(const PhVec3& point) const { return hull.contains(point); }

    /// The description points into the mesh.
    ConvexMeshCookDesc saveToDesc() const;

    /// Every mesh has the one submesh 0.
    PhInternalArrayView getInternalArray(uint32_t submesh, PhInternalArray array) const;

protected:
    static constexpr std::string_view kChunkId = "CVXM";
    static constexpr uint32_t kChunkVersion = 3;
    static constexpr std::string_view kCollisionHullChunkId = "CLHL";

    ConvexHull hull;
    Valencies valencies;
    std::optional<SupportVertexMap> supportMap;
    std::unique_ptr<CollisionModel> model;
    MeshMeasures measures;

private:
    bool loadBody(ChunkReader& reader);

    BuiltOnFirstUse<EdgeList> edgeList;
};

}  // namespace ph
