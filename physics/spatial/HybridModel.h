#pragma once

#include "physics/spatial/Model.h"

namespace ph::Spatial {

/// A model with up to eight triangles to a leaf, which makes its tree several times smaller. Cooked meshes use it.
class HybridModel final : public BaseModel {
private:
    bool buildTrees(const ModelCreateParams& params) override;
    void saveLeaves(ChunkWriter& writer) const override;
    std::optional<uint32_t> loadLeaves(ChunkReader& reader) override;

    bool leavesStayInsideMesh() const;
};

}  // namespace ph::Spatial
