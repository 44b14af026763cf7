#pragma once

#include "physics/cooking/IndexedMesh.h"
#include "physics/mesh/topology/EdgeList.h"

namespace ph {

struct CleanMesh {
    IndexedMesh mesh;
    GeoScratch<uint32_t> faceRemap;  ///< The former index of each triangle; empty when none has moved.
};

/// Puts vertices that only rounding keeps apart in the same place, as where the blocks of a model meet.
void joinCorners(IndexedMesh& mesh);

/// Drops the triangles without area and the unused vertices, and merges equal vertices. Nothing when no triangle is
/// left.
std::optional<CleanMesh> consolidate(const IndexedMesh& source);

/// Leaves every edge two triangles at most. The others move, in pairs, to copies of the edge's vertices that differ in
/// their last bits, so that cooking the result again does not merge them. Takes the edges of the mesh and returns those
/// of the result.
EdgeList splitNonManifoldEdges(IndexedMesh& mesh, EdgeList list);

}  // namespace ph
