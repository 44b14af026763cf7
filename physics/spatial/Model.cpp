/*
 * Runs the life of a collision model: build or load, save, release. The base class handles the
 * shared steps and leaves the trees and leaf tables to buildTrees, loadLeaves and saveLeaves of
 * the derived model. The mesh pointer is set before these run, as they read it, and a failure
 * releases whatever was half made. A model without a packed tree is a single leaf.
 */
#include "physics/spatial/Model.h"

#include "physics/foundation/Report.h"

namespace ph::Spatial {
namespace {

constexpr std::string_view kTag = "OPC";
constexpr uint32_t kVersion = 1;

enum class ModelFlag : uint32_t { kQuantized = 1, kNoLeaf = 2, kSingleLeaf = 4 };

}  // namespace

bool BaseModel::Build(const MeshInterface& source, const ModelCreateParams& params) {
    release();
    mesh = &source;
    const bool built = source.IsValid() && buildTrees(params);
    if (!built) release();
    if (!params.keepSourceTree) sourceTree.reset();
    return built;
}

bool BaseModel::LoadWithMesh(const MeshInterface& source, GeoStream& stream) {
    release();
    mesh = &source;
    ChunkReader reader(stream);
    const bool loaded = source.IsValid() && load(reader);
    if (!loaded) release();
    // The ray tree is not part of the stream, so it is derived from the packed tree. After a
    // failure or for a single leaf there is no tree to derive it from.
    if (tree) buildRayTree();
    return loaded;
}

bool BaseModel::load(ChunkReader& reader) {
    // Any version but 0 is accepted.
    if (!reader.ReadChunkTag(kTag) || reader.Read<uint32_t>() == 0) return false;

    const auto flags = PhFlags<ModelFlag>::fromBits(reader.Read<uint32_t>());
    if (!flags.has(ModelFlag::kSingleLeaf)) {
        layout = {.quantized = flags.has(ModelFlag::kQuantized), .noLeaf = flags.has(ModelFlag::kNoLeaf)};
        if (!tree.emplace(layout).Load(reader, mesh->GetTriangleCount())) return false;
    }
    const std::optional<uint32_t> leafCount = loadLeaves(reader);
    // Leaf numbers in the tree can be checked only now, once the number of leaves is known.
    return leafCount && reader.IsGood() && (!tree || tree->NamesOnlyPrimitivesBelow(*leafCount));
}

bool BaseModel::Save(GeoStream& stream, std::endian byteOrder) const {
    if (mesh == nullptr) return false;

    PhFlags<ModelFlag> flags;
    // release leaves layout as it was, so without a tree it may describe an earlier model and must
    // not reach the flags.
    flags.set(ModelFlag::kQuantized, tree && layout.quantized);
    flags.set(ModelFlag::kNoLeaf, tree && layout.noLeaf);
    flags.set(ModelFlag::kSingleLeaf, !tree);

    ChunkWriter writer(stream, byteOrder);
    writer.WriteChunkTag(kTag);
    writer.Write(kVersion);
    writer.Write(flags.bits());
    if (tree) tree->Save(writer);
    saveLeaves(writer);
    return true;
}

void BaseModel::buildRayTree() {
    const auto boundRange = [this](LeafRange range) {
        PhBounds3 box;
        visitRange(range, [&](uint32_t triangle) {
            box.include(mesh->GetTriangle(triangle).bounds());
            return true;
        });
        return box;
    };
    rayTree = RayTree::Build({*tree, [this](uint32_t leaf) { return rangeOf(leaf); }, boundRange});
}

size_t BaseModel::GetModelBytes() const {
    // Neither the source tree nor the ray tree is counted.
    return (tree ? tree->GetNodeBytes() : 0) + (leafTriangles.size() + triangleOrder.size()) * sizeof(uint32_t);
}

void BaseModel::release() {
    mesh = nullptr;
    sourceTree.reset();
    tree.reset();
    rayTree.reset();
    leafTriangles.clear();
    triangleOrder.clear();
}

bool BaseModel::packTree(const AABBTree& complete, TreeLayout packedLayout) {
    // Kept for Save, which writes it into the flags that load uses to choose the tree's form.
    layout = packedLayout;
    return tree.emplace(layout).Build(complete);
}

bool Model::buildTrees(const ModelCreateParams& params) {
    // With a limit of 1 and a dividing rule, each leaf holds one triangle.
    if (params.tree.limit != 1) {
        PhReportAssertFailure("COLLISION TREE WARNING: supports complete trees only! Use mLimit = 1.\n");
        return false;
    }
    sourceTree.emplace().Build(AABBTreeOfTrianglesBuilder(*mesh, params.tree));
    // One triangle gives a tree that is just a root leaf, so nothing is packed and the build still
    // succeeds. The noLeaf choice of the caller is not used.
    return mesh->GetTriangleCount() == 1 ||
           packTree(*sourceTree, {.quantized = params.layout.quantized, .noLeaf = false});
}

}  // namespace ph::Spatial
