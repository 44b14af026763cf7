/*
 * Builds a coarse tree over the triangles, then a second tree whose primitives are the leaves of
 * the first. The second one is packed, and leafTriangles maps its leaf numbers to ranges of
 * triangle positions. Saving and loading carry these tables, with checks against the mesh on the
 * way in.
 */
#include "physics/spatial/HybridModel.h"

namespace ph::Spatial {
namespace {

constexpr std::string_view kHybridTag = "HBM";
constexpr uint32_t kHybridVersion = 0;
// LeafRange stores the count less one in four bits, so this must not exceed 16.
constexpr uint32_t kTrianglesPerLeaf = 8;

}  // namespace

bool HybridModel::buildTrees(const ModelCreateParams& params) {
    TreeSettings settings = params.tree;
    settings.limit = kTrianglesPerLeaf;
    sourceTree.emplace().Build(AABBTreeOfTrianglesBuilder(*mesh, settings));
    const AABBTree::Node& root = sourceTree->GetNodes()[0];
    // Such a model has neither packed tree nor tables, and is saved as a single leaf.
    if (root.IsLeaf()) return true;

    GeoScratch<PhBounds3> leafBoxes;
    GeoScratch<LeafRange> leafRanges;
    sourceTree->WalkDepth([&](const AABBTree::Node& node) {
        if (node.IsLeaf()) {
            leafBoxes.push_back(node.box);
            leafRanges.push_back({node.firstPrimitive, node.primitiveCount});
        }
        return true;
    });

    const AABBTree::Primitives order = sourceTree->GetPrimitives(root);
    // Leaf ranges are positions in this order. Once the mesh has been reordered to match, a
    // position is the triangle's number and no table is needed.
    if (!params.allowRemap || !mesh->RemapClient(order)) triangleOrder.assign(order.begin(), order.end());

    settings.limit = 1;
    AABBTree treeOfLeaves;
    treeOfLeaves.Build(AABBTreeOfAABBsBuilder(leafBoxes, settings));
    // Entry k becomes the range of the packed tree's leaf k. A leaf starting at position 12 with 5
    // triangles is stored as 12 * 16 + 4 = 196.
    for (const uint32_t leaf : treeOfLeaves.RenumberLeaves()) leafTriangles.push_back(leafRanges[leaf].pack());
    return packTree(treeOfLeaves, params.layout);
}

void HybridModel::saveLeaves(ChunkWriter& writer) const {
    writer.WriteChunkTag(kHybridTag);
    writer.Write(kHybridVersion);
    // A single leaf is written as a count of 1 with no table after it; loadLeaves therefore
    // expects a table only from 2 up.
    writer.Write(std::max(static_cast<uint32_t>(leafTriangles.size()), 1u));
    if (!leafTriangles.empty()) writer.WriteIndicesCompact<uint32_t>(leafTriangles);
    writer.Write(static_cast<uint32_t>(triangleOrder.size()));
    if (!triangleOrder.empty()) writer.WriteIndicesCompact<uint32_t>(triangleOrder);
}

std::optional<uint32_t> HybridModel::loadLeaves(ChunkReader& reader) {
    if (!reader.ReadChunkTag(kHybridTag)) return std::nullopt;
    reader.Read<uint32_t>();  // Every version has this layout.

    // The mesh bounds both counts, so corrupt data cannot ask for much memory.
    const auto readTable = [&](GeoContainer<uint32_t>& table, uint32_t smallestStored) {
        const auto count = reader.Read<uint32_t>();
        if (count > mesh->GetTriangleCount()) return false;
        if (count >= smallestStored) {
            table.resize(count);
            reader.ReadIndicesCompact<uint32_t>(table);
        }
        return true;
    };
    // The ranges are checked last, since their bound depends on whether an order table was read.
    if (!readTable(leafTriangles, 2) || !readTable(triangleOrder, 1) || !leavesStayInsideMesh()) return std::nullopt;
    // This is 0 for a single leaf, which still counts as success because the optional holds a
    // value.
    return static_cast<uint32_t>(leafTriangles.size());
}

bool HybridModel::leavesStayInsideMesh() const {
    const uint32_t triangleCount = mesh->GetTriangleCount();
    const size_t positions = triangleOrder.empty() ? triangleCount : triangleOrder.size();
    // The sum cannot overflow: first has 28 bits and count is at most 16.
    const auto rangeFits = [positions](LeafRange range) { return range.first + range.count <= positions; };
    return std::ranges::all_of(leafTriangles, rangeFits, LeafRange::unpack) &&
           std::ranges::all_of(triangleOrder, [triangleCount](uint32_t triangle) { return triangle < triangleCount; });
}

}  // namespace ph::Spatial
