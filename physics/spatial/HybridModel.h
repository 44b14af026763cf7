#pragma once

#include "physics/spatial/Model.h"

namespace ph::Spatial {

/// A model with up to eight triangles to a leaf, which makes its tree several times smaller. Cooked meshes use it.
class HybridModel final : public BaseModel {
public:
    size_t GetModelBytes() const override;

private:
    bool buildTrees(const ModelCreateParams& params) override;
    void saveLeaves(ChunkWriter& writer) const override;
    std::optional<uint32_t> loadLeaves(ChunkReader& reader) override;
    bool visitLeaf(uint32_t leaf, FunctionRef<bool(uint32_t)> visit) const override;
    void release() override;

    bool leavesStayInsideMesh() const;

    /// Per leaf, where its triangles start and how many there are. Empty for a single leaf.
    GeoContainer<uint32_t> leafTriangles;
    /// The triangles in leaf order. Empty when the mesh itself was put in that order.
    GeoContainer<uint32_t> triangleOrder;
};

}  // namespace ph::Spatial
