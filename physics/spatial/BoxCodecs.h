#pragma once

#include "physics/geo/Chunk.h"
#include "physics/spatial/AABBTree.h"
#include "physics/spatial/NodeBox.h"
#include "physics/spatial/StacklessNode.h"

// The two ways in which an optimized tree stores its boxes.

namespace ph::Spatial {

/// Stores boxes as they are.
class FloatCodec {
public:
    void fit(const AABBTree&, bool) {}
    void save(ChunkWriter&) const {}
    void load(ChunkReader&) {}

    FloatBox encode(const PhBounds3& bounds) const;

    NodeBox decode(const FloatBox& box) const {
        return {Float4{box.center[0], box.center[1], box.center[2], 0},
                Float4{box.extents[0], box.extents[1], box.extents[2], 0}};
    }
};

/// Stores boxes in 16 bits a coordinate, so that the decoded box always contains the real one.
class QuantizingCodec {
public:
    /// Chooses the steps from the largest values among the nodes that will be stored.
    void fit(const AABBTree& source, bool withLeaves);
    void save(ChunkWriter& writer) const;
    void load(ChunkReader& reader);

    QuantizedBox encode(const PhBounds3& bounds) const;

    NodeBox decode(const QuantizedBox& box) const {
        const Int4 center{box.center[0], box.center[1], box.center[2], 0};
        const Int4 extents{box.extents[0], box.extents[1], box.extents[2], 0};
        return {__builtin_convertvector(center, Float4) * centerStep,
                __builtin_convertvector(extents, Float4) * extentsStep};
    }

private:
    Float4 centerStep{};
    Float4 extentsStep{};
};

}  // namespace ph::Spatial
