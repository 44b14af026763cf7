#pragma once

#include "physics/spatial/MeshInterface.h"
#include "physics/spatial/OptimizedTree.h"
#include "physics/spatial/RayTree.h"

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

    /// Calls `visit(triangle)` for those of the leaves whose `NodeBox` passes `touches`, until it returns false.
    /// A model of one leaf has no boxes and visits them all.
    template <typename Touches, typename Visit>
    void Walk(const Touches& touches, const Visit& visit) const {
        if (tree) {
            tree->Walk(touches, [&](uint32_t leaf) { return visitRange(rangeOf(leaf), visit); });
        } else if (mesh != nullptr) {
            visitRange({0, mesh->GetTriangleCount()}, visit);
        }
    }

    /// The same along a ray, nearest leaf first, in a tree of its own: see `RayTree::Walk`. `visit` also gets the
    /// leaf's rank. Nothing is visited, and nothing returned, if the model has no such tree.
    template <typename Visit>
    std::optional<uint32_t> WalkRay(const RaySlabs4& ray, const float& maxDistance, const Visit& visit) const {
        if (!rayTree) return std::nullopt;
        return rayTree->Walk(ray, maxDistance, [&](LeafRange triangles, uint32_t rank) {
            return visitRange(triangles, [&](uint32_t triangle) { return visit(triangle, rank); });
        });
    }

    /// Null while the model is empty.
    const MeshInterface* GetMesh() const { return mesh; }

    /// The tree over the triangles, if the build was asked to keep it.
    const AABBTree* GetSourceTree() const { return sourceTree ? &*sourceTree : nullptr; }

    size_t GetModelBytes() const;

protected:
    /// Builds `sourceTree` and, unless that has a single leaf, packs a tree with `packTree`.
    virtual bool buildTrees(const ModelCreateParams& params) = 0;
    virtual void saveLeaves(ChunkWriter& writer) const = 0;

    /// Returns the number of leaves.
    virtual std::optional<uint32_t> loadLeaves(ChunkReader& reader) = 0;

    bool packTree(const AABBTree& complete, TreeLayout packedLayout);

    const MeshInterface* mesh = nullptr;
    std::optional<AABBTree> sourceTree;

    /// Per leaf, where its triangles start and how many there are. Empty when every leaf is one triangle.
    GeoContainer<uint32_t> leafTriangles;
    /// The triangles in leaf order. Empty when the mesh itself is in that order.
    GeoContainer<uint32_t> triangleOrder;

private:
    LeafRange rangeOf(uint32_t leaf) const {
        return leafTriangles.empty() ? LeafRange{leaf, 1} : LeafRange::unpack(leafTriangles[leaf]);
    }

    /// Returns whether it came to the end.
    template <typename Visit>
    bool visitRange(LeafRange range, const Visit& visit) const {
        for (uint32_t position = range.first; position < range.first + range.count; ++position) {
            if (!visit(triangleOrder.empty() || !tree ? position : triangleOrder[position])) return false;
        }
        return true;
    }

    bool load(ChunkReader& reader);
    void buildRayTree();
    void release();

    std::optional<AABBOptimizedTree> tree;  ///< None for a single leaf.
    std::optional<RayTree> rayTree;         ///< Made on loading, unless `tree` is damaged or very deep.
    TreeLayout layout;
};

/// One triangle to a leaf. Its tree always has leaf nodes, because neighbouring triangles are not numbered in pairs.
class Model final : public BaseModel {
private:
    bool buildTrees(const ModelCreateParams& params) override;
    void saveLeaves(ChunkWriter&) const override {}
    std::optional<uint32_t> loadLeaves(ChunkReader&) override { return mesh->GetTriangleCount(); }
};

}  // namespace ph::Spatial
