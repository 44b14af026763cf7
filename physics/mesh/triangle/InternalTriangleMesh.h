#pragma once

#include "physics/mesh/BuiltOnFirstUse.h"
#include "physics/mesh/CollisionModel.h"
#include "physics/mesh/MeshMeasures.h"
#include "physics/mesh/topology/Adjacencies.h"

namespace ph {

/// What a triangle knows of its edges. A convex edge is owned by the first of its triangles, a boundary edge by its
/// only one, and a flat or concave edge by neither. For "active" see `EdgeList`.
enum class TriangleEdgeFlag : uint8_t {
    kNotOwned01 = 0x01,
    kNotOwned02 = 0x02,
    kNotOwned12 = 0x04,
    kActive01 = 0x08,
    kActive12 = 0x10,
    kActive20 = 0x20,
};

/// The geometry of a cooked triangle mesh: all that queries and contact generation read. Any number of threads may.
class InternalTriangleMesh {
public:
    static constexpr uint16_t kNoMaterial = 0xffff;

    std::span<const PhVec3> getVertices() const { return vertices; }
    std::span<const TriangleIndices> getTriangles() const { return triangles; }
    uint32_t getTriangleCount() const { return static_cast<uint32_t>(triangles.size()); }
    PhTriangle getTriangle(uint32_t triangle) const { return triangleAt(triangles[triangle], vertices); }
    const Spatial::HybridModel& getModel() const { return model->tree; }

    /// Those of a height-field mesh reach to its vertical extent.
    const PhBounds3& getBounds() const { return measures.bounds; }
    const PhSphere& getBoundingSphere() const { return measures.sphere; }
    float getGeometricEpsilon() const { return measures.geometricEpsilon; }
    const std::optional<MeshMass>& getMassInformation() const { return measures.mass; }

    /// None are set in a mesh that was stored without them.
    PhFlags<TriangleEdgeFlag> getEdgeFlags(uint32_t triangle) const {
        return PhFlags<TriangleEdgeFlag>::fromBits(edgeFlags.empty() ? 0 : edgeFlags[triangle]);
    }

    /// The surface is divided into convex parts, and each of those into flat parts that are numbered from 0 again.
    /// A height-field mesh has no parts.
    bool hasParts() const { return convexPartCount != 0 && flatPartCount != 0; }
    uint32_t getConvexPartCount() const { return convexPartCount; }
    uint32_t getFlatPartCount() const { return flatPartCount; }
    uint16_t getConvexPart(uint32_t triangle) const { return convexParts[triangle]; }
    uint16_t getFlatPart(uint32_t triangle) const { return flatParts[triangle]; }

    bool hasMaterials() const { return !materials.empty(); }
    uint16_t getTriangleMaterial(uint32_t triangle) const {
        return triangle < materials.size() ? materials[triangle] : kNoMaterial;
    }

    /// The index that a triangle had in the description. Cooking drops some triangles and reorders the rest.
    uint32_t getOriginalIndex(uint32_t triangle) const { return faceRemap.empty() ? triangle : faceRemap[triangle]; }

    // Each of these is built on first use.

    /// One for each vertex, from `PhSmoothVertexNormals` with the winding flipped: on the side that the faces show.
    std::span<const PhVec3> getVertexNormals() const;
    const EdgeList* getEdgeList() const;
    /// Null when an edge has more than two triangles.
    const Adjacencies* getAdjacencies() const;

protected:
    GeoContainer<PhVec3> vertices;
    GeoContainer<TriangleIndices> triangles;
    std::unique_ptr<CollisionModel> model;
    MeshMeasures measures;
    uint32_t convexPartCount = 0;
    uint32_t flatPartCount = 0;

    // Each of these has an entry for every triangle, or none.
    GeoContainer<uint16_t> convexParts;
    GeoContainer<uint16_t> flatParts;
    GeoContainer<uint8_t> edgeFlags;
    GeoContainer<uint16_t> materials;
    GeoContainer<uint32_t> faceRemap;

private:
    BuiltOnFirstUse<GeoContainer<PhVec3>> vertexNormals;
    BuiltOnFirstUse<EdgeList> edgeList;
    BuiltOnFirstUse<Adjacencies> adjacencies;
};

}  // namespace ph
