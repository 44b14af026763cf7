#pragma once

#include <memory>

#include "physics/geo/Chunk.h"
#include "physics/spatial/AABBTree.h"

namespace ph::Spatial {

struct TreeLayout {
    bool quantized = true;  ///< Boxes are stored in 16-bit integers, rounded outward.
    bool noLeaf = true;     ///< Leaves have no node of their own: they count as touched when their parent is.
};

/// A complete `AABBTree` packed into one immutable array in depth-first order. Every node knows the size of its
/// subtree, so a query is a single forward pass that skips what it misses, without a stack.
class AABBOptimizedTree : public PhAllocateable<> {
public:
    /// An empty tree.
    static std::unique_ptr<AABBOptimizedTree> Create(TreeLayout layout);
    virtual ~AABBOptimizedTree() = default;

    /// False, with nothing changed, unless `source` is complete. A no-leaf layout also needs at least two primitives,
    /// numbered by `AABBTree::RenumberLeaves`.
    virtual bool Build(const AABBTree& source) = 0;

    /// Visits the primitives whose boxes pass `touches`, until `visit` returns false.
    virtual void Walk(FunctionRef<bool(const PhBounds3&)> touches, FunctionRef<bool(uint32_t)> visit) const = 0;

    virtual void Save(ChunkWriter& writer) const = 0;

    /// False when the data is cut short, has too many nodes for `maxPrimitives`, or links to a node that is missing.
    virtual bool Load(ChunkReader& reader, uint32_t maxPrimitives) = 0;

    /// Whether every primitive that the tree names is below `count`.
    virtual bool NamesOnlyPrimitivesBelow(uint32_t count) const = 0;

    virtual size_t GetNodeBytes() const = 0;
};

}  // namespace ph::Spatial
