#pragma once

#include "physics/spatial/MeshInterface.h"
#include "physics/spatial/OptimizedTree.h"

namespace ph::Spatial {

struct ModelCreateParams {
    TreeSettings tree{};
    TreeLayout layout{};
    bool keepSourceTree = false;
    bool allowRemap = false;  ///< A hybrid model may reorder the mesh's triangles to save its index array.
};

/// A mesh with a tree over its triangles: what the colliders query. Once built or loaded it is only read, by any
/// number of threads. A failed build or load leaves it empty.
class BaseModel : public PhAllocateable<> {
public:
    virtual ~BaseModel() = default;

    /// `source` must outlive the model.
    bool Build(const MeshInterface& source, const ModelCreateParams& params);

    /// Fails on data that is cut short or names a node, leaf or triangle that does not exist.
    bool LoadWithMesh(const MeshInterface& source, GeoStream& stream);

    /// False for an empty model.
    bool Save(GeoStream& stream, std::endian byteOrder) const;

    /// Visits the triangles of the leaves whose boxes pass `touches`, until `visit` returns false. A model of one leaf
    /// has no boxes and visits them all.
    void Walk(FunctionRef<bool(const PhBounds3&)> touches, FunctionRef<bool(uint32_t triangle)> visit) const;

    /// Null while the model is empty.
    const MeshInterface* GetMesh() const { return mesh; }

    /// The tree over the triangles, if the build was asked to keep it.
    const AABBTree* GetSourceTree() const { return sourceTree ? &*sourceTree : nullptr; }

    virtual size_t GetModelBytes() const { return tree ? tree->GetNodeBytes() : 0; }

protected:
    /// Builds `sourceTree` and, unless that has a single leaf, packs a tree with `packTree`.
    virtual bool buildTrees(const ModelCreateParams& params) = 0;
    virtual void saveLeaves(ChunkWriter& writer) const = 0;

    /// Returns the number of leaves.
    virtual std::optional<uint32_t> loadLeaves(ChunkReader& reader) = 0;
    virtual bool visitLeaf(uint32_t leaf, FunctionRef<bool(uint32_t triangle)> visit) const = 0;
    virtual void release();

    bool packTree(const AABBTree& complete, TreeLayout packedLayout);

    const MeshInterface* mesh = nullptr;
    std::optional<AABBTree> sourceTree;

private:
    bool load(ChunkReader& reader);

    std::unique_ptr<AABBOptimizedTree> tree;  ///< Null for a single leaf.
    TreeLayout layout;
};

/// One triangle to a leaf. Its tree always has leaf nodes, because neighbouring triangles are not numbered in pairs.
class Model final : public BaseModel {
private:
    bool buildTrees(const ModelCreateParams& params) override;
    void saveLeaves(ChunkWriter&) const override {}
    std::optional<uint32_t> loadLeaves(ChunkReader&) override { return mesh->GetTriangleCount(); }
    bool visitLeaf(uint32_t leaf, FunctionRef<bool(uint32_t)> visit) const override { return visit(leaf); }
};

}  // namespace ph::Spatial
