#pragma once

#include "physics/spatial/HybridModel.h"

namespace ph {

/// The tree of a cooked mesh together with the view of the mesh that it points to. It lives on the heap, so that the
/// mesh that owns it can be moved.
struct CollisionModel : PhAllocateable<> {
    /// Reads the size of the stored tree and then the tree. Null, with a report, when it does not fit `mesh`.
    static std::unique_ptr<CollisionModel> load(ChunkReader& reader, const Spatial::MeshInterface& mesh);

    /// Null, with a report, for a mesh without triangles.
    static std::unique_ptr<CollisionModel> build(const Spatial::MeshInterface& mesh,
                                                 const Spatial::ModelCreateParams& params);
    void save(ChunkWriter& writer) const;

    Spatial::MeshInterface view;
    Spatial::HybridModel tree;
};

}  // namespace ph
