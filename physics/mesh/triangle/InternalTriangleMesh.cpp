/*
 * Builds the vertex normals, the edges and the adjacencies of a mesh from its vertices and
 * triangles when they are first asked for, each in a holder of its own, so that a const mesh can
 * serve them.
 */
#include "physics/mesh/triangle/InternalTriangleMesh.h"

#include "physics/foundation/math/VertexNormals.h"

namespace ph {

std::span<const PhVec3> InternalTriangleMesh::getVertexNormals() const {
    return *vertexNormals.get([this] {
        GeoContainer<PhVec3> normals(vertices.size());
        PhSimpleTriangleMesh mesh = PhSimpleTriangleMesh::of(vertices, triangles);
        mesh.flags = PhMeshFlag::kFlipNormals;
        PhSmoothVertexNormals(mesh, normals);
        return std::optional(std::move(normals));
    });
}

const EdgeList* InternalTriangleMesh::getEdgeList() const {
    return edgeList.get([this] { return EdgeList::Build(triangles, vertices); });
}

const Adjacencies* InternalTriangleMesh::getAdjacencies() const {
    return adjacencies.get([this] { return Adjacencies::CreateDatabase(triangles, vertices); });
}

}  // namespace ph
